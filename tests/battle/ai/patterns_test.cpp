// Patterns are the leaves of behaviour trees, in which a monster moves or attacks. These tests are for what all
// patterns have in common, and for those that several monsters share. They tick most of them themselves, with a monster
// that does nothing else.
#include <gmock/gmock.h>

#include "battle/ai/engine/a_star.h"
#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/summons.h"
#include "battle/ai/patterns/unused.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/creatures/boss_150012.h"
#include "battle/entity/ai_walk.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/level/way_finding.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/physics_objects.h"
#include "platform/failure.h"
#include "shell/app/layers.h"
#include "shell/events/effects.h"
#include "support/monster_hall.h"
#include "support/sample_game.h"

using enum EAIBehaviorState;
using monsters::dummy;
using testing::SizeIs;

namespace {

constexpr int spitter = 101104;  // a monster that shoots, and wanders
constexpr int chaser = 101106;   // chases its target for ever
constexpr int anyWeapon = 15000602;

constexpr FP frame = 0.066_fp;  // s, for patterns that a test ticks itself

struct PatternsTest : MonsterHall {
  static FP Distance(const BaseEntity& a, const BaseEntity& b) { return a.Position().DistanceTo(b.Position()); }
  static void Stun(Entity& entity) {
    constexpr bool begins = true;
    entity.DispatchEvent(EntityEvent::BeDizzy, 0, {begins});
  }
  // Waits until the monster's tree runs this pattern. Each tree rests for a second before its first pattern.
  bool Play(AIEntity& monster, const Ref<MonsterPattern>& pattern) {
    monster.BehaviorTree->ReplaceRoot(pattern);
    return run.StepUntil([&] { return pattern->State() == RUNNING; });
  }
  // Ticks a pattern until its run ends, and returns the number of ticks.
  int TickToEnd(AIBehavior_base& pattern, const std::function<void()>& afterTick = {}) {
    constexpr int maxTicks = 300;
    int ticks = 1;
    for (; pattern.Tick(frame) == RUNNING && ticks < maxTicks; ++ticks) {
      run.Step();
      if (afterTick) afterTick();
    }
    EXPECT_LT(ticks, maxTicks);
    return ticks;
  }
};

// Makes each change to its monster that MonsterPattern has a function for.
struct ChangeEverything : MonsterPattern {
  using MonsterPattern::MonsterPattern;
  void Initialize() override {
    MonsterPattern::Initialize();
    Hide();
    LeaveGround();
    Entity->SetPosition(Entity->Position() + TSVector::up * 3);
    MakeHardToHit();
    SetSize(2);
    ChangeSpeed(3);          // three times as fast
    SetClipSpeed("Run", 3);  // three runs of the clip in a second
    SetExtraClipSpeed("Run", 0.5_fp);
    SetClip("Run", "Skill");
    DisableFlinching();
    DisableTurning();
    StartWalk();
    HoldBullet(waiting = Shoot(Ahead(1)), {.visible = false});
    carried = DisposeAtEnd(Shoot(Ahead(1)));
  }
  EAIBehaviorState FrameTick(FP) override { return isOver ? SUCCESS : RUNNING; }
  void OnEndIfAlive() override { ++strikes; }  // such as the strike after a leap
  bool isOver = false;
  int strikes = 0;
  Ref<BulletBaseEntity> waiting;  // flies off when the pattern ends
  Ref<BulletBaseEntity> carried;  // ends with the pattern
};

TEST_F(PatternsTest, APatternTakesBackAllItsChangesWhateverEndsIt) {
  const struct {
    const char* end;
    bool survives;
    std::function<void(MonsterEntity&, ChangeEverything&)> act;
  } cases[] = {{"its own end", true, [](MonsterEntity&, ChangeEverything& pattern) { pattern.isOver = true; }},
               {"a stun", true, [](MonsterEntity& self, ChangeEverything&) { Stun(self); }},
               {"death", false, [](MonsterEntity& self, ChangeEverything&) { LevelRun::Kill(self); }},
               {"the map's end", false, [](MonsterEntity& self, ChangeEverything&) { self.Disappear(); }}};
  for (const auto& [end, survives, act] : cases) {
    SCOPED_TRACE(end);
    const auto monster = Add(dummy, {5, 0, -16});
    monster->ChangeWeapon(anyWeapon);
    const auto pattern = Make<ChangeEverything>(*monster);
    const auto whatPatternsChange = [&] {
      const AniFSMState& running = *monster->AnimComp->AniFSMMachine->GetState("Run");
      return std::vector<double>{double(monster->IsActive),
                                 monster->Position().y.ToFloat(),
                                 double(monster->Body()->Layer()),
                                 monster->transform->Scale().x.ToFloat(),
                                 monster->DataEntity->GetSpeed().ToFloat(),
                                 running.Speed().ToFloat(),
                                 double(running.AniClipName == "Run"),
                                 double(monster->EnableHittedAni),
                                 double(monster->ableToMoveVertical),
                                 double(monster->AttackCtrl->CanRotate())};
    };
    const auto before = whatPatternsChange();
    ASSERT_TRUE(Play(*monster, pattern));
    EXPECT_THAT(whatPatternsChange(), testing::Pointwise(testing::Ne(), before));  // each value is another one
    act(*monster, *pattern);
    if (pattern->isOver) run.Step();  // the tick in which the pattern ends by itself
    EXPECT_EQ(whatPatternsChange(), before);
    EXPECT_TRUE(pattern->carried->IsDisposed());
    // Only a monster that survives still strikes, and lets the waiting bullet fly.
    EXPECT_EQ(pattern->strikes, survives ? 1 : 0);
    EXPECT_EQ(pattern->waiting->IsDisposed(), !survives);
    if (survives) EXPECT_TRUE(pattern->waiting->enableToMove);
    if (survives) EXPECT_FALSE(monster->WalkCtrl->GetMoving());
    monster->DisposeAll();
  }
}

TEST_F(PatternsTest, ARoutineRunsUntilItEndsThrowsOrIsAborted) {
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
    bool CanContinue() override {
      return scenario != "can't continue" && !(scenario == "can't continue after B" && log.find('B') != log.npos);
    }
    void OnEndIfAlive() override { log += '!'; }
    std::string scenario, log;
  };
  const struct {
    // The log has the capital letters of the routine's steps, and a small letter for the result of each tick: r runs, s
    // succeeds, f fails, a is aborted, x throws. "!" is OnEndIfAlive(). A behaviour tree would abort a routine that has
    // thrown. Here the next tick ends its run.
    const char *scenario, *expectedLog;
  } cases[] = {{"", "ArBrrCrD!sAr"},          // then the next run begins
               {"fails to start", "x!sx!s"},  // without a step
               {"ends in its first frame", "A!sA!s"},
               {"can't continue", "A!sA!s"},
               {"can't continue after B", "ArBr!sA!s"},
               {"throws", "ArBrrx!sAr"},
               {"aborts itself", "ArBrr!CaAr"}};  // "C": the step that has called Abort() still comes to its next wait
  const auto monster = Add(dummy);
  for (const auto& [scenario, expectedLog] : cases) {
    const auto routine = Make<TestRoutine>(*monster);
    routine->scenario = scenario;
    while (routine->log.size() < std::string_view(expectedLog).size()) {
      try {
        routine->log += " rsfa"[int(routine->Tick(frame))];  // in the order of EAIBehaviorState
      } catch (const Failure&) { routine->log += 'x'; }
      run.Step();
    }
    EXPECT_EQ(routine->log, expectedLog) << scenario;
  }
}

