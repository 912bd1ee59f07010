// What monsters 110001 to 110031 fire, and what they do to heroes.
//
// Waits and time limits are rounded up to whole logic frames of 66 ms: 1.95 s are 30 frames, and 600 ms are 10.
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

struct Beasts110001Test : MonsterHall {  // a monster stands 4 m in front of the hero, if Add() gets no place
  Beasts110001Test() : MonsterHall({5, 0, -17}) { run.Hero().SetPosition({5, 0, -13}); }
};

TEST_F(Beasts110001Test, MonstersFireEachBulletInItsDirection) {
  const struct {
    int monster, bullet;
    std::vector<int> headings;  // degrees to the right of where the monster faces, in the order of the shots
  } cases[] = {
      {110002, 11000201, {340, 0, 20}},                          // hurler: a fan
      {110006, 11000602, {0, 0}},                                // slasher: two swings
      {110009, 11000901, {0, 45, 90, 135, 180, 225, 270, 315}},  // ring juggler: a ring
      {110012, 11001201, {0}},                                   // puncher
      {110015, 11001501, {0}},                                   // lunging chaser
      {110016, 11001601, {0}},                                   // thruster
      {110021, 11002101, {0, 0, 0, 0, 0, 0}},                    // curver: they curve later
      {110024, 11002401, {0}},                                   // chopper
      {110028, 11002801, {0}},                                   // beamer
      {110030, 11003001, {0, 0, 0, 0, 0}},                       // strike caller: strikes at five places
      {110031, 11003101, {0}},                                   // whelp
  };
  for (const auto& [id, bullet, headings] : cases) {
    SCOPED_TRACE(id);
    const auto monster = Add(id);
    std::vector<int> firedHeadings;
    std::set<int> firedBullets;
    for (int frame = 0; frame < 400 && firedHeadings.size() < headings.size(); ++frame) {
      HealAndStep();
      for (const auto& shot : run.World().BulletList) {
        if (shot->IDType != bullet || !firedBullets.insert(shot->ID).second) continue;
        constexpr int twoTurns = 720;  // so that no angle is negative
        const FP angle = shot->rotBorn.EulerAngles().y - monster->transform->GetAngle() + twoTurns;
        firedHeadings.push_back(int(std::lround(angle.ToFloat())) % 360);
      }
    }
    EXPECT_EQ(firedHeadings, headings);
    Clear();
  }
}

TEST_F(Beasts110001Test, DriftingBulletsSoonTurnAndFlyAtAQuarterOfTheirSpeed) {
  constexpr int drifter = 110007, driftingBullet = 11000701;
  const auto shots = WaitForShots(*Add(drifter), driftingBullet, 10);
  ASSERT_EQ(shots.size(), 10u);
  run.Hero().SetPosition({2, 0, -18});  // out of their way
  run.Step();

  const FP fullSpeed = shots.back()->MoveSpd;
  auto slowed = shots.end();
  ASSERT_TRUE(run.StepUntil([&] {
    slowed = std::ranges::find(shots, fullSpeed / 4, [](const auto& shot) { return shot->MoveSpd; });
    return slowed != shots.end();
  }));
  EXPECT_NE((*slowed)->transform->GetAngle(), (*slowed)->rotBorn.EulerAngles().y);
}

TEST_F(Beasts110001Test, ASwellerGrowsWithEachQuarterOfItsHpThatIsLost) {
  constexpr int sweller = 110018, explosion = 11001802;
  const auto monster = Add(sweller);
  HealAndStep(1.95s);  // it rests for its first second
  const struct {
    int lostPercent;
    FP size;  // times its first size
  } cases[] = {{0, 1}, {25, 1}, {26, 1.5_fp}, {51, 2}, {76, 2.5_fp}};
  for (const auto& [lostPercent, size] : cases) {
    monster->SetHPValue(monster->HPMaxValue() * (100 - lostPercent) / 100);
    HealAndStep();
    EXPECT_EQ(monster->transform->Scale().x, size) << lostPercent;
  }

  // A stun doesn't change its size.
  monster->DataEntity->UpdateDizzy(1);
  HealAndStep(2);
  monster->DataEntity->UpdateDizzy(-1);
  HealAndStep(2);
  EXPECT_EQ(monster->transform->Scale().x, 2.5_fp);

  // When it is killed, its explosion is as large as the monster.
  LevelRun::Kill(*monster);
  const auto explosions = WaitForShots(*monster, explosion, 2, 5);  // up to two, in 5 frames
  ASSERT_EQ(explosions.size(), 1u);
  const auto* const body = explosions[0]->Body()->GetComponent<CustomTSBoxCollider>();
  ASSERT_TRUE(body);
  EXPECT_EQ(body->Size().x, 2.5_fp);
}

