// What bosses do with each of their skills.
//
// The ids of skills, weapons and bullets begin with that of their boss: 15000102 is skill 02 of boss 150001. A weapon
// fires the bullet with the same id. In most tests, the boss stands 6 m from the hero in the middle of a large hall,
// and uses a single skill again and again, the first time after a second. A second has 15 frames. An entity is visible
// while its IsActive is true.
#include <gmock/gmock.h>

#include <array>
#include <map>
#include <numeric>
#include <set>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/boss_part.h"
#include "battle/entity/facing.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "shell/app/layers.h"
#include "support/config.h"
#include "support/great_hall.h"
#include "support/sample_game.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::Ge;
using testing::IsEmpty;
using testing::Le;
using testing::SizeIs;

namespace {

struct BossesTest : GreatHall {
  // Adds the boss that has this skill. It uses no other one.
  Ref<MonsterEntity> AddBossWith(int skill) { return AddBossWith(skill, run.Hero().Position() + TSVector{0, 0, 6}); }
  Ref<MonsterEntity> AddBossWith(int skill, TSVector place) {
    const auto boss = Add(skill / 100, place);
    UseOnlySkill(std::to_string(skill), *boss);
    return boss;
  }
  static void StopActing(MonsterEntity& boss) { boss.BehaviorTree->SetRoot(nullptr); }
  void RemoveBoss(MonsterEntity& boss) {
    boss.DisposeAll();
    HealAndStep(3.9s);  // its bullets are gone by then
  }

  std::vector<Ref<BulletBaseEntity>> Bullets(int id) const {
    std::vector<Ref<BulletBaseEntity>> bullets;
    for (const auto& bullet : WorldMgr::Get()->BulletList) {
      if (bullet->IDType == id) bullets.push_back(Ref(bullet.Get()));
    }
    return bullets;
  }
  bool WaitForBullets(int id) {
    return run.StepUntil([&] { return !Bullets(id).empty(); });
  }
  // Returns how many bullets with this id appear in each of the next frames. Leaves out frames without new bullets.
  std::vector<int> NewBulletsPerFrame(int id, int frames) {
    std::vector<int> counts;
    std::set<int> seen;
    for (const auto& bullet : Bullets(id)) seen.insert(bullet->ID);
    for (int frame = 0; frame < frames; ++frame) {
      HealAndStep();
      int count = 0;
      for (const auto& bullet : Bullets(id)) count += seen.insert(bullet->ID).second;
      if (count > 0) counts.push_back(count);
    }
    return counts;
  }
  // Returns where the bullets begin that appear with this id in the next frames, in the order of the shots.
  std::vector<TSVector> WatchStarts(int id, int frames) {
    std::map<int, TSVector> starts;  // by the bullet
    for (int frame = 0; frame < frames; ++frame) {
      HealAndStep();
      for (const auto& bullet : Bullets(id)) starts.emplace(bullet->ID, bullet->posBorn);
    }
    std::vector<TSVector> places;
    for (const auto& [bullet, start] : starts) places.push_back(start);
    return places;
  }

  bool WaitForLanding(const Entity& boss) {  // waits until the boss has left the ground, and is there again
    bool wasInTheAir = false;
    for (int frame = 0; frame < 400; ++frame, HealAndStep()) {
      const bool isInTheAir = boss.Position().y > 0;
      if (wasInTheAir && !isInTheAir) return true;
      wasInTheAir = isInTheAir;
    }
    return false;
  }

  // After HealAndStep(), this tells whether something has hurt the hero in the last frame.
  bool IsHeroHurt() { return run.Hero().HPValue() < run.Hero().HPMaxValue(); }
  bool WaitUntilHeroIsHurt(int maxFrames) {
    for (; maxFrames > 0; --maxFrames) {
      HealAndStep();
      if (IsHeroHurt()) return true;
    }
    return false;
  }

  // Sends out the shocks of this weapon from the boss's place, with the hero at this distance. The boss leaves at once,
  // but the shocks go on from there. Returns the frames in which they hurt the hero.
  std::vector<int> HurtByShocks(MonsterEntity& boss, int weapon, FP distance) {
    const TSVector landing = boss.Position();
    run.Hero().SetPosition(landing + TSVector{0, 0, -distance});
    StopActing(boss);
    boss.ChangeWeapon(weapon);
    const auto shocks = boss.Weapon->BulletCreater().CreateBulletOne({});
    boss.SetPosition(landing + TSVector{14, 0, 0});  // no shock reaches so far
    std::vector<int> frames;
    for (int frame = 0; frame < 30; ++frame) {  // the last shock comes within 1.5 s
      HealAndStep();
      if (IsHeroHurt()) frames.push_back(frame);
    }
    shocks->DisposeAll();
    boss.SetPosition(landing);
    return frames;
  }
};

// --- the herald, boss 150001

TEST_F(BossesTest, MonstersLeapOutOfTheBoss) {
  constexpr int letMonstersOut = 15000101;
  const auto boss = AddBossWith(letMonstersOut);
  Ref<MonsterEntity> monster;
  ASSERT_TRUE(run.StepUntil([&] {
    const auto called = SummonedBy(*boss);
    if (!called.empty()) monster = called[0];
    return bool(monster);
  }));

  // It is hidden in front of the boss until it leaps.
  HealAndStep();
  EXPECT_FALSE(monster->IsActive);
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Hide);
  EXPECT_LT(monster->Position().DistanceTo(boss->Position()), 1.5_fp);

  ASSERT_TRUE(run.StepUntil([&] { return monster->Position().y > 1; }));
  EXPECT_TRUE(monster->IsActive);
  EXPECT_EQ(monster->Body()->Layer(), CLayerMgr::Monster);

  ASSERT_TRUE(run.StepUntil([&] { return monster->Position().y == 0; }));
  EXPECT_TRUE(Hall().IsFree(monster->Position()));
}

TEST_F(BossesTest, ADashEndsWithAStrikeAtTheHero) {
  constexpr int dash = 15000102, strike = 1500010202;
  const auto boss = AddBossWith(dash);
  ASSERT_TRUE(WaitForBullets(strike));
  EXPECT_LT(boss->Position().DistanceTo(run.Hero().Position()), 3.3_fp);  // the dash ends within 3.2 m
  EXPECT_TRUE(WaitUntilHeroIsHurt(3));
}

// The boss sets up eight lookouts in a ring around itself. These monsters aim, fire a beam, and vanish.
struct LookoutsTest : BossesTest {
  static constexpr int setUpLookouts = 15000105, beamOfLookout = 15000105, lookout = 151001;
  LookoutsTest() {
    boss = AddBossWith(setUpLookouts);
    boss->SetPosition(run.Hero().Position());  // in the middle of the hall, where there is room for the whole ring
    EXPECT_TRUE(run.StepUntil([&] { return Lookouts().size() == 8; }));
  }
  std::vector<Ref<MonsterEntity>> Lookouts() {
    auto lookouts = Hall().GetCurRoomMonsters();
    std::erase_if(lookouts, [](const auto& monster) { return monster->IDType != lookout || monster->IsDead(); });
    return lookouts;
  }
  Ref<MonsterEntity> boss;
};