TEST_F(PatternsTest, OnlyForActingTimeStopsWhileAllMonstersStandStill) {
  struct TestRoutine : MonsterRoutine {
    using MonsterRoutine::MonsterRoutine;
    Routine Run() override {
      co_await (byActingTime ? ForActingTime(1) : For(1));
      hasGoneOn = true;
      co_await For(99);
    }
    bool byActingTime = false, hasGoneOn = false;
  };
  for (const bool byActingTime : {false, true}) {
    const auto monster = Add(dummy);
    const auto routine = Make<TestRoutine>(*monster);
    routine->byActingTime = byActingTime;
    ASSERT_TRUE(Play(*monster, routine));
    run.World().Pause(PauseReason::BossEntrance);
    run.Step(2s);
    EXPECT_FALSE(routine->hasGoneOn);
    run.World().Resume(PauseReason::BossEntrance);
    run.Step(600ms);
    EXPECT_EQ(routine->hasGoneOn, !byActingTime);
    run.Step(1s);
    EXPECT_TRUE(routine->hasGoneOn);
  }
}

// In a co_await, g++ 12 destroys a temporary closure twice. That only harms closures that own memory, as strings do.
TEST_F(PatternsTest, ForRefusesATemporaryClosureThatOwnsSomething) {
  struct TestRoutine : MonsterRoutine {
    using MonsterRoutine::For;
  };
  const auto isAccepted = []<class Closure>(const Closure&) {
    return requires(const TestRoutine& routine, Closure inEachFrame) { routine.For(1, std::move(inEachFrame)); };
  };
  EXPECT_TRUE(isAccepted([place = TSVector()] { return place.x > 0; }));
  EXPECT_FALSE(isAccepted([name = std::string()] { return name.empty(); }));
}

