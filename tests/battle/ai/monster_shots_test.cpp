// Where the bullets of monsters begin, and where they fly to.
#include <gmock/gmock.h>

#include <cmath>
#include <cstdlib>
#include <optional>
#include <set>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/world/physics_objects.h"
#include "support/monster_hall.h"

using testing::SizeIs;

namespace {

struct MonsterShotsTest : MonsterHall {  // the hero stands 4 m ahead of the monster
  MonsterShotsTest() : MonsterHall({5, 0, -17}) { run.Hero().SetPosition({5, 0, -13}); }
  // Of a heading, as seen from another one: -179 to 180. Below 0: to the left.
  static int DegreesToTheRight(FP heading, FP facing) {
    constexpr FP twoTurns = 720, roundingError = 0.05_fp;  // the turns keep the sum above 0
    const int degrees = ((heading - facing + twoTurns + roundingError) % 360).Floor();
    return degrees <= 180 ? degrees : degrees - 360;
  }
  // Returns the starts of the bullets in the monster's first attack, in the order of the shots. "40,250@-10" is a
  // bullet that begins 40 cm to the right and 250 cm ahead of the monster, and flies 10 degrees to the left. Some
  // monsters attack in another way when they have lost HP, so the test keeps the monster at hpPercent of its HP.
  std::string WatchAttack(MonsterEntity& monster, int bullet, int hpPercent) {
    constexpr int maxFrames = 400, pause = 12;  // frames. A longer pause without a shot ends the attack
    std::string starts;
    std::set<int> seen;
    std::optional<int> lastShot;  // its frame
    for (int frame = 0; frame < maxFrames; ++frame) {
      if (lastShot && frame >= *lastShot + pause) break;
      const TSVector position = monster.Position();
      monster.SetHPValue(monster.HPMaxValue() * hpPercent / 100);
      HealAndStep();
      for (const auto& shot : run.World().BulletList) {
        if (shot->IDType != bullet || !seen.insert(shot->ID).second) continue;
        lastShot = frame;
        const FP facing = monster.transform->GetAngle();
        const TSVector offset = Rotation::Euler(0, -facing, 0) * (shot->posBorn - position);
        const auto centimetres = [](FP metres) { return std::to_string(std::lround(metres.ToFloat() * 100)); };
        starts += (starts.empty() ? "" : " ") + centimetres(offset.x) + ',' + centimetres(offset.z);
        const int heading = DegreesToTheRight(shot->rotBorn.EulerAngles().y, facing);
        if (heading != 0) starts += '@' + std::to_string(heading);
      }
    }
    return starts;
  }
};

TEST_F(MonsterShotsTest, MonstersFireEachBulletAtItsPlaceAndInItsDirection) {
  const struct {
    const char* name;
    int monster, bullet;
    const char* starts;
    int hpPercent = 100;
  } cases[] = {
      {"hurler: a fan", 110002, 11000201, "0,0@-20 0,0 0,0@20"},
      {"slasher: two swings", 110006, 11000602, "0,350 0,350"},
      {"ring juggler: a ring", 110009, 11000901,
       "0,300 0,300@45 0,300@90 0,300@135 0,300@180 0,300@-135 0,300@-90 0,300@-45"},
      {"puncher", 110012, 11001201, "0,0"},
      {"lunging chaser", 110015, 11001501, "0,100"},
      {"thruster", 110016, 11001601, "0,275"},
      {"curver: six shots", 110021, 11002101, "0,140 0,140 0,140 0,140 0,140 0,140"},
      {"chopper", 110024, 11002401, "0,110"},
      {"beamer", 110028, 11002801, "0,0"},
      {"whelp", 110031, 11003101, "0,300"},
      {"repeater: five shots in a row", 120006, 12000601, "0,0 0,0 0,0 0,0 0,0"},
      {"fanner: a fan", 120008, 12000801, "0,100@-20 0,100 0,100@20"},
      {"fan burster: a fan", 120009, 12000901, "0,50@-15 0,50 0,50@15"},
      {"pool spouter: four shots in a row", 120013, 12001301, "0,200 0,200 0,200 0,200"},
      {"archer: an arc", 120014, 12001401, "0,280 -140,242 140,242 -242,140 242,140 -280,0 280,0"},
      {"swinging weaver: from side to side", 120016, 12001601,
       "0,100 -275,100 -476,100 -476,100 -275,100 0,100 275,100 476,100 476,100 275,100"},
      {"drummer: an arrowhead, half a circle, a line", 120026, 12002601,
       "0,400 -133,267 133,267 -267,133 267,133 -400,0 400,0 "
       "-400,150@-90 -346,350@-60 -200,496@-30 0,550 200,496@30 346,350@60 400,150@90 "
       "-500,150 -320,150 -140,150 40,150 220,150"},
      {"fanbearer: a fan", 120029, 12002901, "-50,87@-30 -26,97@-15 0,100 26,97@15 50,87@30"},
      {"hopballer: a fan", 120031, 12003101, "-26,97@-15 0,100 26,97@15"},
      // The avenger gets one more shot for every 10 % of the HP that it has lost.
      {"avenger", 130007, 13000701, "40,0"},
      {"avenger", 130007, 13000701, "40,0@-5 40,0@5 40,0@-10 40,0@10 40,0@-15 40,0@15", 45},
      {"avenger", 130007, 13000701, "40,0 40,0@-5 40,0@5 40,0@-10 40,0@10", 55},
      {"pouncer: a ring", 130008, 13000802,
       "0,0 0,0@36 0,0@72 0,0@108 0,0@144 0,0@180 0,0@-144 0,0@-108 0,0@-72 0,0@-36"},
      {"trident: a fan", 130009, 13000901, "0,100@-15 0,100 0,100@15"},
      {"blinker: a ring", 130011, 13001101,
       "0,0 0,0@22 0,0@45 0,0@67 0,0@90 0,0@112 0,0@135 0,0@157 "
       "0,0@180 0,0@-158 0,0@-135 0,0@-113 0,0@-90 0,0@-68 0,0@-45 0,0@-23"},
      {"harper: a row on the right, and half a second later another one on the left", 130014, 12001401,
       "0,50 200,50 283,50 0,50 346,50 -200,50 400,50 -283,50 "
       "346,50 -346,50 283,50 -400,50 200,50 -346,50 -283,50 -200,50"},
      {"fletcher: a fan in two rows", 140002, 14000201,
       "0,250 0,150 40,250@10 -40,250@-10 40,150@10 -40,150@-10 "
       "80,250@20 -80,250@-20 80,150@20 -80,150@-20 120,250@30 -120,250@-30 "
       "120,150@30 -120,150@-30 160,250@40 -160,250@-40 160,150@40 -160,150@-40"},
      {"coiler: a spiral", 140007, 14000701,
       "0,100 85,85@45 140,0@90 113,-113@135 0,-180@180 -100,-173@-150 "
       "-191,-110@-120 -240,0@-90 -225,130@-60 -140,242@-30 0,300"},
      {"whirler: ten waves to three sides", 140009, 14000901,
       "0,0 0,0@120 0,0@-120 0,0@15 0,0@135 0,0@-105 0,0@30 0,0@150 0,0@-90 "
       "0,0@45 0,0@165 0,0@-75 0,0@60 0,0@180 0,0@-60 0,0@75 0,0@-165 0,0@-45 "
       "0,0@90 0,0@-150 0,0@-30 0,0@105 0,0@-135 0,0@-15 0,0@120 0,0@-120 0,0 "
       "0,0@135 0,0@-105 0,0@15"},
  };
  for (const auto& [name, id, bullet, starts, hpPercent] : cases) {
    SCOPED_TRACE(name);
    EXPECT_EQ(WatchAttack(*Add(id), bullet, hpPercent), starts);
    Clear();
  }
}

TEST_F(MonsterShotsTest, TheRingsOfARingmasterHaveNoGap) {
  constexpr int ringmaster = 140010, ringShot = 14001002;
  const auto monster = Add(ringmaster);
  for (const int bullets : {15, 25, 15}) {  // its three rings
    std::set<int> headings;
    for (const auto& shot : WaitForShots(*monster, ringShot, std::size_t(bullets))) {
      headings.insert((shot->rotBorn.EulerAngles().y.Round() + 360) % 360);
      shot->DisposeAll();  // so that the next ring doesn't count it again
    }
    int before = *headings.rbegin() - 360;  // the ring's last bullet flies beside the first one
    for (const int heading : headings) {
      EXPECT_LE(heading - before, 360 / bullets + 1) << bullets;  // whole degrees
      before = heading;
    }
  }
}

TEST_F(MonsterShotsTest, ABurstSpreadsToBothSides) {
  const struct {
    const char* name;
    int monster, bullet;
    int maxDegrees;  // rounded up
  } cases[] = {{"drifter", 110007, 11000701, 30}, {"sweller", 110018, 11001801, 23}};
  for (const auto& [name, id, bullet, maxDegrees] : cases) {
    SCOPED_TRACE(name);
    const auto monster = Add(id);
    int toTheLeft = 0, toTheRight = 0;
    for (int burst = 0; burst < 3; ++burst) {
      for (const auto& shot : WaitForShots(*monster, bullet, 10)) {
        const int degrees = DegreesToTheRight(shot->rotBorn.EulerAngles().y, monster->transform->GetAngle());
        EXPECT_LE(std::abs(degrees), maxDegrees);
        ++(degrees < 0 ? toTheLeft : toTheRight);
        shot->DisposeAll();  // so that the next burst doesn't count it again
      }
    }
    EXPECT_GE(toTheLeft, 5);  // of 30
    EXPECT_GE(toTheRight, 5);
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
      // The end of a map removes monsters alive.
      isKilled ? LevelRun::Kill(*monster) : monster->DisposeAll();
      EXPECT_EQ(CountShots(*monster, bullet, 1.3s), isKilled ? 1u : 0u);
      Clear();
    }
  }
}

}  // namespace
