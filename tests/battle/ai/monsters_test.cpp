// Monsters in a room that fights, with a hero who stands still.
#include <gmock/gmock.h>

#include <map>
#include <set>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/patterns/shared_moves.h"
#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/summons.h"
#include "battle/ai/patterns/warnings.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/creatures/boss_150012.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/level/way_finding.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "platform/failure.h"
#include "shell/app/layers.h"
#include "support/failures.h"
#include "support/monster_hall.h"

using testing::ElementsAre;

namespace {

constexpr int conjurer = 150006;  // a boss

struct MonstersTest : MonsterHall {
  static std::string State(const Entity& entity) { return std::string(entity.AnimComp->AniFSMMachine->CurStateName()); }
  static FP Distance(const BaseEntity& a, const BaseEntity& b) { return a.Position().DistanceTo(b.Position()); }
};

TEST_F(MonstersTest, ANewMonsterStandsStillForASecond) {
  const auto chaser = Add(101106);
  const TSVector born = chaser->Position();
  run.Step(18);
  EXPECT_EQ(chaser->Position(), born);
  run.Step(6);
  EXPECT_NE(chaser->Position(), born);
}

TEST_F(MonstersTest, AStrikeHitsAHeroInFrontOfTheMonster) {
  for (const auto& [id, blow] : {std::pair(120002, 12000201), {140010, 14001001}}) {
    const auto monster = Add(id);
    bool hits = false;
    for (int frame = 0, flown = 99; frame < 1200 && !hits; ++frame, ++flown) {
      HealAndStep();
      hits = flown < 2 && run.Hero().HPValue() < run.Hero().HPMaxValue();
      for (const auto& bullet : run.World().BulletList) {
        if (bullet->IDType == blow) flown = 0;
      }
    }
    EXPECT_TRUE(hits) << id;
    Clear();
  }
}

TEST_F(MonstersTest, ComesNearShootsOrLeapsAsItsTreeSays) {
  const auto chaser = Add(101106);
  ASSERT_TRUE(run.StepUntil([&] { return Distance(*chaser, run.Hero()) < 1; }));
  chaser->DisposeAll();

  const int64_t healthy = run.Hero().HPValue();
  const auto spitter = Add(101104);
  ASSERT_TRUE(run.StepUntil([&] { return run.Hero().HPValue() < healthy; }));
  EXPECT_GT(Distance(*spitter, run.Hero()), 1);
  spitter->DisposeAll();

  const auto hopper = Add(100101);
  FP highest;
  ASSERT_TRUE(run.StepUntil([&] {
    highest = Max(highest, hopper->Position().y);
    return highest > 0 && hopper->Position().y == 0;
  }));
  EXPECT_GT(highest, 2.5_fp);
  EXPECT_LT(Distance(*hopper, run.Hero()), 1);
  EXPECT_EQ(State(*hopper), "AttackPrev");
}

// A stun in the air brings it down at once. After the stun it leaps again.
TEST_F(MonstersTest, LandsWhenItIsStunnedInALeapOrLosesItsTarget) {
  const auto hopper = Add(100101);
  const auto flies = [&] { return hopper->Position().y > 1; };
  ASSERT_TRUE(run.StepUntil(flies));
  hopper->DispatchEvent(EntityEvent::BeDizzy, 0, {true});
  EXPECT_EQ(hopper->Position().y, 0);
  hopper->BehaviorTree->SetIsUpdate(true);  // ignored while it is stunned
  run.Step(100);
  EXPECT_EQ(hopper->Position().y, 0);
  hopper->DispatchEvent(EntityEvent::BeDizzy, 0, {false});
  ASSERT_TRUE(run.StepUntil(flies));

  const auto chaser = Add(101106), spitter = Add(101104);
  run.Step(40);
  LevelRun::Kill(*chaser);
  run.Hero().SetIsDead(true);  // nobody is left to fight
  run.Step(200);
  EXPECT_EQ(hopper->Position().y, 0);
  LevelRun::Kill(*spitter);
  run.Step(100);
  EXPECT_TRUE(chaser->IsDisposed() && spitter->IsDisposed());
}

// Makes all the changes to its monster that a pattern can make, and counts its last acts as strikes.
struct ChangeEverything : AIBehavior_move {
  using AIBehavior_move::AIBehavior_move;
  void Initialize() override {
    AIBehavior_move::Initialize();
    Hide();
    LeaveGround();
    Entity->SetPosition(Entity->Position() + TSVector::up * 3);
    MakeHardToHit();
    SetSize(2);
    ChangeSpeed(3);
    SetClipSpeed("Run", 3);
    SetExtraClipSpeed("Run", 0.5_fp);
    SetClip("Run", "Skill");
    DisableFlinching();
    DisableTurning();
    StartWalk();
    HoldBullet(waiting = Shoot({0, 0, 1}), {.visible = false});
    carried = DisposeAtEnd(Shoot({0, 0, 1}));
  }
  EAIBehaviorState FrameTick(FP) override {
    return ticks-- > 0 ? EAIBehaviorState::RUNNING : EAIBehaviorState::SUCCESS;
  }
  void OnEndIfAlive() override { ++strikes; }
  int ticks = 99, strikes = 0;
  Ref<BulletBaseEntity> waiting, carried;
};

TEST_F(MonstersTest, TakesBackAllChangesWhateverEndsThePattern) {
  const struct {
    const char* end;
    int strikes;
    std::function<void(MonsterEntity&, ChangeEverything&)> act;
  } cases[] = {{"its own end", 1, [](MonsterEntity&, ChangeEverything& busy) { busy.ticks = 0; }},
               {"a stun", 1,
                [](MonsterEntity& self, ChangeEverything&) { self.DispatchEvent(EntityEvent::BeDizzy, 0, {true}); }},
               {"death", 0, [](MonsterEntity& self, ChangeEverything&) { LevelRun::Kill(self); }},
               {"the map's end", 0, [](MonsterEntity& self, ChangeEverything&) { self.Disappear(); }}};
  for (const auto& [end, strikes, act] : cases) {
    SCOPED_TRACE(end);
    const auto monster = Add(119999, {5, 0, -16});
    monster->ChangeWeapon(15000602);
    const auto busy = Make<ChangeEverything>(*monster);
    const auto looks = [&] {
      const AniFSMState& run = *monster->AnimComp->AniFSMMachine->GetState("Run");
      return std::tuple(monster->IsActive, monster->Position().y, monster->GoLogic->Layer(),
                        monster->transform->Scale(), monster->DataEntity->GetSpeed(), run.Speed(), run.AniClipName,
                        monster->EnableHittedAni, monster->ableToMoveVertical);
    };
    run.Step(2);
    const auto before = looks();
    monster->BehaviorTree->ReplaceRoot(busy);
    ASSERT_TRUE(run.StepUntil([&] { return busy->State() == EAIBehaviorState::RUNNING; }));
    EXPECT_NE(looks(), before);
    act(*monster, *busy);
    if (busy->ticks == 0) run.Step();
    EXPECT_EQ(looks(), before);
    EXPECT_EQ(busy->strikes, strikes);
    EXPECT_TRUE(busy->carried->IsDisposed());
    EXPECT_EQ(busy->waiting->IsDisposed(), strikes == 0);
    EXPECT_TRUE(strikes == 0 || busy->waiting->enableToMove);
    monster->DisposeAll();
  }
}

TEST_F(MonstersTest, ARoutineRunsUntilItEndsThrowsOrIsAborted) {
  struct TestRoutine : AIBehavior_routine {
    using AIBehavior_routine::AIBehavior_routine;
    void Initialize() override {
      if (scenario == "clumsy") throw Failure("stumbled");
      AIBehavior_routine::Initialize();
    }
    Routine Run() override {
      log += 'A';
      if (scenario == "hasty") co_return;
      co_await NextFrame();
      log += 'B';
      co_await For(0.1_fp);  // two frames
      if (scenario == "angry") throw Failure("lost its temper");
      if (scenario == "fatal") Abort();  // as if its own act had killed the monster
      log += 'C';
      co_await NextFrame();
      log += 'D';
    }
    bool CanContinue() override { return scenario != "bored"; }
    void OnEndIfAlive() override { log += '!'; }
    std::string scenario, log;
  };
  const struct {
    // story: what the routine says, and a small letter for the result of each tick: r runs, s succeeds, f fails, a is
    // aborted. "!" is the last act.
    const char *scenario, *expectedLog;
  } cases[] = {{"", "ArBrrCrD!sAr"}, {"clumsy", "!s!s"},     {"hasty", "A!sA!s"},
               {"bored", "A!sA!s"},  {"angry", "ArBrr!sAr"}, {"fatal", "ArBrr!CaAr"}};
  const auto monster = Add(119999);
  for (const auto& [mood, story] : cases) {
    const auto told = Make<TestRoutine>(*monster);
    told->scenario = mood;
    while (told->log.size() < std::string_view(story).size()) {
      try {
        told->log += " rsfa"[int(told->Tick(0.066_fp))];
      } catch (const Failure&) {}
      run.Step();
    }
    EXPECT_EQ(told->log, story) << mood;
  }
}

TEST_F(MonstersTest, ForGoesOnAndPauseDoesNotWhileAllMonstersStandStill) {
  struct TestRoutine : AIBehavior_routine {
    using AIBehavior_routine::AIBehavior_routine;
    Routine Run() override { co_await (usesPause ? ForActingTime(0.3_fp) : For(0.3_fp)); }
    bool usesPause = false;
  };
  const auto monster = Add(119999);
  for (const auto& [pauses, ticks] : {std::pair(false, 2), {true, 5}}) {
    const auto told = Make<TestRoutine>(*monster);
    told->usesPause = pauses;
    told->Tick(0.066_fp);
    run.Step(10);  // without a tick of the pattern
    int count = 2;
    for (; told->Tick(0.066_fp) == EAIBehaviorState::RUNNING; ++count) run.Step();
    EXPECT_EQ(count, ticks);
  }
}

// g++ 12 destroys a temporary closure in a co_await twice.
TEST_F(MonstersTest, ForRefusesATemporaryClosureThatOwnsSomething) {
  struct TestRoutine : AIBehavior_routine {
    using AIBehavior_routine::For;
  };
  const auto isTaken = []<class Closure>(const Closure&) {
    return requires(const TestRoutine& told, Closure meanwhile) { told.For(1, std::move(meanwhile)); };
  };
  EXPECT_TRUE(isTaken([place = TSVector()] { return place; }));
  EXPECT_FALSE(isTaken([name = std::string()] { return name; }));
}

TEST_F(MonstersTest, ShowsNoAttackWithoutATarget) {
  run.Hero().SetInvisible();
  for (const int id : {110021, 130007}) {
    const auto monster = Add(id);
    EXPECT_FALSE(run.StepUntil([&] { return State(*monster) == "AttackPrev"; }, 100)) << id;
    monster->DisposeAll();
  }
}

// Otherwise it would depend on when the node's memory is freed, and that differs between the devices of a battle.
TEST_F(MonstersTest, ANodeGetsNoEventsWhenItsTreeHasEnded) {
  struct Listener : AIBehavior_entity {
    using AIBehavior_entity::AIBehavior_entity;
    void OnEntityEvent_BeDizzy(const std::string&, int, const EventArgs&) override { ++heard; }
    EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::RUNNING; }
    int heard = 0;
  };
  const auto monster = Add(119999);
  const auto listener = Make<Listener>(*monster);
  for (int i = 0; i < 2; ++i) {
    monster->DispatchEvent(EntityEvent::BeDizzy, 0, {true});
    monster->DisposeAI();
  }
  EXPECT_EQ(listener->heard, 1);
}