// The views may keep a node in memory for a while, and on each device of a team for another time. If it still got
// events, the battle would differ between the devices.
TEST_F(PatternsTest, ANodeGetsNoEventsWhenItsTreeHasEnded) {
  struct Listener : AIBehavior_entity {
    using AIBehavior_entity::AIBehavior_entity;
    void OnEntityEvent_BeDizzy(const std::string&, int, const EventArgs&) override { ++heard; }
    EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::RUNNING; }
    int heard = 0;
  };
  const auto monster = Add(dummy);
  const auto listener = Make<Listener>(*monster);  // belongs to the monster's tree
  Stun(*monster);
  monster->DisposeAI();
  Stun(*monster);
  monster->DisposeAI();  // a second call does no harm
  EXPECT_EQ(listener->heard, 1);
}

TEST_F(PatternsTest, AMonsterIsEasyToHitAfterAPatternEvenIfItWasHardToHitBefore) {
  struct Dash : MonsterPattern {
    using MonsterPattern::MonsterPattern;
    void Initialize() override { MakeHardToHit(); }
    EAIBehaviorState FrameTick(FP) override { return RUNNING; }
  };
  const auto monster = Add(dummy);
  monster->Body()->SetLayer(CLayerMgr::Bullet);  // hard to hit, as in the 1.5 s after a dive
  const auto dash = Make<Dash>(*monster);
  ASSERT_TRUE(Play(*monster, dash));
  dash->Abort();
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Monster);
}

// Patterns don't have to call EquipWeapon().
TEST_F(PatternsTest, AMonsterShootsWithTheWeaponOfItsRowWhenItsHandIsEmpty) {
  struct Shot : MonsterRoutine {
    using MonsterRoutine::MonsterRoutine;
    Routine Run() override {
      Shoot(Ahead(1));
      co_await For(1);
    }
  };
  const auto shooter = Add(spitter);
  shooter->BehaviorTree->SetRoot(Make<Shot>(*shooter));
  const int bullet = shooter->RowWeapon();  // a monster's weapon has the id of its bullet
  EXPECT_THAT(WaitForShots(*shooter, bullet, 2), SizeIs(2));
}

