// Monsters that split into halves and become one again, traps that wake up, and helpers that fight beside a hero.
#include <gmock/gmock.h>

#include <set>

#include "battle/ai/patterns/unused.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/assist_entity.h"
#include "battle/objects/fighting_trap.h"
#include "battle/objects/walls_and_doors.h"
#include "battle/weapon/monster_weapon.h"
#include "support/great_hall.h"
#include "support/sample_game.h"

using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr int doublet = 130001, pair = 130002, mates = 130003, tumbler = 130004, comrades = 130005, duo = 130006;
constexpr int halfWithOneAttack = 111002, halfWithTwoAttacks = 111003, halfWithThreeAttacks = 111004;

struct SplittersTest : GreatHall {
  SplittersTest() { run.Hero().SetPosition(middle + TSVector{6, 0, 5}); }  // out of the way
  const TSVector middle = Hall().GetRoomCenterWorldPos();
  std::vector<Ref<MonsterEntity>> Living(int id) {  // the living monsters of a kind
    auto found = Hall().GetCurRoomMonsters();
    std::erase_if(found, [id](const auto& monster) { return monster->IDType != id; });
    return found;
  }
  bool WaitForCount(int id, std::size_t count, Duration maxTime) {  // until so many monsters of a kind live
    for (int frames = FramesOf(maxTime); frames > 0 && Living(id).size() != count; --frames) HealAndStep();
    return Living(id).size() == count;
  }
  Ref<MonsterEntity> AddUnited(int id, TSVector position) {  // a monster that two halves have become. It stays whole
    const auto monster = Add(id, position);
    monster->DispatchEvent(EntityEvent::Combine, 0);
    return monster;
  }
  void KillAllBut(const MonsterEntity* survivor) {
    for (const auto& monster : Hall().GetCurRoomMonsters()) {
      if (monster.Get() != survivor) LevelRun::Kill(*monster);
    }
  }
  void KillAll() { KillAllBut(nullptr); }
  std::set<int> BulletsOf(const Entity& shooter) {  // the ids of those that fly now
    std::set<int> ids;
    for (const auto& bullet : run.World().BulletList) {
      if (bullet->EntityOwn.Get() == &shooter) ids.insert(bullet->ID);
    }
    return ids;
  }
  void RemoveBullets() {
    for (const auto& bullet : std::vector(run.World().BulletList)) bullet->DisposeAll();
  }
};

TEST_F(SplittersTest, MonstersSplitIntoHalvesThatBecomeOneAgainUntilTheWholeMonsterIsKilled) {
  const struct {
    int whole, half;
  } kinds[] = {{doublet, halfWithOneAttack}, {pair, halfWithTwoAttacks},    {mates, halfWithThreeAttacks},
               {tumbler, halfWithOneAttack}, {comrades, halfWithOneAttack}, {duo, halfWithTwoAttacks}};
  for (const auto& [whole, half] : kinds) {
    SCOPED_TRACE(whole);
    // A monster splits as soon as it appears.
    Add(whole, middle);
    ASSERT_TRUE(WaitForCount(half, 2, 600ms));
    EXPECT_THAT(Living(whole), IsEmpty());
    for (const auto& each : Living(half)) EXPECT_TRUE(Hall().IsFree(each->Position()));

    // The halves meet and become one again. This monster stays whole.
    ASSERT_TRUE(WaitForCount(whole, 1, 7.9s));
    HealAndStep();
    EXPECT_THAT(Living(half), IsEmpty());
    HealAndStep(4s);
    const auto united = Living(whole);
    ASSERT_THAT(united, SizeIs(1));
    EXPECT_TRUE(united[0]->IsActive);  // it can be seen

    // When it is killed, it splits for good.
    LevelRun::Kill(*united[0]);
    HealAndStep(2);
    EXPECT_THAT(Living(half), SizeIs(2));
    HealAndStep(10s);  // longer than two halves need to become one
    EXPECT_THAT(Living(half), SizeIs(2));
    for (const auto& each : Living(half)) LevelRun::Kill(*each);
    HealAndStep(5);
  }
}

