// Monsters in a room that fights, with a hero who stands still.
#include <gmock/gmock.h>

#include <map>
#include <set>

#include "battle/ai/engine/a_star.h"
#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/summons.h"
#include "battle/ai/patterns/unused.h"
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
  // Monsters of the sample game.
  static constexpr int dummyId = 119999;    // does nothing
  static constexpr int leaperId = 100101;   // leaps onto its target
  static constexpr int spitterId = 101104;  // shoots, and wanders
  static constexpr int chaserId = 101106;   // chases its target for ever

  static constexpr FP frame = 0.066_fp;  // s, for patterns that a test ticks itself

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

  const auto leaper = Add(leaperId);
  FP highest;
  const auto hasLanded = [&] {
    highest = Max(highest, leaper->Position().y);
    return highest > 0 && leaper->Position().y == 0;
  };
  ASSERT_TRUE(run.StepUntil(hasLanded));
  EXPECT_GT(highest, 2.5_fp);  // the arc is 3 units high
  EXPECT_LT(Distance(*leaper, run.Hero()), 1);
  EXPECT_EQ(State(*leaper), "AttackPrev");  // it strikes where it has landed
}

TEST_F(MonstersTest, ALeapingMonsterLandsWhenItIsStunnedOrLosesItsTarget) {
  const auto leaper = Add(leaperId);
  const auto isInTheAir = [&] { return leaper->Position().y > 1; };
  ASSERT_TRUE(run.StepUntil(isInTheAir));
  leaper->DispatchEvent(EntityEvent::BeDizzy, 0, {true});  // a stun begins
  EXPECT_EQ(leaper->Position().y, 0);
  leaper->BehaviorTree->SetIsUpdate(true);  // ignored while the monster is stunned
  run.Step(6.6s);
  EXPECT_EQ(leaper->Position().y, 0);
  leaper->DispatchEvent(EntityEvent::BeDizzy, 0, {false});  // the stun ends
  ASSERT_TRUE(run.StepUntil(isInTheAir));

  const auto chaser = Add(chaserId), spitter = Add(spitterId);
  run.Step(2.6s);
  LevelRun::Kill(*chaser);
  run.Hero().SetIsDead(true);  // nobody is left to fight
  run.Step(13.2s);
  EXPECT_EQ(leaper->Position().y, 0);
  LevelRun::Kill(*spitter);
  run.Step(6.6s);
  // Dead monsters are removed, whether they die before the hero or after him.
  EXPECT_TRUE(chaser->IsDisposed() && spitter->IsDisposed());
}

// Makes all the changes to its monster that a pattern can make. OnEndIfAlive() counts as a strike.
struct ChangeEverything : MonsterPattern {
  using MonsterPattern::MonsterPattern;
  void Initialize() override {
    MonsterPattern::Initialize();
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
    return ticksLeft-- > 0 ? EAIBehaviorState::RUNNING : EAIBehaviorState::SUCCESS;
  }
  void OnEndIfAlive() override { ++strikes; }
  int ticksLeft = 99, strikes = 0;
  Ref<BulletBaseEntity> waiting, carried;
};

TEST_F(MonstersTest, APatternTakesBackAllItsChangesWhateverEndsIt) {
  const struct {
    const char* end;
    int strikes;  // a monster that dies or disappears doesn't strike
    std::function<void(MonsterEntity&, ChangeEverything&)> act;
  } cases[] = {{"its own end", 1, [](MonsterEntity&, ChangeEverything& pattern) { pattern.ticksLeft = 0; }},
               {"a stun", 1,
                [](MonsterEntity& self, ChangeEverything&) { self.DispatchEvent(EntityEvent::BeDizzy, 0, {true}); }},
               {"death", 0, [](MonsterEntity& self, ChangeEverything&) { LevelRun::Kill(self); }},
               {"the map's end", 0, [](MonsterEntity& self, ChangeEverything&) { self.Disappear(); }}};
  for (const auto& [end, strikes, act] : cases) {
    SCOPED_TRACE(end);
    const auto monster = Add(dummyId, {5, 0, -16});
    constexpr int anyWeapon = 15000602;
    monster->ChangeWeapon(anyWeapon);
    const auto pattern = Make<ChangeEverything>(*monster);
    const auto whatPatternsChange = [&] {
      const AniFSMState& running = *monster->AnimComp->AniFSMMachine->GetState("Run");
      return std::tuple(monster->IsActive, monster->Position().y, monster->Body()->Layer(), monster->transform->Scale(),
                        monster->DataEntity->GetSpeed(), running.Speed(), running.AniClipName, monster->EnableHittedAni,
                        monster->ableToMoveVertical);
    };
    run.Step(2);
    const auto before = whatPatternsChange();
    monster->BehaviorTree->ReplaceRoot(pattern);
    ASSERT_TRUE(run.StepUntil([&] { return pattern->State() == EAIBehaviorState::RUNNING; }));
    EXPECT_NE(whatPatternsChange(), before);
    act(*monster, *pattern);
    if (pattern->ticksLeft == 0) run.Step();  // the tick in which the pattern ends by itself
    EXPECT_EQ(whatPatternsChange(), before);
    EXPECT_EQ(pattern->strikes, strikes);
    EXPECT_TRUE(pattern->carried->IsDisposed());
    // The bullet that was held back flies now. If the monster doesn't live any more, the bullet is gone.
    EXPECT_EQ(pattern->waiting->IsDisposed(), strikes == 0);
    EXPECT_TRUE(strikes == 0 || pattern->waiting->enableToMove);
    monster->DisposeAll();
  }
}

