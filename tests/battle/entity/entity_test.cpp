// Living entities: hits, pushes, moves, followers and deaths. In the first room of the small level, where nobody
// fights.
//
// Waits and time limits are rounded up to whole logic frames of 66 ms: 3.9 s are 60 frames, and 600 ms are 10.
#include "battle/entity/entity.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "battle/ai/patterns/summons.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_walk.h"
#include "battle/entity/animator.h"
#include "battle/entity/assist_entity.h"
#include "battle/entity/boss_part.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/battle_data.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "shell/app/layers.h"
#include "shell/events/effects.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "support/level_run.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

constexpr int dummy = 119999;     // a monster with 50 HP that does nothing
constexpr int idol = 150999;      // a boss with 500 HP that does nothing
constexpr int conjurer = 150006;  // a boss who rages if he has less than 30 % of his HP

const int oneSecond = FramesOf(1s), threeSeconds = FramesOf(3s), fiveSeconds = FramesOf(5s);  // logic frames

class LivingEntity : public testing::Test {
 protected:
  LivingEntity() { run.Step(3.9s); }  // the hero has appeared

  Ref<MonsterEntity> AddMonster(int id = dummy, TSVector position = {6, 0, -5}) {
    return run.World().CreateEntity<MonsterEntity>(id, position, Rotation::identity);
  }
  void Hit(Entity& target, int damage, FP pushSpeed = 0) {  // by the hero. pushSpeed: units a second
    target.BeHit({.src = run.Hero().Body(), .num = damage, .backRatio = pushSpeed, .bNeedFight = false});
  }
  void HitIfTheRoomFights(Entity& target, int damage) {  // the room doesn't fight
    target.BeHit({.src = run.Hero().Body(), .num = damage, .bNeedFight = true});
  }
  std::vector<int> TakeShownNumbers() {  // the numbers over the heads since the last call
    run.Step();
    std::vector<int> numbers;
    for (const auto& event : run.Take<LMEvent_EnityBeHit>()) numbers.push_back(event.Num);
    return numbers;
  }
  int CountUnbindings(const BaseEntity& entity) {
    int times = 0;
    for (const auto& event : run.Take<LMEvent_UnBindView>()) times += event.EntityID == entity.ID;
    return times;
  }
  static std::string State(const Entity& entity) { return std::string(entity.AnimComp->AniFSMMachine->CurStateName()); }

  LevelRun run;
};

TEST_F(LivingEntity, AHeroWalksAwayFromAMonsterThatAppearsOnHim) {
  const auto monster = AddMonster(conjurer);
  monster->BehaviorTree = nullptr;                                               // it stands still
  const TSVector2 pastTheMonster = {-0.001_fp, 1}, towardsTheMonster = {-1, 1};  // the monster is on his left
  for (const TSVector2 direction : {pastTheMonster, towardsTheMonster}) {
    run.stick = {};
    run.Hero().SetPosition(monster->Position() + TSVector{0.6_fp, 0, 0});  // inside of its body
    run.Step();
    run.stick = direction;
    run.Step(600ms);
    EXPECT_GT(run.Hero().Position().DistanceTo(monster->Position()), 1);
  }
}

// --- hits

TEST_F(LivingEntity, AMonsterLosesHpByHitsUntilItDies) {
  const auto monster = AddMonster();
  HitIfTheRoomFights(*monster, 20);
  EXPECT_EQ(monster->HPValue(), 50);
  EXPECT_THAT(TakeShownNumbers(), IsEmpty());
  Hit(*monster, 20);
  EXPECT_EQ(monster->HPValue(), 30);
  EXPECT_EQ(monster->HittedSrc.Get(), &run.Hero());
  Hit(*monster, 45);
  EXPECT_EQ(monster->HPValue(), 0);
  EXPECT_TRUE(monster->IsDead());
  Hit(*monster, 5);                                        // has no effect on a dead monster
  EXPECT_THAT(TakeShownNumbers(), ElementsAre(-20, -30));  // it had only 30 left for the hit of 45
}