TEST_F(LookoutsTest, LookoutsFireTogetherAndDie) {
  ErrorLog errors;
  const auto lookouts = Lookouts();
  HealAndStep(1.1s);  // they aim for 1.2 s
  EXPECT_TRUE(Bullets(beamOfLookout).empty());

  ASSERT_TRUE(run.StepUntil([&] { return !Bullets(beamOfLookout).empty(); }, 600ms));
  EXPECT_EQ(Bullets(beamOfLookout).size(), 8u);
  for (const auto& beam : Bullets(beamOfLookout)) {
    const TSVector toHero = (run.Hero().Position() - beam->EntityOwn->Position()).Normalized();
    EXPECT_GT(beam->transform->Forward().Dot(toHero), 0.96_fp);  // 1: exactly at him. A beam also leads down
  }
  EXPECT_TRUE(WaitUntilHeroIsHurt(3));

  const auto areAllDead = [&] {
    return std::ranges::all_of(lookouts, [](const auto& each) { return each->IsDead(); });
  };
  EXPECT_TRUE(run.StepUntil(areAllDead, 550ms));
  EXPECT_THAT(errors.Take(), IsEmpty());  // the lookouts have no drops, and that is no error
}

TEST_F(LookoutsTest, LookoutsAlsoFireWhenTheirBossIsStunned) {
  LevelRun::Stun(*boss);
  const auto beams = NewBulletsPerFrame(beamOfLookout, 45);  // 3 s. They aim for 1.2 s
  EXPECT_EQ(std::accumulate(beams.begin(), beams.end(), 0), 8);
  EXPECT_TRUE(Lookouts().empty());
}

TEST_F(LookoutsTest, LookoutsDieWithTheirBoss) {
  LevelRun::Kill(*boss);
  EXPECT_TRUE(Lookouts().empty());
}

// --- the gazer, boss 150002

TEST_F(BossesTest, TheBulletsOfAFanWaitAndThenFlyOneByOne) {
  constexpr int fan = 15000204;
  AddBossWith(fan);
  const auto countFlying = [&] {
    return std::ranges::count_if(Bullets(fan), [](const auto& bullet) { return bullet->enableToMove; });
  };
  ASSERT_TRUE(run.StepUntil([&] { return countFlying() > 0; }));
  EXPECT_EQ(countFlying(), 1);
  EXPECT_GE(Bullets(fan).size(), 20u);  // of 36. The others were made at a wall, and have ended there
  HealAndStep(10);                      // every second frame, the turn of one more of the 36 comes
  EXPECT_THAT(countFlying(), AllOf(Ge(3), Le(6)));
}

TEST_F(BossesTest, EachBeamOfABossHurtsTheHero) {
  struct Case {
    int skill;  // and the id of its beam
    int beams;  // of a single use
  };
  for (const auto& [skill, beams] : {Case{15000104, 1}, {15000201, 1}, {15000202, 1}, {15000203, 3}}) {
    const auto boss = AddBossWith(skill);
    int fired = 0, hurts = 0;
    std::set<int> seen;
    for (int frame = 0; frame < 95; ++frame) {  // longer than one use takes
      HealAndStep();
      hurts += IsHeroHurt();
      for (const auto& beam : Bullets(skill)) fired += seen.insert(beam->ID).second;
    }
    EXPECT_GE(fired, beams) << skill;
    EXPECT_GE(hurts, beams) << skill;
    RemoveBoss(*boss);
  }
}

TEST_F(BossesTest, ABeamOfTheGazerExplodesAtItsEndAndNotAtTheBoss) {
  constexpr int blastingBeam = 15000203;
  const auto boss = AddBossWith(blastingBeam);
  const TSVector place = run.Hero().Position();
  constexpr TSVector besideTheBeam{2, 0, 0};  // where only the explosion reaches
  for (const bool isAtEnd : {true, false}) {
    run.Hero().SetPosition(place);
    ASSERT_TRUE(WaitForBullets(blastingBeam));
    HealAndStep();  // in this frame, the beam gets its length
    run.Hero().SetPosition((isAtEnd ? place : boss->Position()) + besideTheBeam);
    EXPECT_EQ(WaitUntilHeroIsHurt(15), isAtEnd);  // a second. The beam lasts 0.8 s
  }
}

TEST_F(BossesTest, CalledMonstersAppearOnASquareAroundTheBoss) {
  constexpr int callMonsters = 15000205, calledMonster = 140001;
  const auto boss = AddBossWith(callMonsters);
  const TSVector place = boss->Position();
  std::vector<Ref<MonsterEntity>> called;
  ASSERT_TRUE(run.StepUntil([&] {
    called = Hall().GetCurRoomMonsters();
    std::erase_if(called, [](const auto& monster) { return monster->IDType != calledMonster; });
    return called.size() == 2;
  }));
  for (const auto& monster : called) {
    EXPECT_TRUE(Hall().IsFree(monster->Position()));
    // A side of the square is 8 m long, so it is 4 m away along one axis. The next free cell may be a little farther.
    const TSVector fromBoss = monster->Position() - place;
    EXPECT_NEAR(Max(Abs(fromBoss.x), Abs(fromBoss.z)).ToFloat(), 4, 0.7);
  }
}

// --- the diver, boss 150003

TEST_F(BossesTest, AWallOfBulletsIsVisibleBeforeItFlies) {
  constexpr int wall = 15000303;
  AddBossWith(wall);
  ASSERT_TRUE(WaitForBullets(wall));
  const auto bullet = Bullets(wall)[0];
  const TSVector place = bullet->Position();
  HealAndStep(2);
  EXPECT_FALSE(bullet->IsActive);                                // invisible, since the wall isn't complete
  ASSERT_TRUE(run.StepUntil([&] { return bullet->IsActive; }));  // visible
  HealAndStep(5);
  EXPECT_EQ(bullet->Position(), place);
  HealAndStep(5);  // it flies half a second after it was complete
  EXPECT_NE(bullet->Position(), place);
}

TEST_F(BossesTest, ARowOfBulletsFollowsAnInvisibleDash) {
  constexpr int dash = 15000304, row = 1500030402;
  const auto boss = AddBossWith(dash);
  ASSERT_TRUE(run.StepUntil([&] { return !boss->IsActive; }));
  ASSERT_TRUE(run.StepUntil([&] { return boss->IsActive; }));
  EXPECT_LT(boss->Position().DistanceTo(run.Hero().Position()), 2);  // it was 6 m away
  EXPECT_EQ(NewBulletsPerFrame(row, 25), std::vector(6, 1));         // six bullets, each in a frame of its own
}

// 1.5 s after a slam, the boss becomes easy to hit again. That must not happen during a dash, at whatever moment of it
// the 1.5 s end.
TEST_F(BossesTest, ABossIsHardToHitInAnInvisibleDashAlsoAfterASlam) {
  constexpr int slam = 15000302, dash = 15000304;
  for (int framesBetween = 0; framesBetween < 24; ++framesBetween) {
    SCOPED_TRACE(framesBetween);
    const auto boss = AddBossWith(slam);
    ASSERT_TRUE(WaitForLanding(*boss));
    HealAndStep(framesBetween);

    UseOnlySkill(std::to_string(dash), *boss);
    ASSERT_TRUE(run.StepUntil([&] { return !boss->IsActive; }));
    for (; !boss->IsActive; HealAndStep()) ASSERT_EQ(boss->Body()->Layer(), CLayerMgr::Bullet);  // hard to hit
    EXPECT_EQ(boss->Body()->Layer(), CLayerMgr::Monster);
    RemoveBoss(*boss);
  }
}