TEST_F(MonstersTest, CanBeHitAgainAfterTwoDashesInARow) {
  struct Dash : AIBehavior_move {
    using AIBehavior_move::AIBehavior_move;
    void Initialize() override { MakeHardToHit(); }
    EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::RUNNING; }
  };
  const auto monster = Add(119999);
  monster->GoLogic->SetLayer(CLayerMgr::Bullet);  // by the first one
  const auto dash = Make<Dash>(*monster);
  monster->BehaviorTree->ReplaceRoot(dash);
  ASSERT_TRUE(run.StepUntil([&] { return dash->State() == EAIBehaviorState::RUNNING; }));
  dash->Abort();
  EXPECT_EQ(monster->GoLogic->Layer(), CLayerMgr::Monster);
}

TEST_F(MonstersTest, ShowsTheWindUpBeforeEachLeap) {
  const auto hopper = Add(101107);
  int windUps = 0;
  EXPECT_TRUE(run.StepUntil([&, last = std::string()]() mutable {
    const std::string state = State(*hopper);
    windUps += std::exchange(last, state) != state && state == "Skill";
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
      20000));
  EXPECT_LE(flashes.size(), 3u);
}

TEST_F(MonstersTest, WandersOnBesideAWallAndWhereNoWayLeads) {
  run.Hero().IsInvisible = true;
  run.Map().WayFinding().Init(nullptr);
  const auto stroller = Add(119999, {5, 0, -16});
  const auto stroll = Make<AIBehavior_randomMove>(*stroller, 3);
  stroller->BehaviorTree->ReplaceRoot(stroll);
  ASSERT_TRUE(run.StepUntil([&] { return stroll->State() == EAIBehaviorState::RUNNING; }));
  const TSVector start = stroller->Position();
  run.Step(10);
  EXPECT_NE(stroller->Position(), start);
  stroller->SetPosition({1.6_fp, 0, -16});  // and turns away from the wall
  run.Step(10);
  EXPECT_EQ(stroll->State(), EAIBehaviorState::RUNNING);
}

TEST_F(MonstersTest, AChaseStopsBeforeATargetUnlessARockIsBetweenThem) {
  const TSVector hero = run.Hero().Position();
  const auto hunter = Add(119999, hero - TSVector{2, 0, 0});
  const auto takesAim = [&](TSVector rock) {
    const auto stone = run.World().CreateEntityByTypeID(10200, ETypeEntity::Goods, rock, Rotation::identity);
    const auto chase = Make<AIBehavior_move1022>(*hunter, FastChase{.stopWithin = 3});
    hunter->SetPosition(hero - TSVector{2, 0, 0});
    chase->Tick(0.066_fp);
    const bool isNear = chase->Tick(0.066_fp) == EAIBehaviorState::SUCCESS;
    chase->Abort();
    stone->DisposeAll();
    return isNear;
  };
  EXPECT_TRUE(takesAim(hero + TSVector{0.6_fp, 0, 0}));
  EXPECT_FALSE(takesAim(hero - TSVector{1, 0, 0}));
}

TEST_F(MonstersTest, StaysAtALureUntilTheLureEnds) {
  const auto chaser = Add(101106);
  run.Step(30);
  const TSVector lure{8, 0, -12};
  run.Hero().IsInvisible = true;  // without a target, it looks where it walks
  chaser->SetHatred(lure, 0);
  chaser->SetHatred(lure, 0);  // twice in a row
  ASSERT_TRUE(run.StepUntil([&] { return chaser->Position().DistanceTo(lure) < 1.5_fp; }));
  run.Step(30);
  EXPECT_LT(chaser->Position().DistanceTo(lure), 1.5_fp);
  chaser->CancelHatred();
  run.Hero().IsInvisible = false;
  EXPECT_TRUE(run.StepUntil([&] { return Distance(*chaser, run.Hero()) < 1; }));
}

TEST_F(MonstersTest, FiresItsLastRingWhenItDiesAtALure) {
  const auto lured = Add(140011);
  HealAndStep(20);
  lured->SetHatred({8, 0, -12}, 0);
  LevelRun::Kill(*lured);
  lured->CancelHatred();  // a lure lets go of the dead before they act again
  EXPECT_EQ(WaitForShots(*lured, 14001103, 10, 5).size(), 10u);
}

// In the sample game, this boss has two phases, which begin at 100 and at 50 percent of its HP.
TEST_F(MonstersTest, ABossChoosesItsSkillsByItsHp) {
  constexpr int spinningRing = 15000601, scatteredShot = 15000602;                  // of the first phase
  constexpr int wallA = 1500060301, wallB = 1500060302, ringAroundHero = 15000605;  // of the second phase
  const auto boss = Add(conjurer);
  const auto countBullets = [&](int frames) {
    std::map<int, int> counts;  // by the config id
    std::set<int> seen;
    for (int i = 0; i < frames; ++i) {
      run.Step();
      run.Hero().SetHPValue(run.Hero().HPMaxValue());
      for (const auto& bullet : run.World().BulletList) {
        if (seen.insert(bullet->ID).second) ++counts[bullet->IDType];
      }
    }
    return counts;
  };
  const auto healthy = countBullets(1500);  // 100 s
  EXPECT_TRUE(healthy.contains(spinningRing) && healthy.contains(scatteredShot));
  EXPECT_FALSE(healthy.contains(wallA));
  EXPECT_EQ(healthy.at(spinningRing) % 12, 0);  // the ring has twelve bullets

  boss->SetHPValue(boss->HPMaxValue() / 4);
  run.Step(150);  // the current cycle ends first
  const auto weak = countBullets(1500);
  EXPECT_TRUE(weak.contains(wallA) && weak.contains(ringAroundHero));
  // A wall has five bullets of one kind and four of the other. The last wall may not be complete.
  EXPECT_NEAR(weak.at(wallA) * 4, weak.at(wallB) * 5, 4 * 5);
}

TEST_F(MonstersTest, ABossPlaysOneSequenceOfItsPhaseInEachCycle) {
  struct TestBoss : AIBehaviorTree_cycleBoss {
    Skills CreateAIRoot() override {  // each skill only writes down its id
      Skills skills;
      for (const char* const id : {"15000601", "15000602", "15000603", "15000604", "15000605"}) {
        skills.emplace_back(id, Callback([this, id] { played += std::string(id) + " "; }));
      }
      return skills;
    }
    std::string PlayCycle() {  // returns the ids of its skills
      const BehaviorNode cycle = JudgeBoosSkill();
      constexpr int walkFrames = 30;  // so that the walks between the skills end soon
      while (cycle->Tick(0.066_fp) == EAIBehaviorState::RUNNING) WorldMgr::Get()->CurTick += walkFrames;
      return std::exchange(played, {});
    }
    std::string played;
  };
  const auto boss = Add(conjurer);
  const auto tree = Make<TestBoss>();
  ErrorLog log;
  tree->Initialize(*boss);
  const auto playTwentyCycles = [&] {
    std::set<std::string> cycles;
    for (int i = 0; i < 20; ++i) cycles.insert(tree->PlayCycle());
    return cycles;
  };
  // Each phase has two sequences, and a cycle draws one of them.
  EXPECT_THAT(playTwentyCycles(), ElementsAre("15000601 ", "15000602 15000604 "));
  boss->SetHPValue(1);  // less than a percent
  EXPECT_THAT(playTwentyCycles(), ElementsAre("15000601 15000602 ", "15000603 15000605 "));
  log.Take();  // each choice of a cycle is logged as an error
  tree->Terminate();
}

TEST_F(MonstersTest, LogsAnErrorWhenABossHasNoNodeForASkill) {
  struct Forgetful : AIBehaviorTree_phaseBoss {
    Skills CreateAIRoot() override {  // without 15000604, which the config names
      return {{"15000601", PauseMs(1)}, {"15000602", PauseMs(1)}, {"15000603", PauseMs(1)}, {"15000605", PauseMs(1)}};
    }
    using AIBehaviorTree_phaseBoss::GetBossSkill;
  };
  const auto boss = Add(conjurer);
  const auto tree = Make<Forgetful>();
  ErrorLog log;
  tree->Initialize(*boss);
  EXPECT_FALSE(tree->GetBossSkill("0"));  // ends a sequence, and is no error
  EXPECT_THAT(log.Take(), ElementsAre("boss 150006 has no skill 15000604"));
  tree->Terminate();
}

TEST_F(MonstersTest, ARingOfBulletsWidensSpinsAndDriftsToTheHero) {
  constexpr int dummy = 119999, spinningRing = 15000601;
  run.Hero().SetPosition({2, 0, -13});
  const auto shooter = Add(dummy, {5, 0, -16});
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
  run.Step(9);
  EXPECT_NEAR(fromCenter().Dot(before).ToFloat(), 0, 0.01);  // a quarter turn
  EXPECT_NEAR(fromCenter().Length().ToFloat(), before.Length().ToFloat(), 0.001);

  // Then the ring drifts.
  ASSERT_TRUE(run.StepUntil([&] { return run.World().CurTime() > start + 1.5_fp; }));
  const FP distance = Distance(*bullet, run.Hero());
  run.Step(2);
  EXPECT_LT(Distance(*bullet, run.Hero()), distance);
}

// The bullets appear one by one, 5 units around the place where the hero stood. Then they fly outward, except for those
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
      4000));
  std::set<int> ring;
  for (const auto& [bullet, heading] : headings) ring.insert(heading);
  EXPECT_THAT(ring, ElementsAre(0, 30, 60, 90, 120, 150, 180, 210, 240, 270, 300, 330));
}