TEST_F(PatternsTest, APatternTakesItsTimeAndFiresInItsFrames) {
  struct Volley : FireVolley {
    explicit Volley(::Entity& entity) : FireVolley(entity, {.bullets = 3, .secondsApart = 0.2_fp}) {}
    BulletOffset GetBulletOffsetByIndex(int index) override {  // side by side, 1 m ahead of the monster
      return {.offset = {index, 0, 1}, .angle = 0};
    }
  };
  struct Shots {
    int tick, bullets;
    bool operator==(const Shots&) const = default;
  };
  const auto monster = Add(dummy, {5, 0, -16});
  monster->BehaviorTree = nullptr;
  monster->ChangeWeapon(anyWeapon);
  constexpr int speedPercent = 10;               // slow, so that the monster doesn't get far
  constexpr const char* phases = "100;1500061";  // one phase, from 100 % of the HP on, with this group of skills
  const int in200ms = FramesOf(200ms), in300ms = FramesOf(300ms), in500ms = FramesOf(500ms);
  // Most patterns need one more tick to begin or to end.
  const struct {
    BehaviorNode leaf;
    int ticks;  // of a run
    std::vector<Shots> shots;
  } cases[] = {
      {.leaf = Make<RushAhead>(*monster, speedPercent), .ticks = FramesOf(1.2s) + 1, .shots = {}},
      {.leaf = Make<AimAtTarget>(*monster, 0.5_fp), .ticks = in500ms, .shots = {}},
      {.leaf = Make<KeepTurnedToTarget>(*monster, 0.5_fp), .ticks = in500ms + 1, .shots = {}},
      {.leaf = Make<OpenOrCloseMarkers>(*monster, std::vector<Ref<EffectEntity>>(), true),
       .ticks = in300ms,
       .shots = {}},
      {.leaf = Make<MarkThreePlaces>(*monster, std::vector<Ref<EffectEntity>>()), .ticks = in300ms, .shots = {}},
      {.leaf = Make<ShootSeveralTimes>(*monster, ShotSeries{.shots = 3, .secondsApart = 0.5_fp, .followTarget = true}),
       .ticks = 2 + 2 * in500ms + 1,
       .shots = {{2, 1}, {2 + in500ms, 1}, {2 + 2 * in500ms, 1}}},
      {.leaf = Make<Volley>(*monster),
       .ticks = 1 + 2 * in200ms + 1,
       .shots = {{1, 1}, {1 + in200ms, 1}, {1 + 2 * in200ms, 1}}},
      {.leaf = Make<FireThreeWayFan>(*monster,
                                     ThreeWayFan{.weapon = 12000801, .degreesApart = 20, .windUpSeconds = 0.3_fp}),
       .ticks = in300ms + 1,
       .shots = {{in300ms + 1, 3}}},
      {.leaf = Make<ShowAttackOnly>(*monster), .ticks = FramesOf(1s) + 1, .shots = {}},
      {.leaf = Make<TurnAndFireRing>(*monster, BulletRing{.weapon = anyWeapon, .bullets = 16}),
       .ticks = in500ms,
       .shots = {{in500ms, 16}}},
      {.leaf = Make<StrikeRandomPlaces>(
           *monster, MarkedStrikes{.count = 3, .range = 5, .secondsApart = 0.2_fp, .secondsMarked = 0.5_fp}),
       .ticks = 1 + in500ms + 2 * in200ms,
       .shots = {{1 + in500ms, 1}, {1 + in500ms + in200ms, 1}, {1 + in500ms + 2 * in200ms, 1}}},
      {.leaf = Make<StrikeWhereTargetWas>(*monster, FollowingStrikes{.count = 3, .secondsApart = 0.2_fp}),
       .ticks = 1 + 3 * in200ms + 1,
       .shots = {{1 + in200ms, 1}, {1 + 2 * in200ms, 1}, {1 + 3 * in200ms, 1}}},
      // Chooses the next skills of a boss, and waits for 0.3 s.
      {.leaf = Make<DrawBossSkills>(*monster, phases), .ticks = in300ms, .shots = {}}};
  for (const auto& [leaf, ticks, shots] : cases) {
    SCOPED_TRACE(ClassName(typeid(*leaf)));
    const auto speeds = [&] {
      return std::pair(monster->DataEntity->GetSpeed(), monster->AnimComp->AniFSMMachine->GetState("Run")->Speed());
    };
    const auto before = speeds();
    std::vector<Shots> fired;
    int tick = 0;
    for (auto state = RUNNING; state == RUNNING && tick < 99;) {
      const std::size_t bullets = run.World().BulletList.size();
      state = leaf->Tick(frame);
      ++tick;
      if (const std::size_t more = run.World().BulletList.size() - bullets) fired.push_back({tick, int(more)});
      if (state == RUNNING) run.Step();
    }
    EXPECT_EQ(tick, ticks);
    EXPECT_EQ(fired, shots);
    EXPECT_EQ(speeds(), before);  // the pattern has taken back its changes
  }
}

