// What monsters 110001 to 110031 do to heroes. monster_shots_test.cpp tells where their bullets begin.
#include <gmock/gmock.h>

#include <algorithm>
#include <set>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/skill/area_effects.h"
#include "battle/world/physics_objects.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "support/great_hall.h"
#include "support/monster_hall.h"

using testing::SizeIs;

namespace {

struct Beasts110001Test : MonsterHall {  // the hero stands 4 m ahead of the monster
  Beasts110001Test() : MonsterHall({5, 0, -17}) { run.Hero().SetPosition({5, 0, -13}); }
};

// Each bullet flies straight on for a random time between 0.5 and 1 s. So the test watches ten of them.
TEST_F(Beasts110001Test, ADriftingBulletFliesStraightOnAtFirstAndThenTurnsAndSlowsDown) {
  constexpr int drifter = 110007, driftingBullet = 11000701;
  const auto monster = Add(drifter, {5, 0, -18.5_fp});
  run.Hero().SetPosition({2, 0, -18});  // out of their way
  std::vector<Ref<BulletBaseEntity>> bullets;
  for (int i = 0; i < 10; ++i) bullets.push_back(FireOnce(*monster, driftingBullet));

  HealAndStep(450ms);  // none has turned yet
  const FP fullSpeed = bullets[0]->MoveSpd;
  for (const auto& bullet : bullets) {
    EXPECT_EQ(bullet->MoveSpd, fullSpeed);
    EXPECT_EQ(bullet->transform->GetAngle(), bullet->rotBorn.EulerAngles().y);
  }
  HealAndStep(650ms);  // all have turned by now, 1.1 s after the shots
  for (const auto& bullet : bullets) {
    EXPECT_EQ(bullet->MoveSpd, fullSpeed / 4);
    EXPECT_NE(bullet->transform->GetAngle(), bullet->rotBorn.EulerAngles().y);
  }
}

// --- monsters that grow

struct SwellerTest : Beasts110001Test {
  static constexpr int sweller = 110018, explosion = 11001802;
  const Ref<MonsterEntity> monster = Add(sweller);
  SwellerTest() { HealAndStep(2s); }                   // a new monster rests for a second, and doesn't grow meanwhile
  FP Size() { return monster->transform->Scale().x; }  // times its first size
  void SetLostHp(int percent) {
    monster->SetHPValue(monster->HPMaxValue() * (100 - percent) / 100);
    HealAndStep();
  }
};

TEST_F(SwellerTest, ASwellerGrowsWithEachQuarterOfItsHpThatItLoses) {
  const struct {
    int lostPercent;
    FP size;
  } cases[] = {{0, 1}, {25, 1}, {26, 1.5_fp}, {50, 1.5_fp}, {51, 2}, {75, 2}, {76, 2.5_fp}};
  for (const auto& [lostPercent, size] : cases) {
    SetLostHp(lostPercent);
    EXPECT_EQ(Size(), size) << lostPercent;
  }
}

TEST_F(SwellerTest, ASwellerIsSmallDuringAStunAndSwellsAgainAfterwards) {
  SetLostHp(76);
  LevelRun::Stun(*monster);
  HealAndStep(2);
  EXPECT_EQ(Size(), 1);
  LevelRun::EndStun(*monster);
  HealAndStep(2);
  EXPECT_EQ(Size(), 2.5_fp);
}

TEST_F(SwellerTest, TheExplosionOfASwellerIsAsLargeAsTheMonster) {
  SetLostHp(76);
  LevelRun::Kill(*monster);
  const auto explosions = WaitForShots(*monster, explosion, 2, 5);  // looks for a second one for 5 frames
  ASSERT_THAT(explosions, SizeIs(1));
  const auto* const body = explosions[0]->Body()->GetComponent<CustomTSBoxCollider>();
  ASSERT_TRUE(body);
  EXPECT_EQ(body->Size().x, 2.5_fp);  // that of a sweller with its first size is 1 m wide
}

TEST_F(SwellerTest, ASwellerDoesNotShootAtAnInvisibleHero) {
  constexpr int shot = 11001801;
  run.Hero().IsInvisible = true;
  HealAndStep(4s);                                // its last burst is over, and these bullets have ended
  EXPECT_EQ(CountShots(*monster, shot, 4s), 0u);  // it usually rests for 3.5 s
  run.Hero().IsInvisible = false;
  EXPECT_GT(CountShots(*monster, shot, 1s), 0u);
}

TEST_F(Beasts110001Test, AStomperGrowsAtEachLandingUpToThreeTimesItsSize) {
  constexpr int stomper = 110019, shock = 11001901;  // a shock comes at each landing
  const auto monster = Add(stomper);
  const auto* const body = monster->Body()->GetComponent<CustomTSBoxCollider>();
  ASSERT_TRUE(body);
  const FP firstSize = body->Size().x;
  for (const FP factor : {1.5_fp, 2_fp, 2.5_fp, 3_fp, 3_fp}) {
    ASSERT_THAT(WaitForShots(*monster, shock, 1), SizeIs(1));
    EXPECT_EQ(body->Size().x, firstSize * factor);
    HealAndStep(600ms);  // the shock is over by then, and isn't counted twice
  }
}

// --- the biter, which hangs on to the hero whom it has bitten

struct BiterTest : Beasts110001Test {
  static constexpr int biter = 110025;
  const Ref<MonsterEntity> monster = Add(biter);
  bool IsHanging() { return monster->Position().y > 0; }  // 0.25 m above the ground
};

TEST_F(BiterTest, ABiterHangsOnToAHeroForFiveSeconds) {
  ASSERT_TRUE(run.StepUntil([&] { return IsHanging(); }));
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Bullet);  // so heroes don't aim at it

