// What monsters 120001 to 120031 fire, and how they get about.
//
// Waits and time limits are rounded up to whole logic frames of 66 ms: 2.6 s are 40 frames, and 1.3 s are 20.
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

struct Beasts120001Test : MonsterHall {  // a monster stands 4 m in front of the hero, if Add() gets no place
  Beasts120001Test() : MonsterHall({5, 0, -17}) { run.Hero().SetPosition({5, 0, -13}); }
  // Fires a single bullet of this weapon. The monster does nothing by itself any more.
  static Ref<BulletBaseEntity> FireOnce(MonsterEntity& monster, int weapon) {
    monster.BehaviorTree = nullptr;
    monster.ChangeWeapon(weapon);
    return monster.Weapon->BulletCreater().CreateBulletOne({});
  }
  static std::string_view State(const Entity& entity) { return entity.AnimComp->AniFSMMachine->CurStateName(); }
};

TEST_F(Beasts120001Test, MonstersFireEachBulletAtItsPlaceAndInItsDirection) {
  // Where a bullet begins, seen from its monster: to the right and ahead in centimetres, and its heading in
  // degrees to the right.
  struct Start {
    int right, ahead, heading;
    bool operator==(const Start&) const = default;
  };
  const struct {
    int monster, bullet;
    std::vector<Start> starts;
  } cases[] = {
      {120006, 12000601, {{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}}},  // repeater
      {120008, 12000801, {{0, 100, 340}, {0, 100, 0}, {0, 100, 20}}},               // fanner
      {120009, 12000901, {{0, 50, 345}, {0, 50, 0}, {0, 50, 15}}},                  // fan burster
      {120013, 12001301, {{0, 200, 0}, {0, 200, 0}, {0, 200, 0}, {0, 200, 0}}},     // pool spouter
      {120014,  // archer: an arc, from its middle outward
       12001401,
       {{0, 280, 0}, {-140, 242, 0}, {140, 242, 0}, {-242, 140, 0}, {242, 140, 0}, {-280, 0, 0}, {280, 0, 0}}},
      {120016,  // swinging weaver: the start swings to the left, and then to the right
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
      {120026,  // drummer: three figures
       12002601,
       {{0, 400, 0},  // an arrowhead
        {-133, 267, 0},
        {133, 267, 0},
        {-267, 133, 0},
        {267, 133, 0},
        {-400, 0, 0},
        {400, 0, 0},
        {-400, 150, 270},  // half a circle
        {-346, 350, 300},
        {-200, 496, 330},
        {0, 550, 0},
        {200, 496, 30},
        {346, 350, 60},
        {400, 150, 90},
        {-500, 150, 0},  // a line
        {-320, 150, 0},
        {-140, 150, 0},
        {40, 150, 0},
        {220, 150, 0}}},
      // Fanbearer and hopballer.
      {120029, 12002901, {{-50, 87, 330}, {-26, 97, 345}, {0, 100, 0}, {26, 97, 15}, {50, 87, 30}}},
      {120031, 12003101, {{-26, 97, 345}, {0, 100, 0}, {26, 97, 15}}},
  };
  for (const auto& [id, bullet, starts] : cases) {
    SCOPED_TRACE(id);
    const auto monster = Add(id);
    std::vector<Start> firedStarts;
    std::set<int> firedBullets;
    for (int frame = 0; frame < 400 && firedStarts.size() < starts.size(); ++frame) {
      const TSVector position = monster->Position();
      HealAndStep();
      for (const auto& shot : run.World().BulletList) {
        if (shot->IDType != bullet || !firedBullets.insert(shot->ID).second) continue;
        const FP facing = monster->transform->GetAngle();
        const TSVector offset = Rotation::Euler(0, -facing, 0) * (shot->posBorn - position);
        const auto round = [](FP a) { return int(std::lround(a.ToFloat())); };
        constexpr int twoTurns = 720;  // so that no angle is negative
        firedStarts.push_back({.right = round(offset.x * 100),
                               .ahead = round(offset.z * 100),
                               .heading = round(shot->rotBorn.EulerAngles().y - facing + twoTurns) % 360});
      }
    }
    EXPECT_EQ(firedStarts, starts);
    Clear();
  }
}

TEST_F(Beasts120001Test, FormationsFlySlowlyEnoughToDodge) {
  for (const auto& [id, formation] : {std::pair{120024, 12002401}, {140011, 14001101}, {140011, 14001102}}) {
    const auto monster = Add(id);
    const auto shots = WaitForShots(*monster, formation, 1);
    ASSERT_EQ(shots.size(), 1u);
    const TSVector start = shots[0]->Position();
    HealAndStep(950ms);
    const FP flown = shots[0]->Position().DistanceTo(start);
    EXPECT_TRUE(flown > 2 && flown < 5) << formation << " " << flown.ToFloat();
    monster->DisposeAll();
    Clear();
  }
}

TEST_F(Beasts120001Test, ABoulderRollsAndGrowsAndBeginsAgainAfterAStun) {
  constexpr int boulder = 120007;
  const auto monster = Add(boulder);
  const FP ownSpeed = monster->DataEntity->GetSpeed();
  const auto size = [&] { return monster->transform->Scale().x; };

  // It grows by a tenth each second, up to 1.5 times its size.
  ASSERT_TRUE(run.StepUntil([&] { return size() > 1; }));
  constexpr double rollingSpeed = 2.2;  // times its own speed
  EXPECT_NEAR((monster->DataEntity->GetSpeed() / ownSpeed).ToFloat(), rollingSpeed, 0.001);
  HealAndStep(6.6s);
  EXPECT_NEAR(size().ToFloat(), 1.5, 0.001);

  // A stun ends the roll, and takes away the bullet around the ball.
  monster->DataEntity->UpdateDizzy(1);
  HealAndStep(2);
  EXPECT_EQ(size(), 1);
  EXPECT_TRUE(run.World().BulletList.empty());

  monster->DataEntity->UpdateDizzy(-1);
  EXPECT_TRUE(run.StepUntil([&] { return size() > 1.4_fp; }));
  EXPECT_TRUE(Hall().IsFree(monster->Position()));
}

TEST_F(Beasts120001Test, ABomberDropsRowsOfThreeBombsAcrossItsWay) {
  constexpr int bomber = 120017, bomb = 12001701, explosion = 12001702;
  const TSVector start{3, 0, -16}, slantingGoal{8, 0, -16}, goalAlongAnAxis{3, 0, -12};
  for (const TSVector hero : {slantingGoal, goalAlongAnAxis}) {
    const auto monster = Add(bomber, start);
    run.Hero().SetPosition(hero);
    const TSVector toHero = (hero - monster->Position()).Normalized();
    const auto bombs = WaitForShots(*monster, bomb, 6);
    ASSERT_EQ(bombs.size(), 6u);
    for (std::size_t row = 0; row < 6; row += 3) {
      // The first bomb of a row falls in the middle, and the others 2 m to each side.
      const auto fromMiddle = [&](std::size_t i) { return bombs[row + i]->posBorn - bombs[row]->posBorn; };
      EXPECT_NEAR(fromMiddle(1).Length().ToFloat(), 2, 0.01);
      EXPECT_NEAR(fromMiddle(1).Dot(toHero).ToFloat(), 0, 0.01);
      EXPECT_NEAR((fromMiddle(1) + fromMiddle(2)).Length().ToFloat(), 0, 0.01);
    }
    EXPECT_NEAR((bombs[3]->posBorn - bombs[0]->posBorn).Dot(toHero).ToFloat(), 2, 0.1);  // from one row to the next
    ASSERT_TRUE(run.StepUntil([&] { return monster->Position().y == 0; }));
    EXPECT_EQ(WaitForShots(*monster, explosion, 1).size(), 1u);
    Clear();
  }
}

TEST_F(Beasts120001Test, ASleeperSleepsUntilAHeroComesNear) {
  constexpr int sleeper = 120002, strike = 12000201;
  run.Hero().SetPosition({5, 0, -3});
  const auto monster = Add(sleeper);
  HealAndStep(2.6s);
  EXPECT_EQ(State(*monster), "Continuous");  // asleep
  const TSVector bed = monster->Position();
  HealAndStep(6.6s);
  EXPECT_EQ(monster->Position(), bed);
  run.Hero().SetPosition({5, 0, -13});
  EXPECT_EQ(WaitForShots(*monster, strike, 1).size(), 1u);
}

TEST_F(Beasts120001Test, SomeMonstersFireOnceMoreWhenTheyAreKilledButNotWhenTheyAreRemovedAlive) {
  constexpr int firebrand = 120003, explosion = 12000301, spouter = 120013, poolOfSpouter = 12001302, leaper = 120023,
                poolOfLeaper = 12002302;
  for (const auto& [id, bullet] : {std::pair{firebrand, explosion}, {spouter, poolOfSpouter}, {leaper, poolOfLeaper}}) {
    for (const bool isKilled : {true, false}) {
      SCOPED_TRACE(id);
      const auto monster = Add(id);
      HealAndStep(3);
      isKilled ? LevelRun::Kill(*monster) : monster->DisposeAll();
      // Waits for a second bullet, too, but for 20 frames at most.
      EXPECT_EQ(WaitForShots(*monster, bullet, 2, 20).size(), isKilled ? 1u : 0u);
      Clear();
    }
  }

  // A firebrand also blows itself up beside its target, and explodes only once then.
  const auto runner = Add(firebrand);
  EXPECT_EQ(WaitForShots(*runner, explosion, 2, 200).size(), 1u);
  EXPECT_TRUE(runner->IsDead());
}

TEST_F(Beasts120001Test, AThrownBallHopsThreeTimesAndBurstsIntoFourBullets) {
  constexpr int hopballer = 120031, ball = 12003101, splinter = 12003102;
  const auto thrown = FireOnce(*Add(hopballer, {2, 0, -18}), ball);
  thrown->Body()->SetLayer(CLayerMgr::Hide);  // walls don't stop it: the hall is too short
  int landings = 0;
  FP highest;
  while (!thrown->IsDisposed()) {
    HealAndStep();
    landings += thrown->Position().y == 0.1_fp;  // where the next hop begins
    highest = Max(highest, thrown->Position().y);
  }
  EXPECT_EQ(landings, 3);
  EXPECT_NEAR(highest.ToFloat(), 5, 0.2);
  std::vector<int> headings;
  for (const auto& bullet : run.World().BulletList) {
    if (bullet->IDType == splinter) headings.push_back(bullet->rotBorn.EulerAngles().y.Round());
  }
  EXPECT_THAT(headings, ElementsAreArray({0, 90, 180, 270}));
}

TEST_F(Beasts120001Test, BulletsHurtAHeroInTheirRange) {
  constexpr int cloud = 12002101, pool = 12002302, hotLine = 12002502, poison = 12002702, landing = 12000101;
  const struct {
    int bullet;
    TSVector heroOffset;                    // from where the bullet begins
    int hits;                               // in three seconds
  } cases[] = {{cloud, {0, 0, 2.4_fp}, 1},  // and then it weakens him
               {cloud, {0, 0, 2.6_fp}, 0},
               {pool, {2.9_fp, 0, 0}, 3},  // every 0.8 s
               {pool, {3.1_fp, 0, 0}, 0},
               {hotLine, {1.1_fp, 0, 2}, 3},  // he stands beside the line, which leads straight ahead
               {hotLine, {1.3_fp, 0, 2}, 0},
               {poison, {0, 0, 1}, 2},  // as soon as the disc is wide enough
               {landing, {0, 0, 1.9_fp}, 1},
               {landing, {0, 0, 2.1_fp}, 0}};
  constexpr int reeker = 120021;  // fires all of these bullets, also those of other monsters
  const auto monster = Add(reeker, {5, 0, -19});
  monster->BehaviorTree = nullptr;
  monster->AttackCtrl->RotateHero(FP(0));  // towards +z
  HealAndStep(1.3s);                       // it has turned by then
  for (const auto& [kind, heroOffset, hits] : cases) {
    SCOPED_TRACE(std::to_string(kind) + " " + std::to_string(hits));
    run.Hero().SetPosition(monster->Position() + heroOffset);
    const auto bullet = FireOnce(*monster, kind);
    int hitCount = 0;
    for (int frame = 0; frame < 45; ++frame) {  // 3 s
      HealAndStep();
      hitCount = std::max(hitCount, bullet->DataMgr().hittedTime);  // hits, not a time
    }
    EXPECT_EQ(hitCount, hits);
    bullet->DisposeAll();
  }
}

TEST_F(Beasts120001Test, AnOrbLiesStillForTwoSecondsAndThenHuntsTheHero) {
  constexpr int mineLayer = 120005, orb = 12000501;
  const auto laid = FireOnce(*Add(mineLayer, {2, 0, -18}), orb);
  HealAndStep(1.9s);
  EXPECT_EQ(laid->Position(), laid->posBorn);
  const TSVector hero = run.Hero().Position();
  EXPECT_TRUE(run.StepUntil([&] { return laid->Position().DistanceTo(hero) < 0.5_fp; }, 2.6s));
  HealAndStep(1.3s);
  EXPECT_EQ(laid->DataMgr().hittedTime, 2);  // hits: one a second
}

// --- the reeker, which surrounds itself with a cloud, and follows a hero for eight seconds

struct ReekerTest : Beasts120001Test {
  static constexpr int reeker = 120021, cloud = 12002101;
  const Ref<MonsterEntity> monster = Add(reeker);
  void PutHeroAway(FP distance) { run.Hero().SetPosition(monster->Position() - TSVector{0, 0, distance}); }
  FP DistanceToHero() { return monster->Position().DistanceTo(run.Hero().Position()); }
  bool WaitUntilItStands(int frames) {
    return run.StepUntil([&] { return State(*monster) == "Idle"; }, frames);
  }
  bool StandsStill(int frames) {  // in each of these frames
    const TSVector place = monster->Position();
    for (; frames > 0; --frames) {
      HealAndStep();
      if (monster->Position() != place || State(*monster) != "Idle") return false;
    }
    return true;
  }
};

TEST_F(ReekerTest, AReekerStopsTwoUnitsFromTheHeroAndFollowsHimOnlyWhenHeReallyLeaves) {
  ASSERT_EQ(WaitForShots(*monster, cloud, 1).size(), 1u);
  ASSERT_TRUE(WaitUntilItStands(40));
  EXPECT_NEAR(DistanceToHero().ToFloat(), 2, 0.3);
  EXPECT_TRUE(StandsStill(20));

  // While it stands, it walks again if he is more than 2.5 m away.
  PutHeroAway(2.4_fp);
  EXPECT_TRUE(StandsStill(10));
  PutHeroAway(3.5_fp);
  EXPECT_FALSE(StandsStill(3));
  ASSERT_TRUE(WaitUntilItStands(30));
  EXPECT_TRUE(StandsStill(10));

  // A burst of shots neither holds it back nor drives it past him.
  PutHeroAway(3.5_fp);
  for (int frame = 0; frame < 40; ++frame, HealAndStep()) {
    monster->SetHPValue(monster->HPMaxValue());
    monster->BeHit({.num = 1, .bNeedFight = false});
    const bool hasArrived = frame > 20;
    if (hasArrived) EXPECT_NEAR(DistanceToHero().ToFloat(), 2, 0.3) << frame;
  }

  // With its next cloud, it stands beside him already. Then the clip of the shot is shown to its end.
  for (const auto& old : std::vector(run.World().BulletList)) old->DisposeAll();
  ASSERT_EQ(WaitForShots(*monster, cloud, 1).size(), 1u);
  const TSVector place = monster->Position();
  for (int frame = 0; frame < 6; ++frame, HealAndStep()) EXPECT_EQ(State(*monster), "Skill02") << frame;
  HealAndStep(3);
  EXPECT_TRUE(StandsStill(60));
  EXPECT_EQ(monster->Position(), place);
}

// --- dashes

TEST_F(Beasts120001Test, SomeMonstersMoveWhileTheirBulletHurts) {
  constexpr int dasher = 120004, blade = 12000401, boulder = 120007, ball = 12000701;
  for (const auto& [id, bullet] : {std::pair{dasher, blade}, {boulder, ball}}) {
    const auto monster = Add(id);
    ASSERT_EQ(WaitForShots(*monster, bullet, 1).size(), 1u);
    const TSVector start = monster->Position();
    HealAndStep(500ms);
    EXPECT_GT(monster->Position().DistanceTo(start), 1) << id;
    Clear();
  }
}

TEST_F(Beasts120001Test, ARammerChargesHalfTheWayToItsTarget) {
  constexpr int rammer = 120030, ringBullet = 12003001;
  const TSVector start{5, 0, -18};  // the hero stands 5 m ahead
  const auto monster = Add(rammer, start);
  ASSERT_EQ(WaitForShots(*monster, ringBullet, 24).size(), 24u);  // it fires them after the charge
  EXPECT_NEAR(monster->Position().DistanceTo(start).ToFloat(), 2.5, 0.4);
}

constexpr int phantom = 120028;

TEST_F(Beasts120001Test, APhantomIsInvisibleDuringItsDash) {
  constexpr int carriedBullet = 12002801, strike = 12002802;  // at the start, and at the end
  const auto monster = Add(phantom);
  EXPECT_EQ(WaitForShots(*monster, carriedBullet, 1).size(), 1u);
  EXPECT_FALSE(monster->IsActive);
  EXPECT_EQ(WaitForShots(*monster, strike, 1).size(), 1u);
  EXPECT_TRUE(monster->IsActive);
  EXPECT_TRUE(Hall().IsFree(monster->Position()));
}

TEST_F(Beasts120001Test, TheWayOfADashStaysThreeCellsFromTheWalls) {
  const auto monster = Add(phantom);
  const Vector2Int inner{Hall().RoomWidth() - 3, Hall().RoomHeight() - 3};
  for (int i = 0; i < 50; ++i) {
    monster->SetPosition({2 + i % 7, 0, -13 - i / 8});  // all over the hall
    const auto path = GetDashPath(*monster);
    ASSERT_TRUE(path);
    for (const TSVector place : *path) {
      const Vector2Int cell = Hall().GetRoomXY(place);
      EXPECT_TRUE(cell.x >= 3 && cell.x <= inner.x && cell.y >= 3 && cell.y <= inner.y) << cell.x << ' ' << cell.y;
    }
  }
  monster->ForceHatredFlag = true;  // now it has no target, and so no way
  EXPECT_FALSE(GetDashPath(*monster));
}

// --- a bullet that makes two more after half a second, unless it is near a wall

TEST_F(Beasts120001Test, ASplitterFiresABulletThatMakesTwoMore) {
  constexpr int splitter = 120019, madeOnTheWay = 12001902;
  const auto monster = Add(splitter, {3, 0, -18});
  run.Hero().SetPosition({8, 0, -13});  // so the bullet flies across the hall
  EXPECT_EQ(WaitForShots(*monster, madeOnTheWay, 2).size(), 2u);
}

}  // namespace