TEST_F(BossesTest, FiveDifferentPlacesNearTheHeroAreStruck) {
  constexpr int strikes = 15000305;
  AddBossWith(strikes);
  const auto places = WatchStarts(strikes, 50);  // during a single use of the skill
  ASSERT_THAT(places, SizeIs(5));
  for (std::size_t i = 0; i < places.size(); ++i) {
    EXPECT_LT(places[i].DistanceTo(run.Hero().Position()), 7);
    for (std::size_t j = 0; j < i; ++j) EXPECT_GT(places[i].DistanceTo(places[j]), 1);
  }
}

// The fire also touches the wall behind the hero.
TEST_F(BossesTest, ABreathOfFireBurnsAHeroBesideAWall) {
  constexpr int breath = 15000301;
  const TSVector middle = Hall().GetRoomCenterWorldPos();
  run.Hero().SetPosition(middle + TSVector{8, 0, 0});
  AddBossWith(breath, middle + TSVector{3, 0, 0});
  EXPECT_TRUE(WaitUntilHeroIsHurt(60));
}

// --- the breaker, boss 150004

TEST_F(BossesTest, ALeapEndsWhereTheHeroStoodAtItsStart) {
  constexpr int leap = 15000404, shocks = 15000404;
  const auto boss = AddBossWith(leap);
  const TSVector mark = run.Hero().Position();
  ASSERT_TRUE(run.StepUntil([&] { return boss->Position().y > 1; }));
  run.Hero().SetPosition(mark + TSVector{4, 0, 0});
  ASSERT_TRUE(WaitForLanding(*boss));
  EXPECT_EQ(boss->Position(), mark);
  EXPECT_TRUE(IsHeroHurt());  // the landing itself hurts heroes within 5 m. The first shock comes 0.1 s later
  HealAndStep(2);
  EXPECT_FALSE(Bullets(shocks).empty());
}

TEST_F(BossesTest, AHeroIsSafeBetweenTwoShocksOfALeap) {
  constexpr int anySkill = 15000403, shocks = 15000404;
  const auto boss = AddBossWith(anySkill);
  // The shocks hurt up to 5 m, from 6 to 7.1 m, and from 8.6 to 9.7 m.
  EXPECT_THAT(HurtByShocks(*boss, shocks, 3), SizeIs(1));
  EXPECT_THAT(HurtByShocks(*boss, shocks, 5.5_fp), IsEmpty());
  EXPECT_THAT(HurtByShocks(*boss, shocks, 6.5_fp), SizeIs(1));
  EXPECT_THAT(HurtByShocks(*boss, shocks, 8), IsEmpty());
  EXPECT_THAT(HurtByShocks(*boss, shocks, 9), SizeIs(1));
}

TEST_F(BossesTest, AChargeEndsBehindWhereTheHeroStood) {
  constexpr int charge = 15000405, carriedBullet = 1500040501, shotAtTheEnd = 1500040502;
  const auto boss = AddBossWith(charge);
  const TSVector start = boss->Position(), end = run.Hero().Position() - TSVector{0, 0, 2};
  ASSERT_TRUE(WaitForBullets(carriedBullet));
  run.Hero().SetPosition(start + TSVector{-8, 0, 0});
  ASSERT_TRUE(run.StepUntil([&] { return Bullets(carriedBullet).empty(); }));
  EXPECT_LT(boss->Position().DistanceTo(end), 1);  // it may overshoot by a frame's way
  EXPECT_THAT(NewBulletsPerFrame(shotAtTheEnd, 10), SizeIs(1));
}

// A boss doesn't set out towards a wall. If it faces one at first, the charge begins after its turn.
TEST_F(BossesTest, AChargeAwayFromAWallIsAsFastAsOthers) {
  constexpr int charge = 15000405;
  const int columnAtWall = Hall().RoomWidth() - 3, anyRow = 8;
  const auto boss = AddBossWith(charge, CMapMgr::Get()->GetWorldPositionInRoom(columnAtWall, anyRow));
  const TSVector start = boss->Position();

  // First the boss faces the wall, since the hero stands there.
  run.Hero().SetPosition(start + TSVector{1, 0, 0});
  ASSERT_TRUE(run.StepUntil([&] { return boss->transform->Forward().x > 0.9_fp; }));

  // Then the hero is on the other side, and the boss turns and charges at him.
  run.Hero().SetPosition(start + TSVector{-8, 0, 0});
  ASSERT_TRUE(run.StepUntil([&] { return boss->Position() != start; }));
  HealAndStep(3);
  EXPECT_GT(boss->Position().DistanceTo(start), 3);
}

TEST_F(BossesTest, TenRingsOfBulletsFollowEachOther) {
  constexpr int rings = 15000402, bulletOfRing = 13000802;  // also a bullet of monster 130008
  AddBossWith(rings);
  EXPECT_EQ(NewBulletsPerFrame(bulletOfRing, 60), std::vector(10, 6));  // six bullets in each ring
}

// --- the burner, boss 150005

TEST_F(BossesTest, ThePictureOfAPullIsAheadOfTheBossWhereverItFaces) {
  constexpr int pull = 15000505, picture = 1500050501;
  for (const TSVector toHero : {TSVector{0, 0, 1}, {1, 0, 0}, {0, 0, -1}}) {
    const auto boss = AddBossWith(pull, run.Hero().Position() - toHero * 6);
    boss->AttackCtrl->RotateHero(&run.Hero());  // the pull itself doesn't turn the boss
    ASSERT_TRUE(WaitForBullets(picture));
    const TSVector fromBoss = Bullets(picture)[0]->posBorn - boss->Position();
    EXPECT_NEAR(fromBoss.Dot(toHero).ToFloat(), 1, 0.05);
    RemoveBoss(*boss);
    run.Hero().SetPosition(Hall().GetRoomCenterWorldPos());  // the pull has moved him
  }
}

TEST_F(BossesTest, AStrikeComesASecondLaterWhereTheHeroStood) {
  constexpr int strike = 15000501;
  for (const bool heroStays : {true, false}) {
    const auto boss = AddBossWith(strike);
    ASSERT_TRUE(WaitForBullets(strike));
    EXPECT_LT(Bullets(strike)[0]->Position().DistanceTo(run.Hero().Position()), 0.4_fp);
    if (!heroStays) run.Hero().SetPosition(run.Hero().Position() + TSVector{4, 0, 0});
    constexpr int lessThanASecond = 14, untilItHasStruck = 4;  // frames
    EXPECT_FALSE(WaitUntilHeroIsHurt(lessThanASecond));
    EXPECT_EQ(WaitUntilHeroIsHurt(untilItHasStruck), heroStays);
    RemoveBoss(*boss);
  }
}

TEST_F(BossesTest, FireBurnsAHeroWhoStaysInIt) {
  constexpr int fire = 15000502;
  const auto boss = AddBossWith(fire);
  ASSERT_TRUE(WaitForBullets(fire));
  StopActing(*boss);
  const TSVector place = Bullets(fire)[0]->Position();
  int burns = 0;
  for (int frame = 0; frame < 76; ++frame) {  // 5 s
    run.Hero().SetPosition(place);
    HealAndStep();
    burns += IsHeroHurt();
  }
  EXPECT_EQ(burns, 2);  // after 2 s and after 4 s
}