  run.Hero().SetPosition({3, 0, -15});  // it goes with him
  HealAndStep(4.8s);
  EXPECT_TRUE(IsHanging());
  EXPECT_NEAR(monster->Position().DistanceTo(run.Hero().Position()).ToFloat(), 1.22, 0.02);  // 1.2 m beside him

  HealAndStep(300ms);
  EXPECT_FALSE(IsHanging());
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Monster);
  EXPECT_TRUE(Hall().IsFree(monster->Position()));
}

TEST_F(BiterTest, ABiterLetsGoOfAHeroWhenItIsStunnedAtOnce) {
  for (const bool isStunned : {false, true}) {
    HealAndStep(2s);  // a new monster rests for a second
    monster->SetPosition({2, 0, -18});
    monster->DispatchEvent(EntityEvent::FollowTarget, 0, {Ref<BaseEntity>(&run.Hero())});  // its jaws have caught him
    if (isStunned) {
      LevelRun::Stun(*monster);
      HealAndStep(600ms);
      LevelRun::EndStun(*monster);
    }
    HealAndStep(3);
    EXPECT_EQ(IsHanging(), !isStunned);
    ASSERT_TRUE(run.StepUntil([&] { return !IsHanging(); }));
  }
}

// --- the monsters that mark a strip on the floor before they strike

TEST_F(Beasts110001Test, AStunAlsoEndsTheMarkOfTheStrike) {
  constexpr int breather = 110010, thruster = 110016, whelp = 110031;
  for (const int id : {breather, thruster, whelp}) {
    run.ClearEvents();
    const auto monster = Add(id);
    Ref<EffectEntity> strip;
    const auto isMarked = [&] {
      for (const auto& shown : run.Take<LMEvent_BindEffView>()) {
        if (shown.EffPath.ends_with("Line_Pev")) strip = shown.Entity;
      }
      return strip && strip->IsActive;
    };
    ASSERT_TRUE(run.StepUntil(isMarked)) << id;
    LevelRun::Stun(*monster);
    HealAndStep();
    EXPECT_FALSE(isMarked()) << id;
    Clear();
  }
}

// --- the trapper

constexpr int trapper = 110008, trap = 11000801;

TEST_F(Beasts110001Test, ATrapLiesUnderTheHeroAndHurtsAfterItsWarning) {
  const auto traps = WaitForShots(*Add(trapper), trap, 1);
  ASSERT_THAT(traps, SizeIs(1));
  const TSVector fromHero = traps[0]->Position() - run.Hero().Position();
  EXPECT_NEAR((TSVector{fromHero.x, 0, fromHero.z}.Length()).ToFloat(), 0, 0.01);

  const int64_t healthy = run.Hero().HPValue();
  run.Step(500ms);  // the warning takes 0.6 s
  EXPECT_EQ(run.Hero().HPValue(), healthy);
  run.Step(500ms);
  EXPECT_LT(run.Hero().HPValue(), healthy);
}

// Other bullets end when they are farther from their start than their range. A trap begins at its monster, and then
// lies under the hero.
TEST_F(GreatHall, ATrapStaysWhenTheHeroIsFarFromItsMonster) {
  Add(trapper, run.Hero().Position() + TSVector{6, 0, 0});
  run.Hero().SetPosition(run.Hero().Position() - TSVector{5, 0, 0});
  const auto& bullets = run.World().BulletList;
  ASSERT_TRUE(run.StepUntil([&] { return !bullets.empty(); }));
  const Ref<BulletBaseEntity> laidTrap(bullets[0].Get());
  HealAndStep(1.3s);  // the trap has begun to hurt by then
  EXPECT_FALSE(laidTrap->IsDisposed());
}

// --- others

TEST_F(Beasts110001Test, AStrikeCallerStrikesFivePlacesAroundTheHero) {
  constexpr int strikeCaller = 110030, strike = 11003001;
  const auto strikes = WaitForShots(*Add(strikeCaller), strike, 6, 60);  // looks for a sixth one, too
  ASSERT_THAT(strikes, SizeIs(5));
  std::set<std::pair<FP, FP>> places;
  for (const auto& each : strikes) {
    const TSVector fromHero = each->posBorn - run.Hero().Position();
    EXPECT_LE(std::max(Abs(fromHero.x), Abs(fromHero.z)), 4);
    places.emplace(fromHero.x, fromHero.z);
  }
  EXPECT_GE(places.size(), 4u);  // they are drawn at random, so two may be the same
}

// The bullets of a ring don't touch a hero who stands inside of it.
TEST_F(Beasts110001Test, ARingJugglerMakesANewRingWhenTheHeroStandsInsideTheOldOne) {
  constexpr int ringJuggler = 110009, ringBullet = 11000901, bulletsOfARing = 8;
  const auto monster = Add(ringJuggler);
  run.Hero().SetPosition(monster->Position() + TSVector{0, 0, 1.5_fp});
  WaitForShots(*monster, ringBullet, bulletsOfARing + 1);  // the test fails if there are fewer
}

}  // namespace