TEST_F(LivingEntity, AHugeHitKillsAlsoIfTheTargetTakesMoreDamage) {
  const auto monster = AddMonster();
  constexpr int64_t halfMore = 5000;  // ten-thousandths
  monster->DataEntity->attribute->BeHitAddPercent.AddValuePercent(halfMore);
  Hit(*monster, 1579388472);  // half more is too much for an int
  EXPECT_TRUE(monster->IsDead());
}

TEST_F(LivingEntity, AHeroWhoWasHealedBeyondHisMaximumTakesNoDamageFromOneHit) {
  Player& hero = run.Hero();
  CEntityData& data = *hero.DataEntity;
  data.CurrentShield = 0;
  data.ShieldOverData = std::make_shared<OverShieldData>();
  data.ShieldOverData->MaxNum = 1;  // layers of the over-shield
  const int64_t full = hero.HPMaxValue();
  for (int heal = 0; heal < 2; ++heal) hero.BeHitAdd({.num = 30, .atkType = EAttackType::Add});  // he has full HP
  EXPECT_EQ(data.CurOverShieldNum, 1);
  Hit(hero, 40);
  EXPECT_EQ(hero.HPValue(), full);
  HitIfTheRoomFights(hero, 40);  // heroes are hurt without a fight, too
  EXPECT_EQ(hero.HPValue(), full - 40);
  hero.IsInvincible = true;
  Hit(hero, 40);
  EXPECT_THAT(TakeShownNumbers(), ElementsAre(30, 30, 0, -40, 0));  // two heals, and three hits
}

TEST_F(LivingEntity, AHitPushesMonstersForSixFramesAndHoldsBossesAsLong) {
  constexpr int pushSpeed = 3;
  const auto monster = AddMonster(), boss = AddMonster(idol, {6, 0, -6});
  run.Step(3);
  const TSVector monsterStart = monster->Position(), bossStart = boss->Position();
  Hit(*monster, 1, pushSpeed);
  Hit(*boss, 1, pushSpeed);
  run.Step(6);
  const TSVector monsterEnd = monster->Position();
  EXPECT_NEAR(monsterEnd.DistanceTo(monsterStart).ToFloat(), 6 * pushSpeed * 0.066, 0.001);  // a frame has 0.066 s
  EXPECT_FALSE(monster->AllowMove() || boss->AllowMove());
  run.Step();
  EXPECT_TRUE(monster->AllowMove() && boss->AllowMove());
  EXPECT_EQ(monster->Position(), monsterEnd);
  EXPECT_EQ(boss->Position(), bossStart);
}

TEST_F(LivingEntity, ABlastWithoutASourceDoesNotEndAPush) {
  constexpr int pushSpeed = 3;
  const auto monster = AddMonster(), boss = AddMonster(idol, {6, 0, -6});
  run.Step(3);
  const TSVector start = monster->Position();
  for (Entity* const target : {static_cast<Entity*>(monster.Get()), static_cast<Entity*>(boss.Get())}) {
    Hit(*target, 1, pushSpeed);
    run.Step(2);
    target->BeHit({.num = 1, .backRatio = pushSpeed, .bNeedFight = false});  // as by a bomb
  }
  run.Step(6);
  EXPECT_NEAR(monster->Position().DistanceTo(start).ToFloat(), 6 * pushSpeed * 0.066, 0.001);  // six frames
  EXPECT_TRUE(monster->AllowMove() && boss->AllowMove());
}

TEST_F(LivingEntity, ABulletBreaksOffTheWindUpOfAMonsterAndOtherHitsDoNot) {
  const auto monster = AddMonster();
  run.Step(3);
  monster->AnimComp->ForceState("Prepare");
  Hit(*monster, 1);
  EXPECT_EQ(State(*monster), "Prepare");
  monster->SetHitted(nullptr);  // by a bullet
  EXPECT_EQ(State(*monster), "Hitted");
}