TEST_F(MonstersTest, ARoutineRunsUntilItEndsThrowsOrIsAborted) {
  struct TestRoutine : MonsterRoutine {
    using MonsterRoutine::MonsterRoutine;
    void Initialize() override {
      if (scenario == "fails to start") throw Failure("no start");
      MonsterRoutine::Initialize();
    }
    Routine Run() override {
      log += 'A';
      if (scenario == "ends in its first frame") co_return;
      co_await NextFrame();
      log += 'B';
      co_await For(0.1_fp);  // two frames
      if (scenario == "throws") throw Failure("broken step");
      if (scenario == "aborts itself") Abort();  // as if the step had killed the monster
      log += 'C';
      co_await NextFrame();
      log += 'D';
    }
    bool CanContinue() override { return scenario != "can't continue"; }
    void OnEndIfAlive() override { log += '!'; }
    std::string scenario, log;
  };
  const struct {
    // The log has the capital letters of the routine's steps, and a small letter for the result of each tick: r runs, s
    // succeeds, f fails, a is aborted. "!" is OnEndIfAlive().
    const char *scenario, *expectedLog;
  } cases[] = {{"", "ArBrrCrD!sAr"},        // then the next run begins
               {"fails to start", "!s!s"},  // without a step
               {"ends in its first frame", "A!sA!s"},
               {"can't continue", "A!sA!s"},
               {"throws", "ArBrr!sAr"},
               {"aborts itself", "ArBrr!CaAr"}};  // "C": the step that has called Abort() still comes to its next wait
  const auto monster = Add(dummyId);
  for (const auto& [scenario, expectedLog] : cases) {
    const auto routine = Make<TestRoutine>(*monster);
    routine->scenario = scenario;
    while (routine->log.size() < std::string_view(expectedLog).size()) {
      try {
        routine->log += " rsfa"[int(routine->Tick(frame))];  // in the order of EAIBehaviorState
      } catch (const Failure&) {}
      run.Step();
    }
    EXPECT_EQ(routine->log, expectedLog) << scenario;
  }
}

TEST_F(MonstersTest, OnlyForActingTimeStopsWhileAllMonstersStandStill) {
  struct TestRoutine : MonsterRoutine {
    using MonsterRoutine::MonsterRoutine;
    Routine Run() override { co_await (byActingTime ? ForActingTime(0.3_fp) : For(0.3_fp)); }
    bool byActingTime = false;
  };
  const auto monster = Add(dummyId);
  for (const bool byActingTime : {false, true}) {
    const auto routine = Make<TestRoutine>(*monster);
    routine->byActingTime = byActingTime;
    routine->Tick(frame);
    run.Step(600ms);  // the pattern isn't ticked meanwhile
    int ticks = 2;
    for (; routine->Tick(frame) == EAIBehaviorState::RUNNING; ++ticks) run.Step();
    EXPECT_EQ(ticks, byActingTime ? 5 : 2);  // five ticks are 0.33 s
  }
}

// g++ 12 destroys a temporary closure in a co_await twice.
TEST_F(MonstersTest, ForRefusesATemporaryClosureThatOwnsSomething) {
  struct TestRoutine : MonsterRoutine {
    using MonsterRoutine::For;
  };
  const auto isTaken = []<class Closure>(const Closure&) {
    return requires(const TestRoutine& routine, Closure meanwhile) { routine.For(1, std::move(meanwhile)); };
  };
  EXPECT_TRUE(isTaken([place = TSVector()] { return place; }));
  EXPECT_FALSE(isTaken([name = std::string()] { return name; }));
}