// Between its skills the boss keeps turning to the hero, so the wall comes between them.
TEST_F(BossesTest, AWallOfFireComesBetweenTheBossAndTheHero) {
  constexpr int bossWithFire = 150005, fire = 15000502;
  const TSVector middle = Hall().GetRoomCenterWorldPos();
  const auto boss = Add(bossWithFire, middle);  // uses all of its skills
  for (const TSVector place : {TSVector{0, 0, 7}, {7, 0, 0}, {0, 0, -7}, {-7, 0, 0}, {5, 0, 5}}) {
    run.Hero().SetPosition(middle + place);
    Ref<BulletBaseEntity> wall;
    for (int frame = 0; frame < 900 && !wall; ++frame) {  // for a minute at most
      HealAndStep();
      for (const auto& called : SummonedBy(*boss)) called->DisposeAll();  // they would be in the way
      if (const auto walls = Bullets(fire); !walls.empty()) wall = walls[0];
    }
    ASSERT_TRUE(wall);
    const TSVector toWall = wall->Position() - boss->Position(), toHero = run.Hero().Position() - boss->Position();
    EXPECT_GT(toWall.Normalized().Dot(toHero.Normalized()), 0.99_fp);  // 1: the same direction
    EXPECT_LT(toWall.Length(), toHero.Length());
    wall->DisposeAll();
  }
}

TEST_F(BossesTest, OrbsWaitBesideTheBossAndThenFlyAway) {
  constexpr int orbs = 15000504, firstSwarm = 1500050401, secondSwarm = 1500050402;
  const auto boss = AddBossWith(orbs);
  ASSERT_TRUE(WaitForBullets(firstSwarm));
  EXPECT_EQ(Bullets(firstSwarm).size(), 8u);
  const auto orb = Bullets(firstSwarm)[0];
  const TSVector place = orb->Position();
  HealAndStep(1.8s);
  EXPECT_EQ(orb->Position(), place);
  HealAndStep(5);  // the orb flies 2 s after it was made
  EXPECT_GT(orb->Position().DistanceTo(boss->Position()), place.DistanceTo(boss->Position()) + 0.4_fp);
  EXPECT_THAT(NewBulletsPerFrame(secondSwarm, 20), ElementsAre(12));  // 3 s after the first one
}

// The pull ends right before the first blast, or earlier if the boss is stunned. The hero must never be in a rock then.
TEST_F(BossesTest, AHeroCanWalkAwayAfterAPull) {
  constexpr int pull = 15000505, firstBlast = 1500050502, secondBlast = 1500050503;
  const TSVector middle = Hall().GetRoomCenterWorldPos();
  const auto boss = AddBossWith(pull, middle);
  run.Hero().SetPosition(middle + TSVector{4, 0, 4});  // there is a rock halfway
  ASSERT_TRUE(run.StepUntil([&] {
    EXPECT_TRUE(Hall().IsFree(run.Hero().Position()));
    return !Bullets(firstBlast).empty();
  }));
  EXPECT_LT(boss->Position().DistanceTo(run.Hero().Position()), 1.1_fp);

  run.stick = {-1, 0};
  const TSVector place = run.Hero().Position();
  HealAndStep(950ms);
  EXPECT_GT(run.Hero().Position().DistanceTo(place), 2);
  EXPECT_THAT(NewBulletsPerFrame(secondBlast, 20), SizeIs(1));  // 2 s after the first one
}

// Otherwise, his player would see him walk away from the boss while he holds the stick.
TEST_F(BossesTest, TheViewFollowsAHeroWhomABossPulls) {
  constexpr int pull = 15000505, firstBlast = 1500050502;
  const TSVector middle = Hall().GetRoomCenterWorldPos();
  AddBossWith(pull, middle);
  const Player& hero = run.Hero();
  run.Hero().SetPosition(middle + TSVector{4, 0, 0});
  EntityViewState shown;
  int steps = 0;
  TSVector before = hero.Position();
  ASSERT_TRUE(run.StepUntil([&] {
    hero.FillViewState(shown);
    const bool isPulled = std::exchange(before, hero.Position()) != hero.Position();
    if (isPulled) EXPECT_TRUE(shown.isMovedBySkill);
    steps += isPulled;
    return !Bullets(firstBlast).empty();
  }));
  EXPECT_GT(steps, 10);
  EXPECT_FALSE(shown.isMovedBySkill);
}

TEST_F(BossesTest, APullBeginsGentlyAnewWhenTheBossChangesItsTarget) {
  constexpr int pull = 15000505;
  const TSVector middle = Hall().GetRoomCenterWorldPos();
  run.Hero().SetPosition(middle + TSVector{4, 0, 0});
  const auto mate = run.World().CreateEntity<Player>(heroes::ranger, middle - TSVector{7, 0, 0}, Rotation::identity);
  const auto boss = AddBossWith(pull, middle);
  const auto distance = [&](const Player& hero) { return hero.Position().DistanceTo(boss->Position()); };
  ASSERT_TRUE(run.StepUntil([&] { return distance(run.Hero()) < 1.5_fp; }));
  run.Hero().SetInvisible();
  for (int frame = 0; frame < 10; ++frame) {
    const TSVector before = mate->Position();
    run.Step();
    EXPECT_LT(mate->Position().DistanceTo(before), 1);  // a hero alone is pulled by up to 0.7 m in a frame
  }
  EXPECT_LT(distance(*mate), 5);
}

// --- the conjurer, boss 150006

TEST_F(BossesTest, TheShotsOfABurstScatter) {
  constexpr int burst = 15000602;
  constexpr std::size_t shots = 8, fewestHeadings = 5;  // the headings are random, so some may be equal
  const auto boss = AddBossWith(burst);
  std::map<int, int> headings;  // in degrees, by the bullet
  for (int frame = 0; frame < 60; ++frame) {
    HealAndStep();
    for (const auto& bullet : Bullets(burst)) {
      const TSVector flown = bullet->Position() - bullet->posBorn;
      if (flown.Length() < 2) continue;                                        // too short for an exact direction
      EXPECT_GT(flown.Normalized().Dot(boss->transform->Forward()), 0.86_fp);  // within 30 degrees
      headings[bullet->ID] = MathUtils::getAngle(flown).Round();
    }
  }
  std::set<int> different;
  for (const auto& [bullet, heading] : headings) different.insert(heading);
  EXPECT_EQ(headings.size(), shots);
  EXPECT_GE(different.size(), fewestHeadings);
}

TEST_F(BossesTest, ARingOfBulletsAppearsAroundTheHeroAndFliesOutward) {
  constexpr int ringAroundHero = 15000605;
  AddBossWith(ringAroundHero);
  const TSVector place = run.Hero().Position();
  ASSERT_TRUE(WaitForBullets(ringAroundHero));
  run.Hero().SetPosition(place + TSVector{2, 0, 0});  // the others still appear around the old place
  ASSERT_TRUE(run.StepUntil([&] { return Bullets(ringAroundHero).size() == 12; }));
  std::set<int> headings;
  for (const auto& bullet : Bullets(ringAroundHero)) {
    const TSVector away = bullet->Position() - place;
    EXPECT_NEAR(away.Length().ToFloat(), 5, 0.01);
    headings.insert(MathUtils::getAngle(away).Round());
  }
  EXPECT_THAT(headings, ElementsAre(0, 30, 60, 90, 120, 150, 180, 210, 240, 270, 300, 330));
  HealAndStep(6);
  for (const auto& bullet : Bullets(ringAroundHero)) EXPECT_GT(bullet->Position().DistanceTo(place), 5.9_fp);
}

// --- the warden, boss 150007

TEST_F(BossesTest, TwoBulletsComeFromFarOutsideAtTheHero) {
  constexpr int farShots = 15000701;
  AddBossWith(farShots);
  ASSERT_TRUE(WaitForBullets(farShots));
  const auto bullets = Bullets(farShots);
  EXPECT_EQ(bullets.size(), 2u);
  for (const auto& bullet : bullets) {
    const TSVector toHero = run.Hero().Position() - bullet->Position();
    EXPECT_GT(toHero.Length(), 18);  // they begin 20 m away
    EXPECT_GT(toHero.Normalized().Dot(bullet->transform->Forward()), 0.99_fp);
  }
  ASSERT_TRUE(WaitUntilHeroIsHurt(400));
  HealAndStep(2);
  for (const auto& bullet : bullets) EXPECT_TRUE(bullet->IsDisposed());
}