// --- moves

TEST_F(LivingEntity, AHeroWalksAgainWhenAllReasonsToStayHaveEnded) {
  Player& hero = run.Hero();
  hero.BlockMove(BlockReason::Dialog);
  hero.SetFlashShow(false, 1);  // he vanishes for a second
  Hit(hero, 1, 3);              // heroes aren't pushed
  for (const char* const state : {"AttackPrev", "AttackEnd", "Skill", "Idle"}) hero.AnimComp->ForceState(state);
  hero.UnblockMove(BlockReason::Dialog);
  EXPECT_FALSE(hero.AllowMove());
  run.Step(oneSecond + 1);
  EXPECT_TRUE(hero.AllowMove());
}

TEST_F(LivingEntity, AGuidedMoveEndsOneStepBeforeItsGoal) {
  const auto monster = AddMonster();
  const TSVector start = monster->Position();
  int arrivals = 0;
  monster->GuideMove({0, 0, 2}, 10 * LogicFrameDeltaFP, [&] { ++arrivals; });  // ten steps of 0.2
  run.Step(750ms);
  EXPECT_NEAR((monster->Position() - start).z.ToFloat(), 9 * 0.2, 0.001);
  EXPECT_EQ(arrivals, 1);
}

TEST_F(LivingEntity, AHeroAppearsAfterASecondEvenIfHeDiesMeanwhile) {
  Player& hero = run.Hero();
  hero.SetFlashShow(true, 1);  // in a second
  EXPECT_FALSE(hero.AllowMove() || hero.IsActive);
  hero.MarkDead();
  run.Step(1.4s);  // his body appears 0.2 s after the flash
  EXPECT_TRUE(hero.AllowMove() && hero.IsActive);
}

TEST_F(LivingEntity, AMonsterChangesItsSpeedInTheMiddleOfAWalk) {
  const auto monster = AddMonster();
  CWalkCtrl& walk = *monster->WalkCtrl;
  JoyData stick{.name = "AttackJoy", ._moveDirection = {1, 0, 0}};
  constexpr bool turns = false;
  walk.AIMoveStart(stick);
  EXPECT_FALSE(walk.GetMoving());  // it is the wrong stick
  stick.name = "MoveJoy";
  walk.AIMoveStart(stick);
  walk.AIMoving(stick, turns);
  EXPECT_EQ(walk.GetMoveDirection(), (TSVector{5, 0, 0}));
  monster->DataEntity->ExcuteAttributes("MoveSpeed", 100);  // hundredths
  EXPECT_EQ(walk.GetMoveDirection(), (TSVector{6, 0, 0}));
  walk.AIMoveEnd(stick);
  run.Step(2);
  EXPECT_FALSE(monster->GetMoving());
}

// --- weapon, target, events

TEST_F(LivingEntity, AWeaponAddsItsAttackSpeedOnceHoweverOftenItIsTaken) {
  constexpr int fastWeapon = 8881, hopper = 100101;
  AddToSampleGame(R"(
[Weapon_weapon]
iWeaponID  sAttackSpeed
8881       0.5
)");
  const auto monster = AddMonster(hopper);
  const AniFSMState& windUp = *monster->AnimComp->AniFSMMachine->GetState("AttackPrev");
  const FP speedBefore = windUp.Speed();
  monster->InitWeapon(fastWeapon);
  const FP speedWithWeapon = windUp.Speed();
  EXPECT_GT(speedWithWeapon, speedBefore);
  for (int i = 0; i < 3; ++i) monster->InitWeapon(fastWeapon);
  EXPECT_EQ(windUp.Speed(), speedWithWeapon);
  for (const int change : {1, -1}) monster->DataEntity->UpdateDizzy(change);  // a stun begins and ends
  EXPECT_EQ(windUp.Speed(), speedWithWeapon);
}

