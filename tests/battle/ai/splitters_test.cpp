// Monsters that split into halves and become one again, traps that wake up, and helpers that fight beside a hero.
//
// Waits and time limits are rounded up to whole logic frames of 66 ms: 9.9 s are 150 frames, and 2.6 s are 40.
#include <gmock/gmock.h>

#include <set>

#include "battle/ai/patterns/unused.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/assist_entity.h"
#include "battle/objects/fighting_trap.h"
#include "battle/weapon/monster_weapon.h"
#include "support/great_hall.h"

using testing::IsEmpty;
using testing::SizeIs;

namespace {

struct SplittersTest : GreatHall {
  SplittersTest() { run.Hero().SetPosition(middle + TSVector{6, 0, 5}); }
  const TSVector middle = Hall().GetRoomCenterWorldPos();
  std::vector<Ref<MonsterEntity>> Living(int id) {  // the living monsters of a kind
    auto found = Hall().GetCurRoomMonsters();
    std::erase_if(found, [id](const auto& monster) { return monster->IDType != id; });
    return found;
  }
  // Waits until so many monsters of a kind live. False: that takes longer than the frames.
  bool WaitForCount(int id, std::size_t count, int frames) {
    for (; frames > 0 && Living(id).size() != count; --frames) HealAndStep();
    return frames > 0;
  }
};

TEST_F(SplittersTest, MonstersSplitIntoHalvesThatBecomeOneAgainUntilTheWholeMonsterIsKilled) {
  const struct {
    int whole, half;
  } kinds[] = {{130001, 111002}, {130002, 111003}, {130003, 111004},
               {130004, 111002}, {130005, 111002}, {130006, 111003}};
  for (const auto& [whole, half] : kinds) {
    SCOPED_TRACE(whole);
    // A monster splits as soon as it appears.
    Add(whole, middle);
    ASSERT_TRUE(WaitForCount(half, 2, 10));
    EXPECT_THAT(Living(whole), IsEmpty());
    for (const auto& each : Living(half)) EXPECT_TRUE(Hall().IsFree(each->Position()));

    // The halves meet and become one again. This monster stays whole.
    ASSERT_TRUE(WaitForCount(whole, 1, 120));
    HealAndStep();
    EXPECT_THAT(Living(half), IsEmpty());
    HealAndStep(3.9s);
    const auto united = Living(whole);
    ASSERT_THAT(united, SizeIs(1));
    EXPECT_TRUE(united[0]->IsActive);  // it can be seen

    // When it is killed, it splits for good.
    LevelRun::Kill(*united[0]);
    HealAndStep(2);
    EXPECT_THAT(Living(half), SizeIs(2));
    HealAndStep(9.9s);
    EXPECT_THAT(Living(half), SizeIs(2));
    EXPECT_EQ(Hall().RoomState(), ERoomState::eFight);
    for (const auto& each : Living(half)) LevelRun::Kill(*each);
    HealAndStep(5);
  }
}

TEST_F(SplittersTest, AMonsterStaysHiddenWhileTheHeroIsInAnotherRoom) {
  constexpr int doublet = 130001;
  const auto whole = Add(doublet, run.Map().GetRoomInsts()[0]->GetRoomCenterWorldPos());
  HealAndStep();
  EXPECT_TRUE(whole->IsHidden());
  for (const auto& monster : Hall().GetCurRoomMonsters()) LevelRun::Kill(*monster);
  ASSERT_TRUE(run.StepUntil([&] { return Hall().RoomState() == ERoomState::ePassed; }));
  EXPECT_TRUE(whole->IsHidden());
}

TEST_F(SplittersTest, AHalfFightsAloneWhenTheOtherHalfIsDead) {
  constexpr int doublet = 130001, half = 111002;
  Add(doublet, middle);
  ASSERT_TRUE(WaitForCount(half, 2, 10));
  LevelRun::Kill(*Living(half)[1]);
  const auto survivor = Living(half)[0];
  const TSVector start = survivor->Position();
  HealAndStep(7.9s);
  EXPECT_THAT(Living(doublet), IsEmpty());
  EXPECT_GT(survivor->Position().DistanceTo(start), 0.5_fp);  // it wanders, and doesn't wait for the other half
}

TEST_F(SplittersTest, ABallBurstsIntoARingOfNineBulletsOrIntoThreeRingsWhenItsTimeIsUp) {
  constexpr int duo = 130006, ballWeapon = 13000601;
  const auto shooter = Add(duo, middle + TSVector{0, 0, 5.5_fp});
  shooter->DispatchEvent(EntityEvent::Combine, 0);  // keeps it from splitting
  shooter->BehaviorTree = nullptr;
  shooter->ChangeWeapon(ballWeapon);
  const struct {
    int framesUntilRemoval;
    std::size_t ringBullets;
  } cases[] = {{10, 9}, {43, 27}};  // its time is up after about 40 frames
  for (const auto& [framesUntilRemoval, ringBullets] : cases) {
    const auto ball = shooter->Weapon->BulletCreater().CreateBulletOne({});
    ball->EnableMoving(false);
    std::set<int> members;  // of the rings
    for (int frame = 0; frame <= framesUntilRemoval; ++frame) {
      if (frame == framesUntilRemoval) ball->RemoveFromWorld();
      HealAndStep();
      for (const auto& bullet : run.World().BulletList) {
        if (bullet == ball) continue;
        members.insert(bullet->ID);
        // It flies around the middle: at a right angle to the direction outward.
        const TSVector outward = (bullet->Position() - bullet->CenterPos).Normalized();
        if (bullet->aliveTime > 0) EXPECT_NEAR(outward.Dot(bullet->transform->Forward()).ToFloat(), 0, 0.01);
      }
    }
    EXPECT_THAT(members, SizeIs(ringBullets));
    for (const auto& left : std::vector(run.World().BulletList)) left->DisposeAll();
  }
}

// --- patterns, played by a monster that does nothing by itself

constexpr int stump = 110005;
constexpr int restOfTheTestMs = 60'000;  // a pause after the pattern, which would begin again otherwise

// No monster of the game uses the patterns of the next two tests.
TEST_F(SplittersTest, ASteeredArcEndsAtTheTarget) {
  const auto jumper = Add(stump, middle);
  constexpr FP maxRange = 12, speed = 2;         // m, and times the monster's own speed
  constexpr int riseAngle = 45, fallAngle = 60;  // degrees
  jumper->BehaviorTree->SetRoot(
      Sequence({Make<FlyToTarget>(*jumper, maxRange, speed, riseAngle, fallAngle), PauseMs(restOfTheTestMs)}));
  FP highest;
  for (int frame = 0; frame < 150; ++frame) {
    HealAndStep();
    highest = Max(highest, jumper->Position().y);
  }
  EXPECT_GT(highest, 1);
  EXPECT_EQ(jumper->Position().y, 0);
  EXPECT_LT(jumper->Position().DistanceTo(run.Hero().Position()), 2);
}

TEST_F(SplittersTest, ARunByAWayThatIsSearchedOnceEndsAtTheTarget) {
  const auto runner = Add(stump, middle - TSVector{7, 0, 5});
  runner->BehaviorTree->SetRoot(Sequence({Make<ChaseByOnePath>(*runner), PauseMs(restOfTheTestMs)}));
  HealAndStep(9.9s);
  EXPECT_LE(runner->Position().DistanceTo(run.Hero().Position()), 1.5_fp);
}

// A monster that gets stuck at a rock is put before the next cell of its way, here round the corner.
TEST_F(SplittersTest, AMonsterStaysOutOfARockWhenItIsKnockedAgainstIt) {
  const TSVector rock{8, 0, -18};
  ASSERT_FALSE(Hall().IsFree(rock));
  run.Hero().SetPosition(rock + TSVector{-1, 0, -4});
  const auto runner = Add(stump, rock + TSVector{-0.55_fp, 0, 0.9_fp});
  constexpr FP stopWithin = 1;
  runner->BehaviorTree->SetRoot(Make<WalkUpToTarget>(*runner, stopWithin, EntityTargetType::AttackTarget));
  runner->DataEntity->accelerateFactor = 0;  // it only plans its way
  HealAndStep(1.95s);
  runner->SelfMoveBy({0.2_fp, 0, -0.4_fp});  // into the rock
  EXPECT_TRUE(Hall().IsFree(runner->Position()));
}

// --- traps

struct TrapsTest : SplittersTest {
  Ref<NeutralTrapEntity> AddTrap(int id, TSVector place) {
    return run.World().CreateEntity<NeutralTrapEntity>(id, place, Rotation::identity);
  }
};

TEST_F(TrapsTest, AnAwakeTrapClosesAClearedRoomUntilItIsDestroyed) {
  constexpr int lurker = 10904;
  for (const auto& monster : Hall().GetCurRoomMonsters()) LevelRun::Kill(*monster);
  HealAndStep(5);
  ASSERT_EQ(Hall().RoomState(), ERoomState::ePassed);

  const auto trap = AddTrap(lurker, middle);
  run.Hero().SetPosition(middle + TSVector{0, 0, 3});  // he wakes it
  HealAndStep(2.6s);
  EXPECT_TRUE(trap->StopTheDoor);
  EXPECT_EQ(Hall().RoomState(), ERoomState::eFight);
  EXPECT_TRUE(Hall().IsInsideWalls(run.Hero().Position()));

  trap->ExcuteDead(nullptr);
  HealAndStep(2.6s);
  EXPECT_EQ(Hall().RoomState(), ERoomState::ePassed);
}

TEST_F(TrapsTest, TrapsGoOffWhenAHitDestroysThem) {
  const struct {
    int trap;
    std::size_t shots;
  } kinds[] = {{10900, 4}, {10902, 1}, {10903, 1}, {10905, 1}};
  for (const auto& [id, shots] : kinds) {
    SCOPED_TRACE(id);
    const auto trap = AddTrap(id, middle);
    HealAndStep(3);
    const auto countShots = [&] {
      return std::size_t(
          std::ranges::count_if(run.World().BulletList, [&](const auto& bullet) { return bullet->EntityOwn == trap; }));
    };
    EXPECT_EQ(countShots(), 0u);
    trap->SetHPValue(0);
    trap->ExcuteDead(nullptr);
    for (int frame = 0; frame < 5 && countShots() == 0; ++frame) HealAndStep();
    EXPECT_EQ(countShots(), shots);
    for (const auto& left : std::vector(run.World().BulletList)) left->DisposeAll();
  }
}

TEST_F(TrapsTest, ASpongeGrowsToTwiceItsSizeWhenItIsHurt) {
  constexpr int sponge = 10905;
  const auto trap = AddTrap(sponge, middle);
  HealAndStep(3.3s);
  EXPECT_EQ(trap->transform->Scale(), TSVector::one);
  trap->SetHPValue(trap->HPValue() - 1);
  HealAndStep(2);
  EXPECT_EQ(trap->transform->Scale(), TSVector::one * 2);
}

// --- helpers of a hero

struct HelpersTest : SplittersTest {
  void RemoveMonsters() {
    for (const auto& monster : Hall().GetCurRoomMonsters()) monster->DisposeAll();
  }
  Ref<AIEntity> AddHelper(int id, TSVector place) { return run.Map().AddRoleToPos(id, place, &run.Hero()); }
  Ref<MonsterEntity> AddTarget(TSVector place) {  // a monster with so many HP that it doesn't die
    const auto target = Add(dummy, place);
    target->DataEntity->ExcuteAttributes("HPMax%", 10000 * percent);
    target->SetHPValue(target->HPMaxValue());
    return target;
  }
};

TEST_F(HelpersTest, AHelperComesBackToItsHeroAndHurtsAMonsterThatIsNear) {
  for (const int id : {160001, 160002}) {
    SCOPED_TRACE(id);
    RemoveMonsters();
    run.Hero().SetPosition(middle + TSVector{6, 0, 5});
    const auto helper = AddHelper(id, middle - TSVector{5, 0, 5});
    HealAndStep(9.9s);
    EXPECT_LT(helper->Position().DistanceTo(run.Hero().Position()), 2);

    const auto target = AddTarget(helper->Position() + TSVector{-3, 0, 0});
    const int64_t healthy = target->HPValue();
    HealAndStep(7.9s);
    EXPECT_LT(target->HPValue(), healthy);
    helper->DisposeAll();
  }
}

TEST_F(HelpersTest, AHelperShootsAtAWalkingMonsterMoreThanHalfAsOftenAsAtOneThatStands) {
  constexpr int squire = 160001;
  RemoveMonsters();
  const auto helper = AddHelper(squire, middle - TSVector{0, 0, 3});
  const auto target = AddTarget(middle + TSVector{5, 0, 0});
  const auto countShots = [&](FP targetSpeed) {  // in 400 frames. targetSpeed: m a frame
    std::set<int> shots;
    for (int frame = 0; frame < 400; ++frame) {
      target->SetHPValue(target->HPMaxValue());
      const bool walksRight = frame / 20 % 2 == 0;  // it turns round every 20 frames
      target->SetPosition(target->Position() + TSVector{walksRight ? targetSpeed : -targetSpeed, 0, 0});
      HealAndStep();
      for (const auto& bullet : run.World().BulletList) {
        if (bullet->EntityOwn == helper) shots.insert(bullet->ID);
      }
    }
    return shots.size();
  };
  const std::size_t atStandingTarget = countShots(0), atWalkingTarget = countShots(0.3_fp);
  EXPECT_GT(atWalkingTarget * 2, atStandingTarget);
}

}  // namespace
