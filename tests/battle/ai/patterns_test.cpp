// What all patterns have in common, and the patterns that several monsters share. The tests tick most of these patterns
// themselves, with a monster that does nothing else.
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
#include "battle/entity/animator.h"
#include "battle/level/way_finding.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/physics_objects.h"
#include "platform/failure.h"
#include "shell/app/layers.h"
#include "support/monster_hall.h"

namespace {

struct PatternsTest : MonsterHall {
  // Monsters of the sample game.
  static constexpr int dummyId = 119999;    // does nothing
  static constexpr int spitterId = 101104;  // shoots, and wanders
  static constexpr int chaserId = 101106;   // chases its target for ever

  static constexpr FP frame = 0.066_fp;  // s, for patterns that a test ticks itself

  static FP Distance(const BaseEntity& a, const BaseEntity& b) { return a.Position().DistanceTo(b.Position()); }
};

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

TEST_F(PatternsTest, APatternTakesBackAllItsChangesWhateverEndsIt) {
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

TEST_F(PatternsTest, OnlyForActingTimeStopsWhileAllMonstersStandStill) {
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
TEST_F(PatternsTest, ForRefusesATemporaryClosureThatOwnsSomething) {
  struct TestRoutine : MonsterRoutine {
    using MonsterRoutine::For;
  };
  const auto isTaken = []<class Closure>(const Closure&) {
    return requires(const TestRoutine& routine, Closure meanwhile) { routine.For(1, std::move(meanwhile)); };
  };
  EXPECT_TRUE(isTaken([place = TSVector()] { return place; }));
  EXPECT_FALSE(isTaken([name = std::string()] { return name; }));
}

// If a node listened until its memory is freed, the battle would differ between the devices of a team.
TEST_F(PatternsTest, ANodeGetsNoEventsWhenItsTreeHasEnded) {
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

TEST_F(PatternsTest, AMonsterIsEasyToHitAgainAfterTwoDashesInARow) {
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

// Patterns don't have to call EquipWeapon().
TEST_F(PatternsTest, AMonsterShootsWithTheWeaponOfItsRowWhenItsHandIsEmpty) {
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

TEST_F(PatternsTest, APatternTakesItsTimeAndFiresInItsFrames) {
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
  constexpr int speedPercent = 10;  // slow, so that the monster doesn't get far
  constexpr bool opens = true;
  constexpr const char* phases = "100;1500061";  // one phase, from 100 % of the HP on, with this group of skills
  const struct {
    BehaviorNode leaf;
    int ticks;               // of a run. A second has 15
    std::vector<int> shots;  // the ticks in which bullets come
  } cases[] = {
      {Make<RushAhead>(*monster, speedPercent), 20, {}},
      {Make<AimAtTarget>(*monster, 0.5_fp), 8, {}},
      {Make<KeepTurnedToTarget>(*monster, 0.5_fp), 9, {}},
      {Make<OpenOrCloseMarkers>(*monster, std::vector<Ref<EffectEntity>>(), opens), 5, {}},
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
      {Make<DrawBossSkills>(*monster, phases), 5, {}}};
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

TEST_F(PatternsTest, AMonsterWandersOnBesideAWallAndWhereNoWayLeads) {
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

TEST_F(PatternsTest, AChaseStopsBeforeATargetUnlessARockIsBetweenThem) {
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

TEST_F(PatternsTest, AMonsterLandsBesideItsTargetAfterAFlight) {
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

TEST_F(PatternsTest, ADashPassesItsThreePointsAndEndsAtTheTarget) {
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
  constexpr FP nearEnough = 3.3_fp;  // at this speed, a point counts as reached at 3.2 m
  EXPECT_THAT(nearest, testing::Each(testing::Lt(nearEnough)));
  EXPECT_LT(Distance(*monster, run.Hero()), nearEnough);
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Monster);
}

TEST_F(PatternsTest, AMonsterSummonsNoMoreThanItsQuotaAllows) {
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

TEST_F(PatternsTest, ASummonedMonsterAppearsInTheRoomWhenItsPlaceIsOutside) {
  const auto summoner = Add(dummyId);
  constexpr int anyMonster = 120020;
  for (const TSVector corner : {TSVector{-8, 0, 8}, {8, 0, 8}, {8, 0, -8}, {-8, 0, -8}}) {
    const auto summoned = SummonMonster(*summoner, anyMonster, Hall().GetRoomCenterWorldPos() + corner);
    EXPECT_EQ(summoned->RoomIndex, Hall().index);
    EXPECT_TRUE(Hall().IsFree(summoned->Position()));
  }
}

TEST_F(PatternsTest, ABeamTurnsWithItsMonster) {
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