TEST_F(LivingEntity, AMonsterHasNoTargetWhileTheHeroIsInvisible) {
  const auto monster = AddMonster();
  Player& hero = run.Hero();
  ASSERT_EQ(monster->AttackTarget(), &hero);
  hero.SetInvisible();
  for (int search = 0; search < 3; ++search) EXPECT_EQ(monster->AttackTarget(), nullptr);
  hero.ResumeVisible();
  EXPECT_EQ(monster->AttackTarget(), &hero);
}

TEST_F(LivingEntity, AMonsterGetsAnEventWhenItTouchesAWall) {
  struct WallListener : Object {
    void OnCollision(const std::string&, int, const EventArgs& args) {
      const auto* const other = args.at(0).Entity<LogicGo>();
      wallCount += other && other->Layer() == CLayerMgr::MapOutWall;
    }
    int wallCount = 0;
  };
  const auto monster = AddMonster(dummy, {5, 0, -4});
  const auto listener = Make<WallListener>();
  monster->AddEvent(EntityEvent::Entity_OnCustomCollisionEnter, {listener.Get(), &WallListener::OnCollision});
  run.Step(2);
  EXPECT_EQ(listener->wallCount, 0);
  monster->SetPosition({5, 0, -1.6_fp});  // at the upper wall
  run.Step(2);
  EXPECT_GT(listener->wallCount, 0);
}

TEST_F(LivingEntity, AMonsterStillFindsItsRoomAfterAnotherOneHasDied) {
  const auto monster = AddMonster(), victim = AddMonster();
  constexpr int hall = 1;
  Hit(*victim, 99);                   // stops listening to CreateRoomOver, for itself alone
  monster->SetPosition({5, 0, -16});  // in the hall
  GameMgr::DispatchEvent(QVMapEvent::CreateRoomOver, 0);
  EXPECT_EQ(monster->RoomIndex, hall);
}

// --- view

TEST_F(LivingEntity, AViewLearnsWhatHappenedBeforeItWasBound) {
  const auto hidden = AddMonster(), disposed = AddMonster();
  run.Take<LMEvent_ViewSetActive>();
  hidden->SetActive(false);
  disposed->DisposeAll();
  EXPECT_FALSE(hidden->IsActive);  // at once: views come at another time on each device
  EXPECT_THAT(run.Take<LMEvent_ViewSetActive>(), IsEmpty());
  EXPECT_EQ(CountUnbindings(*disposed), 0);
  run.Step(3);  // the views are bound
  EXPECT_THAT(run.Take<LMEvent_ViewSetActive>(), SizeIs(1));
  EXPECT_EQ(CountUnbindings(*disposed), 1);
}

TEST_F(LivingEntity, AMonsterReturnsToItsLayerAfterItWasHiddenTwice) {
  const auto monster = AddMonster();
  monster->SetHide(false);
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Monster);
  monster->SetHide(true);
  monster->SetHide(true);
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Hide);
  monster->SetHide(false);
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Monster);
}

// --- endings

TEST_F(LivingEntity, FollowersEndOnceWithTheirEntity) {
  const auto a = AddMonster(), b = AddMonster(), survivor = AddMonster();
  run.Step(3);
  a->AddFollowEntity(*b);
  b->AddFollowEntity(*a);  // in a circle
  a->AddFollowEntity(*survivor);
  survivor->EndWithHost = false;
  run.Take<LMEvent_UnBindView>();
  run.Take<LMEvent_AniStop>();
  a->RemoveFromWorld();
  run.Step(2.6s);  // more than the 2 s after which followers end
  EXPECT_TRUE(a->IsDisposed() && b->IsDisposed());
  EXPECT_FALSE(survivor->IsDisposed());
  EXPECT_THAT(run.Take<LMEvent_UnBindView>(), SizeIs(2));
  EXPECT_THAT(run.Take<LMEvent_AniStop>(), IsEmpty());  // their views have gone
  EXPECT_EQ(run.World().GetEntityByID(b->ID), nullptr);
}