// Other monsters are on the side of the boss, and helpers on that of the hero.
TEST_F(MonstersTest, BulletsOfABossHurtOnlyHeroesAndFlyThroughMonsters) {
  constexpr int dummy = 119999, bulletOfBoss = 1500060301, stoneObject = 10200;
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
    bullet->OnCustomCollisionEnter({.gameObject = body.GoLogic.Get()});
    EXPECT_EQ(health() < before, isHurt);
    EXPECT_EQ(bullet->IsDeleate(), endsBullet);
    bullet->DisposeAll();
  }
}

TEST_F(MonstersTest, SummonsNoMoreThanItsQuotaAllows) {
  const auto summoner = Add(119999);
  const auto living = [&] {
    std::vector<Ref<MonsterEntity>> found;
    for (MonsterEntity* const monster : run.World().GetMonsters()) {
      if (monster->IDType == 101106 && !monster->IsDead()) found.push_back(Ref(monster));
    }
    return found;
  };
  const auto call = Make<AIBehavior_call>(
      *summoner,
      CallData{.IDCall = 101106, .maxNumAlive = 2, .maxNumCall = 5, .perNumCall = 2, .calPosiCall = [](int index) {
                 return TSVector2{4 + index, -14};
               }});
  for (const std::size_t expected : {2, 2, 0}) {  // one of five is left, and they come in pairs
    call->Tick(0.066_fp);
    call->Tick(0.066_fp);
    EXPECT_EQ(living().size(), expected);
    for (const auto& monster : living()) LevelRun::Kill(*monster);
    run.Step(3);
  }
  EXPECT_TRUE(summoner->CallManager->GetCanCall(1));
  Make<AIBehavior_divide>(*summoner, 101106, 2)->Tick(0.066_fp);
  EXPECT_EQ(living().size(), 2u);
  summoner->SetIsDead(true);
  EXPECT_EQ(call->Tick(0.066_fp), EAIBehaviorState::FAIL);
}

