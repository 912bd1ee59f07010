// What the bullets of monsters 130007 to 140010 do, and whom these monsters call or heal. monster_shots_test.cpp tells
// where the bullets begin.
#include <gmock/gmock.h>

#include <algorithm>
#include <map>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "support/monster_hall.h"

using testing::SizeIs;

namespace {

struct Beasts130007Test : MonsterHall {  // the hero and the monster stand in opposite corners of the hall
  Beasts130007Test() : MonsterHall({2, 0, -18}) { run.Hero().SetPosition({8, 0, -13}); }
  std::vector<Ref<MonsterEntity>> Living(int id) {  // the living monsters of a kind
    std::vector<Ref<MonsterEntity>> found;
    for (MonsterEntity* const monster : run.World().GetMonsters()) {
      if (monster->IDType == id && !monster->IsDead()) found.push_back(Ref(monster));
    }
    return found;
  }
};

// --- the lancer, which runs at its target with a blade ahead, and then strikes

struct LancerTest : Beasts130007Test {  // the lancer stands at the upper wall, and the hero farther along this wall
  static constexpr int lancer = 130019, blade = 13001901, strike = 13001902;
  const Ref<MonsterEntity> monster = Add(lancer, run.Hero().Position() - TSVector{5, 0, 0});
};

TEST_F(LancerTest, ALancerRunsOnAndStrikesWhenItsBladeHasBrokenAtAWall) {
  const auto blades = WaitForShots(*monster, blade, 1);
  ASSERT_THAT(blades, SizeIs(1));
  HealAndStep();
  ASSERT_TRUE(blades[0]->IsDisposed());
  ASSERT_THAT(WaitForShots(*monster, strike, 1), SizeIs(1));
  EXPECT_LT(monster->Position().DistanceTo(run.Hero().Position()), 2);
}

TEST_F(LancerTest, ALancerStandsStillWhenTheHeroDiesDuringItsRun) {
  const auto state = [&] { return monster->AnimComp->AniFSMMachine->CurStateName(); };
  ASSERT_THAT(WaitForShots(*monster, blade, 1), SizeIs(1));
  EXPECT_EQ(state(), "RAW");  // the clip of the run, which belongs to no other state
  LevelRun::Kill(run.Hero());
  run.Step(2);
  EXPECT_EQ(state(), "Idle");
}

// --- monsters that act on other monsters

TEST_F(Beasts130007Test, SummonersReplaceDeadMonstersAndTheirMonstersDieWithThem) {
  constexpr int beckoner = 130022, recruit = 131022;   // calls one recruit at a time
  constexpr int broodMother = 130023, whelp = 110031;  // calls one or two whelps at a time
  const struct {
    int summoner, called;
    std::size_t most;  // that live at the same time. A summoner calls no more when five live
  } cases[] = {{beckoner, recruit, 5}, {broodMother, whelp, 6}};
  for (const auto& [id, called, expectedMost] : cases) {
    SCOPED_TRACE(id);
    const auto summoner = Add(id);
    std::size_t most = 0;
    const auto waitForAll = [&, called = called] {
      for (int frame = 0; frame < 500; ++frame) {  // the summoner calls all of them in this time
        HealAndStep();
        most = std::max(most, Living(called).size());
      }
      EXPECT_GE(Living(called).size(), 5u);
      for (const auto& monster : Living(called)) EXPECT_TRUE(Hall().IsFree(monster->Position()));
    };
    waitForAll();
    for (const auto& monster : Living(called)) LevelRun::Kill(*monster);
    waitForAll();
    EXPECT_EQ(most, expectedMost);

    LevelRun::Kill(*summoner);
    run.Step(2);
    EXPECT_THAT(Living(called), testing::IsEmpty());
  }
}

// A healer heals after 2, 3.4 and 4.8 s. Then it wanders about, and begins again after 9 s.
TEST_F(Beasts130007Test, AHealerHealsOthersThreeTimesByOneHp) {
  constexpr int healer = 130021, stump = 110005;  // a stump does nothing
  Add(healer);
  const auto friendly = Add(stump, {7, 0, -17});
  friendly->SetHPValue(10);
  HealAndStep(8s);
  EXPECT_EQ(friendly->HPValue(), 13);
}

// --- strikes and bombs

TEST_F(Beasts130007Test, ABombLeavesAFieldAtAWallAndTwoWhenItsTimeIsUp) {
  constexpr int sapper = 140004, bombWeapon = 14000401, field = 14000402;
  const auto countFields = [&] {
    return std::ranges::count(run.World().BulletList, field, [](const auto& bullet) { return bullet->IDType; });
  };
  const auto atWall = FireOnce(*Add(sapper, {3, 0, -18}), bombWeapon);
  ASSERT_TRUE(run.StepUntil([&] { return atWall->IsDisposed(); }, 2.5s));
  EXPECT_EQ(countFields(), 1);
  Clear();

  const auto standing = FireOnce(*Add(sapper, {3, 0, -18}), bombWeapon);
  standing->EnableMoving(false);
  HealAndStep(1.6s);
  EXPECT_EQ(countFields(), 0);
  HealAndStep(1);  // its time is up, and it leaves a field. The other one comes when it ends
  EXPECT_EQ(countFields(), 1);
  HealAndStep(600ms);
  EXPECT_EQ(countFields(), 2);
  EXPECT_TRUE(standing->IsDisposed());
}

TEST_F(Beasts130007Test, AStrikeHurtsOnlyAHeroWhoIsThereAtItsMoment) {
  constexpr int bombardier = 140005, strikeWeapon = 14000501;
  const auto monster = Add(bombardier, {3, 0, -18});
  const TSVector away{5, 0, -13}, place{6, 0, -16};
  // Returns whether a strike hurts a hero who is at its place only from one frame to another. Frame 0: it appears.
  const auto hurtsHeroWhoIsThere = [&](int from, int to) {
    run.Hero().SetPosition(away);
    HealAndStep(1.3s);  // the strike before has ended by then
    const auto health = [&] { return run.Hero().HPValue() + run.Hero().DataEntity->CurrentShield; };
    const int64_t healthy = health();
    FireOnce(*monster, strikeWeapon)->SetPosition(place);
    run.Step(from);
    run.Hero().SetPosition(place);
    run.Step(to - from);
    run.Hero().SetPosition(away);
    run.Step(600ms);
    return health() < healthy;
  };
  // It hurts in a single frame, 0.3 s after it has appeared.
  EXPECT_FALSE(hurtsHeroWhoIsThere(0, 6));
  EXPECT_TRUE(hurtsHeroWhoIsThere(6, 7));
  EXPECT_FALSE(hurtsHeroWhoIsThere(7, 10));
}

// The shots begin behind the two walls, 2 m from the corner.
TEST_F(Beasts130007Test, ACornererShootsOutOfBothWallsAtTheCornerThatIsNearestToTheHero) {
  constexpr int cornerer = 130024;
  const CRoomInstance& hall = Hall();
  const int west = hall.StartX(), east = west + hall.RoomWidth(), north = hall.StartY(),
            south = north + hall.RoomHeight();  // cells of the map
  const TSVector middle = CMapMgr::GetWorldPosition(hall.TmxInfo()->CenterX(), hall.TmxInfo()->CenterY());
  const struct {
    TSVector heroFromMiddle;
    std::vector<Vector2Int> shotsFrom;  // in this order
  } cases[] = {{{-2, 0, -2}, {{west - 2, south - 2}, {west + 2, south + 2}}},
               {{-2, 0, 2}, {{west + 2, north - 2}, {west - 2, north + 2}}},
               {{2, 0, 2}, {{east + 2, north + 2}, {east - 2, north - 2}}},
               {{2, 0, -2}, {{east - 2, south + 2}, {east + 2, south - 2}}},
               // Two corners are equally near.
               {{0, 0, 2}, {{west + 2, north - 2}, {west - 2, north + 2}}},
               {{2, 0, 0}, {{east - 2, south + 2}, {east + 2, south - 2}}}};
  for (const auto& [heroFromMiddle, shotsFrom] : cases) {
    run.Hero().SetPosition(middle + heroFromMiddle);
    const auto monster = Add(cornerer, middle);
    std::map<int, TSVector> starts;             // by bullet
    for (int frame = 0; frame < 65; ++frame) {  // both shots come within this time
      HealAndStep();
      run.Hero().SetPosition(middle + heroFromMiddle);  // a shot may have pushed him
      for (const auto& bullet : run.World().BulletList) {
        if (bullet->EntityOwn == monster) starts.emplace(bullet->ID, bullet->posBorn);
      }
    }
    ASSERT_EQ(starts.size(), shotsFrom.size());
    for (std::size_t i = 0; const auto& [bullet, start] : starts) {
      EXPECT_EQ(start, CMapMgr::GetWorldPosition(shotsFrom[i++]));
    }
    Clear();
  }
}

TEST_F(Beasts130007Test, TheAuraOfAChargerHurtsAHeroNearItAgainAndAgain) {
  constexpr int charger = 130013, auraWeapon = 13001301;
  const auto monster = Add(charger, {2, 0, -14});
  const auto aura = FireOnce(*monster, auraWeapon);
  const auto countHits = [&](FP distance) {  // in two seconds
    int count = 0;
    for (int frame = 0; frame < 31; ++frame) {
      run.Hero().SetPosition(monster->Position() + TSVector{distance, 0, 0});
      const int before = aura->DataMgr().hittedTime;  // the number of hits so far
      HealAndStep();
      count += aura->DataMgr().hittedTime - before;
    }
    return count;
  };
  EXPECT_EQ(countHits(2.4_fp), 4);  // at once, and whenever more than 0.6 s have passed
  EXPECT_EQ(countHits(2.6_fp), 0);
}

// Six lights run over the floor to all sides, one of them to the hero. For a second, a light hurts him if he is near
// the way that it has run, but only once.
TEST_F(Beasts130007Test, EachLightOfALamplighterHurtsTheHeroOnceAtMost) {
  constexpr int lamplighter = 140006, light = 14000601;
  Add(lamplighter, {7, 0, -16});
  run.Hero().SetPosition({5, 0, -15});
  std::map<int, int> hits;  // by light
  for (int frame = 0; frame < 100; ++frame) {
    HealAndStep();
    for (const auto& bullet : run.World().BulletList) {
      if (bullet->IDType == light) hits[bullet->ID] = bullet->DataMgr().hittedTime;
    }
  }
  EXPECT_THAT(hits, SizeIs(6));
  int allHits = 0;
  for (const auto& [id, count] : hits) {
    EXPECT_LE(count, 1);
    allHits += count;
  }
  EXPECT_GE(allHits, 1);
}

TEST_F(Beasts130007Test, ALamplighterHurtsAHeroBesideAWall) {
  constexpr int lamplighter = 140006, light = 14000601;
  const TSVector middle{5, 0, -16};
  for (const TSVector toWall : {TSVector{-3.3_fp, 0, 0}, {3.3_fp, 0, 0}, {0, 0, 3.3_fp}, {0, 0, -3.3_fp}}) {
    const auto self = Add(lamplighter, middle);
    run.Hero().SetPosition(middle + toWall);
    const auto lights = WaitForShots(*self, light, 6);
    HealAndStep(1s);
    EXPECT_TRUE(std::ranges::any_of(lights, [](const auto& shot) { return shot->DataMgr().hittedTime > 0; }))
        << toWall.x.ToFloat() << ' ' << toWall.z.ToFloat();
    Clear();
  }
}

}  // namespace
