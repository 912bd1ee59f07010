// What monsters 130007 to 140010 fire, and whom they call.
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
  std::vector<Ref<MonsterEntity>> Living(int id) {
    std::vector<Ref<MonsterEntity>> found;
    for (MonsterEntity* const monster : run.World().GetMonsters()) {
      if (monster->IDType == id && !monster->IsDead()) found.push_back(Ref(monster));
    }
    return found;
  }
};

// headings: of the first bullets of this kind, in degrees to the right of where the monster faces.
TEST_F(Beasts130007Test, FireEachBulletAtItsPlaceAndInItsDirection) {
  const struct {
    int id, bullet;
    std::vector<int> headings;
    int hp = 100;  // percent
  } cases[] = {
      {130007, 13000701, {0}},
      {130007, 13000701, {355, 5, 350, 10, 345, 15}, 45},
      {130007, 13000701, {0, 355, 5, 350, 10}, 55},
      {130008, 13000802, {0, 36, 72, 108, 144, 180, 216, 252, 288, 324}},
      {130009, 13000901, {345, 0, 15}},
      {130011, 13001101, {0, 22, 45, 67, 90, 112, 135, 157, 180, 202, 225, 247, 270, 292, 315, 337}},
      {130018, 13001801, {0, 30, 330}},
      {140002, 14000201, {0, 0, 10, 350, 10, 350, 20, 340, 20, 340, 30, 330, 30, 330, 40, 320, 40, 320}},
      {140007, 14000701, {0, 45, 90, 135, 180, 210, 240, 270, 300, 330, 0}},
      {140009, 14000901, {0, 120, 240, 15, 135, 255, 30, 150, 270}},
  };
  for (const auto& [id, bullet, headings, hp] : cases) {
    SCOPED_TRACE(std::to_string(id) + " with " + std::to_string(hp) + " % of its HP");
    const auto monster = Add(id);
    std::vector<int> seen;
    std::set<int> known;
    for (int frame = 0; frame < 300 && seen.size() < headings.size(); ++frame) {
      monster->SetHPValue(monster->HPMaxValue() * hp / 100);
      HealAndStep();
      for (const auto& shot : run.World().BulletList) {
        if (shot->IDType != bullet || !known.insert(shot->ID).second) continue;
        seen.push_back(((shot->rotBorn.EulerAngles().y - monster->transform->GetAngle() + 360.05_fp) % 360).Floor());
      }
    }
    seen.resize(std::min(seen.size(), headings.size()));
    EXPECT_THAT(seen, ElementsAreArray(headings));
    monster->DisposeAll();
    for (const auto& left : std::vector(run.World().BulletList)) left->DisposeAll();
  }
}

TEST_F(Beasts130007Test, FireAnArcToEachSide) {
  const auto harper = Add(130014);
  const auto shots = WaitForShots(*harper, 12001401, 16);
  ASSERT_THAT(shots, SizeIs(16));
  int left = 0, right = 0;
  for (const auto& shot : shots) {
    const FP aside = (shot->posBorn - harper->Position()).Dot(harper->transform->Right());
    left += aside < -1;
    right += aside > 1;
  }
  EXPECT_EQ(std::pair(left, right), std::pair(7, 7));  // and one ahead for each
}

// The blade breaks at the wall beside the monster, before it has hit the hero.
TEST_F(Beasts130007Test, RunAfterTheirTargetAlsoWithoutTheirBlade) {
  const auto lancer = Add(130019, run.Hero().Position() - TSVector{5, 0, 0});
  const auto blade = WaitForShots(*lancer, 13001901, 1);
  ASSERT_THAT(blade, SizeIs(1));
  HealAndStep();
  ASSERT_TRUE(blade[0]->IsDisposed());
  ASSERT_THAT(WaitForShots(*lancer, 13001902, 1), SizeIs(1));  // its strike
  EXPECT_LT(lancer->Position().DistanceTo(run.Hero().Position()), 2);

  // When the hero is dead, it stands still, instead of running on the spot.
  ASSERT_THAT(WaitForShots(*lancer, 13001901, 1), SizeIs(1));
  LevelRun::Kill(run.Hero());
  run.Step(2);
  EXPECT_EQ(lancer->AnimComp->AniFSMMachine->CurStateName(), "Idle");
}

// If the called monsters die, others come. When the summoner dies, they die with it.
TEST_F(Beasts130007Test, CallMonstersUntilTheyDie) {
  const struct {
    int id, summoned;
    std::size_t maxCount;
  } cases[] = {{130022, 131022, 5}, {130023, 110031, 6}};
  for (const auto& [id, called, most] : cases) {
    SCOPED_TRACE(id);
    const auto summoner = Add(id);
    for (int round = 0; round < 2; ++round) {
      for (int frame = 0; frame < 500; ++frame) {
        HealAndStep();
        ASSERT_LE(Living(called).size(), most);
      }
      EXPECT_GE(Living(called).size(), 5u);
      for (const auto& monster : Living(called)) {
        EXPECT_TRUE(Hall().IsFree(monster->Position()));
        if (round == 0) LevelRun::Kill(*monster);
      }
    }
    LevelRun::Kill(*summoner);
    HealAndStep(20);
    EXPECT_THAT(Living(called), SizeIs(0));
  }
}

TEST_F(Beasts130007Test, HealTheirFriends) {
  const auto healer = Add(130021), friendly = Add(110005, {7, 0, -17});
  friendly->SetHPValue(10);
  HealAndStep(110);
  EXPECT_EQ(friendly->HPValue(), 13);
}