TEST_F(PatternsTest, ThreeMarkersLieAsFarAwayAsTheTargetAndWarnThePlayer) {
  const auto monster = Add(dummy);
  std::vector<Ref<EffectEntity>> markers;
  for (int i = 0; i < 3; ++i) markers.emplace_back(run.World().CreatePureEffect(strikeMarkEffect, monster.Get()));
  Make<MarkThreePlaces>(*monster, markers)->Tick(frame);
  const FP toTarget = Distance(*monster, run.Hero());
  for (const auto& marker : markers) EXPECT_NEAR(Distance(*monster, *marker).ToFloat(), toTarget.ToFloat(), 0.1);

  constexpr bool opens = true;
  Make<OpenOrCloseMarkers>(*monster, markers, opens)->Tick(frame);
  run.Step();
  const auto warnings = run.Take<LMEvent_Warning>();
  EXPECT_THAT(warnings, SizeIs(3));
  EXPECT_THAT(warnings, testing::Each(testing::Field(&LMEvent_Warning::isTrue, opens)));
}

TEST_F(PatternsTest, AMonsterWandersOnBesideAWallAndWhereNoWayLeads) {
  run.Hero().IsInvisible = true;         // with a target, the monster would go another way
  run.Map().WayFinding().Init(nullptr);  // finds no ways from now on
  const auto stroller = Add(dummy, {5, 0, -16});
  constexpr FP seconds = 3;
  const auto stroll = Make<WanderAboutRoom>(*stroller, seconds);
  ASSERT_TRUE(Play(*stroller, stroll));
  const TSVector start = stroller->Position();
  run.Step(600ms);
  EXPECT_NE(stroller->Position(), start);
  const TSVector besideWall{1.6_fp, 0, -16};
  stroller->SetPosition(besideWall);
  run.Step(300ms);  // it walks along the wall, and touches it
  EXPECT_EQ(stroll->State(), RUNNING);
  EXPECT_GT(stroller->Position().DistanceTo(besideWall), 1);
}

TEST_F(PatternsTest, ARushGoesOnBesideAWallAndEndsAtARockAhead) {
  const auto rusher = Add(dummy);
  rusher->BehaviorTree = nullptr;
  rusher->AttackCtrl->SetRotate(0);  // faces +z
  const auto countTicksFrom = [&](TSVector start) {
    constexpr int speedPercent = 50;
    rusher->SetPosition(start);
    return TickToEnd(*Make<RushAhead>(*rusher, speedPercent));
  };
  const int wholeRush = FramesOf(1.2s) + 1;
  EXPECT_EQ(countTicksFrom({1.6_fp, 0, -18}), wholeRush);  // it touches the wall on its left

  constexpr int rockId = 10200;
  run.World().CreateEntityByTypeID(rockId, ETypeEntity::Goods, {4, 0, -16.8_fp}, Rotation::identity);
  EXPECT_LT(countTicksFrom({4, 0, -18}), wholeRush);  // it touches the rock
}

// The monster grazes the first rock, slides along it, and then the second one stops it.
TEST_F(PatternsTest, ARushEndsInANicheBetweenTwoRocks) {
  constexpr int rockId = 10200;
  for (const TSVector rock : {TSVector{4, 0, -16}, TSVector{5, 0, -17}}) {
    run.World().CreateEntityByTypeID(rockId, ETypeEntity::Goods, rock, Rotation::identity);
  }
  const auto rusher = Add(dummy, {3.2_fp, 0, -18.2_fp});
  rusher->BehaviorTree = nullptr;
  rusher->transform->SetRotation(Rotation::Euler(0, 30, 0));
  constexpr int speedPercent = 100;
  EXPECT_LT(TickToEnd(*Make<RushAhead>(*rusher, speedPercent)), FramesOf(600ms));  // a whole rush takes 1.2 s
}

TEST_F(PatternsTest, AMonsterWandersFromAWallToTheMiddleOfTheRoom) {
  run.Hero().IsInvisible = true;  // with a target, the monster would go another way
  const TSVector middle = Hall().GetRoomCenterWorldPos();
  const auto stroller = Add(dummy, middle);
  constexpr FP seconds = 5;
  for (const int x : {-1, 1}) {
    for (const int z : {-1, 1}) {
      const auto stroll = Make<WanderAboutRoom>(*stroller, seconds);
      ASSERT_TRUE(Play(*stroller, stroll));
      stroller->SetPosition(middle + TSVector{x * 2.5_fp, 0, z * 2.5_fp});
      EXPECT_TRUE(run.StepUntil([&] { return stroller->Position().DistanceTo(middle) < 1.5_fp; }, 4s)) << x << ' ' << z;
    }
  }
}

