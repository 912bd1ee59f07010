// Bullets of heroes' weapons that have classes of their own, in a room of the sample level in which a fight is on.
#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/lasers.h"
#include "battle/combat/arena.h"
#include "battle/world/game_mgr.h"
#include "support/weapon_rows.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int boomerang = 2000021, laser = 1090001, lightning = 1010018, orb = 10210901, hopping = 10210101;
constexpr int hurtsAgain = 1090101;   // hurts the targets inside again and again
constexpr int givesDebuff = 1090201;  // like hurtsAgain, with a debuff in place of damage
constexpr int hurtsMoreNearby = 1090301;
constexpr int piercing = 1010016;   // flies from enemy to enemy
constexpr int returning = 2000328;  // turns back after a distance
constexpr int ringOfBullets = 2001105, ringWeapon = 88105;
constexpr int splitsInTwo = 2000008, makesFive = 16000102, makesThreeOnItsWay = 2000337;
constexpr int thrownBomb = 1010022, thrownWeapon = 2000336;
constexpr int plain = 9900001, laserSegment = 1010105, orbSatellite = 10210902;
constexpr int debuff = 5003;

std::string Rows() {
  const TableCell standsStill{"sSpeed", 0}, flies3Units{"sSpeed", 3};
  const TableCell passesWalls{"iSpecialAttribute", throughWalls}, passesTargets{"iSpecialAttribute", throughTargets},
      passesAll{"iSpecialAttribute", throughWalls | throughTargets};
  const TableCell byRays{"iBallistic", BulletMover::eRaycast};
  const TableCell capsule{"iHurtShapeType", 1}, wide{"sHurtShapeParam", "4000|8000|0"};  // touches all within 4 units
  const TableCell farRange{"sDistance", 99}, child{"iSubBulletID", plain};

  return BulletRow(hurtsAgain, {standsStill, {"sAttackSpeed", "0.5"}, capsule, wide, passesAll}) +
         BulletRow(
             givesDebuff,
             {standsStill, {"iAttack", 0}, {"iDebuffID", debuff}, {"sAttackSpeed", "0.5"}, capsule, wide, passesAll}) +
         BulletRow(hurtsMoreNearby, {standsStill, {"iAttack", 50}, {"iDebuffID", debuff}, capsule, wide, passesAll}) +
         BulletRow(laser, {{"iBallistic", BulletMover::eLaser},
                           {"sDistance", 5},
                           {"iSubBulletID", laserSegment},
                           standsStill,
                           passesTargets}) +
         BulletRow(piercing, {byRays, {"sDistance", 999}, {"SAoeRange", 9}, passesAll}) +
         BulletRow(boomerang, {byRays, {"sSpeed", 8}, farRange, passesAll}) +
         BulletRow(returning, {byRays, {"sSpeed", 8}, farRange, passesAll}) +
         BulletRow(splitsInTwo, {{"sDistance", 3}, child, {"iSubBulletNum", 2}, passesWalls}) +
         BulletRow(makesThreeOnItsWay, {{"sDistance", 12}, child, {"iSubBulletNum", 3}, passesWalls}) +
         BulletRow(makesFive, {{"sDistance", 9}, child, {"iSubBulletNum", 5}, passesWalls}) +
         BulletRow(plain, {standsStill, farRange, passesWalls}) +
         BulletRow(lightning, {standsStill, farRange, {"SAoeRange", 4}, passesWalls}) +
         BulletRow(orb, {flies3Units, farRange, passesWalls}) +
         BulletRow(orbSatellite, {flies3Units, farRange, passesWalls}) +
         BulletRow(thrownBomb, {flies3Units, farRange, passesWalls}) +
         BulletRow(thrownWeapon, {flies3Units, farRange, child, {"iSubBulletNum", 1}, passesWalls}) + R"(
[Weapon_Remote]
iWeaponID  iAttackType  iAttackRange  iAttackSpeed  iBulletNum  sBulletID  iRandomBulletIDNum  iAllowLongPress  iInitAttackRange  iMaxAttackRange  iDurationAttackRange
88105      0            12            1000          1           2001105    -1                  1                2000              4000             600
)";
}

