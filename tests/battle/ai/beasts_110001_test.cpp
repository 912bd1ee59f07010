// What monsters 110001 to 110031 fire, and what they do to heroes.
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/world/physics_objects.h"
#include "shell/app/layers.h"
#include "support/great_hall.h"
#include "support/monster_hall.h"

namespace {

struct Beasts110001Test : MonsterHall {
  Beasts110001Test() : MonsterHall({5, 0, -17}) { run.Hero().SetPosition({5, 0, -13}); }
};

// headings: of the bullets, in degrees to the right of where the monster faces.
TEST_F(Beasts110001Test, FireEachBulletInItsDirection) {
  const struct {
    int id, bullet;
    std::vector<int> headings;
  } cases[] = {
      {110002, 11000201, {340, 0, 20}},
      {110006, 11000602, {0, 0}},
      {110009, 11000901, {0, 45, 90, 135, 180, 225, 270, 315}},
      {110012, 11001201, {0}},
      {110015, 11001501, {0}},
      {110016, 11001601, {0}},
      {110021, 11002101, {0, 0, 0, 0, 0, 0}},
      {110024, 11002401, {0}},
      {110028, 11002801, {0}},
      {110030, 11003001, {0, 0, 0, 0, 0}},
      {110031, 11003101, {0}},
  };
  for (const auto& [id, bullet, headings] : cases) {
    SCOPED_TRACE(id);
    const auto self = Add(id);
    std::vector<int> seen;
    std::set<int> known;
    for (int frame = 0; frame < 400 && seen.size() < headings.size(); ++frame) {
      HealAndStep();
      for (const auto& shot : run.World().BulletList) {
        if (shot->IDType != bullet || !known.insert(shot->ID).second) continue;
        const FP angle = shot->rotBorn.EulerAngles().y - self->transform->GetAngle() + 720;
        seen.push_back(int(std::lround(angle.ToFloat())) % 360);
      }
    }
    EXPECT_EQ(seen, headings);
    Clear();
  }
}

// Each bullet soon turns, and flies on at a quarter of its speed.
TEST_F(Beasts110001Test, FireBulletsThatSoonSlowDownAndTurn) {
  const auto shots = WaitForShots(*Add(110007), 11000701, 10);
  ASSERT_EQ(shots.size(), 10u);
  run.Hero().SetPosition({2, 0, -18});  // out of their way
  run.Step();
  const FP speed = shots.back()->MoveSpd;
  auto drifter = shots.end();
  ASSERT_TRUE(run.StepUntil([&] {
    drifter = std::ranges::find(shots, speed / 4, [](const auto& shot) { return shot->MoveSpd; });
    return drifter != shots.end();
  }));
  EXPECT_NE((*drifter)->transform->GetAngle(), (*drifter)->rotBorn.EulerAngles().y);
}

// A stun doesn't change its size. When it dies, its last bullet is as large as itself.
TEST_F(Beasts110001Test, GrowWithEachQuarterOfTheirHpThatIsLost) {
  const auto self = Add(110018);
  HealAndStep(30);
  const struct {
    int lost;
    FP size;
  } cases[] = {{0, 1}, {25, 1}, {26, 1.5_fp}, {51, 2}, {76, 2.5_fp}};
  for (const auto& [lost, size] : cases) {
    self->SetHPValue(self->HPMaxValue() * (100 - lost) / 100);
    HealAndStep();
    EXPECT_EQ(self->transform->Scale().x, size) << lost;
  }
  self->DataEntity->UpdateDizzy(1);
  HealAndStep(2);
  self->DataEntity->UpdateDizzy(-1);
  HealAndStep(2);
  EXPECT_EQ(self->transform->Scale().x, 2.5_fp);
  LevelRun::Kill(*self);
  const auto blast = WaitForShots(*self, 11001802, 2, 5);
  ASSERT_EQ(blast.size(), 1u);
  const auto* const body = blast[0]->GoLogic->GetComponent<CustomTSBoxCollider>();
  ASSERT_TRUE(body);
  EXPECT_EQ(body->Size().x, 2.5_fp);
}

TEST_F(Beasts110001Test, GrowAtEachLandingUpToThreeTimesTheirSize) {
  const auto self = Add(110019);
  const auto* const body = self->GoLogic->GetComponent<CustomTSBoxCollider>();
  ASSERT_TRUE(body);
  const FP size = body->Size().x;
  for (const FP factor : {1.5_fp, FP(2), 2.5_fp, FP(3), FP(3)}) {
    ASSERT_EQ(WaitForShots(*self, 11001901, 1).size(), 1u);
    EXPECT_EQ(body->Size().x, size * factor);
    HealAndStep(10);  // the shock is over
  }
}

TEST_F(Beasts110001Test, DashWithABladeInFront) {
  const auto self = Add(110006);
  ASSERT_EQ(WaitForShots(*self, 11000601, 1).size(), 1u);
  const TSVector start = self->Position();
  HealAndStep(8);
  EXPECT_GT(self->Position().DistanceTo(start), 1);
}

// Then it drops off where it can stand.
TEST_F(Beasts110001Test, HangOnToAHeroForFiveSeconds) {
  const auto self = Add(110025);
  const auto bites = [&] { return self->Position().y > 0; };
  ASSERT_TRUE(run.StepUntil(bites));
  run.Hero().SetPosition({3, 0, -15});
  HealAndStep(30);
  EXPECT_NEAR(self->Position().DistanceTo(run.Hero().Position()).ToFloat(), 1.22, 0.02);
  EXPECT_EQ(self->GoLogic->Layer(), CLayerMgr::Bullet);
  HealAndStep(50);
  EXPECT_FALSE(bites());
  EXPECT_EQ(self->GoLogic->Layer(), CLayerMgr::Monster);
  EXPECT_TRUE(Hall().IsFree(self->Position()));
}

TEST_F(Beasts110001Test, LetGoOfAHeroWhenTheyAreStunned) {
  const auto self = Add(110025, {2, 0, -18});
  HealAndStep(2);
  self->DispatchEvent(EntityEvent::FollowTarget, 0, {Ref<BaseEntity>(&run.Hero())});
  self->DataEntity->UpdateDizzy(1);
  HealAndStep(10);
  self->DataEntity->UpdateDizzy(-1);
  HealAndStep(3);
  EXPECT_EQ(self->Position().y, 0);
}

TEST_F(Beasts110001Test, LayATrapUnderAHeroThatHurtsAfterItsWarning) {
  const auto self = Add(110008);
  const auto traps = WaitForShots(*self, 11000801, 1);
  ASSERT_EQ(traps.size(), 1u);
  const TSVector way = traps[0]->Position() - run.Hero().Position();
  EXPECT_NEAR((TSVector{way.x, 0, way.z}.Length()).ToFloat(), 0, 0.01);
  const int64_t healthy = run.Hero().HPValue();
  run.Step(8);
  EXPECT_EQ(run.Hero().HPValue(), healthy);
  run.Step(8);
  EXPECT_LT(run.Hero().HPValue(), healthy);
}

TEST_F(GreatHall, ATrapStaysWhenTheHeroIsFarFromItsMonster) {
  Add(110008, run.Hero().Position() + TSVector{6, 0, 0});
  run.Hero().SetPosition(run.Hero().Position() - TSVector{5, 0, 0});
  const auto& traps = run.World().BulletList;
  ASSERT_TRUE(run.StepUntil([&] { return !traps.empty(); }));
  HealAndStep(20);
  EXPECT_FALSE(traps.empty());
}

TEST_F(Beasts110001Test, FireOnceMoreWhenTheyAreKilled) {  // not when they are removed alive
  for (const bool killed : {true, false}) {
    const auto self = Add(110013);
    HealAndStep(3);
    killed ? LevelRun::Kill(*self) : self->DisposeAll();
    EXPECT_EQ(WaitForShots(*self, 11001302, 2, 20).size(), killed ? 1u : 0u);
    Clear();
  }
}

}  // namespace