// The first field comes in the bomb's 26th frame, and the second one where the bomb ends.
TEST_F(Beasts130007Test, FireABombThatLeavesTwoFields) {
  const auto sapper = Add(140004, {3, 0, -18});
  sapper->BehaviorTree = nullptr;
  sapper->ChangeWeapon(14000401);
  const auto bomb = sapper->Weapon->BulletCreater().CreateBulletOne({});
  bomb->EnableMoving(false);
  const auto fields = [&] {
    return std::ranges::count(run.World().BulletList, 14000402, [](const auto& bullet) { return bullet->IDType; });
  };
  HealAndStep(25);
  EXPECT_EQ(fields(), 0);
  HealAndStep(1);
  EXPECT_EQ(fields(), 1);
  HealAndStep(10);
  EXPECT_EQ(fields(), 2);
  EXPECT_TRUE(bomb->IsDisposed());
}

// The strike hurts only at one moment: 0.3 s (5 frames) after it appears.
TEST_F(Beasts130007Test, StrikeOnlyAHeroWhoIsThereAtThatMoment) {
  const auto bombardier = Add(140005, {3, 0, -18});
  bombardier->BehaviorTree = nullptr;
  bombardier->ChangeWeapon(14000501);
  const auto strike = [&](int arrives) {
    const TSVector place{6, 0, -16};
    run.Hero().SetPosition({5, 0, -13});
    run.Step(20);  // the strike before has ended by then
    const auto health = [&] { return run.Hero().HPValue() + run.Hero().DataEntity->CurrentShield; };
    const int64_t healthy = health();
    bombardier->Weapon->BulletCreater().CreateBulletOne({})->SetPosition(place);
    run.Step(arrives);
    run.Hero().SetPosition(place);
    run.Step(10);
    return health() < healthy;
  };
  EXPECT_TRUE(strike(0));
  EXPECT_FALSE(strike(7));
}

// The shots come from both walls at the corner of the room that is nearest to the hero, one after the other.
TEST_F(Beasts130007Test, ShootOutOfTheWalls) {
  const CRoomInstance& hall = Hall();
  const int west = hall.StartX(), east = west + hall.RoomWidth(), north = hall.StartY(),
            south = north + hall.RoomHeight();
  const TSVector middle = CMapMgr::GetWorldPosition(hall.TmxInfo()->CenterX(), hall.TmxInfo()->CenterY());
  const struct {
    TSVector hero;  // from the middle
    std::vector<Vector2Int> from;
  } cases[] = {{{-2, 0, -2}, {{west - 2, south - 2}, {west + 2, south + 2}}},
               {{-2, 0, 2}, {{west + 2, north - 2}, {west - 2, north + 2}}},
               {{2, 0, 2}, {{east + 2, north + 2}, {east - 2, north - 2}}},
               {{2, 0, -2}, {{east - 2, south + 2}, {east + 2, south - 2}}},
               {{0, 0, 2}, {{west - 2, north + 2}}}};
  for (const auto& [hero, from] : cases) {
    run.Hero().SetPosition(middle + hero);
    const auto monster = Add(130024, middle);
    std::map<int, TSVector> born;  // by bullet
    for (int frame = 0; frame < 65; ++frame) {
      HealAndStep();
      run.Hero().SetPosition(middle + hero);
      for (const auto& bullet : run.World().BulletList) {
        if (bullet->EntityOwn == monster) born.emplace(bullet->ID, bullet->posBorn);
      }
    }
    ASSERT_EQ(born.size(), from.size());
    for (std::size_t i = 0; const auto& [bullet, place] : born) EXPECT_EQ(place, CMapMgr::GetWorldPosition(from[i++]));
    monster->DisposeAll();
    HealAndStep(60);
  }
}

TEST_F(Beasts130007Test, HurtAHeroWhoStaysNearThem) {
  const auto charger = Add(130013, {2, 0, -14});
  charger->BehaviorTree = nullptr;
  charger->ChangeWeapon(13001301);
  const auto aura = charger->Weapon->BulletCreater().CreateBulletOne({});
  const auto hits = [&](FP distance) {
    int count = 0;
    for (int frame = 0; frame < 31; ++frame) {
      run.Hero().SetPosition(charger->Position() + TSVector{distance, 0, 0});
      const int before = aura->DataMgr().hittedTime;
      HealAndStep();
      count += aura->DataMgr().hittedTime - before;
    }
    return count;
  };
  EXPECT_EQ(hits(2.4_fp), 4);  // at once, and whenever more than 0.6 s have passed
  EXPECT_EQ(hits(2.6_fp), 0);
}

TEST_F(Beasts130007Test, SendOutLightsThatHurtAHeroOnceAtMost) {
  const auto lamplighter = Add(140006, {7, 0, -16});
  run.Hero().SetPosition({5, 0, -15});
  std::map<int, int> hits;  // by bullet
  for (int frame = 0; frame < 100; ++frame) {
    HealAndStep();
    for (const auto& bullet : run.World().BulletList) {
      if (bullet->IDType == 14000601) hits[bullet->ID] = bullet->DataMgr().hittedTime;
    }
  }
  EXPECT_THAT(hits, SizeIs(6));
  int all = 0;
  for (const auto& [bullet, count] : hits) {
    EXPECT_LE(count, 1);
    all += count;
  }
  EXPECT_GE(all, 1);
}

}  // namespace
