// Living entities: hits, pushes, moves, followers and deaths. In the first room of the small level, where nobody
// fights.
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

constexpr int dummy = 119999, idol = 150999, conjurer = 150006;

class LivingEntity : public testing::Test {
 protected:
  LivingEntity() { run.Step(60); }  // the hero has appeared

  Ref<MonsterEntity> Add(int id = dummy, TSVector position = {6, 0, -5}) {
    return run.World().CreateEntity<MonsterEntity>(id, position, Rotation::identity);
  }
  void Hit(Entity& target, int num, FP backRatio = 0) {
    target.BeHit({.src = run.Hero().GoLogic.Get(), .num = num, .backRatio = backRatio, .bNeedFight = false});
  }
  void HitIfTheRoomFights(Entity& target, int num) {  // it doesn't
    target.BeHit({.src = run.Hero().GoLogic.Get(), .num = num, .bNeedFight = true});
  }
  std::vector<int> TakeHurtNumbers() {  // the numbers over the heads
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

TEST_F(LivingEntity, LetsAHeroWalkAwayWhenItAppearsOnHim) {
  const auto boss = Add(conjurer);
  boss->BehaviorTree = nullptr;
  for (const TSVector2 across : {TSVector2{-0.001_fp, 1}, TSVector2{-1, 1}}) {
    run.stick = {};
    run.Hero().SetPosition(boss->Position() + TSVector{0.6_fp, 0, 0});
    run.Step();
    run.stick = across;
    run.Step(10);
    EXPECT_GT(run.Hero().Position().DistanceTo(boss->Position()), 1);
  }
}

TEST_F(LivingEntity, LosesHpByHitsUntilItDies) {
  const auto monster = Add();
  HitIfTheRoomFights(*monster, 20);
  EXPECT_EQ(monster->HPValue(), 50);
  EXPECT_THAT(TakeHurtNumbers(), IsEmpty());
  Hit(*monster, 20);
  EXPECT_EQ(monster->HPValue(), 30);
  EXPECT_EQ(monster->HittedSrc.Get(), &run.Hero());
  Hit(*monster, 45);
  EXPECT_EQ(monster->HPValue(), 0);
  EXPECT_TRUE(monster->IsDead());
  Hit(*monster, 5);
  EXPECT_THAT(TakeHurtNumbers(), ElementsAre(-20, -30));

  const auto fragile = Add();
  fragile->DataEntity->attribute->BeHitAddPercent.AddValuePercent(5000);
  Hit(*fragile, 1579388472);  // with the 50 % more, an int would overflow
  EXPECT_TRUE(fragile->IsDead());
}

TEST_F(LivingEntity, TakesNoDamageFromOneHitAfterHealingBeyondItsMaximum) {
  Player& hero = run.Hero();
  CEntityData& data = *hero.DataEntity;
  data.CurrentShield = 0;
  data.ShieldOverData = std::make_shared<OverShieldData>();
  data.ShieldOverData->MaxNum = 1;
  const int64_t full = hero.HPMaxValue();
  for (int i = 0; i < 2; ++i) hero.BeHitAdd({.num = 30, .atkType = EAttackType::Add});
  EXPECT_EQ(data.CurOverShieldNum, 1);
  Hit(hero, 40);
  EXPECT_EQ(hero.HPValue(), full);
  HitIfTheRoomFights(hero, 40);  // heroes are hurt without a fight, too
  EXPECT_EQ(hero.HPValue(), full - 40);
  hero.IsInvincible = true;
  Hit(hero, 40);
  EXPECT_THAT(TakeHurtNumbers(), ElementsAre(30, 30, 0, -40, 0));
}

TEST_F(LivingEntity, IsPushedBackForSixFramesUnlessItIsABoss) {
  const auto monster = Add(), boss = Add(idol, {6, 0, -6});
  run.Step(3);
  const TSVector start = monster->Position(), throne = boss->Position();
  Hit(*monster, 1, 3);
  Hit(*boss, 1, 3);
  run.Step(6);
  const TSVector end = monster->Position();
  EXPECT_NEAR(end.DistanceTo(start).ToFloat(), 6 * 3 * 0.066, 0.001);
  EXPECT_FALSE(monster->AllowMove() || boss->AllowMove());
  run.Step();
  EXPECT_TRUE(monster->AllowMove() && boss->AllowMove());
  EXPECT_EQ(monster->Position(), end);
  EXPECT_EQ(boss->Position(), throne);
}

// The blast of a bomb has no source.
TEST_F(LivingEntity, IsPushedToTheEndWhenABlastWithoutASourceHitsItMeanwhile) {
  const auto monster = Add(), boss = Add(idol, {6, 0, -6});
  run.Step(3);
  const TSVector start = monster->Position();
  for (Entity* const target : {static_cast<Entity*>(monster.Get()), static_cast<Entity*>(boss.Get())}) {
    Hit(*target, 1, 3);
    run.Step(2);
    target->BeHit({.num = 1, .backRatio = 3, .bNeedFight = false});
  }
  run.Step(6);
  EXPECT_NEAR(monster->Position().DistanceTo(start).ToFloat(), 6 * 3 * 0.066, 0.001);
  EXPECT_TRUE(monster->AllowMove() && boss->AllowMove());
}

TEST_F(LivingEntity, WalksOnlyWhenTheLastReasonToStayHasEnded) {
  Player& hero = run.Hero();
  hero.BlockMove(BlockReason::Dialog);
  hero.SetFlashShow(false, 1);
  Hit(hero, 1, 3);
  for (const char* const shot : {"AttackPrev", "AttackEnd", "Skill", "Idle"}) hero.AnimComp->ForceState(shot);
  hero.UnblockMove(BlockReason::Dialog);
  EXPECT_FALSE(hero.AllowMove());
  run.Step(17);
  EXPECT_TRUE(hero.AllowMove());
}

TEST_F(LivingEntity, BreaksOffItsWindUpWhenABulletHits) {
  const auto monster = Add();
  run.Step(3);
  monster->AnimComp->ForceState("Prepare");
  Hit(*monster, 1);
  EXPECT_EQ(State(*monster), "Prepare");
  monster->SetHitted(nullptr);
  EXPECT_EQ(State(*monster), "Hitted");
}

TEST_F(LivingEntity, EndsAGuidedMoveOneStepBeforeItsGoal) {
  const auto monster = Add();
  const TSVector start = monster->Position();
  int arrivals = 0;
  monster->GuideMove({0, 0, 2}, 10 * LogicFrameDeltaFP, [&] { ++arrivals; });
  run.Step(12);
  EXPECT_NEAR((monster->Position() - start).z.ToFloat(), 1.8, 0.001);
  EXPECT_EQ(arrivals, 1);
}

TEST_F(LivingEntity, AppearsEvenIfItDiesMeanwhile) {
  Player& hero = run.Hero();
  hero.SetFlashShow(true, 1);
  EXPECT_FALSE(hero.AllowMove() || hero.IsActive);
  hero.MarkDead();
  run.Step(22);
  EXPECT_TRUE(hero.AllowMove() && hero.IsActive);
}

TEST_F(LivingEntity, ChangesItsSpeedInTheMiddleOfAWalk) {
  const auto monster = Add();
  CWalkCtrl& walk = *monster->WalkCtrl;
  JoyData stick{.name = "AttackJoy", ._moveDirection = {1, 0, 0}};
  walk.AIMoveStart(stick);
  EXPECT_FALSE(walk.GetMoving());
  stick.name = "MoveJoy";
  walk.AIMoveStart(stick);
  walk.AIMoving(stick, false);
  EXPECT_EQ(walk.GetMoveDirection(), (TSVector{5, 0, 0}));
  monster->DataEntity->ExcuteAttributes("MoveSpeed", 100);
  EXPECT_EQ(walk.GetMoveDirection(), (TSVector{6, 0, 0}));
  walk.AIMoveEnd(stick);
  run.Step(2);
  EXPECT_FALSE(monster->GetMoving());
}

TEST_F(LivingEntity, AddsTheSpeedOfItsWeaponOnlyOnce) {
  AddToSampleGame(R"(
[Weapon_weapon]
iWeaponID  sAttackSpeed
8881       0.5
)");
  const auto monster = Add(100101);
  const AniFSMState& windUp = *monster->AnimComp->AniFSMMachine->GetState("AttackPrev");
  const FP bare = windUp.Speed();
  monster->InitWeapon(8881);
  const FP armed = windUp.Speed();
  EXPECT_GT(armed, bare);
  for (int i = 0; i < 3; ++i) monster->InitWeapon(8881);
  EXPECT_EQ(windUp.Speed(), armed);
  for (const int change : {1, -1}) monster->DataEntity->UpdateDizzy(change);
  EXPECT_EQ(windUp.Speed(), armed);
}

TEST_F(LivingEntity, HasNoTargetWhileTheHeroIsInvisible) {
  const auto monster = Add();
  Player& hero = run.Hero();
  ASSERT_EQ(monster->AttackTarget(), &hero);
  hero.SetInvisible();
  for (int look = 0; look < 3; ++look) EXPECT_EQ(monster->AttackTarget(), nullptr);
  hero.ResumeVisible();
  EXPECT_EQ(monster->AttackTarget(), &hero);
}

TEST_F(LivingEntity, GetsAnEventWhenItTouchesAWall) {
  struct WallListener : Object {
    void OnCollision(const std::string&, int, const EventArgs& args) {
      const auto* const other = args.at(0).Entity<LogicGo>();
      walls += other && other->Layer() == CLayerMgr::MapOutWall;
    }
    int walls = 0;
  };
  const auto monster = Add(dummy, {5, 0, -4});
  const auto ear = Make<WallListener>();
  monster->AddEvent(EntityEvent::Entity_OnCustomCollisionEnter, {ear.Get(), &WallListener::OnCollision});
  run.Step(2);
  EXPECT_EQ(ear->walls, 0);
  monster->SetPosition({5, 0, -1.6_fp});
  run.Step(2);
  EXPECT_GT(ear->walls, 0);
}

TEST_F(LivingEntity, FindsItsRoomAfterAnotherMonsterHasDied) {
  const auto stays = Add(), falls = Add();
  Hit(*falls, 99);
  stays->SetPosition({5, 0, -16});
  GameMgr::DispatchEvent(QVMapEvent::CreateRoomOver, 0);
  EXPECT_EQ(stays->RoomIndex, 1);
}

// --- view

TEST_F(LivingEntity, SendsItsViewWhatHappenedBeforeItWasBound) {
  const auto monster = Add(), brief = Add();
  run.Take<LMEvent_ViewSetActive>();
  monster->SetActive(false);
  brief->DisposeAll();
  EXPECT_FALSE(monster->IsActive);  // at once: views come at another time on each device
  EXPECT_THAT(run.Take<LMEvent_ViewSetActive>(), IsEmpty());
  EXPECT_EQ(CountUnbindings(*brief), 0);
  run.Step(3);
  EXPECT_THAT(run.Take<LMEvent_ViewSetActive>(), SizeIs(1));
  EXPECT_EQ(CountUnbindings(*brief), 1);
}

TEST_F(LivingEntity, ReturnsToItsLayerAfterItWasHiddenTwice) {
  const auto monster = Add();
  monster->SetHide(false);
  EXPECT_EQ(monster->GoLogic->Layer(), CLayerMgr::Monster);
  monster->SetHide(true);
  monster->SetHide(true);
  EXPECT_EQ(monster->GoLogic->Layer(), CLayerMgr::Hide);
  monster->SetHide(false);
  EXPECT_EQ(monster->GoLogic->Layer(), CLayerMgr::Monster);
}

// --- endings

TEST_F(LivingEntity, DisposesItsFollowersOnce) {
  const auto a = Add(), b = Add(), stays = Add();
  run.Step(3);
  a->AddFollowEntity(*b);
  b->AddFollowEntity(*a);
  a->AddFollowEntity(*stays);
  stays->EndWithHost = false;
  run.Take<LMEvent_UnBindView>();
  run.Take<LMEvent_AniStop>();
  a->SetIsDeleate(true);
  run.Step(40);  // more than the 2 s after which followers end
  EXPECT_TRUE(a->IsDisposed() && b->IsDisposed());
  EXPECT_FALSE(stays->IsDisposed());
  EXPECT_THAT(run.Take<LMEvent_UnBindView>(), SizeIs(2));
  EXPECT_THAT(run.Take<LMEvent_AniStop>(), IsEmpty());  // their views have gone
  EXPECT_EQ(run.World().GetEntityByID(b->ID), nullptr);
}

TEST_F(LivingEntity, EndsItsDashWhenItIsDisposed) {
  const auto monster = Add();
  const auto dash = Make<WpObj_SprintBase>();
  monster->Weapon = dash;
  dash->delaytime = 0;
  dash->updatetime = 1;
  dash->Initialize(*monster, 0);
  dash->DataMgr().ActionData.Act_FightStart();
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
  const auto help = [&] {
    return run.World().CreateEntity<AssistCalledEntity>(dummy, {6, 0, -5}, Rotation::identity, &hero);
  };
  const auto helper = help(), fallen = help();
  run.Step(3);
  Hit(*fallen, 99);
  run.Step(2);
  const TSVector start = helper->Position(), grave = fallen->Position();
  const auto other = run.World().CreateEntity<Player>(1001, {5, 0, -5}, {});
  run.Map().DispatchEvent(QVMapEvent::EnterNewRoom, 0, {other});
  EXPECT_EQ(helper->Position(), start);
  run.Map().DispatchEvent(QVMapEvent::EnterNewRoom, 0, {Ref(&hero)});
  EXPECT_EQ(helper->Position(), hero.Position());
  EXPECT_EQ(fallen->Position(), grave);
}

TEST_F(LivingEntity, IsSubtractedOnceFromTheMonstersOfItsSummoner) {
  const auto summoner = Add(), leaver = Add(), victim = Add();
  summoner->CallManager->RegisterCalldata({.IDCall = dummy, .CurNumAlive = 3});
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

TEST_F(LivingEntity, ABossDiesInASceneOfFiveSeconds) {
  const auto boss = Add(idol);
  run.Step(3);
  run.Take<LMEvent_EntityPlayEff>();
  Hit(*boss, 999);
  EXPECT_TRUE(run.World().PauseAction());
  run.Step(16);  // a second
  const auto effects = run.Take<LMEvent_EntityPlayEff>();
  ASSERT_THAT(effects, SizeIs(1));
  EXPECT_EQ(effects[0].fxID, MonsterEntity::FXID_BOMB);
  run.Step(29);
  EXPECT_NE(State(*boss), "Dead");
  run.Step();  // three
  EXPECT_EQ(State(*boss), "Dead");
  run.Step(29);
  EXPECT_TRUE(run.World().PauseAction());
  run.Step();  // five
  EXPECT_FALSE(run.World().PauseAction());
  ASSERT_TRUE(run.StepUntil([&] { return boss->IsDisposed(); }, 60));
}

// Monsters that he has summoned stand still, too. Heroes can't evade, so nothing hurts them.
TEST_F(LivingEntity, NobodyWalksOrIsHurtWhileABossDies) {
  const auto boss = Add(idol), other = Add(dummy, {4, 0, -4});
  run.Step(3);
  other->WalkCtrl->AIMoveStart({.name = "MoveJoy"});
  other->WalkCtrl->AIMoving({.name = "MoveJoy", ._moveDirection = {1, 0, 0}}, false);
  Hit(*boss, 999);
  const TSVector place = other->Position();
  const int64_t hp = run.Hero().HPValue();
  run.Step(10);
  run.World().SendHit_Skill(&run.Hero(), -700);
  EXPECT_EQ(other->Position(), place);
  EXPECT_EQ(run.Hero().HPValue(), hp);
  run.Step(70);
  run.World().SendHit_Skill(&run.Hero(), -700);
  EXPECT_LT(run.Hero().HPValue(), hp);
}

TEST_F(LivingEntity, ThePauseForABossLastsUntilTheLastSceneHasEnded) {
  const auto first = Add(idol), second = Add(idol, {6, 0, -6});
  run.Step(3);
  run.World().ZoomCamera(&run.Hero(), 10, 1, 1);
  Hit(*first, 999);
  run.Step(16);
  Hit(*second, 999);
  run.World().ResetZoomCamera();
  run.Step(75);
  EXPECT_TRUE(run.World().PauseAction());
  run.Step();
  EXPECT_FALSE(run.World().PauseAction());
}

TEST_F(LivingEntity, TheBarOfABossBeginsWithTheHpThatHeHasLeft) {
  const auto boss = Add(idol);
  run.Step(3);
  Hit(*boss, 1);
  boss->InitBossHP();
  Hit(*boss, 999);
  EXPECT_FALSE(run.Take<LMEvent_ShowBossHP>().back().SetShow);
}

TEST_F(LivingEntity, ABossRagesWhileHisHpAreBelowTheShareOfHisRow) {
  const auto boss = Add(conjurer);
  boss->InitBossHP();
  const int percent = int(boss->HPMaxValue() / 100);
  Hit(*boss, 69 * percent);
  EXPECT_FALSE(boss->IsCrazy);
  Hit(*boss, 2 * percent);
  EXPECT_TRUE(boss->IsCrazy);
  boss->ChangeHP(-10 * percent);
  EXPECT_FALSE(boss->IsCrazy);
}

TEST_F(LivingEntity, AShieldOfABossHealsHimByTheDamageOfEachHit) {
  const auto boss = Add(idol);
  const auto made = run.World().CreateEntityByTypeID(15000705, ETypeEntity::EntityComp, {}, Rotation::identity,
                                                     {.owner = boss.Get()});
  BaseEntity& shield = *made;
  shield.SetActive(false);
  run.Step(8);
  shield.SetActive(true);
  run.Step(3);
  EXPECT_EQ(shield.Position(), TSVector());
  run.Step(2);
  EXPECT_EQ(shield.Position(), boss->Position() + boss->transform->Forward() * 3);

  boss->SetHPValue(100);
  for (int i = 0; i < 2; ++i)
    dynamic_cast<IAttackable&>(shield).BeHit(GameBattleActType::EBattle_Action_Hitted_Once,
                                             CAttackData{.attack_Before = -250});
  EXPECT_EQ(boss->HPValue(), 500);
  run.Take<LMEvent_UnBindView>();
  boss->MarkDead();
  run.Step(3);
  EXPECT_EQ(CountUnbindings(shield), 1);
}

}  // namespace