struct WeaponBulletsTest : ArenaTest {
  WeaponBulletsTest() : ArenaTest(Rows()) {
    ChangeAttribute(Hero(), "CritRate%", -10000 * percent);  // no hit is critical
  }
};

// Without this test, nobody would notice a missing class: the bullet would fly like a plain one.
TEST_F(WeaponBulletsTest, FindsTheClassesOfSpecialBullets) {
  const auto isPlain = [&](int id) {
    const auto made =
        run.World().CreateEntityByTypeID(id, ETypeEntity::Bullet, middle, Rotation::identity, {.owner = &Hero()});
    return typeid(*made) == typeid(BulletBaseEntity);
  };
  for (const int id :
       {1010012,  1010013,  1010014,   1010021,   1010022,   1010104,  1010105,  1010106,    1010107,    1010112,
        1010113,  1010114,  1010116,   1010117,   1010118,   1010205,  1030119,  1090001,    1090101,    1090201,
        1090301,  1090501,  101002301, 101002302, 103011901, 15000601, 15000602, 1500060301, 1500060302, 15000605,
        1010801,  2000052,  2000053,   2000316,   2000355,   2001106,  1010017,  1010019,    101001901,  1010028,
        2000008,  2000021,  2000051,   2000328,   2000336,   2000337,  16000102, 2000350,    2000351,    2001105,
        11002001, 11002002, 11002101,  11002201,  13001801,  15000102, 15000201, 15000303}) {
    EXPECT_FALSE(isPlain(id)) << id;
  }
  ErrorLog errors;
  EXPECT_TRUE(isPlain(80001001));
  EXPECT_THAT(errors.Take(), IsEmpty());
}

TEST_F(WeaponBulletsTest, HurtsATargetAgainWhileItStaysInside) {
  const auto enemy = AddTarget({0, 0, 3});
  Fire(hurtsAgain);
  std::vector<int> framesWithHurt;
  for (int frame = 1; frame <= 20; ++frame) {
    const int64_t before = LostHP(*enemy);
    run.Step();
    if (LostHP(*enemy) != before) framesWithHurt.push_back(frame);
    if (frame == 11) enemy->SetPosition(middle + TSVector{0, 0, 8});  // outside
    if (frame == 13) enemy->SetPosition(middle + TSVector{0, 0, 3});  // inside again
  }
  EXPECT_THAT(framesWithHurt, ElementsAre(1, 9, 14));  // at once, after 0.5 s, and when it comes back
}

TEST_F(WeaponBulletsTest, TurnsALaserOnceByItsOffsetAngle) {
  const auto ahead = AddTarget({0, 0, 2}), aside = AddTarget({2, 0, 0});
  const auto beam = Fire(laser);
  dynamic_cast<LaserBeam&>(*beam).offsetAngle = 90;
  run.Step(5);
  EXPECT_EQ(LostHP(*ahead), 0);
  EXPECT_GT(LostHP(*aside), 0);
}

TEST_F(WeaponBulletsTest, WidensARingWhileTheHeroHoldsTheTrigger) {
  Hero().WeaponComp->OnPickWeapon(ringWeapon, {.createPos = middle});
  const auto ring = Fire(ringOfBullets);
  const auto bullets = run.World().BulletList;
  ASSERT_THAT(bullets, testing::SizeIs(4));  // three members, and the ring itself
  enum Trigger { Released, Held };
  const auto radiusAfter = [&](Trigger trigger) {  // after 4 s
    for (int i = 0; i < 60; ++i) {
      GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
          {.isLongPress = trigger == Held, .touchState = trigger == Held ? int(InputUIEventType::LongPress) : 0});
      run.Step();
    }
    FP radius;
    for (const auto& bullet : bullets) {
      const TSVector fromHero = bullet->Position() - Hero().Position();
      if (bullet != ring) radius = Max(radius, TSVector{fromHero.x, 0, fromHero.z}.Length());
    }
    return radius.ToFloat();
  };
  // The weapon's row has both radii.
  EXPECT_NEAR(radiusAfter(Released), 2, 0.01);
  EXPECT_NEAR(radiusAfter(Held), 4, 0.01);
  EXPECT_NEAR(radiusAfter(Released), 2, 0.01);
  ring->OnWeaponBeThrow();
  for (const auto& bullet : bullets) EXPECT_TRUE(bullet->IsDisposed());
}