TEST_F(MonstersTest, ACalledMonsterAppearsInTheRoomWhenItsPlaceIsOutside) {
  const auto caller = Add(119999);
  for (const TSVector corner : {TSVector{-8, 0, 8}, {8, 0, 8}, {8, 0, -8}, {-8, 0, -8}}) {
    const auto called = SummonMonster(*caller, 120020, Hall().GetRoomCenterWorldPos() + corner);
    EXPECT_EQ(called->RoomIndex, Hall().index);
    EXPECT_TRUE(Hall().IsFree(called->Position()));
  }
}

// Its weapons drop where it dies, and heroes can't jump for them.
TEST_F(MonstersTest, FallsToTheGroundWhenItDiesInALeap) {
  const auto hopper = Add(100101);
  ASSERT_TRUE(run.StepUntil([&] { return hopper->Position().y > 1; }));
  LevelRun::Kill(*hopper);
  run.Step(3);
  EXPECT_EQ(hopper->Position().y, 0);

  const auto boss = Add(150006);  // it is high above the room while it has vanished
  ASSERT_TRUE(run.StepUntil([&] { return boss->Position().y > 50; }, 4000));
  EXPECT_FALSE(boss->IsActive);
  LevelRun::Kill(*boss);
  run.Step(10);
  EXPECT_EQ(boss->Position().y, 0);
  EXPECT_TRUE(boss->IsActive);
}

