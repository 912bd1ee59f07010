// Where the bullets of monsters begin, and where they fly to.
#include <gmock/gmock.h>

#include <cmath>
#include <set>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/world/physics_objects.h"
#include "support/monster_hall.h"

using testing::ElementsAreArray;
using testing::SizeIs;

namespace {

// The start of a bullet, as seen from its monster.
struct Start {
  int heading;               // degrees to the right, rounded down
  int right = 0, ahead = 0;  // cm
  bool operator==(const Start&) const = default;
};
void PrintTo(const Start& start, std::ostream* out) {
  *out << '{' << start.heading << ", " << start.right << ", " << start.ahead << '}';
}

struct MonsterShotsTest : MonsterHall {  // the hero stands 4 m ahead of the monster
  MonsterShotsTest() : MonsterHall({5, 0, -17}) { run.Hero().SetPosition({5, 0, -13}); }
  // Returns the bullets of the monster's first attack, in the order of their shots.
  std::vector<Start> WatchAttack(MonsterEntity& monster, int bullet, int hpPercent) {
    constexpr int maxFrames = 400, pause = 12;  // frames. A longer pause without a shot ends the attack
    std::vector<Start> starts;
    std::set<int> seen;
    for (int frame = 0, lastShot = maxFrames; frame < std::min(maxFrames, lastShot + pause); ++frame) {
      const TSVector position = monster.Position();
      monster.SetHPValue(monster.HPMaxValue() * hpPercent / 100);
      HealAndStep();
      for (const auto& shot : run.World().BulletList) {
        if (shot->IDType != bullet || !seen.insert(shot->ID).second) continue;
        lastShot = frame;
        const FP facing = monster.transform->GetAngle();
        const TSVector offset = Rotation::Euler(0, -facing, 0) * (shot->posBorn - position);
        const auto centimetres = [](FP metres) { return int(std::lround(metres.ToFloat() * 100)); };
        constexpr FP twoTurns = 720, roundingError = 0.05_fp;
        const FP heading = shot->rotBorn.EulerAngles().y - facing + twoTurns + roundingError;
        starts.push_back({(heading % 360).Floor(), centimetres(offset.x), centimetres(offset.z)});
      }
    }
    return starts;
  }
};

TEST_F(MonsterShotsTest, MonstersFireEachBulletAtItsPlaceAndInItsDirection) {
  const struct {
    int monster, bullet;
    std::vector<Start> starts;
    int hpPercent = 100;
  } cases[] = {
      // hurler: a fan
      {110002, 11000201, {{340}, {0}, {20}}},
      // slasher: two swings
      {110006, 11000602, {{0, 0, 350}, {0, 0, 350}}},
      // ring juggler: a ring
      {110009,
       11000901,
       {{0, 0, 300},
        {45, 0, 300},
        {90, 0, 300},
        {135, 0, 300},
        {180, 0, 300},
        {225, 0, 300},
        {270, 0, 300},
        {315, 0, 300}}},
      // puncher
      {110012, 11001201, {{0}}},
      // lunging chaser
      {110015, 11001501, {{0, 0, 100}}},
      // thruster
      {110016, 11001601, {{0, 0, 275}}},
      // curver: six shots, which curve later
      {110021, 11002101, {{0, 0, 140}, {0, 0, 140}, {0, 0, 140}, {0, 0, 140}, {0, 0, 140}, {0, 0, 140}}},
      // chopper
      {110024, 11002401, {{0, 0, 110}}},
      // beamer
      {110028, 11002801, {{0}}},
      // whelp
      {110031, 11003101, {{0, 0, 300}}},
      // repeater: five shots in a row
      {120006, 12000601, {{0}, {0}, {0}, {0}, {0}}},
      // fanner: a fan
      {120008, 12000801, {{340, 0, 100}, {0, 0, 100}, {20, 0, 100}}},
      // fan burster: a fan
      {120009, 12000901, {{345, 0, 50}, {0, 0, 50}, {15, 0, 50}}},
      // pool spouter: four shots in a row
      {120013, 12001301, {{0, 0, 200}, {0, 0, 200}, {0, 0, 200}, {0, 0, 200}}},
      // archer: an arc, from its middle outward
      {120014,
       12001401,
       {{0, 0, 280}, {0, -140, 242}, {0, 140, 242}, {0, -242, 140}, {0, 242, 140}, {0, -280, 0}, {0, 280, 0}}},
      // swinging weaver: the start swings to the left, and then to the right
      {120016,
       12001601,
       {{0, 0, 100},
        {0, -275, 100},
        {0, -476, 100},
        {0, -476, 100},
        {0, -275, 100},
        {0, 0, 100},
        {0, 275, 100},
        {0, 476, 100},
        {0, 476, 100},
        {0, 275, 100}}},
      // drummer: an arrowhead, half a circle, and a line
      {120026,
       12002601,
       {{0, 0, 400},
        {0, -133, 267},
        {0, 133, 267},
        {0, -267, 133},
        {0, 267, 133},
        {0, -400, 0},
        {0, 400, 0},
        {270, -400, 150},
        {300, -346, 350},
        {330, -200, 496},
        {0, 0, 550},
        {30, 200, 496},
        {60, 346, 350},
        {90, 400, 150},
        {0, -500, 150},
        {0, -320, 150},
        {0, -140, 150},
        {0, 40, 150},
        {0, 220, 150}}},
      // fanbearer: a fan
      {120029, 12002901, {{330, -50, 87}, {345, -26, 97}, {0, 0, 100}, {15, 26, 97}, {30, 50, 87}}},
      // hopballer: a fan
      {120031, 12003101, {{345, -26, 97}, {0, 0, 100}, {15, 26, 97}}},
      // avenger: a fan that gets one more shot for every 10 % of the HP that the monster has lost
      {130007, 13000701, {{0, 40, 0}}},
      {130007, 13000701, {{355, 40, 0}, {5, 40, 0}, {350, 40, 0}, {10, 40, 0}, {345, 40, 0}, {15, 40, 0}}, 45},
      {130007, 13000701, {{0, 40, 0}, {355, 40, 0}, {5, 40, 0}, {350, 40, 0}, {10, 40, 0}}, 55},
      // pouncer: a ring
      {130008, 13000802, {{0}, {36}, {72}, {108}, {144}, {180}, {216}, {252}, {288}, {324}}},
      // trident: a fan
      {130009, 13000901, {{345, 0, 100}, {0, 0, 100}, {15, 0, 100}}},
      // blinker: a ring
      {130011,
       13001101,
       {{0}, {22}, {45}, {67}, {90}, {112}, {135}, {157}, {180}, {202}, {225}, {247}, {270}, {292}, {315}, {337}}},
      // fletcher: a fan in two rows, from its middle outward
      {140002,
       14000201,
       {{0, 0, 250},
        {0, 0, 150},
        {10, 40, 250},
        {350, -40, 250},
        {10, 40, 150},
        {350, -40, 150},
        {20, 80, 250},
        {340, -80, 250},
        {20, 80, 150},
        {340, -80, 150},
        {30, 120, 250},
        {330, -120, 250},
        {30, 120, 150},
        {330, -120, 150},
        {40, 160, 250},
        {320, -160, 250},
        {40, 160, 150},
        {320, -160, 150}}},
      // coiler: a spiral
      {140007,
       14000701,
       {{0, 0, 100},
        {45, 85, 85},
        {90, 140, 0},
        {135, 113, -113},
        {180, 0, -180},
        {210, -100, -173},
        {240, -191, -110},
        {270, -240, 0},
        {300, -225, 130},
        {330, -140, 242},
        {0, 0, 300}}},
      // whirler: ten waves to three sides, each turned a little further
      {140009, 14000901, {{0},   {120}, {240}, {15},  {135}, {255}, {30},  {150}, {270}, {45},
                          {165}, {285}, {60},  {180}, {300}, {75},  {195}, {315}, {90},  {210},
                          {330}, {105}, {225}, {345}, {120}, {240}, {0},   {135}, {255}, {15}}},
  };
  for (const auto& [id, bullet, starts, hpPercent] : cases) {
    SCOPED_TRACE(std::to_string(id) + " with " + std::to_string(hpPercent) + " % of its HP");
    EXPECT_THAT(WatchAttack(*Add(id), bullet, hpPercent), ElementsAreArray(starts));
    Clear();
  }
}

TEST_F(MonsterShotsTest, TheBulletOfAShattererMakesAnotherOneOnEachSide) {
  constexpr int shatterer = 130018, bullet = 13001801;
  run.Hero().SetPosition({8, 0, -13});  // so far away that the bullet splits before it hits him
  const auto shots = WaitForShots(*Add(shatterer, {2, 0, -18}), bullet, 3);
  ASSERT_THAT(shots, SizeIs(3));
  const auto heading = [&](int shot) {
    return (shots[std::size_t(shot)]->rotBorn.EulerAngles().y.Round() + 360) % 360;
  };
  EXPECT_EQ((heading(1) - heading(0) + 360) % 360, 30);
  EXPECT_EQ((heading(2) - heading(0) + 360) % 360, 330);
}

TEST_F(MonsterShotsTest, MonstersDashAheadBehindTheirBlades) {
  constexpr int slasher = 110006, bladeOfSlasher = 11000601, dasher = 120004, bladeOfDasher = 12000401;
  for (const auto& [id, blade] : {std::pair{slasher, bladeOfSlasher}, {dasher, bladeOfDasher}}) {
    SCOPED_TRACE(id);
    const auto monster = Add(id);
    const auto blades = WaitForShots(*monster, blade, 1);
    ASSERT_THAT(blades, SizeIs(1));
    const TSVector start = monster->Position(), ahead = monster->transform->Forward();
    HealAndStep(300ms);
    EXPECT_GT((monster->Position() - start).Dot(ahead), 1);
    EXPECT_GT((blades[0]->Position() - monster->Position()).Dot(ahead), 0.5_fp);
    Clear();
  }
}

TEST_F(MonsterShotsTest, SomeMonstersFireOnceMoreWhenTheyAreKilledButNotWhenTheyAreRemovedAlive) {
  constexpr int popper = 110013, explosionOfPopper = 11001302, firebrand = 120003, explosionOfFirebrand = 12000301,
                spouter = 120013, poolOfSpouter = 12001302, leaper = 120023, poolOfLeaper = 12002302;
  const std::pair<int, int> cases[] = {
      {popper, explosionOfPopper}, {firebrand, explosionOfFirebrand}, {spouter, poolOfSpouter}, {leaper, poolOfLeaper}};
  for (const auto& [id, bullet] : cases) {
    for (const bool isKilled : {true, false}) {
      SCOPED_TRACE(id);
      const auto monster = Add(id);
      HealAndStep(3);
      isKilled ? LevelRun::Kill(*monster) : monster->DisposeAll();                   // removed: as at the end of a map
      EXPECT_THAT(WaitForShots(*monster, bullet, 2, 20), SizeIs(isKilled ? 1 : 0));  // looks for a second one, too
      Clear();
    }
  }
}

}  // namespace