TEST_F(BossesTest, ThreeCrossesOfBulletsFollowAMarkedStrike) {
  constexpr int strikeAndCrosses = 15000703, strike = 1500070301, bulletOfCross = 1500070302;
  AddBossWith(strikeAndCrosses);
  const TSVector hero = run.Hero().Position();
  ASSERT_TRUE(WaitForBullets(strike));
  EXPECT_LT(Bullets(strike)[0]->posBorn.DistanceTo(hero), 0.2_fp);
  EXPECT_EQ(NewBulletsPerFrame(bulletOfCross, 25), std::vector(3, 4));  // four bullets in each cross

  const auto starts = WatchStarts(bulletOfCross, 90);  // the boss uses this skill again
  EXPECT_FALSE(starts.empty());
  for (const TSVector start : starts) EXPECT_LT(start.DistanceTo(hero), 0.2_fp);
}

// The triangle appears around the hero, with its nearest edge 5 m from him.
struct TriangleTest : BossesTest {
  static constexpr int triangleSkill = 15000704, triangle = 1500070402, spear = 1500070401;
  TriangleTest() {
    AddBossWith(triangleSkill);
    EXPECT_TRUE(WaitForBullets(triangle));
  }
};

TEST_F(TriangleTest, ATriangleHurtsAHeroWhoCrossesItsEdgeInEitherDirection) {
  const TSVector middle = run.Hero().Position();
  const auto isHurtAt = [&](TSVector offset) {
    run.Hero().SetPosition(middle + offset);
    HealAndStep();
    return IsHeroHurt();
  };
  EXPECT_FALSE(isHurtAt({0, 0, 4}));  // still inside
  EXPECT_TRUE(isHurtAt({0, 0, 6}));   // out
  EXPECT_FALSE(isHurtAt({1, 0, 6}));  // still outside
  EXPECT_TRUE(isHurtAt({0, 0, 4}));   // and in again
}

TEST_F(TriangleTest, ThreeWavesOfThreeSpearsFallBeforeTheTriangleEnds) {
  EXPECT_EQ(NewBulletsPerFrame(spear, 80), std::vector(3, 3));
  HealAndStep(600ms);
  EXPECT_TRUE(Bullets(triangle).empty());
}

TEST_F(BossesTest, AShieldIsHeldBeforeTheBossForThreeSeconds) {
  constexpr int holdUpShield = 15000705;
  const auto boss = AddBossWith(holdUpShield);
  ASSERT_THAT(run.World().EntityCompList, SizeIs(1));  // the parts of bosses. The shield lasts as long as its boss
  const auto shield = run.World().EntityCompList[0];
  const auto isHeld = [&] {
    return shield->Position().DistanceTo(boss->Position() + boss->transform->Forward() * 3) < 0.2_fp;
  };
  HealAndStep();
  EXPECT_FALSE(isHeld());
  ASSERT_TRUE(run.StepUntil(isHeld));
  HealAndStep(2.6s);
  EXPECT_TRUE(isHeld());
  HealAndStep(600ms);
  EXPECT_FALSE(isHeld());
  boss->DisposeAll();
  HealAndStep(2);
  EXPECT_FALSE(shield->Body() && shield->Body()->IsInWorld());
}

// --- the spinner, boss 150008

TEST_F(BossesTest, ARingOfBulletsSpiralsOutward) {
  constexpr int rings = 15000801;
  const auto boss = AddBossWith(rings);
  ASSERT_TRUE(WaitForBullets(rings));
  EXPECT_THAT(Bullets(rings), SizeIs(8));
  const auto bullet = Bullets(rings)[0];
  const auto fromBoss = [&] { return bullet->Position() - boss->Position() - TSVector::up; };
  const TSVector before = fromBoss();
  HealAndStep(5);
  EXPECT_NEAR((fromBoss().Length() - before.Length()).ToFloat(), 1, 0.1);                           // 0.2 m a frame
  EXPECT_NEAR((MathUtils::getAngle(fromBoss()) - MathUtils::getAngle(before)).ToFloat(), 10, 0.1);  // 2 degrees a frame
}

// At each split, a bullet turns to the left, and a new one flies to the right.
TEST_F(BossesTest, ABulletSplitsIntoEight) {
  constexpr int splittingBullet = 15000804;
  AddBossWith(splittingBullet);
  run.Hero().SetPosition(run.Hero().Position() - TSVector{0, 0, 7});  // he would stop them before they split
  const auto bullets = NewBulletsPerFrame(splittingBullet, 42);       // 2.8 s, in which each splits three times
  EXPECT_EQ(std::accumulate(bullets.begin(), bullets.end(), 0), 8);
}

// The boss vanishes, and an invisible bullet flies about the room for it.
TEST_F(BossesTest, AVanishedBossComesBackWhereItsBulletEnds) {
  constexpr int vanish = 15000805;
  const auto boss = AddBossWith(vanish);
  ASSERT_TRUE(WaitForBullets(vanish));
  const auto carrier = Bullets(vanish)[0];
  EXPECT_LT(carrier->Position().y, 1);
  HealAndStep();
  EXPECT_FALSE(boss->IsActive);
  EXPECT_GT(boss->Position().y, 50);  // meanwhile it is where nothing hits it
  ASSERT_TRUE(run.StepUntil([&] { return boss->IsActive; }));
  EXPECT_TRUE(carrier->IsDisposed());
  EXPECT_LT(boss->Position().DistanceTo(carrier->Position()), 1);
}

TEST_F(BossesTest, TheBulletOfAVanishedBossStaysInTheRoomHoweverFastItFlies) {
  constexpr int vanish = 15000805;
  AddBossWith(vanish);
  ASSERT_TRUE(WaitForBullets(vanish));
  const auto carrier = Bullets(vanish)[0];
  for (int frame = 0; frame < 40; ++frame) {
    HealAndStep();
    carrier->MoveSpd = 70;  // nearly 5 m a frame
    EXPECT_FALSE(carrier->IsDisposed()) << frame;
    EXPECT_TRUE(Hall().IsPosInRoom(carrier->Position())) << frame;
  }
}

// --- the showerer, boss 150009

struct BallTest : BossesTest {
  // The ball bursts into thirty bullets that fall to the floor. After 4 s, a mine takes the place of each.
  static constexpr int throwBall = 15000904, ball = 1500090401, fallingMine = 1500090402, mine = 1500090403;
  static std::set<std::pair<FP, FP>> PlacesOnFloor(const std::vector<Ref<BulletBaseEntity>>& bullets) {
    std::set<std::pair<FP, FP>> places;
    for (const auto& bullet : bullets) {
      EXPECT_EQ(bullet->Position().y, 0);
      places.emplace(bullet->Position().x, bullet->Position().z);
    }
    return places;
  }
};

