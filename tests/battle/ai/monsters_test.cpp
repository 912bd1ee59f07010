// Monsters in a room that fights, with a hero who stands still.
//
// Waits and time limits are rounded up to whole logic frames of 66 ms: 6.6 s are 100 frames, and 1.95 s are 30.
#include <gmock/gmock.h>

#include <map>
#include <set>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "shell/events/views.h"
#include "shell/post.h"
#include "support/great_hall.h"
#include "support/monster_hall.h"

using testing::ElementsAre;

namespace {

// Monsters of the sample game.
constexpr int dummyId = 119999;    // does nothing
constexpr int hopperId = 100101;   // leaps onto its target
constexpr int spitterId = 101104;  // shoots, and wanders
constexpr int chaserId = 101106;   // chases its target for ever
constexpr int conjurer = 150006;   // a boss

struct MonstersTest : MonsterHall {
  static std::string State(const Entity& entity) { return std::string(entity.AnimComp->AniFSMMachine->CurStateName()); }
  static FP Distance(const BaseEntity& a, const BaseEntity& b) { return a.Position().DistanceTo(b.Position()); }
};

TEST_F(MonstersTest, ANewMonsterStandsStillForASecond) {
  const auto chaser = Add(chaserId);
  const TSVector start = chaser->Position();
  run.Step(1.15s);  // the second, and the frames in which its tree begins
  EXPECT_EQ(chaser->Position(), start);
  run.Step(6);
  EXPECT_NE(chaser->Position(), start);
}

TEST_F(MonstersTest, AStrikeHitsAHeroInFrontOfTheMonster) {
  const struct {
    int monster, strike;  // strike: its bullet
  } cases[] = {{120002, 12000201}, {140010, 14001001}};
  for (const auto& [id, strike] : cases) {
    const auto monster = Add(id);
    bool wasStrikeThere = false;  // after the frame before
    bool isHit = false;
    for (int frame = 0; frame < 1200 && !isHit; ++frame) {
      HealAndStep();
      isHit = wasStrikeThere && run.Hero().HPValue() < run.Hero().HPMaxValue();
      wasStrikeThere = std::ranges::any_of(run.World().BulletList,
                                           [strike = strike](const auto& bullet) { return bullet->IDType == strike; });
    }
    EXPECT_TRUE(isHit) << id;
    Clear();
  }
}

TEST_F(MonstersTest, AMonsterComesNearShootsOrLeapsAsItsTreeSays) {
  const auto chaser = Add(chaserId);
  ASSERT_TRUE(run.StepUntil([&] { return Distance(*chaser, run.Hero()) < 1; }));
  chaser->DisposeAll();

  const int64_t healthy = run.Hero().HPValue();
  const auto spitter = Add(spitterId);
  ASSERT_TRUE(run.StepUntil([&] { return run.Hero().HPValue() < healthy; }));
  EXPECT_GT(Distance(*spitter, run.Hero()), 1);  // it has hurt the hero from afar
  spitter->DisposeAll();

  const auto hopper = Add(hopperId);
  FP highest;
  const auto hasLanded = [&] {
    highest = Max(highest, hopper->Position().y);
    return highest > 0 && hopper->Position().y == 0;
  };
  ASSERT_TRUE(run.StepUntil(hasLanded));
  EXPECT_GT(highest, 2.5_fp);  // the arc is 3 m high
  EXPECT_LT(Distance(*hopper, run.Hero()), 1);
  EXPECT_EQ(State(*hopper), "AttackPrev");  // it strikes where it has landed
}

TEST_F(MonstersTest, ALeapingMonsterLandsWhenItIsStunnedOrLosesItsTarget) {
  const auto hopper = Add(hopperId);
  const auto isInTheAir = [&] { return hopper->Position().y > 1; };
  ASSERT_TRUE(run.StepUntil(isInTheAir));
  hopper->DispatchEvent(EntityEvent::BeDizzy, 0, {true});  // a stun begins
  EXPECT_EQ(hopper->Position().y, 0);
  hopper->BehaviorTree->SetIsUpdate(true);  // ignored while the monster is stunned
  run.Step(6.6s);
  EXPECT_EQ(hopper->Position().y, 0);
  hopper->DispatchEvent(EntityEvent::BeDizzy, 0, {false});  // the stun ends
  ASSERT_TRUE(run.StepUntil(isInTheAir));

  const auto chaser = Add(chaserId), spitter = Add(spitterId);
  run.Step(2.6s);
  LevelRun::Kill(*chaser);
  run.Hero().SetIsDead(true);  // nobody is left to fight
  run.Step(13.2s);
  EXPECT_EQ(hopper->Position().y, 0);
  LevelRun::Kill(*spitter);
  run.Step(6.6s);
  // Dead monsters are removed, whether they die before the hero or after him.
  EXPECT_TRUE(chaser->IsDisposed() && spitter->IsDisposed());
}

TEST_F(MonstersTest, AMonsterShowsNoAttackWithoutATarget) {
  run.Hero().SetInvisible();
  for (const int id : {110021, 130007}) {
    const auto monster = Add(id);
    EXPECT_FALSE(run.StepUntil([&] { return State(*monster) == "AttackPrev"; }, 6.6s)) << id;
    monster->DisposeAll();
  }
}

TEST_F(MonstersTest, AMonsterShowsItsWindUpBeforeEachLeap) {
  constexpr int jumperId = 101107;  // leaps about the room
  const auto jumper = Add(jumperId);
  int windUps = 0;
  std::string lastState;
  EXPECT_TRUE(run.StepUntil([&] {
    const std::string state = State(*jumper);
    const bool isNewState = std::exchange(lastState, state) != state;
    windUps += isNewState && state == "Skill";  // the state of the wind-up
    return windUps == 3;
  }));
}

TEST_F(MonstersTest, ABossUsesTheSameFlashesEachTimeItVanishes) {
  const auto boss = Add(conjurer);
  std::set<BaseEntity*> flashes;
  int vanishedCount = 0;
  bool isAway = false;
  ASSERT_TRUE(run.StepUntil(
      [&] {
        run.Hero().SetHPValue(run.Hero().HPMaxValue());
        const bool wasAway = std::exchange(isAway, boss->Position().y > 50);  // a vanished boss is high above the room
        vanishedCount += isAway && !wasAway;
        for (EffectEntity* const effect : run.World().GetEntities<PureEffectEntity>()) flashes.insert(effect);
        return vanishedCount == 4;
      },
      1320s));  // 20,000 frames at most
  EXPECT_LE(flashes.size(), 3u);
}

// Otherwise the player could see it high above the room.
TEST_F(MonstersTest, AVanishingBossIsHiddenBeforeItIsLifted) {
  static bool isVisible, wasVisibleAbove;
  isVisible = true, wasVisibleAbove = false;
  const auto boss = Add(conjurer);
  onPosted = [](const BaseEvent& event) {  // in the order in which the boss's view gets the events
    if (event.EventKey() == LMEvent_ViewSetActive::Key) isVisible = event.As<LMEvent_ViewSetActive>().Active;
    if (event.EventKey() == LMEvent_ForceToUpdateViewTransform::Key)
      wasVisibleAbove |= isVisible && event.As<LMEvent_ForceToUpdateViewTransform>().position.y > 50;
  };
  const auto isAbove = [&] {
    run.Hero().SetHPValue(run.Hero().HPMaxValue());
    return boss->Position().y > 50;
  };
  EXPECT_TRUE(run.StepUntil(isAbove, 330s));
  onPosted = nullptr;
  EXPECT_FALSE(isVisible);
  EXPECT_FALSE(wasVisibleAbove);
}

TEST_F(MonstersTest, AMonsterStaysAtALureUntilTheLureEnds) {
  const auto chaser = Add(chaserId);
  run.Step(1.95s);  // it chases the hero
  const TSVector lure{8, 0, -12};
  constexpr int noEffect = 0;
  run.Hero().IsInvisible = true;  // without a target, the monster faces the way that it walks
  chaser->SetHatred(lure, noEffect);
  chaser->SetHatred(lure, noEffect);  // a second lure must not take the first one for the monster's own tree
  ASSERT_TRUE(run.StepUntil([&] { return chaser->Position().DistanceTo(lure) < 1.5_fp; }));
  run.Step(1.95s);
  EXPECT_LT(chaser->Position().DistanceTo(lure), 1.5_fp);
  chaser->CancelHatred();
  run.Hero().IsInvisible = false;
  EXPECT_TRUE(run.StepUntil([&] { return Distance(*chaser, run.Hero()) < 1; }));
}

TEST_F(MonstersTest, AMonsterFiresItsLastRingWhenItDiesAtALure) {
  constexpr int stamperId = 140011, lastRing = 14001103;  // a ring of ten bullets
  const auto stamper = Add(stamperId);
  HealAndStep(1.3s);
  constexpr int noEffect = 0;
  stamper->SetHatred({8, 0, -12}, noEffect);
  LevelRun::Kill(*stamper);
  stamper->CancelHatred();  // the lure ends before the dead monster acts again
  EXPECT_EQ(WaitForShots(*stamper, lastRing, 10, 5).size(), 10u);
}

TEST_F(MonstersTest, ARingOfBulletsWidensSpinsAndDriftsToTheHero) {
  constexpr int spinningRing = 15000601;
  run.Hero().SetPosition({2, 0, -13});
  const auto shooter = Add(dummyId, {5, 0, -16});
  shooter->BehaviorTree = nullptr;
  const TSVector center = shooter->Position();
  shooter->ChangeWeapon(spinningRing);
  const auto bullet = shooter->Weapon->BulletCreater().CreateBulletOne({1, 0, 0});
  const auto fromCenter = [&] { return bullet->Position() - center; };
  const FP start = run.World().CurTime();

  // It has moved out to 1.5 m, and circles there by 10 degrees a frame.
  ASSERT_TRUE(run.StepUntil([&] { return run.World().CurTime() > start + 0.5_fp; }));
  const TSVector before = fromCenter();
  EXPECT_NEAR(before.Length().ToFloat(), 1.5, 0.02);
  run.Step(550ms);
  EXPECT_NEAR(fromCenter().Dot(before).ToFloat(), 0, 0.01);  // a quarter turn
  EXPECT_NEAR(fromCenter().Length().ToFloat(), before.Length().ToFloat(), 0.001);

  // Then the ring drifts.
  ASSERT_TRUE(run.StepUntil([&] { return run.World().CurTime() > start + 1.5_fp; }));
  const FP distance = Distance(*bullet, run.Hero());
  run.Step(2);
  EXPECT_LT(Distance(*bullet, run.Hero()), distance);
}

// The bullets appear one by one, 5 m around the place where the hero stood. Then they fly outward, except for those
// that a wall has stopped.
TEST_F(MonstersTest, ABossFiresARingAroundTheHero) {
  constexpr int ringAroundHero = 15000605;
  const auto boss = Add(conjurer);
  boss->SetHPValue(boss->HPMaxValue() / 4);  // this skill belongs to the second phase
  const TSVector place = run.Hero().Position();
  std::map<int, int> headings;  // by bullet
  FP farthest;
  ASSERT_TRUE(run.StepUntil(
      [&] {
        run.Hero().SetHPValue(run.Hero().HPMaxValue());
        for (const auto& bullet : run.World().BulletList) {
          if (bullet->IDType != ringAroundHero) continue;
          const TSVector away = bullet->Position() - place;
          if (away.Length() > 4) headings.emplace(bullet->ID, MathUtils::getAngle(away).Round());
          farthest = Max(farthest, away.Length());
        }
        return headings.size() == 12 && farthest > 5.2_fp;
      },
      264s));  // 4000 frames at most
  std::set<int> ring;
  for (const auto& [bullet, heading] : headings) ring.insert(heading);
  EXPECT_THAT(ring, ElementsAre(0, 30, 60, 90, 120, 150, 180, 210, 240, 270, 300, 330));
}

// Other monsters are on the side of the boss, and helpers on that of the hero.
TEST_F(MonstersTest, BulletsOfABossHurtOnlyHeroesAndFlyThroughMonsters) {
  constexpr int bulletOfBoss = 1500060301, stoneObject = 10200;
  const auto shooter = Add(dummyId), monster = Add(dummyId), helper = Add(dummyId);
  helper->TypeEntity = ETypeEntity::Assist;
  shooter->ChangeWeapon(bulletOfBoss);
  const auto stone = run.World().CreateEntityByTypeID(stoneObject, ETypeEntity::Goods, {4, 0, -16}, Rotation::identity);
  const struct {
    BaseEntity& body;
    bool isHurt, endsBullet;
  } cases[] = {{.body = run.Hero(), .isHurt = true, .endsBullet = true},
               {.body = *helper, .isHurt = false, .endsBullet = true},
               {.body = *monster, .isHurt = false, .endsBullet = false},
               {.body = *stone, .isHurt = false, .endsBullet = true}};
  for (const auto& [body, isHurt, endsBullet] : cases) {
    SCOPED_TRACE(body.ToString());
    const auto* const living = dynamic_cast<Entity*>(&body);
    const auto health = [&] { return living ? living->HPValue() + living->DataEntity->CurrentShield : 0; };
    const int64_t before = health();
    const auto bullet = shooter->Weapon->BulletCreater().CreateBulletOne({0, 0, 1});
    bullet->OnCustomCollisionEnter({.gameObject = body.Body()});
    EXPECT_EQ(health() < before, isHurt);
    EXPECT_EQ(bullet->IsRemoved(), endsBullet);
    bullet->DisposeAll();
  }
}

// A monster leaves its weapons where it dies, and heroes can't jump for them.
TEST_F(MonstersTest, AMonsterFallsToTheGroundWhenItDiesInALeap) {
  const auto hopper = Add(hopperId);
  ASSERT_TRUE(run.StepUntil([&] { return hopper->Position().y > 1; }));
  LevelRun::Kill(*hopper);
  run.Step(3);
  EXPECT_EQ(hopper->Position().y, 0);

  const auto boss = Add(conjurer);  // it is high above the room while it has vanished
  ASSERT_TRUE(run.StepUntil([&] { return boss->Position().y > 50; }, 264s));
  EXPECT_FALSE(boss->IsActive);
  LevelRun::Kill(*boss);
  run.Step(600ms);
  EXPECT_EQ(boss->Position().y, 0);
  EXPECT_TRUE(boss->IsActive);
}

TEST_F(MonstersTest, AMonsterFiresNothingWithoutAWeapon) {
  const auto monster = Add(hopperId);
  constexpr int noWeapon = 0;
  monster->ChangeWeapon(noWeapon);
  monster->WeaponAttack();
  EXPECT_TRUE(run.World().BulletList.empty());
}

// Some debuffs take their damage from this weapon, also before the first attack.
TEST_F(MonstersTest, AMonsterHasTheWeaponOfItsRowFromTheStart) {
  for (const int id : {110019, 110020, 110021, 110022, 110023, 110029, 110030, 110031, 120003, 120004, 120017, 120018,
                       120021, 120029, 120030, 120031}) {
    SCOPED_TRACE(id);
    const auto monster = Add(id);
    ASSERT_TRUE(monster->Weapon);
    EXPECT_EQ(monster->Weapon->DataMgr().BulletID, monster->RowWeapon());
    Clear();
  }
}

TEST_F(MonstersTest, AVolleyComesFromItsOwnWeaponWhateverTheMonsterHasInItsHand) {
  constexpr int monsterId = 110017, itsWeapon = 11001701, anotherWeapon = 15000602;
  const auto monster = Add(monsterId);
  monster->ChangeWeapon(anotherWeapon);
  EXPECT_THAT(WaitForShots(*monster, itsWeapon, 3), testing::SizeIs(3));
}

TEST_F(MonstersTest, AMonsterLandsOnItsTargetAfterALeap) {
  run.Hero().SetPosition({5, 0, -14});
  for (const int id : {112002, 140010}) {
    SCOPED_TRACE(id);
    const auto monster = Add(id, {2, 0, -18});
    monster->ActionMode = 1;  // a boss has split it off
    FP highest;
    ASSERT_TRUE(run.StepUntil([&] {
      highest = Max(highest, monster->Position().y);
      return highest > 0 && monster->Position().y == 0;
    }));
    EXPECT_NEAR(highest.ToFloat(), 3, 0.6);
    EXPECT_NEAR(Distance(*monster, run.Hero()).ToFloat(), 0, 0.4);
    EXPECT_FALSE(monster->ableToMoveVertical);
    monster->DisposeAll();
  }
}

TEST_F(MonstersTest, AMonsterTumblesOutOfTheBossThatHasSplitItOff) {
  constexpr int partId = 120008;
  const auto boss = Add(conjurer, {3, 0, -16});
  boss->BehaviorTree = nullptr;
  boss->AttackCtrl->RotateHero(90);  // towards +x
  Hall().entities.push_back(boss);   // makes it the boss of this room
  const auto part = Add(partId, boss->Position());
  part->SetHide(true);
  part->ActionMode = 1;  // a boss has split it off
  FP highest;
  ASSERT_TRUE(run.StepUntil([&] {
    highest = Max(highest, part->Position().y);
    return highest > 0 && part->Position().y == 0;
  }));
  EXPECT_GT(highest, 2);
  EXPECT_TRUE(part->IsActive);
  EXPECT_GT(part->Position().x, 4);  // straight ahead of the boss
  EXPECT_NEAR(part->Position().z.ToFloat(), -16, 0.01);
  EXPECT_EQ(part->transform->GetRotation(), boss->transform->GetRotation());
  run.Step(1.95s);
  EXPECT_EQ(part->Position().y, 0);  // it fights now, and doesn't jump again
}

// A monster that gets stuck at a rock on its way to the hero is put on the next cell of its way. If it was pushed
// against the rock before it walked, that doesn't count, or it would be freed some steps later.
TEST_F(GreatHall, AMonsterThatWasStuckDuringItsRestIsFreedWithItsFirstStep) {
  constexpr int spouter = 110027, beamer = 110028, scorcher = 120025, drummer = 120026, poisoner = 120027,
                phantom = 120028;
  const TSVector middle = Hall().GetRoomCenterWorldPos();
  for (const int id : {spouter, beamer, scorcher, drummer, poisoner, phantom}) {
    const auto monster = Add(id, middle + TSVector{2, 0, 0});
    // The hero hits it once. So it also attacks him when he is far away.
    monster->DispatchEvent(EntityEvent::Hitted, 0, {Ref<Entity>(&run.Hero()), int64_t(-1)});
    HealAndStep(10s);                    // it has attacked at least once
    int restFrames = 0, walkFrames = 0;  // how long it has stood or walked by now
    bool hasRested = false, isFreed = false;
    for (int frame = 0; frame < 1000 && !isFreed; ++frame) {
      const TSVector fromMiddle = monster->Position() - middle;
      const TSVector farthestCorner{fromMiddle.x > 0 ? -8 : 8, 0, fromMiddle.z > 0 ? -7 : 7};
      if (walkFrames == 0) run.Hero().SetPosition(middle + farthestCorner);
      HealAndStep();
      restFrames = monster->GetMoving() ? 0 : restFrames + 1;
      walkFrames = monster->GetMoving() ? walkFrames + 1 : 0;
      hasRested |= restFrames == 12;
      if (!hasRested) continue;
      const TSVector before = monster->Position();
      monster->DispatchEvent(EntityEvent::MoveIsBlocked, 0);  // as if it stood at a rock
      isFreed = monster->Position() != before;
    }
    EXPECT_TRUE(isFreed) << id;
    EXPECT_EQ(walkFrames, 1) << id;
    monster->DisposeAll();
  }
}

TEST_F(MonstersTest, ASquareOfBulletsTurnsAroundItsMiddle) {
  run.Hero().SetPosition({1, 0, -13});
  constexpr int jugglerId = 120011;  // fires a bullet with four others around it
  Add(jugglerId, {5, 0, -17});
  const auto& bullets = run.World().BulletList;  // the first one is in the middle
  ASSERT_TRUE(run.StepUntil([&] { return bullets.size() == 5; }));
  run.Step(2);
  ASSERT_EQ(bullets.size(), 5u);
  const TSVector corner = bullets[1]->Position() - bullets[0]->Position();
  run.Step(3);
  for (std::size_t i = 1; i < bullets.size(); ++i) {
    EXPECT_NEAR(Distance(*bullets[i], *bullets[0]).ToFloat(), 2.83, 0.5);  // half the diagonal of a square of 4
  }
  const TSVector turned = bullets[1]->Position() - bullets[0]->Position();
  EXPECT_LT(turned.Dot(corner), corner.Dot(corner) * 0.99_fp);
}

}  // namespace