TEST_F(LivingEntity, ADashEndsWhenItsMonsterIsDisposed) {
  const auto monster = AddMonster();
  const auto dash = Make<DashingWeapon>();
  monster->Weapon = dash;
  dash->delaytime = 0;
  dash->updatetime = 1;  // s
  dash->Initialize(*monster, 0);
  dash->DataMgr().ActionData.Act_FightStart();  // the wind-up, during which the monster dashes
  const TSVector start = monster->Position();
  run.Step(5);
  const TSVector end = monster->Position();
  EXPECT_NE(end, start);
  monster->DisposeAll();
  run.Step(5);
  EXPECT_EQ(monster->Position(), end);
}

TEST_F(LivingEntity, ALivingHelperFollowsItsHeroIntoTheNextRoom) {
  Player& hero = run.Hero();
  const auto addHelper = [&] {
    return run.World().CreateEntity<AssistCalledEntity>(dummy, {6, 0, -5}, Rotation::identity, &hero);
  };
  const auto helper = addHelper(), deadHelper = addHelper();
  run.Step(3);
  Hit(*deadHelper, 99);
  run.Step(2);
  const TSVector start = helper->Position(), grave = deadHelper->Position();
  constexpr int archer = 1001;
  const auto otherHero = run.World().CreateEntity<Player>(archer, {5, 0, -5}, {});
  run.Map().DispatchEvent(QVMapEvent::EnterNewRoom, 0, {otherHero});
  EXPECT_EQ(helper->Position(), start);
  run.Map().DispatchEvent(QVMapEvent::EnterNewRoom, 0, {Ref(&hero)});
  EXPECT_EQ(helper->Position(), hero.Position());
  EXPECT_EQ(deadHelper->Position(), grave);
}

TEST_F(LivingEntity, ASummonedMonsterIsSubtractedOnceWhetherItLeavesOrDies) {
  const auto summoner = AddMonster(), leaver = AddMonster(), victim = AddMonster();
  summoner->CallManager->RegisterCalldata({.IDCall = dummy, .CurNumAlive = 3});  // these two, and another one
  leaver->SetParent(summoner.Get());
  victim->SetParent(summoner.Get());
  run.Step(3);
  leaver->Disappear();
  EXPECT_TRUE(leaver->IsDisposed());
  run.Step(3);
  EXPECT_EQ(run.Hero().BattleData().KillMonsterCount, 0);
  Hit(*victim, 99);
  ASSERT_TRUE(run.StepUntil([&] { return victim->IsDisposed(); }));
  EXPECT_EQ(run.Hero().BattleData().KillMonsterCount, 1);
  EXPECT_EQ(summoner->CallManager->GetCalldata(0)->CurNumAlive, 1);
}

// --- bosses

TEST_F(LivingEntity, ABossDiesInASceneOfFiveSeconds) {
  const auto boss = AddMonster(idol);
  run.Step(3);
  run.Take<LMEvent_EntityPlayEff>();
  Hit(*boss, 999);
  EXPECT_TRUE(run.World().PauseAction());
  run.Step(oneSecond);
  const auto effects = run.Take<LMEvent_EntityPlayEff>();
  ASSERT_THAT(effects, SizeIs(1));
  EXPECT_EQ(effects[0].fxID, MonsterEntity::FXID_BOMB);
  run.Step(threeSeconds - oneSecond - 1);
  EXPECT_NE(State(*boss), "Dead");
  run.Step();
  EXPECT_EQ(State(*boss), "Dead");
  run.Step(fiveSeconds - threeSeconds - 1);
  EXPECT_TRUE(run.World().PauseAction());
  run.Step();
  EXPECT_FALSE(run.World().PauseAction());
  ASSERT_TRUE(run.StepUntil([&] { return boss->IsDisposed(); }, 3.9s));
}