TEST_F(BallTest, ABallBurstsAtItsHighestPointIntoMines) {
  AddBossWith(throwBall);
  ASSERT_TRUE(WaitForBullets(ball));
  const auto thrown = Bullets(ball)[0];
  ASSERT_TRUE(WaitForBullets(fallingMine));
  EXPECT_TRUE(IsDeadOrRemoved(thrown.Get()));
  const auto fallingMines = Bullets(fallingMine);
  EXPECT_THAT(fallingMines, SizeIs(30));
  EXPECT_NEAR(fallingMines[0]->posBorn.y.ToFloat(), 8, 0.5);

  EXPECT_THAT(NewBulletsPerFrame(mine, 59), IsEmpty());  // 3.9 s: all have long come down
  ASSERT_TRUE(WaitForBullets(mine));
  EXPECT_THAT(Bullets(mine), SizeIs(30));
  EXPECT_EQ(PlacesOnFloor(Bullets(mine)), PlacesOnFloor(fallingMines));
}

// So near to the boss, the ball comes down at once, before any frame has seen it sink.
TEST_F(BallTest, ABallAlsoBurstsIntoMinesRightInFrontOfTheBoss) {
  const auto boss = AddBossWith(throwBall);
  ASSERT_TRUE(run.StepUntil([&] {
    run.Hero().SetPosition(boss->Position() + boss->transform->Forward());
    return !Bullets(fallingMine).empty();
  }));
  HealAndStep(2s);
  std::set<FP> places;
  for (const auto& one : Bullets(fallingMine)) places.insert(one->Position().x);
  EXPECT_GT(places.size(), 20u);  // they have scattered
}

TEST_F(BossesTest, BulletsOfARingTurnToTheRightAndBackToTheLeft) {
  constexpr int rings = 15000906;
  AddBossWith(rings);
  ASSERT_TRUE(WaitForBullets(rings));
  const auto ring = Bullets(rings);
  ASSERT_EQ(ring.size(), 8u);
  const FP heading = ring[0]->transform->GetAngle();
  HealAndStep(550ms);  // a turn comes every half second
  EXPECT_EQ((ring[0]->transform->GetAngle() - heading + 360) % 360, 90);
  HealAndStep(500ms);
  EXPECT_EQ(ring[0]->transform->GetAngle(), heading);
}

// --- the sweeper, boss 150010

TEST_F(BossesTest, ABombLeavesTwoRingsOfBullets) {
  constexpr int throwBomb = 15001003, bomb = 1500100301, firstRing = 1500100302, secondRing = 1500100303;
  const auto boss = AddBossWith(throwBomb);
  ASSERT_TRUE(WaitForBullets(bomb));
  StopActing(*boss);
  ASSERT_TRUE(run.StepUntil([&] { return Bullets(bomb).empty(); }));
  EXPECT_THAT(NewBulletsPerFrame(firstRing, 12), ElementsAre(8));   // half a second after the bomb has burst
  EXPECT_THAT(NewBulletsPerFrame(secondRing, 15), ElementsAre(5));  // 1.4 s after
  EXPECT_EQ(boss->Weapon->DataMgr().BulletID, bomb);                // the rings haven't changed the weapon in its hand
}

TEST_F(BossesTest, ABombHurtsTheHero) {
  constexpr int throwBomb = 15001003, bomb = 1500100301;
  const auto boss = AddBossWith(throwBomb);
  ASSERT_TRUE(WaitForBullets(bomb));
  StopActing(*boss);
  EXPECT_TRUE(WaitUntilHeroIsHurt(FramesOf(3.3s)));
}

TEST_F(BossesTest, TheLastRingOfABombFollowsTheHero) {
  constexpr int throwBomb = 15001003, bomb = 1500100301, homingBullet = 1500100303;
  const auto boss = AddBossWith(throwBomb);
  ASSERT_TRUE(WaitForBullets(bomb));
  StopActing(*boss);
  ASSERT_TRUE(WaitForBullets(homingBullet));
  const auto bullet = Bullets(homingBullet)[0];  // no other bullet may hurt the hero
  for (const auto& other : std::vector(run.World().BulletList)) {
    if (other.Get() != bullet.Get()) other->DisposeAll();
  }
  run.Hero().SetPosition(bullet->Position() + bullet->transform->Right() * 4);
  HealAndStep(2);
  const TSVector toHero = (run.Hero().Position() - bullet->Position()).Normalized();
  EXPECT_GT(bullet->transform->Forward().Dot(toHero), 0.95_fp);

  run.Hero().SetPosition(bullet->Position() + bullet->transform->Forward());
  EXPECT_TRUE(WaitUntilHeroIsHurt(5));
}

TEST_F(BossesTest, ASkillShootsWithItsOwnWeapon) {
  constexpr int splittingBullet = 15001004, anotherWeapon = 1500100303;
  const auto boss = AddBossWith(splittingBullet);
  ASSERT_TRUE(run.StepUntil([&] { return boss->Weapon && boss->Weapon->DataMgr().BulletID == splittingBullet; }));
  boss->ChangeWeapon(anotherWeapon);
  ASSERT_TRUE(run.StepUntil([&] { return !WorldMgr::Get()->BulletList.empty(); }));
  EXPECT_EQ(Bullets(splittingBullet).size(), 1u);
}

TEST_F(BossesTest, AWallPushesTheHeroAlongAndLetsHimGo) {
  constexpr int dashWithWall = 15001001, wall = 15001001;
  AddBossWith(dashWithWall);
  const TSVector start = run.Hero().Position();
  ASSERT_TRUE(run.StepUntil([&] { return run.Hero().Position().DistanceTo(start) > 2; }));
  ASSERT_TRUE(run.StepUntil([&] { return Bullets(wall).empty(); }));
  const TSVector place = run.Hero().Position();
  EXPECT_TRUE(Hall().IsFree(place));
  run.stick = {1, 0};
  HealAndStep(500ms);
  EXPECT_GT(run.Hero().Position().DistanceTo(place), 1);
}

// A boss doesn't set out towards the edge. If it faces the edge at first, the dash begins after its turn.
TEST_F(BossesTest, ABossWhoFacesTheEdgeOfTheRoomTurnsAndDashes) {
  constexpr int dashWithWall = 15001001, wall = 15001001;
  const TSVector edge = CMapMgr::Get()->GetWorldPositionInRoom(Hall().RoomWidth() / 2, 1);
  const auto boss = AddBossWith(dashWithWall, edge);
  ASSERT_TRUE(run.StepUntil([&] {
    const bool hasBegun = boss->Weapon && boss->Weapon->DataMgr().BulletID == wall;
    // Until the dash begins, the test keeps the boss turned to the edge. Otherwise it would turn to the hero before.
    if (!hasBegun) boss->transform->SetRotation(Rotation::identity);
    return hasBegun;
  }));
  ASSERT_TRUE(WaitForBullets(wall));
  ASSERT_TRUE(run.StepUntil([&] { return Bullets(wall).empty(); }));
  EXPECT_GT(boss->Position().DistanceTo(edge), 3);
}

TEST_F(BossesTest, TheWallHurtsAHeroWhoStandsAtTheEdgeOfTheRoom) {
  constexpr int dashWithWall = 15001001;
  const TSVector atLowerWall = Hall().GetRoomCenterWorldPos() - TSVector{0, 0, 7.1_fp};
  run.Hero().SetPosition(atLowerWall);
  AddBossWith(dashWithWall, atLowerWall + TSVector{0, 0, 1.3_fp});  // it has no room for a dash
  EXPECT_TRUE(WaitUntilHeroIsHurt(60));
}

