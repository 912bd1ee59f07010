// Living entities: hits, pushes, moves, followers and deaths. The tests take place in the first room of the small
// level, where nobody fights.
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
#include "battle/level/room_instance.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_data.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "shell/app/layers.h"
#include "shell/events/effects.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "support/level_run.h"
#include "support/sample_game.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

using monsters::conjurer, monsters::dummy, monsters::idol;  // the dummy has 50 HP, and the idol is a boss with 500 HP

constexpr int deadly = 999;               // more damage than a dummy or an idol survives
constexpr TSVector besideHero{6, 0, -5};  // 1 m to the right of him. Several monsters can stand on one place
const int oneSecond = FramesOf(1s), threeSeconds = FramesOf(3s), fiveSeconds = FramesOf(5s);  // logic frames

class LivingEntity : public testing::Test {
 protected:
  LivingEntity() { run.Step(3.9s); }  // the hero has appeared

  Ref<MonsterEntity> AddMonster(int id = dummy, TSVector position = besideHero) {
    return run.World().CreateEntity<MonsterEntity>(id, position, Rotation::identity);
  }
  void Hit(Entity& target, int damage, FP pushSpeed = 0) {  // by the hero. pushSpeed: m/s
    target.BeHit({.src = run.Hero().Body(), .num = damage, .backRatio = pushSpeed, .bNeedFight = false});
  }
  void Shoot(Entity& target, int damage) {  // unlike Hit(), this needs a fight to hurt a monster
    target.BeHit({.src = run.Hero().Body(), .num = damage, .bNeedFight = true});
  }
  void StartMonsters() { run.Step(3); }  // new ones are started in the next frame, and then get their views
  void BeginFight() { run.Map().GetCurRoomInstance()->SetRoomState(ERoomState::eFight); }
  std::vector<int> TakeShownNumbers() {  // the numbers over the heads since the last call
    run.Step();                          // events reach the views in the next frame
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
  const auto monster = AddMonster(conjurer);  // a wide one
  monster->BehaviorTree = nullptr;            // it stands still
  // The monster is on his left. It lets him pass if he walks straight ahead, though the stick points to its side by one
  // of its smallest steps. If he walks towards the monster, he slides past it.
  const TSVector2 straightAhead = {-0.001_fp, 1}, towardsTheMonster = {-1, 1};
  for (const TSVector2 direction : {straightAhead, towardsTheMonster}) {
    run.stick = {};
    run.Hero().SetPosition(monster->Position() + TSVector{0.6_fp, 0, 0});  // inside of its body
    run.Step();
    run.stick = direction;
    run.Step(600ms);
    EXPECT_GT(run.Hero().Position().DistanceTo(monster->Position()), 1);
  }
}

// --- hits

TEST_F(LivingEntity, ShotsHurtMonstersOnlyDuringAFight) {
  const auto monster = AddMonster();
  Shoot(*monster, 20);
  EXPECT_EQ(monster->HPValue(), 50);
  EXPECT_THAT(TakeShownNumbers(), IsEmpty());
  BeginFight();
  Shoot(*monster, 20);
  EXPECT_EQ(monster->HPValue(), 30);
}

TEST_F(LivingEntity, AMonsterLosesHpByHitsUntilItDies) {
  for (const int lastHit : {30, 45}) {  // exactly the rest of its HP, and more
    SCOPED_TRACE(lastHit);
    const auto monster = AddMonster();
    Hit(*monster, 20);
    EXPECT_EQ(monster->HPValue(), 30);
    EXPECT_EQ(monster->HittedSrc.Get(), &run.Hero());
    Hit(*monster, lastHit);
    EXPECT_EQ(monster->HPValue(), 0);
    EXPECT_TRUE(monster->IsDead());
    Hit(*monster, 5);                                        // has no effect on a dead monster
    EXPECT_THAT(TakeShownNumbers(), ElementsAre(-20, -30));  // it had only 30 left for the last hit
  }
}

TEST_F(LivingEntity, AHugeHitKillsAlsoIfTheTargetTakesMoreDamage) {
  const auto monster = AddMonster();
  constexpr int64_t halfMore = 5000;  // ten-thousandths
  monster->DataEntity->attribute->BeHitAddPercent.AddValuePercent(halfMore);
  Hit(*monster, 1'500'000'000);  // half more is too much for an int
  EXPECT_TRUE(monster->IsDead());
}

// A skill gives the hero the over-shield: a heal at full HP adds a layer, and each layer stops one hit of any size.
TEST_F(LivingEntity, AHeroWhoWasHealedBeyondHisMaximumTakesNoDamageFromOneHit) {
  Player& hero = run.Hero();
  CEntityData& data = *hero.DataEntity;
  data.CurrentShield = 0;
  data.ShieldOverData = std::make_shared<OverShieldData>();
  data.ShieldOverData->MaxNum = 1;  // layers
  const int64_t full = hero.HPMaxValue();
  for (int heal = 0; heal < 2; ++heal) hero.BeHitAdd({.num = 30, .atkType = EAttackType::Add});  // he has full HP
  EXPECT_EQ(data.CurOverShieldNum, 1);
  Hit(hero, 40);
  EXPECT_EQ(hero.HPValue(), full);
  Shoot(hero, 40);  // heroes are also hurt without a fight
  EXPECT_EQ(hero.HPValue(), full - 40);
  EXPECT_THAT(TakeShownNumbers(), ElementsAre(30, 30, 0, -40));  // two heals, and two hits
}

TEST_F(LivingEntity, AnInvincibleHeroLosesNoHp) {
  Player& hero = run.Hero();
  hero.DataEntity->CurrentShield = 0;
  const int64_t full = hero.HPValue();
  hero.IsInvincible = true;
  Hit(hero, 40);
  EXPECT_EQ(hero.HPValue(), full);
  EXPECT_THAT(TakeShownNumbers(), ElementsAre(0));
  hero.IsInvincible = false;
  Hit(hero, 40);
  EXPECT_EQ(hero.HPValue(), full - 40);
}

TEST_F(LivingEntity, AHitPushesMonstersForSixFramesAndHoldsBossesAsLong) {
  constexpr int pushSpeed = 3;
  const auto monster = AddMonster(), boss = AddMonster(idol, {6, 0, -6});
  StartMonsters();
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

// The direction of such a blast isn't known, so it doesn't push. An earlier push goes on.
TEST_F(LivingEntity, ABlastWithoutASourceDoesNotEndAPush) {
  constexpr int pushSpeed = 3;
  const auto monster = AddMonster(), boss = AddMonster(idol, {6, 0, -6});
  StartMonsters();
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
  const auto monster = AddMonster(dummy, {8, 0, -5});  // 3 m to the right of the hero
  BeginFight();
  StartMonsters();
  monster->AnimComp->ForceState("Prepare");
  Hit(*monster, 1);
  EXPECT_EQ(State(*monster), "Prepare");
  run.Hero().WeaponComp->OnPickWeapon(weapons::pistol);
  GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.isInputFire = true});  // the hero shoots at it
  EXPECT_TRUE(run.StepUntil([&] { return State(*monster) == "Hitted"; }, 1s));
}

// --- moves

TEST_F(LivingEntity, AHeroWalksAgainWhenAllReasonsToStayHaveEnded) {
  Player& hero = run.Hero();
  hero.BlockMove(BlockReason::Dialog);
  EXPECT_FALSE(hero.AllowMove());
  // Each of these states releases the hero when it ends, but only from its own block.
  for (const char* const state : {"AttackPrev", "AttackEnd", "Skill", "Idle"}) hero.AnimComp->ForceState(state);
  EXPECT_FALSE(hero.AllowMove());
  constexpr bool vanishes = false;
  hero.SetFlashShow(vanishes, 1);  // for a second
  hero.UnblockMove(BlockReason::Dialog);
  EXPECT_FALSE(hero.AllowMove());
  run.Step(oneSecond + 1);
  EXPECT_TRUE(hero.AllowMove());
}

TEST_F(LivingEntity, HeroesAreNotPushed) {
  Player& hero = run.Hero();
  const TSVector place = hero.Position();
  const auto monster = AddMonster();
  hero.BeHit({.src = monster->Body(), .num = 1, .backRatio = 3});
  run.Step(2);
  EXPECT_EQ(hero.Position(), place);
  EXPECT_TRUE(hero.AllowMove());
}

TEST_F(LivingEntity, AGuidedMoveEndsAtItsGoal) {
  const auto monster = AddMonster();
  for (const FP frames : {FP(10), 10.5_fp}) {  // the last step may be shorter than the others
    const TSVector start = monster->Position();
    int arrivals = 0;
    monster->GuideMove({0, 0, 2}, frames * LogicFrameDeltaFP, [&] { ++arrivals; });
    run.Step(10);
    EXPECT_EQ(arrivals, frames == 10);
    run.Step(2);
    EXPECT_NEAR((monster->Position() - start).z.ToFloat(), 2, 0.001);
    EXPECT_EQ(arrivals, 1);
  }
}

// If a dead hero stayed invisible, his teammates wouldn't see where they have to revive him.
TEST_F(LivingEntity, AHeroAppearsEvenIfHeDiesMeanwhile) {
  Player& hero = run.Hero();
  constexpr bool appears = true;
  hero.SetFlashShow(appears, 1);  // a flash in a second, and his body 0.2 s later
  EXPECT_FALSE(hero.AllowMove() || hero.IsActive);
  hero.MarkDead();
  run.Step(1.4s);
  EXPECT_TRUE(hero.AllowMove() && hero.IsActive);
}

// A behaviour tree walks its monster as if it had a player's two sticks: "MoveJoy" walks, and "AttackJoy" doesn't.
TEST_F(LivingEntity, AMonsterChangesItsSpeedInTheMiddleOfAWalk) {
  const auto monster = AddMonster();
  CWalkCtrl& walk = *monster->WalkCtrl;
  walk.AIMoveStart({.name = "AttackJoy"});
  EXPECT_FALSE(walk.GetMoving());
  const JoyData toTheRight{.name = "MoveJoy", ._moveDirection = {1, 0, 0}};
  constexpr bool turnsItsFace = false;
  walk.AIMoveStart(toTheRight);
  walk.AIMoving(toTheRight, turnsItsFace);
  EXPECT_TRUE(monster->GetMoving());
  EXPECT_EQ(walk.GetMoveDirection(), (TSVector{5, 0, 0}));  // its velocity: dummies walk at 5 m/s
  monster->DataEntity->ExcuteAttributes("MoveSpeed", 100);  // hundredths
  EXPECT_EQ(walk.GetMoveDirection(), (TSVector{6, 0, 0}));
  walk.AIMoveEnd(toTheRight);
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
  for (const int change : {1, -1}) monster->DataEntity->UpdateDizzy(change);  // a stun stops its clips for a while
  EXPECT_EQ(windUp.Speed(), speedWithWeapon);
}

TEST_F(LivingEntity, AMonsterHasNoTargetWhileTheHeroIsInvisible) {
  const auto monster = AddMonster();
  Player& hero = run.Hero();
  ASSERT_EQ(monster->AttackTarget(), &hero);
  hero.SetInvisible();
  // Each call searches anew. The first one forgets the hero, and the next ones don't find him.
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
  const int touchedBlocks = listener->wallCount;
  EXPECT_GT(touchedBlocks, 0);
  run.Step(5);
  EXPECT_EQ(listener->wallCount, touchedBlocks);  // not again in each frame
}

// Monsters learn their room when all rooms of a map have been created. A dead one no longer listens to this event.
TEST_F(LivingEntity, AMonsterStillFindsItsRoomAfterAnotherOneHasDied) {
  const auto monster = AddMonster(), victim = AddMonster();
  Hit(*victim, deadly);
  monster->SetPosition({5, 0, -16});  // in the hall
  constexpr int hall = 1, anyRoom = 0;
  GameMgr::DispatchEvent(QVMapEvent::CreateRoomOver, anyRoom);
  EXPECT_EQ(monster->RoomIndex, hall);
}

// --- view

TEST_F(LivingEntity, AViewLearnsWhatHappenedBeforeItWasBound) {
  run.Take<LMEvent_ViewSetActive>();
  run.replyInterval = 1000;  // the device is slow: for now, no view is bound
  const auto hidden = AddMonster(), disposed = AddMonster();
  hidden->SetActive(false);
  EXPECT_FALSE(hidden->IsActive);  // the battle doesn't wait for views, since each device binds them in another frame
  disposed->DisposeAll();
  run.Step(3);
  EXPECT_THAT(run.Take<LMEvent_ViewSetActive>(), IsEmpty());
  EXPECT_EQ(CountUnbindings(*disposed), 0);
  run.replyInterval = 1;
  run.Step(3);
  EXPECT_THAT(run.Take<LMEvent_ViewSetActive>(), SizeIs(1));
  EXPECT_EQ(CountUnbindings(*disposed), 1);
}

TEST_F(LivingEntity, AMonsterReturnsToItsLayerAfterItWasHiddenTwice) {
  const auto monster = AddMonster();
  monster->SetHide(false);  // changes nothing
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
  StartMonsters();
  a->AddFollowEntity(*b);  // b follows a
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
  EXPECT_THAT(run.Take<LMEvent_AniStop>(), IsEmpty());  // no clip is stopped in a view that has gone
  EXPECT_EQ(run.World().GetEntityByID(b->ID), nullptr);
}

TEST_F(LivingEntity, ADashEndsWhenItsMonsterIsDisposed) {
  const auto monster = AddMonster();
  const auto dash = Make<DashingWeapon>();
  monster->Weapon = dash;
  dash->delaytime = 0;
  dash->updatetime = 1;  // s that the dash takes
  constexpr int noWeapon = 0;
  dash->Initialize(*monster, noWeapon);
  dash->DataMgr().ActionData.Act_FightStart();  // an attack begins, and the monster dashes ahead
  const TSVector start = monster->Position();
  run.Step(5);
  const TSVector end = monster->Position();
  EXPECT_NE(end, start);
  monster->DisposeAll();
  run.Step(5);
  EXPECT_EQ(monster->Position(), end);
}

// Here, the event comes without a walk. LevelRun.AHelperComesAlongIntoTheNextFight has a hero who walks into a room.
TEST_F(LivingEntity, ALivingHelperComesWhenItsOwnHeroEntersARoom) {
  Player& hero = run.Hero();
  const auto addHelper = [&] {
    return run.World().CreateEntity<AssistCalledEntity>(dummy, besideHero, Rotation::identity, &hero);
  };
  const auto helper = addHelper(), deadHelper = addHelper();
  StartMonsters();
  Hit(*deadHelper, deadly);
  run.Step(2);
  const TSVector grave = deadHelper->Position();
  const auto otherHero = run.World().CreateEntity<Player>(heroes::ranger, hero.Position(), Rotation::identity);
  const auto enterRoom = [&](Player& who) { run.Map().DispatchEvent(QVMapEvent::EnterNewRoom, 0, {Ref(&who)}); };
  enterRoom(*otherHero);
  EXPECT_EQ(helper->Position(), besideHero);
  enterRoom(hero);
  EXPECT_EQ(helper->Position(), hero.Position());
  EXPECT_EQ(deadHelper->Position(), grave);
}

// A summoner may only have so many living monsters. Those that leave don't count as kills of the hero.
TEST_F(LivingEntity, ASummonerHasOneMonsterLessWhetherItLeavesOrDies) {
  const auto summoner = AddMonster(), leaver = AddMonster(), victim = AddMonster();
  summoner->CallManager->RegisterCalldata({.IDCall = dummy, .CurNumAlive = 3});  // these two, and another one
  leaver->SetParent(summoner.Get());
  victim->SetParent(summoner.Get());
  StartMonsters();
  leaver->Disappear();
  EXPECT_TRUE(leaver->IsDisposed());
  run.Step(3);  // a kill would be counted by now
  EXPECT_EQ(run.Hero().BattleData().KillMonsterCount, 0);
  Hit(*victim, deadly);
  ASSERT_TRUE(run.StepUntil([&] { return victim->IsDisposed(); }));
  EXPECT_EQ(run.Hero().BattleData().KillMonsterCount, 1);
  EXPECT_EQ(summoner->CallManager->GetCalldata(0)->CurNumAlive, 1);
}

// --- bosses

// The boss explodes after 1 s, and falls after 3 s. After 5 s, the others can move again. His body disappears later.
TEST_F(LivingEntity, ABossDiesInASceneOfFiveSeconds) {
  const auto boss = AddMonster(idol);
  StartMonsters();
  run.Take<LMEvent_EntityPlayEff>();
  Hit(*boss, deadly);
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

// Heroes can't evade during the scene of a boss's death, so nothing hurts them.
TEST_F(LivingEntity, NobodyWalksOrIsHurtWhileABossDies) {
  const auto boss = AddMonster(idol), walker = AddMonster(dummy, {4, 0, -4});
  StartMonsters();
  constexpr bool turnsItsFace = false;
  walker->WalkCtrl->AIMoveStart({.name = "MoveJoy"});
  walker->WalkCtrl->AIMoving({.name = "MoveJoy", ._moveDirection = {1, 0, 0}}, turnsItsFace);
  const TSVector start = walker->Position();
  run.Step(2);
  const TSVector place = walker->Position();
  EXPECT_NE(place, start);
  Hit(*boss, deadly);
  const int64_t hp = run.Hero().HPValue();
  run.Step(600ms);
  const auto hurtHero = [&] { run.World().SendHit_Skill(&run.Hero(), -700); };  // HP
  hurtHero();
  EXPECT_EQ(walker->Position(), place);
  EXPECT_EQ(run.Hero().HPValue(), hp);
  run.Step(fiveSeconds);
  hurtHero();
  EXPECT_NE(walker->Position(), place);
  EXPECT_LT(run.Hero().HPValue(), hp);
}

TEST_F(LivingEntity, ThePauseForABossLastsUntilTheLastSceneHasEnded) {
  const auto first = AddMonster(idol), second = AddMonster(idol, {6, 0, -6});
  StartMonsters();
  run.World().ZoomCamera(&run.Hero(), 10, 1, 1);  // another scene: zoom 10, for 1 s, at normal speed
  Hit(*first, deadly);
  run.Step(oneSecond);
  Hit(*second, deadly);
  run.World().ResetZoomCamera();  // ends only the scene of the zoom
  run.Step(fiveSeconds - 1);
  EXPECT_TRUE(run.World().PauseAction());
  run.Step();
  EXPECT_FALSE(run.World().PauseAction());
}

// The bar counts the boss's HP by itself. If it began with his full HP, some would be left in it when he dies.
TEST_F(LivingEntity, TheBarOfABossWhoWasHitBeforeItAppearedIsGoneWhenHeDies) {
  const auto boss = AddMonster(idol);
  auto isBarShown = [&, isShown = false]() mutable {
    run.Step();
    for (const auto& event : run.Take<LMEvent_ShowBossHP>()) isShown = event.SetShow;
    return isShown;
  };
  StartMonsters();
  Hit(*boss, 1);
  boss->InitBossHP();  // the bar appears
  EXPECT_TRUE(isBarShown());
  Hit(*boss, deadly);
  EXPECT_FALSE(isBarShown());
}

TEST_F(LivingEntity, AllBossesOfAFightShareTheBar) {
  using Bar = std::pair<int64_t, int64_t>;  // its HP, and their maximum. An idol has 500
  const auto takeBar = [&] {
    run.Step();
    const auto changes = run.Take<LMEvent_BossHPChange>();
    return changes.empty() ? Bar() : Bar(changes.back().CurHP, changes.back().MaxHP);
  };
  const auto first = AddMonster(idol), second = AddMonster(idol, {6, 0, -6});
  StartMonsters();
  first->InitBossHP();
  Hit(*first, 100);
  EXPECT_EQ(takeBar(), Bar(900, 1000));
  second->ChangeHP(-50);  // a heal. He has all his HP
  EXPECT_EQ(takeBar(), Bar(900, 1000));
  Hit(*first, deadly);
  EXPECT_EQ(takeBar(), Bar(500, 1000));
  BeginFight();
  const auto guest = AddMonster(conjurer);  // the bar begins anew with the living bosses, and keeps its name
  StartMonsters();
  const int64_t hp = 500 + guest->HPMaxValue();
  EXPECT_EQ(takeBar(), Bar(hp, hp));
  EXPECT_EQ(run.Take<LMEvent_ShowBossHP>().back().EntityID, idol);
}

TEST_F(LivingEntity, ABossRagesWhileHeHasLessThanThirtyPercentOfHisHp) {
  const auto boss = AddMonster(conjurer);
  boss->InitBossHP();
  const int percent = int(boss->HPMaxValue() / 100);
  Hit(*boss, 69 * percent);
  EXPECT_FALSE(boss->IsCrazy);
  Hit(*boss, 2 * percent);
  EXPECT_TRUE(boss->IsCrazy);
  boss->ChangeHP(-10 * percent);  // its number is damage, so this heals
  EXPECT_FALSE(boss->IsCrazy);
}

struct BossShield : LivingEntity {
  const Ref<MonsterEntity> boss = AddMonster(idol);
  const Ref<BaseEntity> shield = [&] {
    constexpr int shieldID = 15000705;
    return run.World().CreateEntityByTypeID(shieldID, ETypeEntity::EntityComp, {}, Rotation::identity,
                                            {.owner = boss.Get()});
  }();
  BossShield() {
    shield->SetActive(true);
    run.Step(3);
  }
};

TEST_F(BossShield, StaysAheadOfTheBossUntilHisDeath) {
  EXPECT_EQ(shield->Position(), TSVector());  // raising it takes 0.2 s
  run.Step(2);
  for (const TSVector place : {besideHero, TSVector{4, 0, -6}}) {  // the boss moves
    boss->SetPosition(place);
    run.Step();
    EXPECT_EQ(shield->Position(), boss->Position() + boss->transform->Forward() * 3);  // 3 m ahead
  }
  run.Take<LMEvent_UnBindView>();
  boss->MarkDead();
  run.Step(3);  // the shield notices it
  EXPECT_EQ(CountUnbindings(*shield), 1);
}

TEST_F(BossShield, HealsTheBossByTheDamageOfEachHit) {
  boss->SetHPValue(100);
  for (const int hpAfterHit : {350, 500}) {  // 500 is his maximum
    dynamic_cast<IAttackable&>(*shield).BeHit(GameBattleActType::EBattle_Action_Hitted_Once,
                                              CAttackData{.attack_Before = -250});  // damage
    EXPECT_EQ(boss->HPValue(), hpAfterHit);
  }
}

}  // namespace
