// How monsters 120001 to 120031 get about, and what their bullets do. monster_shots_test.cpp tells where the bullets
// begin.
#include <gmock/gmock.h>

#include <algorithm>
#include <utility>

#include "battle/ai/patterns/dashes.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/bullet/bullet_data.h"
#include "battle/bullet/formations.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/world/physics_objects.h"
#include "shell/app/layers.h"
#include "support/great_hall.h"
#include "support/monster_hall.h"
#include "support/sample_game.h"

using testing::ElementsAre;
using testing::SizeIs;

namespace {

std::string_view State(const Entity& entity) { return entity.AnimComp->AniFSMMachine->CurStateName(); }

struct Beasts120001Test : MonsterHall {  // the hero stands 4 m ahead of the monster
  Beasts120001Test() : MonsterHall({5, 0, -17}) { run.Hero().SetPosition({5, 0, -13}); }
};

// A formation is a bullet that flies straight on, with others on a polygon around it.
TEST_F(GreatHall, FormationsFlySlowlyEnoughToDodge) {
  constexpr int triangle = 12002401, smallPentagon = 14001101, largePentagon = 14001102;
  const auto shooter = Add(dummy, run.Hero().Position());
  run.Hero().SetPosition(run.Hero().Position() + TSVector{-8, 0, -6});  // out of the way
  for (const auto& [formation, metresPerSecond] : {std::pair{triangle, 4}, {smallPentagon, 3}, {largePentagon, 3}}) {
    const TSVector start = shooter->Position();
    const auto bullets =
        FormationBullet::CreatePolygonFormBullets(*shooter, formation, start, shooter->transform->GetRotation());
    HealAndStep(15);  // a second
    EXPECT_NEAR(bullets[0]->Position().DistanceTo(start).ToFloat(), metresPerSecond, 0.3) << formation;
    for (const auto& bullet : bullets) bullet->DisposeAll();
  }
}

// --- the boulder, a ball that rolls for ever, with a bullet around it

struct BoulderTest : Beasts120001Test {
  static constexpr int boulder = 120007, bulletAroundBall = 12000701;
  const Ref<MonsterEntity> monster = Add(boulder);
  float Size() { return monster->transform->Scale().x.ToFloat(); }  // times its first size
};

TEST_F(BoulderTest, ABoulderRollsFastAndGrowsByATenthEachSecondUpToOneAndAHalf) {
  const FP ownSpeed = monster->DataEntity->GetSpeed();
  ASSERT_TRUE(run.StepUntil([&] { return Size() > 1; }));  // the first second of its roll is over
  EXPECT_NEAR((monster->DataEntity->GetSpeed() / ownSpeed).ToFloat(), 2.2, 0.001);
  for (const double size : {1.1, 1.2, 1.3, 1.4, 1.5, 1.5}) {
    EXPECT_NEAR(Size(), size, 0.001);
    HealAndStep(16);  // the first frame after a second
  }
}

TEST_F(BoulderTest, ABoulderHurtsWhileItRolls) {
  const auto bullets = WaitForShots(*monster, bulletAroundBall, 1);
  ASSERT_THAT(bullets, SizeIs(1));
  const TSVector start = monster->Position();
  HealAndStep(500ms);
  EXPECT_GT(monster->Position().DistanceTo(start), 1);
  EXPECT_LT(bullets[0]->Position().DistanceTo(monster->Position()), 0.3_fp);
}

// The hero's body stops the ball, which rolls on the spot.
TEST_F(GreatHall, ABoulderHurtsAHeroWhoStandsInItsWayEachSecond) {
  const auto monster = Add(BoulderTest::boulder, run.Hero().Position() + TSVector{0, 0, 3});
  const auto isRolling = [&] { return !run.World().BulletList.empty(); };
  ASSERT_TRUE(run.StepUntil(isRolling));
  const auto bullet = run.World().BulletList[0];  // around the ball
  HealAndStep(10s);                               // the ball has its full size
  const int hitsBefore = bullet->DataMgr().hittedTime;
  HealAndStep(5s);
  EXPECT_NEAR(bullet->DataMgr().hittedTime - hitsBefore, 5, 1);
}

TEST_F(GreatHall, ABoulderHurtsEachHeroWhoStandsInItsWay) {
  const TSVector place = run.Hero().Position();
  const auto mate =
      run.World().CreateEntity<Player>(heroes::ranger, place + TSVector{0.7_fp, 0, 0}, Rotation::identity);
  mate->InitWeapon();
  mate->DataEntity->ExcuteAttributes("HPMax%", 10000 * percent);
  run.Step(2);
  Add(BoulderTest::boulder, place + TSVector{0.3_fp, 0, 3});
  HealAndStep(10s);  // the ball has its full size, and rolls on the spot
  for (Player* const hero : {&run.Hero(), mate.Get()}) hero->SetHPValue(hero->HPMaxValue());
  run.Step(3s);
  for (const Player* const hero : {&run.Hero(), mate.Get()}) EXPECT_LT(hero->HPValue(), hero->HPMaxValue());
}

TEST_F(BoulderTest, ABoulderStopsInAStunAndBeginsAgainAfterwards) {
  ASSERT_TRUE(run.StepUntil([&] { return Size() > 1; }));
  EXPECT_THAT(run.World().BulletList, SizeIs(1));  // the bullet around the ball
  LevelRun::Stun(*monster);
  HealAndStep(2);
  EXPECT_EQ(Size(), 1);
  EXPECT_THAT(run.World().BulletList, SizeIs(0));

  LevelRun::EndStun(*monster);
  EXPECT_TRUE(run.StepUntil([&] { return Size() > 1; }));
  EXPECT_THAT(run.World().BulletList, SizeIs(1));
}

// The bomber rises, flies over the hero, and comes down behind him. Each bomb explodes three seconds after it has
// fallen.
TEST_F(Beasts120001Test, ABomberDropsRowsOfThreeBombsAcrossItsWay) {
  constexpr int bomber = 120017, bomb = 12001701, explosion = 12001702;
  const TSVector start{3, 0, -18}, slantingGoal{7, 0, -15}, goalAlongAnAxis{3, 0, -13};
  for (const TSVector hero : {slantingGoal, goalAlongAnAxis}) {
    const auto monster = Add(bomber, start);
    run.Hero().SetPosition(hero);
    const TSVector toHero = (hero - monster->Position()).Normalized();
    const auto bombs = WaitForShots(*monster, bomb, 6);
    ASSERT_THAT(bombs, SizeIs(6));
    for (std::size_t row = 0; row < 6; row += 3) {
      // The first bomb of a row falls in the middle, and the others 2 m to each side.
      const auto fromMiddle = [&](std::size_t i) { return bombs[row + i]->posBorn - bombs[row]->posBorn; };
      EXPECT_NEAR(fromMiddle(1).Length().ToFloat(), 2, 0.01);
      EXPECT_NEAR(fromMiddle(1).Dot(toHero).ToFloat(), 0, 0.01);
      EXPECT_NEAR((fromMiddle(1) + fromMiddle(2)).Length().ToFloat(), 0, 0.01);
    }
    EXPECT_NEAR((bombs[3]->posBorn - bombs[0]->posBorn).Dot(toHero).ToFloat(), 2, 0.1);  // from one row to the next
    ASSERT_TRUE(run.StepUntil([&] { return monster->Position().y == 0; }));
    EXPECT_THAT(WaitForShots(*monster, explosion, 1), SizeIs(1));
    Clear();
  }
}

TEST_F(GreatHall, ASleeperSleepsUntilAHeroComesWithinTwelveMetres) {
  constexpr int sleeper = 120002;
  const TSVector bed = Hall().GetRoomCenterWorldPos() - TSVector{7, 0, 0};
  run.Hero().SetPosition(bed + TSVector{13, 0, 0});
  const auto monster = Add(sleeper, bed);
  HealAndStep(9s);                           // other monsters begin after a second
  EXPECT_EQ(State(*monster), "Continuous");  // the state in which it is asleep
  EXPECT_EQ(monster->Position(), bed);
  run.Hero().SetPosition(bed + TSVector{11, 0, 0});
  EXPECT_TRUE(run.StepUntil([&] { return monster->Position() != bed; }));
  EXPECT_TRUE(run.StepUntil([&] { return !run.World().BulletList.empty(); }));  // it strikes
}

TEST_F(Beasts120001Test, AFirebrandExplodesOnceAndDies) {
  constexpr int firebrand = 120003, explosion = 12000301;
  const auto monster = Add(firebrand);
  EXPECT_EQ(CountShots(*monster, explosion, 14s), 1u);
  EXPECT_TRUE(monster->IsDead());
}

TEST_F(Beasts120001Test, AThrownBallHopsThreeTimesAndBurstsIntoFourBullets) {
  constexpr int hopballer = 120031, ball = 12003101, splinter = 12003102;
  const auto thrown = FireOnce(*Add(hopballer, {2, 0, -18}), ball);
  thrown->Body()->SetLayer(CLayerMgr::Hide);  // walls don't stop it: the hall is too short
  int hops = 0;
  FP lastHeight, highest;
  bool isRising = false;
  ASSERT_TRUE(run.StepUntil([&] {
    const FP height = thrown->Position().y;
    const bool wasRising = std::exchange(isRising, height > std::exchange(lastHeight, height));
    hops += isRising && !wasRising;
    highest = Max(highest, height);
    return thrown->IsDisposed();
  }));
  EXPECT_EQ(hops, 3);
  EXPECT_NEAR(highest.ToFloat(), 5, 0.2);
  std::vector<int> headings;
  for (const auto& bullet : run.World().BulletList) {
    if (bullet->IDType == splinter) headings.push_back(bullet->rotBorn.EulerAngles().y.Round());
  }
  EXPECT_THAT(headings, ElementsAre(0, 90, 180, 270));
}

// A cloud hits once, and then only weakens the hero. A pool hits every 0.8 s, and poison once a second. Poison widens,
// and reaches 3.6 m only after two seconds. A hot line leads ahead, so the hero stands beside it.
TEST_F(Beasts120001Test, BulletsHurtAHeroInTheirRange) {
  constexpr int cloud = 12002101, pool = 12002302, hotLine = 12002502, poison = 12002702, landing = 12000101;
  const struct {
    int bullet;
    TSVector heroOffset;  // from the monster, where each bullet begins
    int hits;             // in three seconds
  } cases[] = {{cloud, {0, 0, 2.4_fp}, 1},   {cloud, {0, 0, 2.6_fp}, 0},   {pool, {2.9_fp, 0, 0}, 3},
               {pool, {3.1_fp, 0, 0}, 0},    {hotLine, {1.1_fp, 0, 2}, 3}, {hotLine, {1.3_fp, 0, 2}, 0},
               {poison, {0, 0, 1}, 2},       {poison, {0, 0, 3.6_fp}, 1},  {poison, {0, 0, 5.1_fp}, 0},
               {landing, {0, 0, 1.9_fp}, 1}, {landing, {0, 0, 2.1_fp}, 0}};
  constexpr int reeker = 120021;  // fires all of these bullets, also those of other monsters
  const auto monster = Add(reeker, {5, 0, -19});
  monster->BehaviorTree = nullptr;
  monster->AttackCtrl->RotateHero(FP(0));  // the monster begins to turn to +z
  HealAndStep(1.3s);                       // it faces +z by then
  for (const auto& [kind, heroOffset, hits] : cases) {
    SCOPED_TRACE(std::to_string(kind) + " " + std::to_string(hits));
    run.Hero().SetPosition(monster->Position() + heroOffset);
    const auto bullet = FireOnce(*monster, kind);
    int hitCount = 0;
    for (int frame = 0; frame < 45; ++frame) {  // 3 s
      HealAndStep();
      hitCount = std::max(hitCount, bullet->DataMgr().hittedTime);  // a bullet forgets its hits when it ends
    }
    EXPECT_EQ(hitCount, hits);
    bullet->DisposeAll();
  }
}

// The hits of monsters push a hero out of the pool, or into it.
TEST_F(Beasts120001Test, APoolHurtsAHeroOnlyWhileHeIsInIt) {
  constexpr int leaper = 120023, pool = 12002302;
  const auto bullet = FireOnce(*Add(leaper), pool);
  const auto isHurtAt = [&](TSVector fromPool) {
    run.Hero().SetPosition(bullet->Position() + fromPool);  // without a step of his own
    const int hitsBefore = bullet->DataMgr().hittedTime;
    HealAndStep(900ms);  // the pool hurts every 0.8 s
    return bullet->DataMgr().hittedTime > hitsBefore;
  };
  const TSVector inside{2.9_fp, 0, 0}, outside{3.1_fp, 0, 0};
  EXPECT_TRUE(isHurtAt(inside));
  EXPECT_FALSE(isHurtAt(outside));
  EXPECT_TRUE(isHurtAt(inside));
}

TEST_F(Beasts120001Test, AnOrbLiesStillForTwoSecondsAndThenHuntsTheHero) {
  constexpr int mineLayer = 120005, orb = 12000501;
  const auto laid = FireOnce(*Add(mineLayer, {2, 0, -18}), orb);
  HealAndStep(1.9s);
  EXPECT_EQ(laid->Position(), laid->posBorn);
  const TSVector hero = run.Hero().Position();
  EXPECT_TRUE(run.StepUntil([&] { return laid->Position().DistanceTo(hero) < 0.5_fp; }, 2.6s));
  HealAndStep(1.3s);
  EXPECT_EQ(laid->DataMgr().hittedTime, 2);  // the number of hits: one a second
}

// The orb also touches the wall behind the hero.
TEST_F(Beasts120001Test, AnOrbHurtsAHeroBesideAWall) {
  constexpr int mineLayer = 120005, orb = 12000501;
  const TSVector besideWall{1.6_fp, 0, -16};
  run.Hero().SetPosition(besideWall);
  const auto laid = FireOnce(*Add(mineLayer, {5, 0, -16}), orb);
  EXPECT_TRUE(run.StepUntil([&] { return laid->DataMgr().hittedTime > 0; }, 6s));
}

// --- the reeker, which surrounds itself with a cloud, and follows a hero for eight seconds

struct ReekerTest : Beasts120001Test {
  static constexpr int reeker = 120021, cloud = 12002101;
  const Ref<MonsterEntity> monster = Add(reeker);
  ReekerTest() {
    EXPECT_THAT(WaitForShots(*monster, cloud, 1), SizeIs(1));  // now it begins to follow the hero
  }
  void PutHeroAtDistance(FP distance) {  // towards the farther wall, where there is room
    const bool isFarWallAhead = monster->Position().z < Hall().GetRoomCenterWorldPos().z;
    run.Hero().SetPosition(monster->Position() + TSVector{0, 0, isFarWallAhead ? distance : -distance});
  }
  FP DistanceToHero() { return monster->Position().DistanceTo(run.Hero().Position()); }
  bool WaitUntilItStands() {
    return run.StepUntil([&] { return State(*monster) == "Idle"; }, 3s);
  }
  bool StandsStillForFrames(int frames) {
    const TSVector place = monster->Position();
    for (; frames > 0; --frames) {
      HealAndStep();
      if (monster->Position() != place || State(*monster) != "Idle") return false;
    }
    return true;
  }
};

TEST_F(ReekerTest, AReekerStopsTwoMetresFromTheHeroAndFollowsHimOnlyWhenHeReallyLeaves) {
  ASSERT_TRUE(WaitUntilItStands());
  EXPECT_NEAR(DistanceToHero().ToFloat(), 2, 0.3);
  EXPECT_TRUE(StandsStillForFrames(20));

  // While it stands, it only walks again if he is more than 2.5 m away.
  PutHeroAtDistance(2.4_fp);
  EXPECT_TRUE(StandsStillForFrames(10));
  PutHeroAtDistance(2.6_fp);
  EXPECT_FALSE(StandsStillForFrames(3));
  ASSERT_TRUE(WaitUntilItStands());
  EXPECT_TRUE(StandsStillForFrames(10));
}

TEST_F(ReekerTest, AReekerFollowsAHeroForEightSecondsAndRests) {
  constexpr FP farEnoughToFollow = 3;
  HealAndStep(7.5s);  // it has reached him, and stands there
  PutHeroAtDistance(farEnoughToFollow);
  EXPECT_FALSE(StandsStillForFrames(3));
  HealAndStep(400ms);  // the eight seconds are over
  PutHeroAtDistance(farEnoughToFollow);
  EXPECT_TRUE(StandsStillForFrames(20));
}

TEST_F(ReekerTest, ABurstOfShotsNeitherHoldsAReekerBackNorDrivesItPastTheHero) {
  ASSERT_TRUE(WaitUntilItStands());
  PutHeroAtDistance(3.5_fp);
  for (int frame = 0; frame < 40; ++frame, HealAndStep()) {
    monster->SetHPValue(monster->HPMaxValue());
    monster->BeHit({.num = 1});
    const bool shouldBeThere = frame > 20;
    if (shouldBeThere) EXPECT_NEAR(DistanceToHero().ToFloat(), 2, 0.3) << frame;
  }
}

TEST_F(ReekerTest, AReekerThatStandsBesideTheHeroShowsTheClipOfItsShotToTheEnd) {
  HealAndStep(8.5s);  // it has followed him for eight seconds, and rests beside him
  for (const auto& old : std::vector(run.World().BulletList)) old->DisposeAll();
  ASSERT_THAT(WaitForShots(*monster, cloud, 1), SizeIs(1));
  const TSVector place = monster->Position();
  constexpr int framesOfClip = 6;
  for (int frame = 0; frame < framesOfClip; ++frame, HealAndStep()) EXPECT_EQ(State(*monster), "Skill02") << frame;
  ASSERT_TRUE(WaitUntilItStands());
  EXPECT_TRUE(StandsStillForFrames(60));
  EXPECT_EQ(monster->Position(), place);
}

// --- dashes

TEST_F(Beasts120001Test, ARammerChargesHalfTheWayToItsTarget) {
  constexpr int rammer = 120030, ringBullet = 12003001;
  const TSVector start{5, 0, -19};
  for (const int distance : {3, 6}) {
    run.Hero().SetPosition(start + TSVector{0, 0, distance});
    const auto monster = Add(rammer, start);
    ASSERT_THAT(WaitForShots(*monster, ringBullet, 24), SizeIs(24));  // it fires them after the charge
    const FP farther = monster->Position().DistanceTo(start) - FP(distance) / 2;
    EXPECT_TRUE(farther >= 0 && farther < 0.4_fp) << distance;  // by up to a frame's way
    Clear();
  }
}

constexpr int phantom = 120028;

TEST_F(Beasts120001Test, APhantomIsInvisibleDuringItsDash) {
  constexpr int carriedBullet = 12002801, strike = 12002802;  // at the start, and at the end
  const auto monster = Add(phantom);
  EXPECT_THAT(WaitForShots(*monster, carriedBullet, 1), SizeIs(1));
  EXPECT_FALSE(monster->IsActive);  // invisible
  EXPECT_THAT(WaitForShots(*monster, strike, 1), SizeIs(1));
  EXPECT_TRUE(monster->IsActive);
  EXPECT_TRUE(Hall().IsFree(monster->Position()));
}

// Cells are counted from 0, and include the walls. So the way may come a cell nearer to the right and to the lower wall
// than to the others.
TEST_F(Beasts120001Test, TheWayOfADashStaysInTheInnerPartOfTheRoom) {
  const auto monster = Add(phantom);
  constexpr int margin = 3;
  const Vector2Int last{Hall().RoomWidth() - margin, Hall().RoomHeight() - margin};
  for (int i = 0; i < 49; ++i) {
    monster->SetPosition({2 + i % 7, 0, -13 - i / 7});  // each free cell of the hall
    const auto path = GetDashPath(*monster);
    ASSERT_TRUE(path);
    for (const TSVector place : *path) {
      const Vector2Int cell = Hall().GetRoomXY(place);
      EXPECT_TRUE(cell.x >= margin && cell.x <= last.x && cell.y >= margin && cell.y <= last.y)
          << cell.x << ' ' << cell.y;
    }
  }
}

TEST_F(Beasts120001Test, ADashHasNoWayWithoutATarget) {
  const auto monster = Add(phantom);
  EXPECT_TRUE(GetDashPath(*monster));
  monster->ForceHatredFlag = true;  // as long as this is true, the monster has no target
  EXPECT_FALSE(GetDashPath(*monster));
}

// --- the bullet splitter

TEST_F(Beasts120001Test, ABulletMakesTwoMoreHalfASecondAfterItsShot) {
  constexpr int bulletSplitter = 120019, first = 12001901, madeOnTheWay = 12001902;
  const auto monster = Add(bulletSplitter, {3, 0, -18});
  run.Hero().SetPosition({8, 0, -13});  // so the bullet flies across the hall
  ASSERT_THAT(WaitForShots(*monster, first, 1), SizeIs(1));
  EXPECT_EQ(CountShots(*monster, madeOnTheWay, 0.4s), 0u);
  EXPECT_EQ(CountShots(*monster, madeOnTheWay, 0.4s), 2u);
}

}  // namespace
