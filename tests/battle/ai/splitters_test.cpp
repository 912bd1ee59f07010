// Monsters that split into halves and become one again, traps that wake up, and helpers that fight beside a hero.
#include <gmock/gmock.h>

#include <set>

#include "battle/ai/patterns/chases.h"
#include "battle/ai/patterns/leaps.h"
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
  std::vector<Ref<MonsterEntity>> Living(int id) {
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

TEST_F(SplittersTest, SplitIntoHalvesThatBecomeOneAgainUntilTheyAreKilled) {
  const struct {
    int whole, half;
  } kinds[] = {{130001, 111002}, {130002, 111003}, {130003, 111004},
               {130004, 111002}, {130005, 111002}, {130006, 111003}};
  for (const auto& [whole, half] : kinds) {
    SCOPED_TRACE(whole);
    Add(whole, middle);
    ASSERT_TRUE(WaitForCount(half, 2, 10));
    EXPECT_THAT(Living(whole), IsEmpty());
    for (const auto& each : Living(half)) EXPECT_TRUE(Hall().IsFree(each->Position()));

    ASSERT_TRUE(WaitForCount(whole, 1, 120));
    HealAndStep();
    EXPECT_THAT(Living(half), IsEmpty());
    HealAndStep(60);
    const auto again = Living(whole);
    ASSERT_THAT(again, SizeIs(1));
    EXPECT_TRUE(again[0]->IsActive);

    LevelRun::Kill(*again[0]);
    HealAndStep(2);
    EXPECT_THAT(Living(half), SizeIs(2));
    HealAndStep(150);
    EXPECT_THAT(Living(half), SizeIs(2));  // for good
    EXPECT_EQ(Hall().RoomState(), ERoomState::eFight);
    for (const auto& each : Living(half)) LevelRun::Kill(*each);
    HealAndStep(5);
  }
}

TEST_F(SplittersTest, StayHiddenWhileTheHeroesFightInAnotherRoom) {
  const auto whole = Add(130001, run.Map().GetRoomInsts()[0]->GetRoomCenterWorldPos());
  HealAndStep();
  EXPECT_TRUE(whole->IsHidden());
  for (const auto& monster : Hall().GetCurRoomMonsters()) LevelRun::Kill(*monster);
  ASSERT_TRUE(run.StepUntil([&] { return Hall().RoomState() == ERoomState::ePassed; }));
  EXPECT_TRUE(whole->IsHidden());
}

TEST_F(SplittersTest, FightAloneWhenTheirOtherHalfIsDead) {
  Add(130001, middle);
  ASSERT_TRUE(WaitForCount(111002, 2, 10));
  LevelRun::Kill(*Living(111002)[1]);
  const auto half = Living(111002)[0];
  const TSVector place = half->Position();
  HealAndStep(120);
  EXPECT_THAT(Living(130001), IsEmpty());
  EXPECT_GT(half->Position().DistanceTo(place), 0.5_fp);
}

// Nine bullets a ring: one ring for a ball that is taken away early, three for one that bursts by itself.
TEST_F(SplittersTest, FireBallsThatBurstIntoRings) {
  const auto shooter = Add(130006, middle + TSVector{0, 0, 5.5_fp});
  shooter->DispatchEvent(EntityEvent::Combine, 0);  // keeps it from splitting
  shooter->BehaviorTree = nullptr;
  shooter->ChangeWeapon(13000601);
  for (const auto& [frames, count] : {std::pair{10, 9u}, {43, 27u}}) {
    const auto ball = shooter->Weapon->BulletCreater().CreateBulletOne({});
    ball->EnableMoving(false);
    std::set<int> members;
    for (int frame = 0; frame <= frames; ++frame) {
      if (frame == frames) ball->SetIsDeleate(true);
      HealAndStep();
      for (const auto& bullet : run.World().BulletList) {
        if (bullet == ball) continue;
        members.insert(bullet->ID);
        const TSVector out = (bullet->Position() - bullet->CenterPos).Normalized();
        if (bullet->aliveTime > 0) EXPECT_NEAR(out.Dot(bullet->transform->Forward()).ToFloat(), 0, 0.01);  // round it
      }
    }
    EXPECT_THAT(members, SizeIs(count));
    for (const auto& left : std::vector(run.World().BulletList)) left->DisposeAll();
  }
}

// --- patterns that no monster of the game uses

TEST_F(SplittersTest, FlyAlongAnArcAndLandAtTheirTarget) {
  const auto jumper = Add(110005, middle);
  jumper->BehaviorTree->SetRoot(Sequence({Make<AIBehavior_Parabola>(*jumper, 12, 2, 45, 60), PauseMs(60'000)}));
  FP highest;
  for (int frame = 0; frame < 150; ++frame) {
    HealAndStep();
    highest = Max(highest, jumper->Position().y);
  }
  EXPECT_GT(highest, 1);
  EXPECT_EQ(jumper->Position().y, 0);
  EXPECT_LT(jumper->Position().DistanceTo(run.Hero().Position()), 2);
}

TEST_F(SplittersTest, RunToTheirTargetByAWayThatIsSearchedOnce) {
  const auto runner = Add(110005, middle - TSVector{7, 0, 5});
  runner->BehaviorTree->SetRoot(Sequence({Make<AIbehavior_move11000101>(*runner), PauseMs(60'000)}));
  HealAndStep(150);
  EXPECT_LE(runner->Position().DistanceTo(run.Hero().Position()), 1.5_fp);
}

// Where it gets stuck it goes on from the next cell of its way, here round the corner.
TEST_F(SplittersTest, StayOutOfARockWhenTheyAreKnockedAgainstIt) {
  const TSVector rock{8, 0, -18};
  ASSERT_FALSE(Hall().IsFree(rock));
  run.Hero().SetPosition(rock + TSVector{-1, 0, -4});
  const auto runner = Add(110005, rock + TSVector{-0.55_fp, 0, 0.9_fp});
  runner->BehaviorTree->SetRoot(Make<AIBehavior_nearTarget>(*runner, 1, EntityTargetType::AttackTarget));
  runner->DataEntity->accelerateFactor = 0;  // it only plans its way
  HealAndStep(30);
  runner->SelfMoveBy({0.2_fp, 0, -0.4_fp});
  EXPECT_TRUE(Hall().IsFree(runner->Position()));
}

struct TrapsTest : SplittersTest {
  Ref<NeutralTrapEntity> AddTrap(int id, TSVector place) {
    return run.World().CreateEntity<NeutralTrapEntity>(id, place, Rotation::identity);
  }
  void KillMonsters() {
    for (const auto& monster : Hall().GetCurRoomMonsters()) LevelRun::Kill(*monster);
    HealAndStep(5);
  }
};

TEST_F(TrapsTest, CloseAClearedRoomWhenTheyWakeAndOpenItWhenTheyEnd) {
  KillMonsters();
  ASSERT_EQ(Hall().RoomState(), ERoomState::ePassed);
  const auto trap = AddTrap(10904, middle);
  run.Hero().SetPosition(middle + TSVector{0, 0, 3});
  HealAndStep(40);
  EXPECT_TRUE(trap->StopTheDoor);
  EXPECT_EQ(Hall().RoomState(), ERoomState::eFight);
  EXPECT_TRUE(Hall().IsInsideWalls(run.Hero().Position()));
  trap->ExcuteDead(nullptr);
  HealAndStep(40);
  EXPECT_EQ(Hall().RoomState(), ERoomState::ePassed);
}

TEST_F(TrapsTest, GoOffWhereTheyAreDestroyedButNotWithTheirMap) {
  const struct {
    int id;
    std::size_t shots;
  } kinds[] = {{10900, 4}, {10902, 1}, {10903, 1}, {10905, 1}};
  for (const auto& [id, shots] : kinds) {
    SCOPED_TRACE(id);
    const auto trap = AddTrap(id, middle);
    HealAndStep(3);
    const auto fired = [&] {
      return std::size_t(
          std::ranges::count_if(run.World().BulletList, [&](const auto& bullet) { return bullet->EntityOwn == trap; }));
    };
    EXPECT_EQ(fired(), 0u);
    trap->SetHPValue(0);
    trap->ExcuteDead(nullptr);
    for (int frame = 0; frame < 5 && fired() == 0; ++frame) HealAndStep();
    EXPECT_EQ(fired(), shots);
    for (const auto& left : std::vector(run.World().BulletList)) left->DisposeAll();
  }
}

TEST_F(TrapsTest, GrowWhenTheyAreHurt) {
  const auto trap = AddTrap(10905, middle);
  HealAndStep(50);
  EXPECT_EQ(trap->transform->Scale(), TSVector::one);
  trap->SetHPValue(trap->HPValue() - 1);
  HealAndStep(2);
  EXPECT_EQ(trap->transform->Scale(), TSVector::one * 2);
}

// Without a monster in range, helpers come back to their hero.
struct HelpersTest : SplittersTest {
  Ref<MonsterEntity> AddTarget(TSVector place) {  // a monster with so many HP that it doesn't die
    const auto victim = Add(119999, place);
    victim->DataEntity->ExcuteAttributes("HPMax%", 1000000);
    victim->SetHPValue(victim->HPMaxValue());
    return victim;
  }
};
TEST_F(HelpersTest, FollowTheirHeroAndFight) {
  for (const int id : {160001, 160002}) {
    SCOPED_TRACE(id);
    for (const auto& monster : Hall().GetCurRoomMonsters()) monster->DisposeAll();
    run.Hero().SetPosition(middle + TSVector{6, 0, 5});
    const auto helper = run.Map().AddRoleToPos(id, middle - TSVector{5, 0, 5}, &run.Hero());
    HealAndStep(150);
    EXPECT_LT(helper->Position().DistanceTo(run.Hero().Position()), 2);
    const auto dummy = AddTarget(helper->Position() + TSVector{-3, 0, 0});
    const int64_t healthy = dummy->HPValue();
    HealAndStep(120);
    EXPECT_LT(dummy->HPValue(), healthy);
    helper->DisposeAll();
  }
}

TEST_F(HelpersTest, ShootAtAWalkingMonsterMoreThanHalfAsOften) {
  for (const auto& monster : Hall().GetCurRoomMonsters()) monster->DisposeAll();
  const auto helper = run.Map().AddRoleToPos(160001, middle - TSVector{0, 0, 3}, &run.Hero());
  const auto dummy = AddTarget(middle + TSVector{5, 0, 0});
  std::vector<std::size_t> counts;
  for (const FP speed : {0_fp, 0.3_fp}) {
    std::set<int> shots;
    for (int frame = 0; frame < 400; ++frame) {
      dummy->SetHPValue(dummy->HPMaxValue());
      dummy->SetPosition(dummy->Position() + TSVector{frame / 20 % 2 == 0 ? speed : -speed, 0, 0});
      HealAndStep();
      for (const auto& bullet : run.World().BulletList) {
        if (bullet->EntityOwn == helper) shots.insert(bullet->ID);
      }
    }
    counts.push_back(shots.size());
  }
  EXPECT_GT(counts[1] * 2, counts[0]);
}

}  // namespace