TEST_F(WeaponBulletsTest, FliesFromEnemyToEnemyAndEndsAtTheFourth) {
  const auto first = AddTarget({0, 0, 2}), second = AddTarget({-2, 0, -1});
  const auto bullet = Fire(piercing);
  ASSERT_TRUE(run.StepUntil([&] { return LostHP(*second) > 0; }, 3.9s));
  EXPECT_GT(LostHP(*first), 0);
  EXPECT_TRUE(run.StepUntil([&] { return bullet->IsDisposed(); }, 13.2s));
}

TEST_F(WeaponBulletsTest, SplitsAtItsAnglesAndDistances) {
  struct Child {
    int heading;
    int distance;  // from the start to the place where it was made
    bool operator==(const Child&) const = default;
  };
  using Children = std::vector<Child>;
  const auto childrenOf = [&](int id) {
    Children children;
    const auto parent = Fire(id);
    run.StepUntil([&] { return parent->IsDisposed(); }, 3.9s);
    for (const auto& child : Bullets()) {  // they stay where they were made
      children.push_back({child->transform->GetAngle().Round() % 360, (child->Position() - middle).Length().Round()});
      child->DisposeAll();
    }
    return children;
  };
  EXPECT_EQ(childrenOf(splitsInTwo), (Children{{315, 3}, {45, 3}}));
  EXPECT_EQ(childrenOf(makesFive), (Children{{0, 1}, {72, 1}, {144, 1}, {216, 1}, {288, 1}}));
  EXPECT_EQ(childrenOf(makesThreeOnItsWay), (Children{{0, 5}, {120, 5}, {240, 5}}));
}

TEST_F(WeaponBulletsTest, ComesBackToItsOwnerThroughATarget) {
  AddTarget({0, 0, 3});  // in its way
  for (const int id : {boomerang, returning}) {
    const auto bullet = Fire(id);
    Hero().WeaponHolded = false;  // as if he had thrown his weapon
    FP farthest;
    const auto isBack = [&] {
      farthest = Max(farthest, (bullet->Position() - middle).Length());
      return bullet->IsDisposed();
    };
    ASSERT_TRUE(run.StepUntil(isBack, 5.25s));
    EXPECT_GT(farthest, 5);
    EXPECT_LT((bullet->Position() - middle).Length(), 2);
    EXPECT_EQ(Hero().WeaponHolded, id == boomerang);  // the other bullet isn't the weapon itself
  }
}

TEST_F(WeaponBulletsTest, ReturnsAThrownWeaponToItsThrower) {
  const auto enemy = AddTarget({0, 0, 3});
  for (const int id : {thrownBomb, boomerang, thrownWeapon}) {
    Hero().WeaponHolded = enemy->WeaponHolded = false;
    const auto bullet = Fire(id);
    run.Step();
    bullet->EntityOwn = enemy;  // as if the enemy had thrown it back
    bullet->DisposeAll();
    EXPECT_TRUE(Hero().WeaponHolded) << id;
    EXPECT_FALSE(enemy->WeaponHolded) << id;
  }
}

TEST_F(WeaponBulletsTest, HurtsEnemiesIfAHeroFiresTheBulletOfABoss) {
  constexpr int spinning = 15000601, straight = 1500060301;
  for (const int id : {spinning, straight}) {
    // The spinning one turns to the right, and reaches 1.5 units.
    const auto enemy = AddTarget(id == spinning ? TSVector{2, 0, 0} : TSVector{0, 0, 3});
    Fire(id);
    EXPECT_TRUE(run.StepUntil([&] { return LostHP(*enemy) > 0; }, 3.9s)) << id;
    enemy->DisposeAll();
  }
}