TEST_F(SplittersTest, TheRoomIsWonWhenBothHalvesAreDeadToo) {
  const auto whole = AddUnited(doublet, middle);
  KillAllBut(whole.Get());
  LevelRun::Kill(*whole);
  HealAndStep(4s);  // a room without monsters would be won by then
  EXPECT_EQ(Hall().RoomState(), ERoomState::eFight);
  KillAll();
  EXPECT_TRUE(run.StepUntil([&] { return Hall().RoomState() == ERoomState::ePassed; }));
}

// Such a monster hides itself until it splits. The end of a fight only shows what the fight has hidden.
TEST_F(SplittersTest, AMonsterStaysHiddenAndWholeWhileTheHeroIsInAnotherRoom) {
  const auto whole = Add(doublet, run.Map().GetRoomInsts()[0]->GetRoomCenterWorldPos());
  HealAndStep(5);
  EXPECT_TRUE(whole->IsHidden());
  KillAll();
  ASSERT_TRUE(run.StepUntil([&] { return Hall().RoomState() == ERoomState::ePassed; }));
  EXPECT_TRUE(whole->IsHidden());
  EXPECT_FALSE(whole->IsDead());  // a monster that splits counts as dead
}

TEST_F(SplittersTest, AHalfFightsAloneWhenTheOtherHalfIsDead) {
  run.Hero().SetPosition(middle + TSVector{3, 0, 3});  // near enough to be attacked
  Add(doublet, middle);
  ASSERT_TRUE(WaitForCount(halfWithOneAttack, 2, 600ms));
  LevelRun::Kill(*Living(halfWithOneAttack)[1]);
  const auto survivor = Living(halfWithOneAttack)[0];
  const TSVector start = survivor->Position();
  std::set<int> shots;
  for (int frame = 0; frame < 120; ++frame) {  // 8 s, in which it attacks at least once
    HealAndStep();
    shots.merge(BulletsOf(*survivor));
  }
  EXPECT_THAT(Living(doublet), IsEmpty());
  EXPECT_GT(survivor->Position().DistanceTo(start), 0.5_fp);  // it wanders
  EXPECT_FALSE(shots.empty());
}

TEST_F(SplittersTest, ABallBurstsIntoARingOfNineBulletsOrIntoThreeRingsWhenItsTimeIsUp) {
  constexpr int ballWeapon = 13000601;
  const auto shooter = AddUnited(duo, middle + TSVector{0, 0, 5.5_fp});
  shooter->BehaviorTree = nullptr;
  shooter->ChangeWeapon(ballWeapon);
  const struct {
    int framesUntilHit;
    std::vector<std::size_t> madeBullets;  // in each frame in which it makes some
  } cases[] = {{10, {9}}, {99, {9, 18}}};  // after 41 frames, its time is up
  for (const auto& [framesUntilHit, madeBullets] : cases) {
    SCOPED_TRACE(framesUntilHit);
    const auto ball = shooter->Weapon->BulletCreater().CreateBulletOne({});
    ball->EnableMoving(false);
    std::vector<std::size_t> made;
    std::set<int> seen;
    std::set<std::pair<int, int>> places;  // in a ring, in tenths of a metre from its middle
    for (int frame = 0; frame < 45; ++frame) {
      if (frame == framesUntilHit) ball->RemoveFromWorld();
      HealAndStep();
      const std::size_t seenBefore = seen.size();
      for (const auto& bullet : run.World().BulletList) {
        if (bullet == ball) continue;
        const TSVector fromMiddle = bullet->Position() - bullet->CenterPos;
        const bool isNew = seen.insert(bullet->ID).second;
        if (isNew) places.emplace((fromMiddle.x * 10).Round(), (fromMiddle.z * 10).Round());
        // It flies around the middle: at a right angle to the direction outward.
        if (!isNew) EXPECT_NEAR(fromMiddle.Normalized().Dot(bullet->transform->Forward()).ToFloat(), 0, 0.01);
      }
      if (seen.size() > seenBefore) made.push_back(seen.size() - seenBefore);
    }
    EXPECT_EQ(made, madeBullets);
    EXPECT_THAT(places, SizeIs(9));
    RemoveBullets();
  }
}

// --- patterns, played by a monster that does nothing by itself