TEST_F(MonstersTest, AMonsterShowsNoAttackWithoutATarget) {
  run.Hero().SetInvisible();
  for (const int id : {110021, 130007}) {
    const auto monster = Add(id);
    EXPECT_FALSE(run.StepUntil([&] { return State(*monster) == "AttackPrev"; }, 6.6s)) << id;
    monster->DisposeAll();
  }
}

// If a node listened until its memory is freed, the battle would differ between the devices of a team.
TEST_F(MonstersTest, ANodeGetsNoEventsWhenItsTreeHasEnded) {
  struct Listener : AIBehavior_entity {
    using AIBehavior_entity::AIBehavior_entity;
    void OnEntityEvent_BeDizzy(const std::string&, int, const EventArgs&) override { ++heard; }
    EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::RUNNING; }
    int heard = 0;
  };
  const auto monster = Add(dummyId);
  const auto listener = Make<Listener>(*monster);
  monster->DispatchEvent(EntityEvent::BeDizzy, 0, {true});
  monster->DisposeAI();
  monster->DispatchEvent(EntityEvent::BeDizzy, 0, {true});
  monster->DisposeAI();  // a second call does no harm
  EXPECT_EQ(listener->heard, 1);
}

TEST_F(MonstersTest, AMonsterIsEasyToHitAgainAfterTwoDashesInARow) {
  struct Dash : MonsterPattern {
    using MonsterPattern::MonsterPattern;
    void Initialize() override { MakeHardToHit(); }
    EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::RUNNING; }
  };
  const auto monster = Add(dummyId);
  monster->Body()->SetLayer(CLayerMgr::Bullet);  // hard to hit, from the first dash
  const auto dash = Make<Dash>(*monster);
  monster->BehaviorTree->ReplaceRoot(dash);
  ASSERT_TRUE(run.StepUntil([&] { return dash->State() == EAIBehaviorState::RUNNING; }));
  dash->Abort();
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Monster);
}