TEST_F(Beasts110001Test, AStomperGrowsAtEachLandingUpToThreeTimesItsSize) {
  constexpr int stomper = 110019, shock = 11001901;  // a shock comes at each landing
  const auto monster = Add(stomper);
  const auto* const body = monster->Body()->GetComponent<CustomTSBoxCollider>();
  ASSERT_TRUE(body);
  const FP firstSize = body->Size().x;
  for (const FP factor : {1.5_fp, 2_fp, 2.5_fp, 3_fp, 3_fp}) {
    ASSERT_EQ(WaitForShots(*monster, shock, 1).size(), 1u);
    EXPECT_EQ(body->Size().x, firstSize * factor);
    HealAndStep(600ms);  // the shock is over then
  }
}

TEST_F(Beasts110001Test, ASlasherDashesBehindItsBlade) {
  constexpr int slasher = 110006, blade = 11000601;
  const auto monster = Add(slasher);
  ASSERT_EQ(WaitForShots(*monster, blade, 1).size(), 1u);
  const TSVector start = monster->Position();
  HealAndStep(500ms);  // the dash takes half a second
  EXPECT_GT(monster->Position().DistanceTo(start), 1);
}

// --- the biter, which hangs on to the hero whom it has bitten

constexpr int biter = 110025;

TEST_F(Beasts110001Test, ABiterHangsOnToAHeroForFiveSeconds) {
  const auto monster = Add(biter);
  const auto isHanging = [&] { return monster->Position().y > 0; };
  ASSERT_TRUE(run.StepUntil(isHanging));

  // It goes with the hero, at his side: 1.2 m away and 0.25 above the ground.
  run.Hero().SetPosition({3, 0, -15});
  HealAndStep(1.95s);
  EXPECT_NEAR(monster->Position().DistanceTo(run.Hero().Position()).ToFloat(), 1.22, 0.02);
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Bullet);  // so heroes don't aim at it

  // After 5.3 s, it has dropped off where it can stand.
  HealAndStep(3.3s);
  EXPECT_FALSE(isHanging());
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Monster);
  EXPECT_TRUE(Hall().IsFree(monster->Position()));
}

TEST_F(Beasts110001Test, ABiterLetsGoOfAHeroWhenItIsStunned) {
  const auto monster = Add(biter, {2, 0, -18});
  HealAndStep(2);
  monster->DispatchEvent(EntityEvent::FollowTarget, 0, {Ref<BaseEntity>(&run.Hero())});  // it has bitten him
  monster->DataEntity->UpdateDizzy(1);
  HealAndStep(600ms);
  monster->DataEntity->UpdateDizzy(-1);
  HealAndStep(3);
  EXPECT_EQ(monster->Position().y, 0);  // it doesn't hang on to him
}

// --- the trapper

constexpr int trapper = 110008, trap = 11000801;

TEST_F(Beasts110001Test, ATrapLiesUnderTheHeroAndHurtsAfterItsWarning) {
  const auto traps = WaitForShots(*Add(trapper), trap, 1);
  ASSERT_EQ(traps.size(), 1u);
  const TSVector fromHero = traps[0]->Position() - run.Hero().Position();
  EXPECT_NEAR((TSVector{fromHero.x, 0, fromHero.z}.Length()).ToFloat(), 0, 0.01);

  const int64_t healthy = run.Hero().HPValue();
  run.Step(500ms);  // the warning takes 0.6 s
  EXPECT_EQ(run.Hero().HPValue(), healthy);
  run.Step(500ms);
  EXPECT_LT(run.Hero().HPValue(), healthy);
}

TEST_F(GreatHall, ATrapStaysWhenTheHeroIsFarFromItsMonster) {
  Add(trapper, run.Hero().Position() + TSVector{6, 0, 0});
  run.Hero().SetPosition(run.Hero().Position() - TSVector{5, 0, 0});
  const auto& bullets = run.World().BulletList;
  ASSERT_TRUE(run.StepUntil([&] { return !bullets.empty(); }));
  HealAndStep(1.3s);
  EXPECT_FALSE(bullets.empty());
}

TEST_F(Beasts110001Test, APopperExplodesWhenItIsKilledButNotWhenItIsRemovedAlive) {
  constexpr int popper = 110013, explosion = 11001302;
  for (const bool isKilled : {true, false}) {
    const auto monster = Add(popper);
    HealAndStep(3);
    isKilled ? LevelRun::Kill(*monster) : monster->DisposeAll();
    // Waits for a second explosion, too, but for 20 frames at most.
    EXPECT_EQ(WaitForShots(*monster, explosion, 2, 20).size(), isKilled ? 1u : 0u);
    Clear();
  }
}

}  // namespace