TEST_F(WeaponBulletsTest, StrikesTheFourNearestEnemiesWithLightning) {
  std::vector<Ref<MonsterEntity>> enemies;
  for (const FP distance : {1_fp, 1.5_fp, 2_fp, 2.5_fp, 3_fp}) enemies.push_back(AddTarget({0, 0, distance}));
  Fire(lightning);  // strikes each 0.1 s. The first strike hurts, and then the sixth
  run.Step(2);
  const int64_t firstLoss = LostHP(*enemies[0]);
  EXPECT_GT(firstLoss, 0);
  run.Step(6);
  EXPECT_EQ(LostHP(*enemies[0]), firstLoss);
  run.Step(2);
  EXPECT_GT(LostHP(*enemies[0]), firstLoss);
  EXPECT_GT(LostHP(*enemies[3]), 0);
  EXPECT_EQ(LostHP(*enemies[4]), 0);
}

TEST_F(WeaponBulletsTest, HopsTwiceAndIgnoresItsRange) {
  const auto bullet = Fire(hopping);
  run.Step();
  bullet->MoveSpd = 0;
  const auto highestIn = [&](int frames) {
    FP height;
    for (int i = 0; i < frames; ++i) {
      run.Step();
      height = Max(height, bullet->Position().y);
    }
    return height.ToFloat();
  };
  EXPECT_NEAR(highestIn(17), 1, 0.05);  // a hop takes 1 s, which are 16 frames
  EXPECT_NEAR(highestIn(2), 0, 0.001);
  bullet->OnRangeFlown();  // it has flown its range, and hops again
  EXPECT_NEAR(highestIn(17), 1, 0.05);
  bullet->OnRangeFlown();
  EXPECT_NEAR(highestIn(3), 0, 0.001);
  EXPECT_FALSE(bullet->IsRemoved());
}

TEST_F(WeaponBulletsTest, CarriesTwoOrbsAroundAnOrb) {
  const auto middleOrb = Fire(orb);
  const auto orbs = Bullets();
  ASSERT_EQ(orbs.size(), 3u);
  constexpr int frames = 52;
  run.Step(frames);
  const TSVector first = orbs[1]->Position() - middleOrb->Position(),
                 second = orbs[2]->Position() - middleOrb->Position();
  constexpr int angle = 7 * (frames - 1);  // 7 degrees in each frame after the first
  EXPECT_NEAR(first.x.ToFloat(), Cos(angle).ToFloat(), 0.001);
  EXPECT_NEAR(first.z.ToFloat(), Sin(angle).ToFloat(), 0.001);
  EXPECT_NEAR((first + second).Length().ToFloat(), 0, 0.001);  // on the other side
}

TEST_F(WeaponBulletsTest, HurtsEnemiesAfterItsHeroHasLeft) {
  const auto enemy = AddTarget({0, 0, 3});
  constexpr int heroID = 1101;
  const Ref<Player> mate = run.World().CreateEntity<Player>(heroID, middle, Rotation::identity);
  mate->InitWeapon();
  run.Step();
  mate->DisposeAll();
  run.Step(10.5s);  // by now, the removed player has released his weapons
  for (const int id : {hurtsAgain, splitsInTwo, ringOfBullets}) {
    run.World().BulletCreater().GenerateBullet({.EntSelf = mate.Get(), .BulletID = id, .pos = middle});
  }
  run.Step(5);
  EXPECT_GT(LostHP(*enemy), 0);
}

TEST_F(WeaponBulletsTest, GivesADebuffInPlaceOfDamage) {
  const auto enemy = AddTarget({0, 0, 3});
  Fire(givesDebuff);
  run.Step(2);
  EXPECT_EQ(LostHP(*enemy), 0);
  EXPECT_TRUE(enemy->GetBuffByID(debuff));
}

TEST_F(WeaponBulletsTest, HurtsMoreFromNearby) {
  constexpr FP bodyRadius = 0.8_fp;
  const auto lostAt = [&](FP distance) {
    const auto enemy = AddTarget({0, 0, distance + bodyRadius});
    const auto bullet = Fire(hurtsMoreNearby);
    run.Step(2);
    const int64_t lost = LostHP(*enemy);
    bullet->DisposeAll();
    enemy->DisposeAll();
    return lost;
  };
  const int64_t near = lostAt(0.5_fp), between = lostAt(1.5_fp), far = lostAt(2.5_fp);
  EXPECT_GT(far, 0);
  EXPECT_GT(between, far);
  EXPECT_EQ(near - between, between - far);  // each unit nearer adds the attack of the row
}

}  // namespace