TEST_F(MonstersTest, FiresNothingWithoutAWeapon) {
  const auto hopper = Add(100101);
  hopper->ChangeWeapon(0);
  hopper->WeaponAttack();
  EXPECT_TRUE(run.World().BulletList.empty());
}

// Patterns don't have to call EquipWeapon().
TEST_F(MonstersTest, ShootsWithTheWeaponOfItsRowWhenItsHandIsEmpty) {
  struct Shot : AIBehavior_routine {
    using AIBehavior_routine::AIBehavior_routine;
    Routine Run() override {
      Shoot({0, 0, 1});
      co_await For(1);
    }
  };
  const auto spitter = Add(101104);
  spitter->BehaviorTree->SetRoot(Make<Shot>(*spitter));
  EXPECT_THAT(WaitForShots(*spitter, spitter->RowWeapon(), 2), testing::SizeIs(2));
}

// Each flight with how high it goes, and how far from its target it lands.
TEST_F(MonstersTest, LandsBesideItsTargetAfterAFlight) {
  const auto monster = Add(101104, {2, 0, -18});
  monster->BehaviorTree = nullptr;
  run.Hero().SetPosition({5, 0, -14});
  const struct {
    BehaviorNode leaf;
    double height, distance;
  } cases[] = {{Make<AIBehavior_FixedParabola>(*monster, 6), 3, 0.5},
               {Make<AIBehavior_move_FlyAndFallAttack>(*monster, 2, 4, "Run"), 4, 1.6}};
  for (const auto& [leaf, height, distance] : cases) {
    SCOPED_TRACE(ClassName(typeid(*leaf)));
    monster->SetPosition({3, 0, -17});
    run.Step(20);  // a body needs a moment to be hit again
    FP highest;
    int frames = 0;
    while (leaf->Tick(0.066_fp) == EAIBehaviorState::RUNNING && ++frames < 200) {
      run.Step();
      highest = Max(highest, monster->Position().y);
    }
    EXPECT_LT(frames, 200);
    EXPECT_NEAR(highest.ToFloat(), height, 0.6);
    EXPECT_NEAR(Distance(*monster, run.Hero()).ToFloat(), distance, 0.4);
    EXPECT_EQ(monster->Position().y, 0);
    EXPECT_FALSE(monster->ableToMoveVertical);
  }
}