TEST_F(PatternsTest, AMonsterWandersToNoPlaceInsideARock) {
  struct Stroll : WanderAboutRoom {  // makes these protected members accessible
    using WanderAboutRoom::DrawNextLeg, WanderAboutRoom::targetPosition, WanderAboutRoom::WanderAboutRoom;
  };
  constexpr int rockId = 10200;
  for (const int x : {5, 6}) {  // in such a small room, each leg ends on one of these cells
    for (const int z : {-16, -17}) {
      run.World().CreateEntityByTypeID(rockId, ETypeEntity::Goods, {x, 0, z}, Rotation::identity);
    }
  }
  constexpr FP seconds = 5;
  const auto stroller = Add(dummy, {3, 0, -14});
  const auto stroll = Make<Stroll>(*stroller, seconds);
  ASSERT_TRUE(Play(*stroller, stroll));
  for (int leg = 0; leg < 10; ++leg) {
    stroll->DrawNextLeg();
    EXPECT_TRUE(Hall().IsFree(stroll->targetPosition));
    run.Step();  // the direction depends on the frame
  }
}

// The way to the middle of the room first leads along the wall, where the hero stands.
TEST_F(PatternsTest, AMonsterWandersAroundAHeroBesideAWall) {
  run.Hero().SetPosition({5, 0, -19.2_fp});
  const TSVector besideHero{6.2_fp, 0, -19.3_fp};
  const auto stroller = Add(dummy, besideHero);
  constexpr FP seconds = 2;
  ASSERT_TRUE(Play(*stroller, Make<WanderAboutRoom>(*stroller, seconds)));
  EXPECT_TRUE(run.StepUntil([&] { return stroller->Position().DistanceTo(besideHero) > 1.5_fp; }, 4s));
}

TEST_F(PatternsTest, AChaseStopsBeforeATargetUnlessARockIsBetweenThem) {
  constexpr int rockId = 10200;
  const TSVector hero = run.Hero().Position(), twoMetresAway = hero - TSVector{2, 0, 0};
  const auto hunter = Add(dummy, twoMetresAway);
  const auto chaseWithRockAt = [&](TSVector rockPlace) {
    const auto rock = run.World().CreateEntityByTypeID(rockId, ETypeEntity::Goods, rockPlace, Rotation::identity);
    const auto chase = Make<ChaseEverFaster>(*hunter, FastChase{.stopWithin = 3});
    hunter->SetPosition(twoMetresAway);
    chase->Tick(frame);  // stops the walk if the target is near enough
    const EAIBehaviorState state = chase->Tick(frame);
    chase->Abort();
    rock->DisposeAll();
    return state;
  };
  EXPECT_EQ(chaseWithRockAt(hero + TSVector{0.6_fp, 0, 0}), SUCCESS);  // behind the hero
  EXPECT_EQ(chaseWithRockAt(hero - TSVector{1, 0, 0}), RUNNING);
}

// The way leads down to the lower wall, and then along it. A fast monster can't stop exactly in the corner.
TEST_F(PatternsTest, AFastChaseGoesOnAlongAWall) {
  run.Hero().SetPosition({7, 0, -19});
  for (const FP offset : {0_fp, 0.1_fp, 0.2_fp, 0.3_fp}) {  // so that it comes to the wall with steps of any length
    const auto hunter = Add(chaser, {3, 0, -14 - offset});
    hunter->DataEntity->ExcuteAttributes("MoveSpeed%", 50 * percent);
    const auto chase = Make<ChaseEverFaster>(*hunter, FastChase{.stopWithin = 2});
    ASSERT_TRUE(Play(*hunter, chase));
    EXPECT_TRUE(run.StepUntil([&] { return Distance(*hunter, run.Hero()) < 2; }, 4s)) << offset.ToFloat();
    hunter->DisposeAll();
  }
}