// Monsters that he has summoned stand still, too. Heroes can't evade, so nothing hurts them.
TEST_F(LivingEntity, NobodyWalksOrIsHurtWhileABossDies) {
  const auto boss = AddMonster(idol), walker = AddMonster(dummy, {4, 0, -4});
  run.Step(3);
  constexpr bool turns = false;
  walker->WalkCtrl->AIMoveStart({.name = "MoveJoy"});
  walker->WalkCtrl->AIMoving({.name = "MoveJoy", ._moveDirection = {1, 0, 0}}, turns);
  Hit(*boss, 999);
  const TSVector place = walker->Position();
  const int64_t hp = run.Hero().HPValue();
  run.Step(600ms);
  run.World().SendHit_Skill(&run.Hero(), -700);
  EXPECT_EQ(walker->Position(), place);
  EXPECT_EQ(run.Hero().HPValue(), hp);
  run.Step(fiveSeconds);
  run.World().SendHit_Skill(&run.Hero(), -700);
  EXPECT_LT(run.Hero().HPValue(), hp);
}

TEST_F(LivingEntity, ThePauseForABossLastsUntilTheLastSceneHasEnded) {
  const auto first = AddMonster(idol), second = AddMonster(idol, {6, 0, -6});
  run.Step(3);
  run.World().ZoomCamera(&run.Hero(), 10, 1, 1);  // a third scene: zoom 10, for 1 s, at normal speed
  Hit(*first, 999);
  run.Step(oneSecond);
  Hit(*second, 999);
  run.World().ResetZoomCamera();
  run.Step(fiveSeconds - 1);
  EXPECT_TRUE(run.World().PauseAction());
  run.Step();
  EXPECT_FALSE(run.World().PauseAction());
}

TEST_F(LivingEntity, TheBarOfABossWhoWasHitBeforeItAppearedIsGoneWhenHeDies) {
  const auto boss = AddMonster(idol);
  run.Step(3);
  Hit(*boss, 1);
  boss->InitBossHP();
  Hit(*boss, 999);
  EXPECT_FALSE(run.Take<LMEvent_ShowBossHP>().back().SetShow);
}

TEST_F(LivingEntity, ABossRagesWhileHeHasLessThanThirtyPercentOfHisHp) {
  const auto boss = AddMonster(conjurer);
  boss->InitBossHP();
  const int percent = int(boss->HPMaxValue() / 100);
  Hit(*boss, 69 * percent);
  EXPECT_FALSE(boss->IsCrazy);
  Hit(*boss, 2 * percent);
  EXPECT_TRUE(boss->IsCrazy);
  boss->ChangeHP(-10 * percent);  // heals
  EXPECT_FALSE(boss->IsCrazy);
}

TEST_F(LivingEntity, AShieldOfABossStaysAheadOfHimAndHealsHimByTheDamageOfEachHit) {
  constexpr int shieldID = 15000705;
  const auto boss = AddMonster(idol);
  const auto made = run.World().CreateEntityByTypeID(shieldID, ETypeEntity::EntityComp, {}, Rotation::identity,
                                                     {.owner = boss.Get()});
  BaseEntity& shield = *made;
  shield.SetActive(false);
  run.Step(500ms);  // the boss has lowered his shield
  shield.SetActive(true);
  run.Step(3);
  EXPECT_EQ(shield.Position(), TSVector());  // raising it takes 0.2 s
  run.Step(2);
  EXPECT_EQ(shield.Position(), boss->Position() + boss->transform->Forward() * 3);  // 3 m ahead

  boss->SetHPValue(100);
  for (int hit = 0; hit < 2; ++hit) {
    dynamic_cast<IAttackable&>(shield).BeHit(GameBattleActType::EBattle_Action_Hitted_Once,
                                             CAttackData{.attack_Before = -250});
  }
  EXPECT_EQ(boss->HPValue(), 500);  // 100 + 2 * 250, up to his maximum

  run.Take<LMEvent_UnBindView>();
  boss->MarkDead();
  run.Step(3);
  EXPECT_EQ(CountUnbindings(shield), 1);
}

}  // namespace