TEST_F(MonstersTest, LandsOnItsTargetAfterALeap) {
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

TEST_F(MonstersTest, TumblesOutOfTheBossWhoHasSplitItOff) {
  const auto boss = Add(150006, {3, 0, -16});
  boss->BehaviorTree = nullptr;
  boss->AttackCtrl->RotateHero(90);
  Hall().entities.push_back(boss);
  const auto half = Add(120008, boss->Position());
  half->SetHide(true);
  half->ActionMode = 1;
  FP highest;
  ASSERT_TRUE(run.StepUntil([&] {
    highest = Max(highest, half->Position().y);
    return highest > 0 && half->Position().y == 0;
  }));
  EXPECT_GT(highest, 2);
  EXPECT_TRUE(half->IsActive);
  EXPECT_GT(half->Position().x, 4);
  EXPECT_NEAR(half->Position().z.ToFloat(), -16, 0.01);
  EXPECT_EQ(half->transform->GetRotation(), boss->transform->GetRotation());
  run.Step(30);
  EXPECT_EQ(half->Position().y, 0);  // it fights now
}

TEST_F(MonstersTest, ADashPassesItsThreePointsAndEndsAtTheTarget) {
  const auto monster = Add(101104, {2, 0, -18});
  monster->BehaviorTree = nullptr;
  run.Hero().SetPosition({6, 0, -13});
  const auto dash = Make<AIBehavior_move15000102_Dash>(
      *monster, ThreePointDash{.speed = 6, .carriedWeapon = 15000602, .strikeWeapon = 15000602, .trail = "trail"});
  dash->targetPos = {TSVector{6, 0, -18}, TSVector{2, 0, -13}, TSVector{}};
  FP nearest[3] = {99, 99, 99};
  while (dash->Tick(0.066_fp) == EAIBehaviorState::RUNNING) {
    run.Step();
    for (int i = 0; i < 3; ++i)
      nearest[i] = Min(nearest[i], monster->Position().DistanceTo(dash->targetPos[std::size_t(i)]));
  }
  EXPECT_THAT(nearest, testing::Each(testing::Lt(3.3_fp)));  // which is near enough at its speed
  EXPECT_LT(Distance(*monster, run.Hero()), 3.3_fp);
  EXPECT_EQ(monster->GoLogic->Layer(), CLayerMgr::Monster);
}

TEST_F(MonstersTest, ASquareOfBulletsTurnsAroundItsMiddle) {
  run.Hero().SetPosition({1, 0, -13});
  const auto juggler = Add(120011, {5, 0, -17});
  const auto& bullets = run.World().BulletList;
  ASSERT_TRUE(run.StepUntil([&] { return bullets.size() == 5; }));
  run.Step(2);
  ASSERT_EQ(bullets.size(), 5u);
  const TSVector corner = bullets[1]->Position() - bullets[0]->Position();
  run.Step(3);
  for (std::size_t i = 1; i < bullets.size(); ++i) {
    EXPECT_NEAR(Distance(*bullets[i], *bullets[0]).ToFloat(), 2.83, 0.5);
  }
  const TSVector turned = bullets[1]->Position() - bullets[0]->Position();
  EXPECT_LT(turned.Dot(corner), corner.Dot(corner) * 0.99_fp);
}

// Each pattern with the ticks that a run takes, and those at which it fires.
TEST_F(MonstersTest, APatternTakesItsTimeAndFiresInItsFrames) {
  struct Volley : AIBehavior_move_MultipleBullets {
    explicit Volley(::Entity& entity)
        : AIBehavior_move_MultipleBullets(entity, {.bullets = 3, .secondsApart = 0.2_fp}) {}
    BulletOffset GetBulletOffsetByIndex(int index) override { return {{index, 0, 1}, 0}; }
  };
  const auto monster = Add(119999, {5, 0, -16});
  monster->BehaviorTree = nullptr;
  monster->ChangeWeapon(15000602);
  run.Step(2);
  std::vector<Ref<EffectEntity>> marks;
  for (int i = 0; i < 3; ++i) marks.emplace_back(run.World().CreatePureEffect(4000163, monster.Get()));
  const struct {
    BehaviorNode leaf;
    int ticks;
    std::vector<int> shots;
  } cases[] = {
      {Make<AIBehavior_impact>(*monster, 10), 20, {}},
      {Make<AIBehavior_aim>(*monster, 0.5_fp), 8, {}},
      {Make<AIBehavior_keepRotateToEntity>(*monster, 0.5_fp), 9, {}},
      {Make<AIBehavior_EarlyWarning>(*monster, std::vector<Ref<EffectEntity>>(), true), 5, {}},
      {Make<AIBehavior_move130005>(*monster, marks), 5, {}},
      {Make<AIBehavior_MultiAttack>(*monster, ShotSeries{.shots = 3, .secondsApart = 0.5_fp, .followTarget = true}),
       19,
       {2, 10, 18}},
      {Make<Volley>(*monster), 10, {1, 5, 9}},
      {Make<AIBehavior_move12000801>(*monster,
                                     ThreeWayFan{.weapon = 12000801, .degreesApart = 20, .windUpSeconds = 0.3_fp}),
       6,
       {6}},
      {Make<AIBehavior_move120010_Anim>(*monster), 17, {}},
      {Make<AIBehavior_move14001002>(*monster, BulletRing{.weapon = 15000602, .bullets = 16}), 8, {8}},
      {Make<AIBehavior_move15001201>(
           *monster, MarkedStrikes{.count = 3, .range = 5, .secondsApart = 0.2_fp, .secondsMarked = 0.5_fp}),
       17,
       {9, 13, 17}},
      {Make<AIBehavior_move15001205>(*monster, FollowingStrikes{.count = 3, .secondsApart = 0.2_fp}), 14, {5, 9, 13}},
      {Make<AIbehavior_BoosStatus>(*monster, "100;1500061"), 5, {}}};
  for (const auto& [leaf, ticks, shots] : cases) {
    SCOPED_TRACE(ClassName(typeid(*leaf)));
    const auto speeds = [&] {
      return std::pair(monster->DataEntity->GetSpeed(), monster->AnimComp->AniFSMMachine->GetState("Run")->Speed());
    };
    const auto before = speeds();
    std::vector<int> fired;
    int tick = 0;
    for (auto state = EAIBehaviorState::RUNNING; state == EAIBehaviorState::RUNNING && tick < 99;) {
      const std::size_t bullets = run.World().BulletList.size();
      state = leaf->Tick(0.066_fp);
      ++tick;
      if (run.World().BulletList.size() > bullets) fired.push_back(tick);
      if (state == EAIBehaviorState::RUNNING) run.Step();
    }
    EXPECT_EQ(tick, ticks);
    EXPECT_EQ(fired, shots);
    EXPECT_EQ(speeds(), before);
  }
}

TEST_F(MonstersTest, ABeamTurnsWithItsMonster) {
  const auto turret = Add(119999);
  turret->BehaviorTree = nullptr;
  run.Step(3);
  const auto beam = AIBehaviorUtility::GetRoundLaser(*turret);
  int frames = 0;
  const FP heading = turret->transform->GetAngle();
  for (; beam->Tick(0.066_fp) == EAIBehaviorState::RUNNING; ++frames) run.Step();
  EXPECT_EQ(frames, 113);
  EXPECT_NEAR(((turret->transform->GetAngle() - heading + 360) % 360).ToFloat(), 96, 1);
}

// The cell of the boss has two phases, with the skill groups 11 and 12, and three damaged entries. In group 12, two of
// the four entries are damaged. boss_phases.h explains the format.
TEST(BossPhases, LeavesOutDamagedEntriesAndLogsThem) {
  LoadConfig(R"(
[Character_Char]
iID  STRINGBossSkill
1    "100;11|60|x;12|25;12|9;99"

[Skill_monster]
iID  sSkillgroup                                     iCanWalk
11   "15000801;3!15000803;2/40|15000802;4!0;0!5;5/60"  1
12   "a/10|1;2/b|7;7/5|/3"                             0
)");
  ErrorLog log;
  const auto phases = BossPhase::Read(1);
  ASSERT_EQ(phases.size(), 2u);
  EXPECT_EQ(phases[0].thresholdPercent, 100);
  EXPECT_EQ(phases[0].iCanWalk, 1);
  ASSERT_EQ(phases[0].sequences.size(), 2u);
  EXPECT_EQ(phases[0].sequences[0].steps.size(), 2u);
  EXPECT_EQ(phases[0].sequences[1].steps, (BossPhase::Steps{{"15000802", 4}, {"0", 0}, {"5", 5}}));  // id, seconds
  ASSERT_EQ(phases[1].sequences.size(), 2u);
  EXPECT_TRUE(phases[1].sequences[1].steps.empty());
  EXPECT_EQ(log.Take().size(), 5u);
}

TEST(GridSearch, FindsTheCheapestWay) {
  std::vector<std::vector<int>> map(5, std::vector<int>(4));
  for (int y = 0; y < 3; ++y) map[2][std::size_t(y)] = 1;
  const auto way = AStar::StratAStar(map, {0, 0}, {4, 0});
  EXPECT_EQ(way.size(), 6u);
  EXPECT_EQ(way.back(), (Vector2Int{4, 0}));
  EXPECT_TRUE(AStar::StratAStar(map, {0, 0}, {0, 0}).empty());
  map[2][3] = 1;
  EXPECT_TRUE(AStar::StratAStar(map, {0, 0}, {4, 0}).empty());
}

}  // namespace
