// What monsters 130007 to 140010 fire, and whom they call.
//
// Waits and time limits are rounded up to whole logic frames of 66 ms: 1.3 s are 20 frames, and 600 ms are 10.
#include <gmock/gmock.h>

#include <map>
#include <set>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/weapon/monster_weapon.h"
#include "support/monster_hall.h"

using testing::ElementsAreArray;
using testing::SizeIs;

namespace {

struct Beasts130007Test : MonsterHall {
  Beasts130007Test() : MonsterHall({2, 0, -18}) { run.Hero().SetPosition({8, 0, -13}); }
  std::vector<Ref<MonsterEntity>> Living(int id) {  // the living monsters of a kind
    std::vector<Ref<MonsterEntity>> found;
    for (MonsterEntity* const monster : run.World().GetMonsters()) {
      if (monster->IDType == id && !monster->IsDead()) found.push_back(Ref(monster));
    }
    return found;
  }
  // Fires a single bullet of this weapon. The monster does nothing by itself any more.
  static Ref<BulletBaseEntity> FireOnce(MonsterEntity& monster, int weapon) {
    monster.BehaviorTree = nullptr;
    monster.ChangeWeapon(weapon);
    return monster.Weapon->BulletCreater().CreateBulletOne({});
  }
};

TEST_F(Beasts130007Test, MonstersFireEachBulletInItsDirection) {
  const struct {
    int monster, bullet;
    std::vector<int> headings;  // of the first bullets, in degrees to the right of where the monster faces
    int hpPercent = 100;
  } cases[] = {
      // The avenger: a fan that gets one more shot for every 10 % of the HP that the monster has lost.
      {130007, 13000701, {0}},
      {130007, 13000701, {355, 5, 350, 10, 345, 15}, 45},
      {130007, 13000701, {0, 355, 5, 350, 10}, 55},
      {130008, 13000802, {0, 36, 72, 108, 144, 180, 216, 252, 288, 324}},  // pouncer: a ring
      {130009, 13000901, {345, 0, 15}},                                    // trident: a fan
      // The blinker: a ring.
      {130011, 13001101, {0, 22, 45, 67, 90, 112, 135, 157, 180, 202, 225, 247, 270, 292, 315, 337}},
      {130018, 13001801, {0, 30, 330}},  // shatterer: a bullet that splits
      // The fletcher: a fan in two rows, from its middle outward.
      {140002, 14000201, {0, 0, 10, 350, 10, 350, 20, 340, 20, 340, 30, 330, 30, 330, 40, 320, 40, 320}},
      {140007, 14000701, {0, 45, 90, 135, 180, 210, 240, 270, 300, 330, 0}},  // coiler: a spiral
      {140009, 14000901, {0, 120, 240, 15, 135, 255, 30, 150, 270}},          // whirler: waves to three sides
  };
  for (const auto& [id, bullet, headings, hpPercent] : cases) {
    SCOPED_TRACE(std::to_string(id) + " with " + std::to_string(hpPercent) + " % of its HP");
    const auto monster = Add(id);
    std::vector<int> firedHeadings;
    std::set<int> firedBullets;
    for (int frame = 0; frame < 300 && firedHeadings.size() < headings.size(); ++frame) {
      monster->SetHPValue(monster->HPMaxValue() * hpPercent / 100);
      HealAndStep();
      for (const auto& shot : run.World().BulletList) {
        if (shot->IDType != bullet || !firedBullets.insert(shot->ID).second) continue;
        const FP heading = shot->rotBorn.EulerAngles().y - monster->transform->GetAngle();
        firedHeadings.push_back(((heading + 360.05_fp) % 360).Floor());  // 0.05: so that 4.99 becomes 5
      }
    }
    firedHeadings.resize(std::min(firedHeadings.size(), headings.size()));
    EXPECT_THAT(firedHeadings, ElementsAreArray(headings));
    monster->DisposeAll();
    for (const auto& left : std::vector(run.World().BulletList)) left->DisposeAll();
  }
}

TEST_F(Beasts130007Test, AHarperFiresARowOfShotsOnEachSide) {
  constexpr int harper = 130014, shot = 12001401;
  const auto monster = Add(harper);
  const auto shots = WaitForShots(*monster, shot, 16);
  ASSERT_THAT(shots, SizeIs(16));
  int left = 0, right = 0;
  for (const auto& bullet : shots) {
    const FP aside = (bullet->posBorn - monster->Position()).Dot(monster->transform->Right());
    left += aside < -1;
    right += aside > 1;
  }
  EXPECT_EQ(std::pair(left, right), std::pair(7, 7));  // the first shot of each row begins straight ahead
}

// --- the lancer, which runs at its target with a blade ahead, and then strikes

struct LancerTest : Beasts130007Test {
  static constexpr int lancer = 130019, blade = 13001901, strike = 13001902;
  const Ref<MonsterEntity> monster = Add(lancer, run.Hero().Position() - TSVector{5, 0, 0});
};

TEST_F(LancerTest, ALancerRunsAndStrikesAlsoWithoutItsBladeButStandsStillWhenTheHeroIsDead) {
  // The blade breaks at the wall beside the monster, before it has hit the hero.
  const auto blades = WaitForShots(*monster, blade, 1);
  ASSERT_THAT(blades, SizeIs(1));
  HealAndStep();
  ASSERT_TRUE(blades[0]->IsDisposed());
  ASSERT_THAT(WaitForShots(*monster, strike, 1), SizeIs(1));
  EXPECT_LT(monster->Position().DistanceTo(run.Hero().Position()), 2);

  // When the hero dies during a run, the monster doesn't run on the spot.
  ASSERT_THAT(WaitForShots(*monster, blade, 1), SizeIs(1));
  LevelRun::Kill(run.Hero());
  run.Step(2);
  EXPECT_EQ(monster->AnimComp->AniFSMMachine->CurStateName(), "Idle");
}

// --- monsters that act on other monsters

TEST_F(Beasts130007Test, SummonersReplaceDeadMonstersAndTheirMonstersDieWithThem) {
  const struct {
    int summoner, called;
    std::size_t maxCount;  // that live at the same time
  } cases[] = {{130022, 131022, 5}, {130023, 110031, 6}};
  for (const auto& [id, called, maxCount] : cases) {
    SCOPED_TRACE(id);
    const auto summoner = Add(id);
    for (const bool isFirstRound : {true, false}) {
      for (int frame = 0; frame < 500; ++frame) {
        HealAndStep();
        ASSERT_LE(Living(called).size(), maxCount);
      }
      EXPECT_GE(Living(called).size(), 5u);
      for (const auto& monster : Living(called)) {
        EXPECT_TRUE(Hall().IsFree(monster->Position()));
        if (isFirstRound) LevelRun::Kill(*monster);
      }
    }
    LevelRun::Kill(*summoner);
    HealAndStep(1.3s);
    EXPECT_THAT(Living(called), SizeIs(0));
  }
}

TEST_F(Beasts130007Test, AHealerHealsOthersThreeTimesByOneHp) {
  constexpr int healer = 130021, stump = 110005;  // a stump does nothing
  Add(healer);
  const auto friendly = Add(stump, {7, 0, -17});
  friendly->SetHPValue(10);
  HealAndStep(7.2s);  // heals only the hero. The three times take less
  EXPECT_EQ(friendly->HPValue(), 13);
}

// --- strikes and bombs

TEST_F(Beasts130007Test, ABombLeavesAFieldWhenItsTimeIsUpAndAnotherOneWhereItEnds) {
  constexpr int sapper = 140004, bombWeapon = 14000401, field = 14000402;
  const auto bomb = FireOnce(*Add(sapper, {3, 0, -18}), bombWeapon);
  bomb->EnableMoving(false);
  const auto countFields = [&] {
    return std::ranges::count(run.World().BulletList, field, [](const auto& bullet) { return bullet->IDType; });
  };
  HealAndStep(1.6s);
  EXPECT_EQ(countFields(), 0);
  HealAndStep(1);  // now its time is up
  EXPECT_EQ(countFields(), 1);
  HealAndStep(600ms);
  EXPECT_EQ(countFields(), 2);
  EXPECT_TRUE(bomb->IsDisposed());
}

TEST_F(Beasts130007Test, AStrikeHurtsOnlyAHeroWhoIsThereAtItsMoment) {
  constexpr int bombardier = 140005, strikeWeapon = 14000501;
  const auto monster = Add(bombardier, {3, 0, -18});
  // Returns whether a strike hurts a hero who comes to its place so many frames after it has appeared.
  const auto hurtsHeroWhoComesAfter = [&](int frames) {
    const TSVector place{6, 0, -16};
    run.Hero().SetPosition({5, 0, -13});
    run.Step(1.3s);  // the strike before has ended by then
    const auto health = [&] { return run.Hero().HPValue() + run.Hero().DataEntity->CurrentShield; };
    const int64_t healthy = health();
    FireOnce(*monster, strikeWeapon)->SetPosition(place);
    run.Step(frames);
    run.Hero().SetPosition(place);
    run.Step(600ms);
    return health() < healthy;
  };
  // It hurts in a single frame, 0.3 s after it has appeared. That is the fifth one.
  EXPECT_TRUE(hurtsHeroWhoComesAfter(0));
  EXPECT_FALSE(hurtsHeroWhoComesAfter(7));
}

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
               {{0, 0, 2}, {{west - 2, north + 2}}}};  // two corners are equally near: there is only one shot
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
    monster->DisposeAll();
    HealAndStep(3.9s);  // its bullets are gone by then
  }
}

TEST_F(Beasts130007Test, AChargerHurtsAHeroNearItAgainAndAgain) {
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
  EXPECT_GE(allHits, 1);  // one of the six runs to the hero
}

}  // namespace