constexpr int stump = 110005;
constexpr int restOfTheTestMs = 60'000;  // a pause after the pattern, which would begin again otherwise

// No monster of the game uses the patterns of the next two tests.
TEST_F(SplittersTest, AFlightRisesAndEndsAtTheTarget) {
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

TEST_F(SplittersTest, ARunnerThatHasSearchedItsWayGetsRoundTheRocks) {
  const TSVector rock{8, 0, -18};
  ASSERT_FALSE(Hall().IsFree(rock));
  run.Hero().SetPosition(rock - TSVector{0, 0, 6});
  const auto runner = Add(stump, rock + TSVector{0, 0, 4});
  runner->BehaviorTree->SetRoot(Sequence({Make<ChaseByOnePath>(*runner), PauseMs(restOfTheTestMs)}));
  HealAndStep(10s);
  EXPECT_LE(runner->Position().DistanceTo(run.Hero().Position()), 1.5_fp);
}

// A monster that walks against a rock is put round the corner, before the next cell of its way. From there, the rest of
// its step must not lead into the rock.
TEST_F(SplittersTest, AMonsterStaysOutOfARockWhenItIsKnockedAgainstIt) {
  const TSVector rock{8, 0, -18};
  ASSERT_FALSE(Hall().IsFree(rock));
  run.Hero().SetPosition(rock + TSVector{-1, 0, -4});
  const auto runner = Add(stump, rock + TSVector{-0.55_fp, 0, 0.9_fp});
  constexpr FP stopWithin = 1;
  runner->BehaviorTree->SetRoot(Make<WalkUpToTarget>(*runner, stopWithin, EntityTargetType::AttackTarget));
  runner->DataEntity->accelerateFactor = 0;  // it only plans its way
  HealAndStep(2s);
  const TSVector start = runner->Position(), intoRock{0.2_fp, 0, -0.4_fp};
  runner->SelfMoveBy(intoRock);
  EXPECT_TRUE(Hall().IsFree(runner->Position()));
  EXPECT_GT(runner->Position().DistanceTo(start), intoRock.Length());
}

// --- traps

constexpr int lantern = 10900, puffball = 10902, mine = 10903, lurker = 10904, sponge = 10905;

struct TrapsTest : SplittersTest {
  Ref<NeutralTrapEntity> AddTrap(int id, TSVector place) {
    return run.World().CreateEntity<NeutralTrapEntity>(id, place, Rotation::identity);
  }
  static void Destroy(NeutralTrapEntity& trap) {  // each hit takes one of its HP
    while (!trap.IsDead()) trap.BeHit({.num = 1});
  }
};

TEST_F(TrapsTest, AnAwakeTrapClosesAClearedRoomUntilItIsDestroyed) {
  const auto areDoorsClosed = [&] {
    return std::ranges::all_of(Hall().doorList, [](const auto& door) { return door->DoorState == EDoorState::eClose; });
  };
  KillAll();
  HealAndStep(5);
  ASSERT_EQ(Hall().RoomState(), ERoomState::ePassed);
  ASSERT_FALSE(areDoorsClosed());

  const auto trap = AddTrap(lurker, middle);
  run.Hero().SetPosition(middle + TSVector{0, 0, 3});  // he wakes it
  ASSERT_TRUE(run.StepUntil([&] { return Hall().RoomState() == ERoomState::eFight; }, 2.5s));
  EXPECT_TRUE(trap->StopTheDoor);
  EXPECT_TRUE(areDoorsClosed());

  Destroy(*trap);
  ASSERT_TRUE(run.StepUntil([&] { return Hall().RoomState() == ERoomState::ePassed; }, 2.5s));
  EXPECT_FALSE(areDoorsClosed());
}

TEST_F(TrapsTest, AHeroInTheRoomWakesATrapEvenIfHisFriendOutsideIsNearer) {
  const TSVector besideWall = CMapMgr::GetWorldPosition(Hall().StartX() + 1, Hall().StartY() + Hall().RoomHeight() / 2);
  const TSVector outside = besideWall - TSVector{2, 0, 0}, inside = besideWall + TSVector{4, 0, 0};
  run.Hero().SetPosition(outside);
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, inside, Rotation::identity);
  const auto trap = AddTrap(lurker, besideWall);
  EXPECT_TRUE(run.StepUntil([&] { return trap->StopTheDoor; }, 2.5s));
  EXPECT_EQ(trap->AttackTarget(), mate.Get());
}