// The way leads up to a column of three rocks, and then around it. A fast monster that comes there aslant slides along
// the first rock.
TEST_F(PatternsTest, AFastChaseGoesOnAroundRocks) {
  constexpr int rockId = 10200;
  constexpr int onlyThisCell = 0;  // radius
  for (const int z : {-15, -16, -17}) {
    const TSVector rock{5, 0, z};
    run.World().CreateEntityByTypeID(rockId, ETypeEntity::Goods, rock, Rotation::identity);
    run.Map().WayFinding().AddWall(Hall().GetRoomXY(rock), onlyThisCell);
  }
  run.Hero().SetPosition({8, 0, -16});
  for (int start = 0; start < 25; ++start) {  // so that it comes to the rocks in many ways
    const TSVector place{5 + FP(start % 5) / 10, 0, -19 + FP(start / 5) / 10};
    const auto hunter = Add(chaser, place);
    hunter->DataEntity->ExcuteAttributes("MoveSpeed%", 50 * percent);
    ASSERT_TRUE(Play(*hunter, Make<ChaseEverFaster>(*hunter, FastChase{.stopWithin = 2})));
    EXPECT_TRUE(run.StepUntil([&] { return Distance(*hunter, run.Hero()) < 2; }, 4s)) << start;
    hunter->DisposeAll();
  }
}

TEST_F(PatternsTest, AMonsterLandsBesideItsTargetAfterAFlight) {
  const auto monster = Add(spitter);
  monster->BehaviorTree = nullptr;
  run.Hero().SetPosition({5, 0, -14});
  constexpr FP jumpSpeed = 6, riseSpeed = 2, hoverHeight = 4;
  const struct {
    BehaviorNode leaf;
    double height;                                                   // the highest place of the flight
    double distance;                                                 // from the target to where it lands
  } cases[] = {{Make<JumpAlongCurve>(*monster, jumpSpeed), 3, 0.5},  // the arc is 3 m high, whatever its speed
               {Make<RiseAndDive>(*monster, riseSpeed, hoverHeight, "Run"), hoverHeight.ToFloat(), 1.6}};
  for (const auto& [leaf, height, distance] : cases) {
    SCOPED_TRACE(ClassName(typeid(*leaf)));
    monster->SetPosition({3, 0, -17});
    FP highest;
    TickToEnd(*leaf, [&] { highest = Max(highest, monster->Position().y); });
    EXPECT_NEAR(highest.ToFloat(), height, 0.6);
    EXPECT_NEAR(Distance(*monster, run.Hero()).ToFloat(), distance, 0.4);
    EXPECT_EQ(monster->Position().y, 0);
    EXPECT_FALSE(monster->ableToMoveVertical);
  }
}

TEST_F(PatternsTest, ADashPassesItsThreePointsAndEndsAtTheTarget) {
  const auto monster = Add(spitter, {2, 0, -18});
  monster->BehaviorTree = nullptr;
  run.Hero().SetPosition({6, 0, -13});
  const auto dash = Make<DashAlongThreePoints>(
      *monster, ThreePointDash{.speed = 4, .carriedWeapon = anyWeapon, .strikeWeapon = anyWeapon, .trail = "trail"});
  const TSVector replacedByTheTarget;
  dash->points = {TSVector{6, 0, -18}, TSVector{2, 0, -13}, replacedByTheTarget};
  FP nearest[3] = {99, 99, 99};  // the smallest distance to each point so far
  TickToEnd(*dash, [&] {
    for (std::size_t i = 0; i < 3; ++i) nearest[i] = Min(nearest[i], monster->Position().DistanceTo(dash->points[i]));
  });
  // At this speed, a point counts as reached at 2.2 m. The straight way to the target passes the others at 3.1 m.
  constexpr FP nearEnough = 2.3_fp;
  EXPECT_THAT(nearest, testing::Each(testing::Lt(nearEnough)));
  EXPECT_LT(Distance(*monster, run.Hero()), nearEnough);
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Monster);
}