TEST_F(BossesTest, ShocksRunOutwardFromWhereTheBossLands) {
  constexpr int leap = 15001005, shocks = 15001005;
  const auto boss = AddBossWith(leap);
  // The first shock hurts within 4 m, and the second one from 4 to 8 m, but none at exactly 4 m.
  const auto near = HurtByShocks(*boss, shocks, 2), far = HurtByShocks(*boss, shocks, 6);
  ASSERT_THAT(near, SizeIs(1));
  ASSERT_THAT(far, SizeIs(1));
  EXPECT_EQ(far[0] - near[0], 10);  // frames: 0.65 s
  EXPECT_THAT(HurtByShocks(*boss, shocks, 4), IsEmpty());
}

// --- the gatherer, boss 150011

TEST_F(BossesTest, CalledMonstersAppearInTheCornersOfTheRoom) {
  constexpr int callIntoCorners = 15001103, leavesAtOnce = 120026;
  const auto boss = AddBossWith(callIntoCorners);
  ASSERT_TRUE(run.StepUntil([&] { return !SummonedBy(*boss).empty(); }));
  StopActing(*boss);
  std::map<int, TSVector> places;  // by the config id
  for (const auto& guest : SummonedBy(*boss)) places[guest->IDType] = guest->Position();
  constexpr int toWall = 4;
  const int right = Hall().RoomWidth() - toWall, bottom = Hall().RoomHeight() - toWall;
  const std::map<int, Vector2Int> corners = {{120025, {toWall, toWall}},
                                             {leavesAtOnce, {toWall, bottom}},
                                             {120027, {right, toWall}},
                                             {120028, {right, bottom}}};
  EXPECT_EQ(places.size(), corners.size());
  for (const auto& [guest, cell] : corners) {
    const TSVector corner = CMapMgr::Get()->GetWorldPositionInRoom(cell.x, cell.y);
    EXPECT_LT(places[guest].DistanceTo(corner), 1.5_fp) << guest;  // some corners have a rock
  }
  HealAndStep(2);
  // One of the four monsters leaves the room at once.
  for (const auto& guest : SummonedBy(*boss)) EXPECT_NE(guest->IDType, leavesAtOnce);
}

TEST_F(BossesTest, BulletsGatherAroundTheBossAndFlyTogether) {
  constexpr int gatherBullets = 15001101;
  const auto boss = AddBossWith(gatherBullets);
  std::map<int, TSVector> gathered;  // the places, as seen from the boss. Some bullets end in a wall or at the hero
  const auto flies = [](const auto& bullet) { return bullet->enableToMove; };
  ASSERT_TRUE(run.StepUntil([&] {
    const auto bullets = Bullets(gatherBullets);
    for (const auto& bullet : bullets) gathered.emplace(bullet->ID, bullet->Position() - boss->Position());
    return std::ranges::any_of(bullets, flies);
  }));
  EXPECT_TRUE(std::ranges::all_of(Bullets(gatherBullets), flies));
  EXPECT_EQ(gathered.size(), 8u);
  for (const auto& [id, place] : gathered) {  // each is drawn between 3 and 9 m away
    const float distance = TSVector{place.x, 0, place.z}.Length().ToFloat();
    EXPECT_THAT(distance, AllOf(Ge(2.99f), Le(9.f)));
  }
}

TEST_F(BossesTest, EachGatheringBulletAppearsOnItsMark) {
  constexpr int gatherBullets = 15001101;
  const auto boss = AddBossWith(gatherBullets);
  boss->transform->SetRotation(Rotation::Euler(0, 90, 0));  // towards +x
  ASSERT_TRUE(WaitForBullets(gatherBullets));
  const TSVector bullet = Bullets(gatherBullets)[0]->posBorn;
  std::vector<float> distances;  // from each visible mark
  for (const PureEffectEntity* const mark : run.World().GetEntities<PureEffectEntity>()) {
    if (mark->IsActive) distances.push_back((mark->Position() - bullet).Length().ToFloat());
  }
  constexpr float aboveBullet = 0.1f;
  EXPECT_THAT(distances, ElementsAre(testing::FloatNear(aboveBullet, 0.001f)));
}

TEST_F(BossesTest, EachHitOnTheOrbAddsAShardAndInTheEndAllFlyAtTheHero) {
  constexpr int hideInOrb = 15001105, shardBullet = 1500110503;
  const auto boss = AddBossWith(hideInOrb);
  ASSERT_TRUE(run.StepUntil([&] { return !run.World().EntityCompList.empty(); }));
  auto& orb = dynamic_cast<IAttackable&>(*run.World().EntityCompList[0]);
  constexpr std::size_t maxShards = 11;
  for (std::size_t hit = 1; hit <= 13; ++hit) {
    orb.BeHit(GameBattleActType::EBattle_Action_Hitted_Once, CAttackData{.source = Ref<Entity>(&run.Hero())});
    EXPECT_EQ(Bullets(shardBullet).size(), std::min(hit, maxShards));
  }
  HealAndStep(3);
  const auto shards = Bullets(shardBullet);
  for (const auto& shard : shards) {  // they circle around the orb
    EXPECT_NEAR(shard->Position().DistanceTo(boss->Position() + TSVector{0, 0.5_fp, 0}).ToFloat(), 6, 0.01f);
  }

  ASSERT_TRUE(run.StepUntil([&] { return run.World().EntityCompList.empty(); }));
  HealAndStep();
  for (const auto& shard : shards) {
    const TSVector before = shard->Position(), toHero = (run.Hero().Position() - before).Normalized();
    HealAndStep();
    EXPECT_GT((shard->Position() - before).Normalized().Dot(toHero), 0.9_fp);
  }
}

// --- the weaver, boss 150013

TEST_F(BossesTest, ShotsComeFromTheCornerNearestToTheHeroAndFromTheOppositeOne) {
  constexpr int cornerShots = 15001301;
  const TSVector center = Hall().GetRoomCenterWorldPos();
  for (const TSVector hero : {TSVector{-2, 0, -2}, {2, 0, -2}, {2, 0, 2}}) {
    const auto boss = AddBossWith(cornerShots);
    run.Hero().SetPosition(center + hero);
    ASSERT_TRUE(WaitForBullets(cornerShots));
    std::vector<bool> isNearest;  // of the hero's quarter, by the shot
    for (const TSVector start : WatchStarts(cornerShots, 20)) {
      const TSVector corner = start - center;
      isNearest.push_back(corner.x * hero.x > 0 && corner.z * hero.z > 0);
      EXPECT_TRUE(isNearest.back() || (corner.x * hero.x < 0 && corner.z * hero.z < 0));
    }
    EXPECT_THAT(isNearest, ElementsAre(true, true, false, false));
    RemoveBoss(*boss);
  }
}

TEST_F(BossesTest, CornerShotsAlsoComeWhenTwoCornersAreEquallyNear) {
  constexpr int cornerShots = 15001301;
  const TSVector center = Hall().GetRoomCenterWorldPos();
  for (const TSVector hero : {TSVector{}, {2, 0, 0}, {0, 0, 2}}) {
    run.Hero().SetPosition(center + hero);
    const auto boss = AddBossWith(cornerShots, center - TSVector{5, 0, 0});
    ASSERT_TRUE(WaitForBullets(cornerShots));
    EXPECT_THAT(WatchStarts(cornerShots, 20), SizeIs(4));
    RemoveBoss(*boss);
  }
}

TEST_F(BossesTest, FiveStrikesFollowTwoFans) {
  constexpr int fansAndStrikes = 15001303, bulletOfFan = 1500130301, strike = 1500130302;
  AddBossWith(fansAndStrikes);
  EXPECT_THAT(NewBulletsPerFrame(bulletOfFan, 52), ElementsAre(12, 12));
  EXPECT_THAT(NewBulletsPerFrame(strike, 90), SizeIs(5));  // a second apart
}

