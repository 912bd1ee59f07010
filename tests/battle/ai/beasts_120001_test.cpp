// What monsters 120001 to 120031 fire, and how they get about.
#include <gmock/gmock.h>

#include <cmath>
#include <map>
#include <set>

#include "battle/ai/patterns/dashes.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/physics_objects.h"
#include "shell/app/layers.h"
#include "support/monster_hall.h"

using testing::ElementsAreArray;

namespace {

struct Beasts120001Test : MonsterHall {
  Beasts120001Test() : MonsterHall({5, 0, -17}) { run.Hero().SetPosition({5, 0, -13}); }
};

// places: where the bullets begin, seen from the monster. right and ahead are in hundredths of a unit, heading is in
// degrees to the right.
TEST_F(Beasts120001Test, FireEachBulletAtItsPlaceAndInItsDirection) {
  struct Place {
    int right, ahead, heading;
    bool operator==(const Place&) const = default;
  };
  const struct {
    int id, bullet;
    std::vector<Place> places;
  } cases[] = {
      {120006, 12000601, {{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}}},
      {120008, 12000801, {{0, 100, 340}, {0, 100, 0}, {0, 100, 20}}},
      {120009, 12000901, {{0, 50, 345}, {0, 50, 0}, {0, 50, 15}}},
      {120013, 12001301, {{0, 200, 0}, {0, 200, 0}, {0, 200, 0}, {0, 200, 0}}},
      {120014,
       12001401,
       {{0, 280, 0}, {-140, 242, 0}, {140, 242, 0}, {-242, 140, 0}, {242, 140, 0}, {-280, 0, 0}, {280, 0, 0}}},
      {120016,
       12001601,
       {{0, 100, 0},
        {-275, 100, 0},
        {-476, 100, 0},
        {-476, 100, 0},
        {-275, 100, 0},
        {0, 100, 0},
        {275, 100, 0},
        {476, 100, 0},
        {476, 100, 0},
        {275, 100, 0}}},
      {120026,
       12002601,
       {{0, 400, 0},
        {-133, 267, 0},
        {133, 267, 0},
        {-267, 133, 0},
        {267, 133, 0},
        {-400, 0, 0},
        {400, 0, 0},
        {-400, 150, 270},
        {-346, 350, 300},
        {-200, 496, 330},
        {0, 550, 0},
        {200, 496, 30},
        {346, 350, 60},
        {400, 150, 90},
        {-500, 150, 0},
        {-320, 150, 0},
        {-140, 150, 0},
        {40, 150, 0},
        {220, 150, 0}}},
      {120029, 12002901, {{-50, 87, 330}, {-26, 97, 345}, {0, 100, 0}, {26, 97, 15}, {50, 87, 30}}},
      {120031, 12003101, {{-26, 97, 345}, {0, 100, 0}, {26, 97, 15}}},
  };
  for (const auto& [id, bullet, places] : cases) {
    SCOPED_TRACE(id);
    const auto self = Add(id);
    std::vector<Place> seen;
    std::set<int> known;
    for (int frame = 0; frame < 400 && seen.size() < places.size(); ++frame) {
      const TSVector position = self->Position();
      HealAndStep();
      for (const auto& shot : run.World().BulletList) {
        if (shot->IDType != bullet || !known.insert(shot->ID).second) continue;
        const FP facing = self->transform->GetAngle();
        const TSVector offset = Rotation::Euler(0, -facing, 0) * (shot->posBorn - position);
        const auto whole = [](FP a) { return int(std::lround(a.ToFloat())); };
        seen.push_back(
            {whole(offset.x * 100), whole(offset.z * 100), whole(shot->rotBorn.EulerAngles().y - facing + 720) % 360});
      }
    }
    EXPECT_EQ(seen, places);
    Clear();
  }
}

TEST_F(Beasts120001Test, FireFormationsSlowEnoughToDodge) {
  for (const auto& [id, bullet] : {std::pair{120024, 12002401}, {140011, 14001101}, {140011, 14001102}}) {
    const auto self = Add(id);
    const auto shots = WaitForShots(*self, bullet, 1);
    ASSERT_EQ(shots.size(), 1u);
    const TSVector born = shots[0]->Position();
    HealAndStep(15);
    const FP flown = shots[0]->Position().DistanceTo(born);
    EXPECT_TRUE(flown > 2 && flown < 5) << bullet << " " << flown.ToFloat();
    self->DisposeAll();
    Clear();
  }
}

TEST_F(Beasts120001Test, RollAndGrowAndBeginAgainAfterAStun) {
  const auto ball = Add(120007);
  const FP speed = ball->DataEntity->GetSpeed();
  const auto size = [&] { return ball->transform->Scale().x; };
  ASSERT_TRUE(run.StepUntil([&] { return size() > 1; }));
  EXPECT_NEAR((ball->DataEntity->GetSpeed() / speed).ToFloat(), 2.2, 0.001);
  HealAndStep(100);
  EXPECT_NEAR(size().ToFloat(), 1.5, 0.001);
  ball->DataEntity->UpdateDizzy(1);
  HealAndStep(2);
  EXPECT_EQ(size(), 1);
  EXPECT_TRUE(run.World().BulletList.empty());
  ball->DataEntity->UpdateDizzy(-1);
  EXPECT_TRUE(run.StepUntil([&] { return size() > 1.4_fp; }));
  EXPECT_TRUE(Hall().IsFree(ball->Position()));
}

// Also when the way leads along one axis.
TEST_F(Beasts120001Test, DropBombsInRowsOfThreeAcrossTheirWay) {
  for (const TSVector hero : {TSVector{8, 0, -16}, TSVector{3, 0, -12}}) {
    const auto bomber = Add(120017, {3, 0, -16});
    run.Hero().SetPosition(hero);
    const TSVector way = (hero - bomber->Position()).Normalized();
    const auto bombs = WaitForShots(*bomber, 12001701, 6);
    ASSERT_EQ(bombs.size(), 6u);
    for (std::size_t row = 0; row < 6; row += 3) {
      const auto aside = [&](std::size_t i) { return bombs[row + i]->posBorn - bombs[row]->posBorn; };
      EXPECT_NEAR(aside(1).Length().ToFloat(), 2, 0.01);
      EXPECT_NEAR(aside(1).Dot(way).ToFloat(), 0, 0.01);
      EXPECT_NEAR((aside(1) + aside(2)).Length().ToFloat(), 0, 0.01);
    }
    EXPECT_NEAR((bombs[3]->posBorn - bombs[0]->posBorn).Dot(way).ToFloat(), 2, 0.1);
    ASSERT_TRUE(run.StepUntil([&] { return bomber->Position().y == 0; }));
    EXPECT_EQ(WaitForShots(*bomber, 12001702, 1).size(), 1u);  // the explosion of a bomb
    Clear();
  }
}

TEST_F(Beasts120001Test, SleepUntilAHeroComesNear) {
  run.Hero().SetPosition({5, 0, -3});
  const auto sleeper = Add(120002);
  const auto state = [&] { return sleeper->AnimComp->AniFSMMachine->CurStateName(); };
  HealAndStep(40);
  EXPECT_EQ(state(), "Continuous");
  const TSVector bed = sleeper->Position();
  HealAndStep(100);
  EXPECT_EQ(sleeper->Position(), bed);
  run.Hero().SetPosition({5, 0, -13});
  EXPECT_EQ(WaitForShots(*sleeper, 12000201, 1).size(), 1u);
}

// But not when they are removed alive.
TEST_F(Beasts120001Test, FireOnceMoreWhenTheyAreKilled) {
  const struct { int id, bullet; } cases[] = {{120003, 12000301}, {120013, 12001302}, {120023, 12002302}};
  for (const auto& [id, bullet] : cases) {
    for (const bool killed : {true, false}) {
      SCOPED_TRACE(id);
      const auto self = Add(id);
      HealAndStep(3);
      killed ? LevelRun::Kill(*self) : self->DisposeAll();
      EXPECT_EQ(WaitForShots(*self, bullet, 2, 20).size(), killed ? 1u : 0u);
      Clear();
    }
  }
  const auto runner = Add(120003);  // this kind blows itself up beside its target, and only once
  EXPECT_EQ(WaitForShots(*runner, 12000301, 2, 200).size(), 1u);
  EXPECT_TRUE(runner->IsDead());
}

// Each hop is five units high. At the end, the ball splits into four bullets.
TEST_F(Beasts120001Test, ThrowABallThatHopsThreeTimesAndSplits) {
  const auto thrower = Add(120031, {2, 0, -18});
  thrower->BehaviorTree = nullptr;
  thrower->ChangeWeapon(12003101);
  const auto ball = thrower->Weapon->BulletCreater().CreateBulletOne({});
  ball->GoLogic->SetLayer(CLayerMgr::Hide);  // the hall is too short
  int landings = 0;
  FP highest;
  while (!ball->IsDisposed()) {
    HealAndStep();
    landings += ball->Position().y == 0.1_fp;  // where the next hop begins
    highest = Max(highest, ball->Position().y);
  }
  EXPECT_EQ(landings, 3);
  EXPECT_NEAR(highest.ToFloat(), 5, 0.2);
  std::vector<int> headings;
  for (const auto& part : run.World().BulletList) {
    if (part->IDType == 12003102) headings.push_back(part->rotBorn.EulerAngles().y.Round());
  }
  EXPECT_THAT(headings, ElementsAreArray({0, 90, 180, 270}));
}

// How often each bullet hits a hero who stays at the same place beside it for three seconds.
TEST_F(Beasts120001Test, HurtAHeroInTheRangeOfTheirBullets) {
  const struct {
    int bullet;
    TSVector place;  // of the hero, from where it begins
    int hits;
  } cases[] = {{12002101, {0, 0, 2.4_fp}, 1},  // and then slows him down
               {12002101, {0, 0, 2.6_fp}, 0},  //
               {12002302, {2.9_fp, 0, 0}, 3},  // every 0.8 s
               {12002302, {3.1_fp, 0, 0}, 0},  //
               {12002502, {1.1_fp, 0, 2}, 3},  // beside its line
               {12002502, {1.3_fp, 0, 2}, 0},  //
               {12002702, {0, 0, 1}, 2},       // as soon as the ring is wide enough
               {12000101, {0, 0, 1.9_fp}, 1},  //
               {12000101, {0, 0, 2.1_fp}, 0}};
  const auto monster = Add(120021, {5, 0, -19});
  monster->BehaviorTree = nullptr;
  monster->AttackCtrl->RotateHero(FP(0));
  HealAndStep(20);
  for (const auto& [kind, place, hits] : cases) {
    SCOPED_TRACE(std::to_string(kind) + " " + std::to_string(hits));
    run.Hero().SetPosition(monster->Position() + place);
    monster->ChangeWeapon(kind);
    const auto bullet = monster->Weapon->BulletCreater().CreateBulletOne({});
    int seen = 0;
    for (int frame = 0; frame < 45; ++frame) {
      HealAndStep();
      seen = std::max(seen, bullet->DataMgr().hittedTime);
    }
    EXPECT_EQ(seen, hits);
    bullet->DisposeAll();
  }
}

TEST_F(Beasts120001Test, LeaveAnOrbThatHuntsTheHeroAfterTwoSeconds) {
  const auto layer = Add(120005, {2, 0, -18});
  layer->BehaviorTree = nullptr;
  layer->ChangeWeapon(12000501);
  const auto orb = layer->Weapon->BulletCreater().CreateBulletOne({});
  HealAndStep(29);
  EXPECT_EQ(orb->Position(), orb->posBorn);
  const TSVector hero = run.Hero().Position();
  EXPECT_TRUE(run.StepUntil([&] { return orb->Position().DistanceTo(hero) < 0.5_fp; }, 40));
  HealAndStep(20);
  EXPECT_EQ(orb->DataMgr().hittedTime, 2);  // once a second
}

// The monster carries a cloud that hurts. It stops 2 units from the hero, and follows him only if he really leaves.
TEST_F(Beasts120001Test, StandBesideAHeroAndFollowHimOnlyWhenHeLeaves) {
  const auto self = Add(120021);
  const auto state = [&] { return self->AnimComp->AniFSMMachine->CurStateName(); };
  const auto waits = [&](int frames) {
    const TSVector place = self->Position();
    for (; frames > 0; --frames) {
      HealAndStep();
      if (self->Position() != place || state() != "Idle") return false;
    }
    return true;
  };
  ASSERT_EQ(WaitForShots(*self, 12002101, 1).size(), 1u);
  ASSERT_TRUE(run.StepUntil([&] { return state() == "Idle"; }, 40));
  EXPECT_NEAR(self->Position().DistanceTo(run.Hero().Position()).ToFloat(), 2, 0.3);
  EXPECT_TRUE(waits(20));
  run.Hero().SetPosition(self->Position() - TSVector{0, 0, 2.4_fp});
  EXPECT_TRUE(waits(10));
  run.Hero().SetPosition(self->Position() - TSVector{0, 0, 3.5_fp});
  EXPECT_FALSE(waits(3));
  ASSERT_TRUE(run.StepUntil([&] { return state() == "Idle"; }, 30));
  EXPECT_TRUE(waits(10));
  run.Hero().SetPosition(self->Position() - TSVector{0, 0, 3.5_fp});
  for (int frame = 0; frame < 40;
       ++frame, HealAndStep()) {  // a burst of shots neither holds it there nor drives it past him
    self->SetHPValue(self->HPMaxValue());
    self->BeHit({.num = 1, .bNeedFight = false});
    if (frame > 20) EXPECT_NEAR(self->Position().DistanceTo(run.Hero().Position()).ToFloat(), 2, 0.3) << frame;
  }

  // The next time he stands beside it already, and sees the whole clip of its shot.
  for (const auto& cloud : std::vector(run.World().BulletList)) cloud->DisposeAll();
  ASSERT_EQ(WaitForShots(*self, 12002101, 1).size(), 1u);
  const TSVector place = self->Position();
  for (int frame = 0; frame < 6; ++frame, HealAndStep()) EXPECT_EQ(state(), "Skill02") << frame;
  HealAndStep(3);
  EXPECT_TRUE(waits(60));
  EXPECT_EQ(self->Position(), place);
}

TEST_F(Beasts120001Test, MoveWhenTheyFire) {
  for (const auto& [id, bullet] : {std::pair{120004, 12000401}, {120007, 12000701}}) {
    const auto self = Add(id);
    ASSERT_EQ(WaitForShots(*self, bullet, 1).size(), 1u);
    const TSVector start = self->Position();
    HealAndStep(8);
    EXPECT_GT(self->Position().DistanceTo(start), 1) << id;
    Clear();
  }
}

TEST_F(Beasts120001Test, ChargeHalfTheWayToTheirTarget) {
  const auto rammer = Add(120030, {5, 0, -18});
  ASSERT_EQ(WaitForShots(*rammer, 12003001, 24).size(), 24u);
  EXPECT_NEAR(rammer->Position().DistanceTo({5, 0, -18}).ToFloat(), 2.5, 0.4);
}

TEST_F(Beasts120001Test, AreInvisibleInTheirDashes) {
  const auto phantom = Add(120028);
  EXPECT_EQ(WaitForShots(*phantom, 12002801, 1).size(), 1u);
  EXPECT_FALSE(phantom->IsActive);
  EXPECT_EQ(WaitForShots(*phantom, 12002802, 1).size(), 1u);
  EXPECT_TRUE(phantom->IsActive);
  EXPECT_TRUE(Hall().IsFree(phantom->Position()));
}

// A bullet sheds two more after half a second, unless it is near a wall.
TEST_F(Beasts120001Test, FireABulletThatSplitsOffTwoMore) {
  const auto splitter = Add(120019, {3, 0, -18});
  run.Hero().SetPosition({8, 0, -13});
  EXPECT_EQ(WaitForShots(*splitter, 12001902, 2).size(), 2u);
}

// The way of a dash stays three cells from the walls, and ends at the hero.
TEST_F(Beasts120001Test, PlanDashesThatStayAwayFromTheWalls) {
  const auto phantom = Add(120028);
  const Vector2Int inner{Hall().RoomWidth() - 3, Hall().RoomHeight() - 3};
  for (int i = 0; i < 50; ++i) {
    phantom->SetPosition({2 + i % 7, 0, -13 - i / 8});
    const auto path = GetDashPath(*phantom);
    ASSERT_TRUE(path);
    for (const TSVector place : *path) {
      const Vector2Int cell = Hall().GetRoomXY(place);
      EXPECT_TRUE(cell.x >= 3 && cell.x <= inner.x && cell.y >= 3 && cell.y <= inner.y) << cell.x << ' ' << cell.y;
    }
  }
  phantom->ForceHatredFlag = true;
  EXPECT_FALSE(GetDashPath(*phantom));
}

}  // namespace