TEST_F(PatternsTest, AMonsterSummonsNoMoreThanItsQuotaAllows) {
  const auto summoner = Add(dummy);
  const auto livingChasers = [&] {
    std::vector<Ref<MonsterEntity>> chasers;
    for (MonsterEntity* const monster : run.World().GetMonsters()) {
      if (monster->IDType == chaser && !monster->IsDead()) chasers.push_back(Ref(monster));
    }
    return chasers;
  };
  const auto call = Make<SummonByQuota>(
      *summoner,
      CallData{.IDCall = chaser, .maxNumAlive = 2, .maxNumCall = 5, .perNumCall = 2, .calPosiCall = [](int index) {
                 return TSVector2{4 + index, -14};
               }});
  for (const std::size_t expected : {2, 2, 0}) {  // then one of five is left, but they only come in pairs
    call->Tick(frame);
    EXPECT_EQ(call->Tick(frame), SUCCESS);  // summons nobody, since two are alive
    EXPECT_EQ(livingChasers().size(), expected);
    for (const auto& monster : livingChasers()) LevelRun::Kill(*monster);
    run.Step(3);
  }
  EXPECT_FALSE(summoner->CallManager->GetCanCall(chaser));
  EXPECT_TRUE(summoner->CallManager->GetCanCall(spitter));  // has no quota
  constexpr int parts = 2;
  Make<SplitIntoSeveral>(*summoner, chaser, parts)->Tick(frame);  // no quota limits a split
  EXPECT_EQ(livingChasers().size(), 2u);
  summoner->SetIsDead(true);
  EXPECT_EQ(call->Tick(frame), FAIL);
}

TEST_F(PatternsTest, ASummonedMonsterAppearsInTheRoomWhenItsPlaceIsOutside) {
  const auto summoner = Add(dummy);
  for (const TSVector corner : {TSVector{-8, 0, 8}, {8, 0, 8}, {8, 0, -8}, {-8, 0, -8}}) {
    const auto summoned = SummonMonster(*summoner, chaser, Hall().GetRoomCenterWorldPos() + corner);
    EXPECT_EQ(summoned->RoomIndex, Hall().index);
    EXPECT_TRUE(Hall().IsInsideWalls(summoned->Position()));
    EXPECT_TRUE(Hall().IsFree(summoned->Position()));  // and not in a rock
  }
}

TEST_F(PatternsTest, ABeamTurnsWithItsMonster) {
  const auto turret = Add(dummy);
  turret->BehaviorTree = nullptr;
  constexpr int beamWeapon = 11002801;  // its beam lasts for 0.8 s
  turret->ChangeWeapon(beamWeapon);
  run.Step(3);
  const auto pattern = Make<TurnWithBeam>(*turret);
  const FP start = turret->transform->GetAngle();
  std::set<int> beamHeadings;
  const int ticks = TickToEnd(*pattern, [&] {
    for (const auto& beam : run.World().BulletList) {
      if (beam->IDType == beamWeapon) beamHeadings.insert((beam->transform->GetAngle() - start).Round());
    }
  });
  EXPECT_EQ(ticks, FramesOf(7.5s));
  EXPECT_GE(beamHeadings.size(), 10u);
  // After a warning of 1.2 s, it turns by a degree in each of the other frames.
  EXPECT_NEAR(((turret->transform->GetAngle() - start + 360) % 360).ToFloat(), 96, 1);
}

// Nothing in the game uses this search.
TEST(GridSearch, FindsTheShortestWayWithDiagonalSteps) {
  // Five columns of four cells. A wall fills the third column, except for its last cell.
  constexpr int wall = 1;
  std::vector<std::vector<int>> map(5, std::vector<int>(4));
  for (int y = 0; y < 3; ++y) map[2][std::size_t(y)] = wall;
  const auto way = AStar::StratAStar(map, {0, 0}, {4, 0});
  EXPECT_EQ(way.size(), 6u);  // down through the gap, and up again
  EXPECT_EQ(way.back(), (Vector2Int{4, 0}));
  EXPECT_TRUE(AStar::StratAStar(map, {0, 0}, {0, 0}).empty());  // the start is the end
  map[2][3] = wall;
  EXPECT_TRUE(AStar::StratAStar(map, {0, 0}, {4, 0}).empty());  // no way leads through
}

}  // namespace