TEST_F(BossesTest, TheBulletsOfAFanWeaveToTheLeftAndToTheRight) {
  constexpr int weavingFan = 15001304, weavingBullet = 1500130401;
  AddBossWith(weavingFan);
  ASSERT_TRUE(WaitForBullets(weavingBullet));
  const auto bullet = Bullets(weavingBullet)[0];
  const TSVector start = bullet->Position(), right = bullet->transform->Right();
  std::vector<float> aside;  // m to the right of the straight way, in each frame
  for (int frame = 0; frame < 24; ++frame) {
    HealAndStep();
    const TSVector way = bullet->Position() - start;
    aside.push_back((way.x * right.x + way.z * right.z).ToFloat());
  }
  const auto [farthestLeft, farthestRight] = std::ranges::minmax_element(aside);
  EXPECT_LT(farthestLeft, farthestRight);  // first to the left, and then to the right
  EXPECT_NEAR(*farthestLeft, -1, 0.1f);
  EXPECT_NEAR(*farthestRight, 1, 0.1f);
}

TEST_F(BossesTest, BulletsWithSatellitesFlySideBySide) {
  constexpr int bulletsWithSatellites = 15001305, middleBullet = 1500130501;
  for (const TSVector fromBoss : {TSVector{6, 0, 0}, {0, 0, 6}, {3, 0, 4}}) {
    const auto boss = AddBossWith(bulletsWithSatellites, run.Hero().Position() - fromBoss);
    ASSERT_TRUE(WaitForBullets(middleBullet));
    const auto bullets = Bullets(middleBullet);
    ASSERT_THAT(bullets, SizeIs(3));
    for (const int outer : {1, 2}) {
      const TSVector aside = bullets[std::size_t(outer)]->posBorn - bullets[0]->posBorn;
      EXPECT_NEAR(aside.Length().ToFloat(), 5, 0.01);
      EXPECT_NEAR(aside.Dot(fromBoss).ToFloat(), 0, 0.01);
    }
    RemoveBoss(*boss);
  }
}

TEST_F(BossesTest, SatellitesSpiralOutwardAroundTheirBullet) {
  constexpr int bulletsWithSatellites = 15001305, middleBullet = 1500130501, satelliteBullet = 1500130502;
  AddBossWith(bulletsWithSatellites);
  // There are three for each bullet, in the order of the bullets.
  ASSERT_TRUE(run.StepUntil([&] { return Bullets(satelliteBullet).size() == 9; }));
  const auto second = Bullets(middleBullet)[1], satelliteOfSecond = Bullets(satelliteBullet)[3];
  const auto fromBullet = [&] { return satelliteOfSecond->Position() - second->Position(); };
  HealAndStep(2);
  const TSVector before = fromBullet();
  HealAndStep(5);
  EXPECT_NEAR((fromBullet().Length() - before.Length()).ToFloat(), 1, 0.5);  // 0.2 m a frame
  const FP turn = MathUtils::getAngle(fromBullet()) - MathUtils::getAngle(before);
  EXPECT_NEAR(((turn + 360) % 360).ToFloat(), 25, 10);  // 5 degrees a frame
}

// --- all bosses

// The bullets would hit heroes who can't move in the scene of the boss's death.
TEST_F(BossesTest, TheBulletsOfABossEndWhenItDies) {
  constexpr int fire = 15000502;
  const auto boss = AddBossWith(fire);
  ASSERT_TRUE(WaitForBullets(fire));
  LevelRun::Kill(*boss);
  HealAndStep();
  EXPECT_TRUE(Bullets(fire).empty());
}

// The boss may land on the hero. He must not be stuck in its body, in a rock or in a wall.
TEST_F(BossesTest, AHeroCanWalkAwayFromWhereABossHasLanded) {
  constexpr int slam = 15000302, leapWithShocks = 15000404, otherLeap = 15001005;
  const TSVector middle = Hall().GetRoomCenterWorldPos(), besideWall = middle + TSVector{8, 0, 3};
  for (const int skill : {slam, leapWithShocks, otherLeap}) {
    for (const TSVector place : {middle, besideWall}) {
      FP farthest;  // of the ways in four directions
      for (const TSVector2 direction : {TSVector2{1, 0}, TSVector2{-1, 0}, TSVector2{0, 1}, TSVector2{0, -1}}) {
        run.Hero().SetPosition(place);
        const auto boss = AddBossWith(skill, middle - TSVector{5, 0, 0});
        ASSERT_TRUE(WaitForLanding(*boss));
        const TSVector start = run.Hero().Position();
        run.stick = direction;
        HealAndStep(500ms);
        run.stick = {};
        farthest = Max(farthest, run.Hero().Position().DistanceTo(start));
        boss->DisposeAll();
        HealAndStep(2s);  // the bullets are gone by then
      }
      EXPECT_GT(farthest, 2) << skill;
    }
  }
}

// The stun comes at all moments of the skill, which begins after a second.
TEST_F(BossesTest, ABossStillCallsMonstersAfterAStun) {
  for (const int skill : skillsThatCallMonsters) {
    for (int stunFrame = 16; stunFrame < 60; stunFrame += 3) {
      const auto boss = AddBossWith(skill);
      HealAndStep(stunFrame);
      LevelRun::Stun(*boss);
      HealAndStep(950ms);                                                   // the stun lasts for that long
      for (const auto& monster : SummonedBy(*boss)) monster->DisposeAll();  // those who came before the stun
      LevelRun::EndStun(*boss);
      EXPECT_TRUE(run.StepUntil([&] { return !SummonedBy(*boss).empty(); }, 6.6s)) << skill << " at " << stunFrame;
      for (const auto& monster : SummonedBy(*boss)) monster->DisposeAll();
      boss->DisposeAll();
    }
  }
}

// Bullets and effects come and go, so this compares the smallest number of entities in each minute. It may grow for
// some minutes, since a boss creates some effects at the first use of a skill, and keeps them. With a leak, it grows in
// each minute.
TEST_F(BossesTest, ALongFightLeavesNoEntitiesBehind) {
  const auto countEntities = [&] {
    std::size_t all = run.World().BulletList.size() + run.World().EntityCompList.size();  // ForEachEntity() skips these
    run.World().ForEachEntity([&](const BaseEntity&) { ++all; });
    return all;
  };
  for (const int id : Bosses()) {
    const auto boss = Add(id, Hall().GetRoomCenterWorldPos());
    std::array<std::size_t, 6> fewest;  // in each minute
    fewest.fill(1000);
    for (std::size_t& fewestOfMinute : fewest) {
      for (int part = 0; part < 6; ++part) {            // 10 s each
        const int hpPercent = part % 2 == 0 ? 90 : 40;  // so that it uses the skills of two phases
        for (int frame = 0; frame < 150; ++frame) {
          boss->SetHPValue(boss->HPMaxValue() * hpPercent / 100);
          HealAndStep();
          if (frame % 5 == 0) fewestOfMinute = std::min(fewestOfMinute, countEntities());
        }
        for (const auto& monster : SummonedBy(*boss)) monster->DisposeAll();
      }
    }
    const auto second = fewest.begin() + 1;
    const bool growsInEachMinute = std::adjacent_find(second, fewest.end(), std::greater_equal{}) == fewest.end();
    EXPECT_FALSE(growsInEachMinute) << id;
    boss->DisposeAll();
    HealAndStep(13.2s);  // its bullets and effects are gone by then
  }
}

}  // namespace