TEST_F(TrapsTest, TrapsGoOffWhenAHitDestroysThem) {
  const struct {
    int trap;
    std::size_t shots;
  } kinds[] = {{lantern, 4}, {puffball, 1}, {mine, 1}, {sponge, 1}};  // the lantern fires four beams in a cross
  for (const auto& [id, shots] : kinds) {
    SCOPED_TRACE(id);
    const auto trap = AddTrap(id, middle);
    HealAndStep(3);
    EXPECT_THAT(BulletsOf(*trap), IsEmpty());
    Destroy(*trap);
    for (int frame = 0; frame < 5 && BulletsOf(*trap).empty(); ++frame) HealAndStep();
    EXPECT_THAT(BulletsOf(*trap), SizeIs(shots));
    RemoveBullets();
  }
}

TEST_F(TrapsTest, ASpongeGrowsToTwiceItsSizeWhenItIsHurt) {
  const auto trap = AddTrap(sponge, middle);
  HealAndStep(3s);  // it doesn't grow by itself
  EXPECT_EQ(trap->transform->Scale(), TSVector::one);
  trap->BeHit({.num = 1});
  HealAndStep(2);
  EXPECT_EQ(trap->transform->Scale(), TSVector::one * 2);
}

// --- helpers, whom a hero summons

constexpr int squire = 160001, pikeman = 160002;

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
  for (const int id : {squire, pikeman}) {
    SCOPED_TRACE(id);
    RemoveMonsters();
    run.Hero().SetPosition(middle + TSVector{6, 0, 5});
    const auto helper = AddHelper(id, middle - TSVector{5, 0, 5});
    HealAndStep(10s);
    EXPECT_LT(helper->Position().DistanceTo(run.Hero().Position()), 2);

    const auto target = AddTarget(helper->Position() + TSVector{-3, 0, 0});
    const int64_t healthy = target->HPValue();
    HealAndStep(8s);
    EXPECT_LT(target->HPValue(), healthy);
    helper->DisposeAll();
  }
}

TEST_F(HelpersTest, ASquireShootsFromAfarAndAPikemanComesNear) {
  const auto distanceOfFirstAttack = [&](int id) {  // from the target
    RemoveMonsters();
    const auto helper = AddHelper(id, middle);
    const auto target = AddTarget(middle - TSVector{4.5_fp, 0, 0});
    for (int frame = 0; frame < 150 && BulletsOf(*helper).empty(); ++frame) HealAndStep();
    const FP distance = helper->Position().DistanceTo(target->Position());
    helper->DisposeAll();
    RemoveBullets();
    return distance;
  };
  EXPECT_GT(distanceOfFirstAttack(squire), 4);
  EXPECT_LT(distanceOfFirstAttack(pikeman), 3);
}

// A helper turns to where its target stands, and then shoots. It must not wait for ever until it faces a target that
// walks.
TEST_F(HelpersTest, AHelperShootsAtAWalkingMonsterMoreThanHalfAsOftenAsAtOneThatStands) {
  RemoveMonsters();
  const auto helper = AddHelper(squire, middle - TSVector{0, 0, 3});
  const auto target = AddTarget(middle + TSVector{1, 0, 0});
  const auto countShots = [&](FP targetSpeed) {  // in 400 frames. targetSpeed: m a frame
    std::set<int> shots;
    for (int frame = 0; frame < 400; ++frame) {
      target->SetHPValue(target->HPMaxValue());
      const bool walksRight = frame / 20 % 2 == 0;  // it turns round every 20 frames
      target->SetPosition(target->Position() + TSVector{walksRight ? targetSpeed : -targetSpeed, 0, 0});
      HealAndStep();
      shots.merge(BulletsOf(*helper));
    }
    return shots.size();
  };
  const std::size_t atStandingTarget = countShots(0), atWalkingTarget = countShots(0.3_fp);
  EXPECT_GT(atStandingTarget, 0u);
  EXPECT_GT(atWalkingTarget * 2, atStandingTarget);
}

}  // namespace