TEST_F(MonstersTest, AMonsterShowsItsWindUpBeforeEachLeap) {
  constexpr int hopperId = 101107;  // leaps about the room
  const auto hopper = Add(hopperId);
  int windUps = 0;
  std::string lastState;
  EXPECT_TRUE(run.StepUntil([&] {
    const std::string state = State(*hopper);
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
      1320s));
  EXPECT_LE(flashes.size(), 3u);
}

TEST_F(MonstersTest, AMonsterWandersOnBesideAWallAndWhereNoWayLeads) {
  run.Hero().IsInvisible = true;
  run.Map().WayFinding().Init(nullptr);  // finds no ways from now on
  const auto stroller = Add(dummyId, {5, 0, -16});
  constexpr FP seconds = 3;
  const auto stroll = Make<WanderAboutRoom>(*stroller, seconds);
  stroller->BehaviorTree->ReplaceRoot(stroll);
  ASSERT_TRUE(run.StepUntil([&] { return stroll->State() == EAIBehaviorState::RUNNING; }));
  const TSVector start = stroller->Position();
  run.Step(600ms);
  EXPECT_NE(stroller->Position(), start);
  stroller->SetPosition({1.6_fp, 0, -16});  // beside a wall. It turns away from the wall
  run.Step(600ms);
  EXPECT_EQ(stroll->State(), EAIBehaviorState::RUNNING);
}

TEST_F(MonstersTest, AChaseStopsBeforeATargetUnlessARockIsBetweenThem) {
  constexpr int rockId = 10200;
  const TSVector hero = run.Hero().Position(), twoUnitsAway = hero - TSVector{2, 0, 0};
  const auto hunter = Add(dummyId, twoUnitsAway);
  const auto stopsAtOnce = [&](TSVector rockPlace) {
    const auto rock = run.World().CreateEntityByTypeID(rockId, ETypeEntity::Goods, rockPlace, Rotation::identity);
    const auto chase = Make<ChaseEverFaster>(*hunter, FastChase{.stopWithin = 3});
    hunter->SetPosition(twoUnitsAway);
    chase->Tick(frame);
    const bool hasStopped = chase->Tick(frame) == EAIBehaviorState::SUCCESS;
    chase->Abort();
    rock->DisposeAll();
    return hasStopped;
  };
  EXPECT_TRUE(stopsAtOnce(hero + TSVector{0.6_fp, 0, 0}));  // the rock is behind the hero
  EXPECT_FALSE(stopsAtOnce(hero - TSVector{1, 0, 0}));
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
  constexpr int ringerId = 140011, lastRing = 14001103;  // a ring of ten bullets
  const auto ringer = Add(ringerId);
  HealAndStep(1.3s);
  constexpr int noEffect = 0;
  ringer->SetHatred({8, 0, -12}, noEffect);
  LevelRun::Kill(*ringer);
  ringer->CancelHatred();  // the lure ends before the dead monster acts again
  EXPECT_EQ(WaitForShots(*ringer, lastRing, 10, 5).size(), 10u);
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
  run.Step(9.9s);  // the current cycle ends first
  const auto weak = countBullets(1500);
  EXPECT_TRUE(weak.contains(wallA) && weak.contains(ringAroundHero));
  // A wall has five bullets of one kind and four of the other. The last wall may not be complete.
  EXPECT_NEAR(weak.at(wallA) * 4, weak.at(wallB) * 5, 4 * 5);
}

TEST_F(MonstersTest, ABossPlaysOneSequenceOfItsPhaseInEachCycle) {
  struct TestBoss : CyclingBossTree {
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
  struct Forgetful : PhasedBossTree {
    Skills CreateAIRoot() override {  // without 15000604, which the config names
      return {{"15000601", PauseMs(1)}, {"15000602", PauseMs(1)}, {"15000603", PauseMs(1)}, {"15000605", PauseMs(1)}};
    }
    using PhasedBossTree::GetBossSkill;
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
      264s));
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

TEST_F(MonstersTest, AMonsterSummonsNoMoreThanItsQuotaAllows) {
  const auto summoner = Add(dummyId);
  const auto livingChasers = [&] {
    std::vector<Ref<MonsterEntity>> chasers;
    for (MonsterEntity* const monster : run.World().GetMonsters()) {
      if (monster->IDType == chaserId && !monster->IsDead()) chasers.push_back(Ref(monster));
    }
    return chasers;
  };
  const auto call = Make<SummonByQuota>(
      *summoner,
      CallData{.IDCall = chaserId, .maxNumAlive = 2, .maxNumCall = 5, .perNumCall = 2, .calPosiCall = [](int index) {
                 return TSVector2{4 + index, -14};
               }});
  for (const std::size_t expected : {2, 2, 0}) {  // then one of five is left, but they only come in pairs
    call->Tick(frame);
    call->Tick(frame);  // summons nobody, since two are alive
    EXPECT_EQ(livingChasers().size(), expected);
    for (const auto& monster : livingChasers()) LevelRun::Kill(*monster);
    run.Step(3);
  }
  constexpr int kindWithoutQuota = 1;
  EXPECT_TRUE(summoner->CallManager->GetCanCall(kindWithoutQuota));
  constexpr int parts = 2;
  Make<SplitIntoSeveral>(*summoner, chaserId, parts)->Tick(frame);  // no quota limits a split
  EXPECT_EQ(livingChasers().size(), 2u);
  summoner->SetIsDead(true);
  EXPECT_EQ(call->Tick(frame), EAIBehaviorState::FAIL);
}

TEST_F(MonstersTest, ASummonedMonsterAppearsInTheRoomWhenItsPlaceIsOutside) {
  const auto summoner = Add(dummyId);
  constexpr int anyMonster = 120020;
  for (const TSVector corner : {TSVector{-8, 0, 8}, {8, 0, 8}, {8, 0, -8}, {-8, 0, -8}}) {
    const auto summoned = SummonMonster(*summoner, anyMonster, Hall().GetRoomCenterWorldPos() + corner);
    EXPECT_EQ(summoned->RoomIndex, Hall().index);
    EXPECT_TRUE(Hall().IsFree(summoned->Position()));
  }
}

// A monster leaves its weapons where it dies, and heroes can't jump for them.
TEST_F(MonstersTest, AMonsterFallsToTheGroundWhenItDiesInALeap) {
  const auto leaper = Add(leaperId);
  ASSERT_TRUE(run.StepUntil([&] { return leaper->Position().y > 1; }));
  LevelRun::Kill(*leaper);
  run.Step(3);
  EXPECT_EQ(leaper->Position().y, 0);

  const auto boss = Add(conjurer);  // it is high above the room while it has vanished
  ASSERT_TRUE(run.StepUntil([&] { return boss->Position().y > 50; }, 264s));
  EXPECT_FALSE(boss->IsActive);
  LevelRun::Kill(*boss);
  run.Step(600ms);
  EXPECT_EQ(boss->Position().y, 0);
  EXPECT_TRUE(boss->IsActive);
}

TEST_F(MonstersTest, AMonsterFiresNothingWithoutAWeapon) {
  const auto monster = Add(leaperId);
  constexpr int noWeapon = 0;
  monster->ChangeWeapon(noWeapon);
  monster->WeaponAttack();
  EXPECT_TRUE(run.World().BulletList.empty());
}

// Patterns don't have to call EquipWeapon().
TEST_F(MonstersTest, AMonsterShootsWithTheWeaponOfItsRowWhenItsHandIsEmpty) {
  struct Shot : MonsterRoutine {
    using MonsterRoutine::MonsterRoutine;
    Routine Run() override {
      Shoot({0, 0, 1});
      co_await For(1);
    }
  };
  const auto spitter = Add(spitterId);
  spitter->BehaviorTree->SetRoot(Make<Shot>(*spitter));
  EXPECT_THAT(WaitForShots(*spitter, spitter->RowWeapon(), 2), testing::SizeIs(2));
}

TEST_F(MonstersTest, AVolleyComesFromItsOwnWeaponWhateverTheMonsterHasInItsHand) {
  constexpr int monsterId = 110017, itsWeapon = 11001701, anotherWeapon = 15000602;
  const auto monster = Add(monsterId);
  monster->ChangeWeapon(anotherWeapon);
  EXPECT_THAT(WaitForShots(*monster, itsWeapon, 3), testing::SizeIs(3));
}

TEST_F(MonstersTest, AMonsterLandsBesideItsTargetAfterAFlight) {
  const auto monster = Add(spitterId, {2, 0, -18});
  monster->BehaviorTree = nullptr;
  run.Hero().SetPosition({5, 0, -14});
  constexpr FP jumpSpeed = 6, riseSpeed = 2, hoverHeight = 4;
  const struct {
    BehaviorNode leaf;
    double height;    // the highest place of the flight
    double distance;  // from the target to where it lands
  } cases[] = {{Make<JumpAlongCurve>(*monster, jumpSpeed), 3, 0.5},
               {Make<RiseAndDive>(*monster, riseSpeed, hoverHeight, "Run"), 4, 1.6}};
  for (const auto& [leaf, height, distance] : cases) {
    SCOPED_TRACE(ClassName(typeid(*leaf)));
    monster->SetPosition({3, 0, -17});
    run.Step(1.3s);  // after a flight, a monster may still be hard to hit
    FP highest;
    int frames = 0;
    while (leaf->Tick(frame) == EAIBehaviorState::RUNNING && ++frames < 200) {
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

TEST_F(MonstersTest, ADashPassesItsThreePointsAndEndsAtTheTarget) {
  const auto monster = Add(spitterId, {2, 0, -18});
  monster->BehaviorTree = nullptr;
  run.Hero().SetPosition({6, 0, -13});
  const auto dash = Make<DashAlongThreePoints>(
      *monster, ThreePointDash{.speed = 6, .carriedWeapon = 15000602, .strikeWeapon = 15000602, .trail = "trail"});
  const TSVector replacedByTheTarget;
  dash->points = {TSVector{6, 0, -18}, TSVector{2, 0, -13}, replacedByTheTarget};
  FP nearest[3] = {99, 99, 99};  // the smallest distance to each point so far
  while (dash->Tick(frame) == EAIBehaviorState::RUNNING) {
    run.Step();
    for (int i = 0; i < 3; ++i)
      nearest[i] = Min(nearest[i], monster->Position().DistanceTo(dash->points[std::size_t(i)]));
  }
  constexpr FP nearEnough = 3.3_fp;  // at this speed, a point counts as reached at 3.2 units
  EXPECT_THAT(nearest, testing::Each(testing::Lt(nearEnough)));
  EXPECT_LT(Distance(*monster, run.Hero()), nearEnough);
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Monster);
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

TEST_F(MonstersTest, APatternTakesItsTimeAndFiresInItsFrames) {
  struct Volley : FireVolley {
    explicit Volley(::Entity& entity) : FireVolley(entity, {.bullets = 3, .secondsApart = 0.2_fp}) {}
    BulletOffset GetBulletOffsetByIndex(int index) override { return {{index, 0, 1}, 0}; }
  };
  const auto monster = Add(dummyId, {5, 0, -16});
  monster->BehaviorTree = nullptr;
  constexpr int anyWeapon = 15000602;
  monster->ChangeWeapon(anyWeapon);
  run.Step(2);
  std::vector<Ref<EffectEntity>> marks;
  for (int i = 0; i < 3; ++i) marks.emplace_back(run.World().CreatePureEffect(strikeMarkEffect, monster.Get()));
  const struct {
    BehaviorNode leaf;
    int ticks;               // of a run. A second has 15
    std::vector<int> shots;  // the ticks in which bullets come
  } cases[] = {
      {Make<RushAhead>(*monster, 10), 20, {}},
      {Make<AimAtTarget>(*monster, 0.5_fp), 8, {}},
      {Make<KeepTurnedToTarget>(*monster, 0.5_fp), 9, {}},
      {Make<OpenOrCloseMarkers>(*monster, std::vector<Ref<EffectEntity>>(), true), 5, {}},
      {Make<MarkThreePlaces>(*monster, marks), 5, {}},
      {Make<ShootSeveralTimes>(*monster, ShotSeries{.shots = 3, .secondsApart = 0.5_fp, .followTarget = true}),
       19,
       {2, 10, 18}},
      {Make<Volley>(*monster), 10, {1, 5, 9}},
      {Make<FireThreeWayFan>(*monster, ThreeWayFan{.weapon = 12000801, .degreesApart = 20, .windUpSeconds = 0.3_fp}),
       6,
       {6}},
      {Make<ShowAttackOnly>(*monster), 17, {}},
      {Make<TurnAndFireRing>(*monster, BulletRing{.weapon = 15000602, .bullets = 16}), 8, {8}},
      {Make<StrikeRandomPlaces>(*monster,
                                MarkedStrikes{.count = 3, .range = 5, .secondsApart = 0.2_fp, .secondsMarked = 0.5_fp}),
       17,
       {9, 13, 17}},
      {Make<StrikeWhereTargetWas>(*monster, FollowingStrikes{.count = 3, .secondsApart = 0.2_fp}), 14, {5, 9, 13}},
      {Make<DrawBossSkills>(*monster, "100;1500061"), 5, {}}};
  for (const auto& [leaf, ticks, shots] : cases) {
    SCOPED_TRACE(ClassName(typeid(*leaf)));
    const auto speeds = [&] {
      return std::pair(monster->DataEntity->GetSpeed(), monster->AnimComp->AniFSMMachine->GetState("Run")->Speed());
    };
    const auto before = speeds();
    std::vector<int> ticksWithShots;
    int tick = 0;
    for (auto state = EAIBehaviorState::RUNNING; state == EAIBehaviorState::RUNNING && tick < 99;) {
      const std::size_t bullets = run.World().BulletList.size();
      state = leaf->Tick(frame);
      ++tick;
      if (run.World().BulletList.size() > bullets) ticksWithShots.push_back(tick);
      if (state == EAIBehaviorState::RUNNING) run.Step();
    }
    EXPECT_EQ(tick, ticks);
    EXPECT_EQ(ticksWithShots, shots);
    EXPECT_EQ(speeds(), before);  // the pattern has taken back its changes
  }
}

TEST_F(MonstersTest, ABeamTurnsWithItsMonster) {
  const auto turret = Add(dummyId);
  turret->BehaviorTree = nullptr;
  run.Step(3);
  const auto beam = Make<TurnWithBeam>(*turret);
  int frames = 0;
  const FP heading = turret->transform->GetAngle();
  for (; beam->Tick(frame) == EAIBehaviorState::RUNNING; ++frames) run.Step();
  EXPECT_EQ(frames, 113);  // 7.5 s
  // After a warning of 1.2 s, it turns by a degree in each frame.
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
  // Five columns of four cells. A wall fills the third column, except for its last cell.
  constexpr int wall = 1;
  std::vector<std::vector<int>> map(5, std::vector<int>(4));
  for (int y = 0; y < 3; ++y) map[2][std::size_t(y)] = wall;
  const auto way = AStar::StratAStar(map, {0, 0}, {4, 0});
  EXPECT_EQ(way.size(), 6u);
  EXPECT_EQ(way.back(), (Vector2Int{4, 0}));
  EXPECT_TRUE(AStar::StratAStar(map, {0, 0}, {0, 0}).empty());  // the start is the end
  map[2][3] = wall;
  EXPECT_TRUE(AStar::StratAStar(map, {0, 0}, {4, 0}).empty());  // no way leads through
}

}  // namespace
