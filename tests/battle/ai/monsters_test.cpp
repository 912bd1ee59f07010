// What all monsters have in common: how they begin, leap, follow a lure, fire and die. They fight in a hall with shut
// doors. The hero stands still in its middle, at (5, 0, -16), if a test doesn't move him.
#include <gmock/gmock.h>

#include <set>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/physics_objects.h"
#include "shell/events/views.h"
#include "shell/post.h"
#include "support/great_hall.h"
#include "support/monster_hall.h"
#include "support/sample_game.h"

using monsters::conjurer;
using monsters::dummy;
using testing::SizeIs;

namespace {

constexpr int hopper = 100101;   // leaps onto its target
constexpr int spitter = 101104;  // shoots, and wanders
constexpr int chaser = 101106;   // chases its target for ever
constexpr int offshoot = 112002, ringmaster = 140010, curver = 110021, avenger = 130007;
constexpr int letOutByBoss = 1;      // the ActionMode of a monster that begins with a leap out of its boss
constexpr int noEffect = 0;          // of a lure
constexpr TSVector lure{8, 0, -13};  // a corner of the hall

struct MonstersTest : MonsterHall {
  static std::string State(const Entity& entity) { return std::string(entity.AnimComp->AniFSMMachine->CurStateName()); }
  static FP Distance(const BaseEntity& a, const BaseEntity& b) { return a.Position().DistanceTo(b.Position()); }
};

TEST_F(MonstersTest, ANewMonsterStandsStillForASecond) {
  const auto monster = Add(chaser);
  const TSVector start = monster->Position();
  run.Step(1.15s);  // the second, and the frames in which its tree begins
  EXPECT_EQ(monster->Position(), start);
  run.Step(6);  // it has set out by then
  EXPECT_NE(monster->Position(), start);
}

TEST_F(MonstersTest, TheStrikesOfMonstersHurtTheHero) {
  constexpr int sleeper = 120002, strikeOfSleeper = 12000201, strikeOfRingmaster = 14001001;
  for (const auto& [id, strike] : {std::pair{sleeper, strikeOfSleeper}, {ringmaster, strikeOfRingmaster}}) {
    Add(id);
    const auto isStrike = [strike = strike](const auto& bullet) { return bullet->IDType == strike; };
    bool wasStrikeThere = false, isHurt = false;             // a strike is gone in the frame in which it hits
    for (int frame = 0; frame < 1200 && !isHurt; ++frame) {  // for 80 s at most
      HealAndStep();
      isHurt = wasStrikeThere && run.Hero().HPValue() < run.Hero().HPMaxValue();
      wasStrikeThere = std::ranges::any_of(run.World().BulletList, isStrike);
    }
    EXPECT_TRUE(isHurt) << id;
    Clear();
  }
}

TEST_F(MonstersTest, AChaserComesNear) {
  const auto monster = Add(chaser);
  EXPECT_TRUE(run.StepUntil([&] { return Distance(*monster, run.Hero()) < 1; }));
}

TEST_F(MonstersTest, ASpitterHurtsTheHeroFromAfar) {
  const auto monster = Add(spitter);
  const int64_t healthy = run.Hero().HPValue();
  ASSERT_TRUE(run.StepUntil([&] { return run.Hero().HPValue() < healthy; }));
  EXPECT_GT(Distance(*monster, run.Hero()), 2);
}

// --- leaps

struct LeapsTest : MonstersTest {
  static bool IsInTheAir(const Entity& monster) { return monster.Position().y > 0; }
  // Waits until the monster has leapt and landed. Returns the greatest height of the leap.
  FP WaitForLeap(const Entity& monster) {
    FP highest;
    EXPECT_TRUE(run.StepUntil([&] {
      highest = Max(highest, monster.Position().y);
      return highest > 0 && !IsInTheAir(monster);
    }));
    return highest;
  }
};

TEST_F(LeapsTest, AHopperLeapsOntoTheHeroAndStrikes) {
  const auto monster = Add(hopper);
  EXPECT_NEAR(WaitForLeap(*monster).ToFloat(), 3, 0.5);
  EXPECT_LT(Distance(*monster, run.Hero()), 1);
  EXPECT_EQ(State(*monster), "AttackPrev");
}

TEST_F(LeapsTest, ALeapingMonsterLandsWhenItIsStunnedAndStaysThere) {
  const auto monster = Add(hopper);
  ASSERT_TRUE(run.StepUntil([&] { return IsInTheAir(*monster); }));
  LevelRun::Stun(*monster);
  EXPECT_FALSE(IsInTheAir(*monster));
  EXPECT_FALSE(run.StepUntil([&] { return IsInTheAir(*monster); }, 7s));
  LevelRun::EndStun(*monster);
  EXPECT_TRUE(run.StepUntil([&] { return IsInTheAir(*monster); }));
}

TEST_F(LeapsTest, ALeapingMonsterStillLandsWhenItsTargetDies) {
  const auto monster = Add(hopper);
  ASSERT_TRUE(run.StepUntil([&] { return IsInTheAir(*monster); }));
  run.Hero().SetIsDead(true);
  run.Step(1s);
  EXPECT_FALSE(IsInTheAir(*monster));
}

TEST_F(LeapsTest, AMonsterShowsItsWindUpBeforeEachLeap) {
  constexpr int jumper = 101107;  // leaps about the room
  const auto monster = Add(jumper);
  for (int leap = 0; leap < 3; ++leap) {
    const auto windsUp = [&] { return State(*monster) == "Skill"; };
    ASSERT_TRUE(run.StepUntil([&] { return windsUp() || IsInTheAir(*monster); }));
    EXPECT_TRUE(windsUp() && !IsInTheAir(*monster)) << leap;
    WaitForLeap(*monster);
    ASSERT_TRUE(run.StepUntil([&] { return !windsUp(); }));
  }
}

// A monster leaves its weapons where it dies, and heroes can't jump for them.
TEST_F(LeapsTest, AMonsterFallsToTheGroundWhenItDiesInALeap) {
  const auto monster = Add(hopper);
  ASSERT_TRUE(run.StepUntil([&] { return IsInTheAir(*monster); }));
  LevelRun::Kill(*monster);
  run.Step(3);
  EXPECT_EQ(monster->Position().y, 0);
}

TEST_F(LeapsTest, AMonsterThatABossHasLetOutLeapsOntoItsTarget) {
  run.Hero().SetPosition({5, 0, -14});
  for (const int id : {offshoot, ringmaster}) {
    SCOPED_TRACE(id);
    const auto monster = Add(id, {2, 0, -18});
    monster->ActionMode = letOutByBoss;
    EXPECT_NEAR(WaitForLeap(*monster).ToFloat(), 3, 0.6);
    EXPECT_NEAR(Distance(*monster, run.Hero()).ToFloat(), 0, 0.4);
    EXPECT_FALSE(monster->ableToMoveVertical);  // from then on, it walks on the ground
    monster->DisposeAll();
  }
}

TEST_F(LeapsTest, AFannerThatABossHasLetOutLeapsStraightAheadOfTheBoss) {
  constexpr int fanner = 120008;
  const auto boss = Add(conjurer, {3, 0, -16});
  boss->BehaviorTree = nullptr;
  boss->AttackCtrl->RotateHero(90);  // towards +x
  Hall().entities.push_back(boss);   // makes it the boss of this room
  const auto part = Add(fanner, boss->Position());
  part->SetHide(true);  // until it leaps
  part->ActionMode = letOutByBoss;
  EXPECT_GT(WaitForLeap(*part), 2);
  EXPECT_TRUE(part->IsActive);
  EXPECT_GT(part->Position().x, 4);
  EXPECT_NEAR(part->Position().z.ToFloat(), -16, 0.01);
  EXPECT_EQ(part->transform->GetRotation(), boss->transform->GetRotation());
  EXPECT_FALSE(run.StepUntil([&] { return IsInTheAir(*part); }, 2s));  // it fights now, and doesn't leap again
}

// --- targets and lures

TEST_F(MonstersTest, AMonsterShowsNoAttackWithoutATarget) {
  for (const int id : {curver, avenger}) {
    SCOPED_TRACE(id);
    const auto monster = Add(id);
    const auto attacks = [&] { return State(*monster) == "AttackPrev"; };
    run.Hero().IsInvisible = true;
    EXPECT_FALSE(run.StepUntil(attacks, 7s));
    run.Hero().IsInvisible = false;
    EXPECT_TRUE(run.StepUntil(attacks, 7s));
    monster->DisposeAll();
  }
}

TEST_F(MonstersTest, AMonsterStaysAtALureUntilTheLureEnds) {
  const auto monster = Add(chaser);
  run.Step(2s);  // it chases the hero
  monster->SetHatred(lure, noEffect);
  monster->SetHatred(lure, noEffect);  // a second lure. The monster still finds back to its own tree
  const auto isAtLure = [&] { return monster->Position().DistanceTo(lure) < 1.5_fp; };
  ASSERT_TRUE(run.StepUntil(isAtLure));
  run.Step(2s);
  EXPECT_TRUE(isAtLure());
  monster->CancelHatred();
  EXPECT_TRUE(run.StepUntil([&] { return Distance(*monster, run.Hero()) < 1; }));
}

TEST_F(MonstersTest, AMonsterFiresItsLastRingWhenItDiesAtALure) {
  constexpr int stamper = 140011, lastRing = 14001103;  // a ring of ten bullets
  const auto monster = Add(stamper);
  HealAndStep(1.3s);  // its first rest is over
  monster->SetHatred(lure, noEffect);
  LevelRun::Kill(*monster);
  monster->CancelHatred();  // the lure ends before the dead monster acts again
  EXPECT_EQ(CountShots(*monster, lastRing, 0.3s), 10u);
}

// --- the conjurer, a boss that vanishes: it is lifted high above the room, and comes down somewhere else

struct ConjurerTest : MonstersTest {
  const Ref<MonsterEntity> boss = Add(conjurer);
  bool IsAbove() const { return boss->Position().y > 50; }
  // The boss draws its skills at random, so it may fight for some minutes before it vanishes.
  bool WaitUntilItVanishes() {
    const auto healAndLook = [&] {
      run.Hero().SetHPValue(run.Hero().HPMaxValue());
      return IsAbove();
    };
    return run.StepUntil(healAndLook, 330s);
  }
};

TEST_F(ConjurerTest, ABossUsesTheSameFlashesEachTimeItVanishes) {
  const auto waitUntilItHasVanishedAndComeBack = [&] {
    ASSERT_TRUE(WaitUntilItVanishes());
    ASSERT_TRUE(run.StepUntil([&] { return !IsAbove(); }));
  };
  const auto flashes = [&] {
    std::set<int> ids;
    for (EffectEntity* const effect : run.World().GetEntities<PureEffectEntity>()) ids.insert(effect->ID);
    return ids;
  };
  waitUntilItHasVanishedAndComeBack();
  const auto first = flashes();
  EXPECT_GE(first.size(), 2u);  // one for each place
  EXPECT_LE(first.size(), 3u);
  for (int i = 0; i < 3; ++i) {
    waitUntilItHasVanishedAndComeBack();
    EXPECT_EQ(flashes(), first);
  }
}

// Otherwise the player could see the boss high above the room.
TEST_F(ConjurerTest, AVanishingBossIsHiddenBeforeItIsLifted) {
  static bool isVisible, wasVisibleAbove;
  isVisible = true, wasVisibleAbove = false;
  onPosted = [](const BaseEvent& event) {  // in the order in which the boss's view gets the events
    if (event.EventKey() == LMEvent_ViewSetActive::Key) isVisible = event.As<LMEvent_ViewSetActive>().Active;
    if (event.EventKey() == LMEvent_ForceToUpdateViewTransform::Key)
      wasVisibleAbove |= isVisible && event.As<LMEvent_ForceToUpdateViewTransform>().position.y > 50;
  };
  EXPECT_TRUE(WaitUntilItVanishes());
  onPosted = nullptr;
  EXPECT_FALSE(isVisible);
  EXPECT_FALSE(wasVisibleAbove);
}

TEST_F(ConjurerTest, AVanishedBossIsOnTheGroundAgainWhenItDies) {
  ASSERT_TRUE(WaitUntilItVanishes());
  EXPECT_FALSE(boss->IsActive);
  LevelRun::Kill(*boss);
  run.Step(600ms);
  EXPECT_EQ(boss->Position().y, 0);
  EXPECT_TRUE(boss->IsActive);
}

// --- bullets of bosses

// Each bullet of the ring circles around the boss for a second. Then the ring flies off to where the hero stood at the
// shot, and widens.
TEST_F(MonstersTest, ARingOfBulletsSpinsAndThenFliesOffAndWidens) {
  constexpr int spinningRing = 15000601;
  const TSVector hero{2, 0, -13}, place{5, 0, -16};
  run.Hero().SetPosition(hero);
  const auto shooter = Add(dummy, place);
  shooter->ChangeWeapon(spinningRing);
  auto& weapon = shooter->Weapon->BulletCreater();
  const auto right = weapon.CreateBulletOne({1, 0, 0}), left = weapon.CreateBulletOne({-1, 0, 0});
  const auto middle = [&] { return (left->Position() + right->Position()) / 2; };
  const auto fromMiddle = [&] { return right->Position() - middle(); };

  HealAndStep(8);  // the bullets have come to their places
  const TSVector before = fromMiddle();
  EXPECT_NEAR(before.Length().ToFloat(), 1.5, 0.02);
  HealAndStep(9);  // a quarter of a turn: 10 degrees in each frame
  EXPECT_NEAR(fromMiddle().Dot(before).ToFloat(), 0, 0.01);
  EXPECT_NEAR(fromMiddle().Length().ToFloat(), 1.5, 0.02);
  EXPECT_LT(middle().DistanceTo(place), 0.1_fp);

  run.Hero().SetPosition({8, 0, -13});  // the ring still flies to his old place
  HealAndStep(6);                       // it flies by then
  const TSVector middleBefore = middle();
  const FP radius = fromMiddle().Length();
  HealAndStep();
  EXPECT_NEAR((middle() - middleBefore).Dot((hero - place).Normalized()).ToFloat(), 1, 0.01);  // m a frame
  EXPECT_NEAR((fromMiddle().Length() - radius).ToFloat(), 0.2, 0.01);
}

// Other monsters are on the side of the boss. Helpers are on that of the hero, and shield him.
TEST_F(MonstersTest, BulletsOfABossHurtOnlyHeroesAndFlyThroughMonsters) {
  constexpr int bulletOfBoss = 1500060301, stoneObject = 10200;
  const auto shooter = Add(dummy), monster = Add(dummy), helper = Add(dummy);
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

// --- weapons

TEST_F(MonstersTest, AMonsterFiresNothingWithoutAWeapon) {
  const auto monster = Add(hopper);
  monster->BehaviorTree = nullptr;
  constexpr int noWeapon = 0;
  for (const int weapon : {noWeapon, monster->RowWeapon()}) {
    monster->ChangeWeapon(weapon);
    monster->WeaponAttack();
    EXPECT_EQ(run.World().BulletList.empty(), weapon == noWeapon);
  }
}

// Some debuffs take their damage from this weapon, also before the first attack. The trees of these monsters take it
// themselves. Others need no weapon before they attack.
TEST_F(MonstersTest, AMonsterHasTheWeaponOfItsRowFromTheStart) {
  for (const int id :
       {110019, 110020, 110021, 110022, 110023, 110029, 110030, 110031, 120003, 120004, 120017, 120018, 120021,
        120029, 120030, 120031, 130015, 130016, 130017, 130018, 130024, 140001, 140002, 140009, 140010, 140012}) {
    SCOPED_TRACE(id);
    const auto monster = Add(id);
    ASSERT_TRUE(monster->Weapon);
    EXPECT_EQ(monster->Weapon->DataMgr().BulletID, CDTMgr::Instance().DT_Character_Char.GetItemByID(id)->iWeaponID);
    Clear();
  }
}

TEST_F(MonstersTest, AVolleyComesFromItsOwnWeaponWhateverTheMonsterHasInItsHand) {
  constexpr int loader = 110017, itsWeapon = 11001701, anotherWeapon = 15000602;
  const auto monster = Add(loader);
  monster->ChangeWeapon(anotherWeapon);
  EXPECT_THAT(WaitForShots(*monster, itsWeapon, 3), SizeIs(3));
}

// --- others

TEST_F(MonstersTest, DeadMonstersAreRemovedWhetherTheyDieBeforeOrAfterTheHero) {
  const auto diesBefore = Add(chaser), diesAfter = Add(spitter);
  LevelRun::Kill(*diesBefore);
  run.Hero().SetIsDead(true);
  run.Step(2s);
  LevelRun::Kill(*diesAfter);
  EXPECT_TRUE(run.StepUntil([&] { return diesBefore->IsDisposed() && diesAfter->IsDisposed(); }, 7s));
}

// A monster that is stuck at a rock on its way to the hero is put on the next cell of its path. Then it has to wait for
// 0.25 s before this can happen again. A monster that is pushed against a rock while it rests stays there, so this must
// not start the wait: the first frame of its walk already frees it.
TEST_F(GreatHall, AMonsterThatWasStuckDuringItsRestIsFreedWithItsFirstStep) {
  constexpr int spouter = 110027, beamer = 110028, scorcher = 120025, drummer = 120026, poisoner = 120027,
                phantom = 120028;
  constexpr int maxFrames = 1000;
  const TSVector middle = Hall().GetRoomCenterWorldPos();
  for (const int id : {spouter, beamer, scorcher, drummer, poisoner, phantom}) {
    const auto monster = Add(id, middle + TSVector{2, 0, 0});
    // The hero hits it once. So it also attacks him when he is far away.
    constexpr int64_t hpChange = -1;
    monster->DispatchEvent(EntityEvent::Hitted, 0, {Ref<Entity>(&run.Hero()), hpChange});
    HealAndStep(10s);  // it has attacked at least once
    const auto stepWithHeroFarAway = [&] {
      const TSVector fromMiddle = monster->Position() - middle;
      const TSVector farthestCorner{fromMiddle.x > 0 ? -8 : 8, 0, fromMiddle.z > 0 ? -7 : 7};
      if (!monster->GetMoving()) run.Hero().SetPosition(middle + farthestCorner);
      HealAndStep();
    };
    const auto isFreedFromRock = [&] {
      const TSVector before = monster->Position();
      monster->DispatchEvent(EntityEvent::MoveIsBlocked, 0);  // as if it stood at a rock
      return monster->Position() != before;
    };

    // The monster begins to rest. It rests for a second before and after each attack, and never stands as long
    // otherwise.
    constexpr int longPause = 12;  // frames
    int pause = 0;
    for (int frame = 0; frame < maxFrames && pause < longPause; ++frame) {
      stepWithHeroFarAway();
      pause = monster->GetMoving() ? 0 : pause + 1;
    }
    // From here on, it is at a rock in each frame.
    int walkFrames = 0;  // of its last walk. After an attack, it wanders about before it walks to the hero
    bool isFreed = isFreedFromRock();
    for (int frame = 0; frame < maxFrames && !isFreed; ++frame) {
      const TSVector before = monster->Position();
      stepWithHeroFarAway();
      walkFrames = monster->GetMoving() ? walkFrames + 1 : 0;
      const bool hasJumped = monster->Position().DistanceTo(before) > 0.3_fp;  // a real rock was in its way
      isFreed = hasJumped || isFreedFromRock();
    }
    EXPECT_TRUE(isFreed) << id;
    EXPECT_EQ(walkFrames, 1) << id;
    monster->DisposeAll();
  }
}

TEST_F(MonstersTest, ASquareOfBulletsTurnsAroundItsMiddle) {
  run.Hero().SetPosition({1, 0, -13});
  constexpr int squareJuggler = 120011;  // fires a bullet with four others around it
  Add(squareJuggler, {5, 0, -17});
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
