// Bullets of heroes' weapons that have classes of their own, in a room of the sample level in which a fight is on.
#include <sstream>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/lasers.h"
#include "battle/combat/arena.h"
#include "battle/world/game_mgr.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "support/sample_game.h"
#include "support/weapon_rows.h"

using testing::Each;
using testing::ElementsAre;
using testing::FloatNear;
using testing::IsEmpty;

namespace {

// Bullets whose rows aren't in Rows() have those of the sample game.
constexpr int boomerang = 2000021, laser = 1090001, lightning = 1010018, orb = 10210901, hopping = 10210101;
constexpr int hurtsAgain = 1090101;   // hurts the targets inside again and again
constexpr int givesDebuff = 1090201;  // like hurtsAgain, with a debuff in place of damage
constexpr int hurtsMoreNearby = 1090301;
constexpr int piercing = 1010016;   // flies from enemy to enemy
constexpr int returning = 2000328;  // turns back after a distance
constexpr int ringOfBullets = 2001105, ringWeapon = 88105;
constexpr int splitsInTwo = 2000008, makesFive = 16000102, makesThreeOnItsWay = 2000337;
constexpr int thrownBomb = 1010022, thrownWeapon = 2000336;
constexpr int child = plainBullet;  // stays where it is made
constexpr int laserSegment = 1010105, orbSatellite = 10210902;
constexpr int debuff = 5003;

std::string Rows() {
  const TableCell standsStill{"sSpeed", 0}, flies3MetresASecond{"sSpeed", 3};
  const TableCell passesWalls{"iSpecialAttribute", throughWalls}, passesTargets{"iSpecialAttribute", throughTargets},
      passesAll{"iSpecialAttribute", throughWalls | throughTargets};
  const TableCell byRays{"iBallistic", BulletMover::eRaycast};
  const TableCell capsule{"iHurtShapeType", 1}, wide{"sHurtShapeParam", "4000|8000|0"};  // touches all within 4 m
  const TableCell farRange{"sDistance", 99}, makesChildren{"iSubBulletID", child};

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
         BulletRow(splitsInTwo, {{"sDistance", 3}, makesChildren, {"iSubBulletNum", 2}, passesWalls}) +
         BulletRow(makesThreeOnItsWay, {{"sDistance", 12}, makesChildren, {"iSubBulletNum", 3}, passesWalls}) +
         BulletRow(makesFive, {{"sDistance", 9}, makesChildren, {"iSubBulletNum", 5}, passesWalls}) +
         BulletRow(child, {standsStill, farRange, passesWalls}) +
         BulletRow(lightning, {standsStill, farRange, {"SAoeRange", 4}, passesWalls}) +
         BulletRow(orb, {flies3MetresASecond, farRange, passesWalls}) +
         BulletRow(orbSatellite, {flies3MetresASecond, farRange, passesWalls}) +
         BulletRow(thrownBomb, {flies3MetresASecond, farRange, passesWalls}) +
         BulletRow(thrownWeapon, {flies3MetresASecond, farRange, passesWalls}) +
         GunRow(ringWeapon, {{"sBulletID", ringOfBullets},
                             {"iInitAttackRange", 2000},  // the smallest and the largest radius of the ring, in mm
                             {"iMaxAttackRange", 4000},
                             {"iDurationAttackRange", 600}});
}

struct WeaponBulletsTest : ArenaTest {
  WeaponBulletsTest() : ArenaTest(Rows()) {
    ChangeAttribute(Hero(), "CritRate%", -10000 * percent);  // no hit is critical
  }
};

// The weapon table refers to bullets by these ids, so each id must keep its class. The list has each class, and then
// the ids of its bullets.
TEST_F(WeaponBulletsTest, EachIdHasItsClass) {
  std::istringstream words(R"(
AreaCarryingBullet 2000316 | AreaLeavingBullet 2000327 | BoomerangBullet 2000021 | BriefAreaBomb 2000335
BroadBullet 10000000 10000001 | BroadWallPiercingBullet 2000320 | BuffBombForHitTargetToo 2000039
BuffBombForTargetsAround 2000352 | BulletBaseEntity 1010008 | BurstEmitter 2000337 | ChainingBullet 2000051
CirclingRing 1010019 | CirclingRingMember 101001901 | CritPathBullet 2000355 | DamageZone 1090101 1090201
DebuffAreaBullet 2000350 2000351 | DeceleratingBullet 1010011 | ElementBomb 1010801 | EmittingThrownWeapon 2000336
EnemySeekingBullet 2000001 2001103
ExplodingBullet 2000019 2000033 2000038 2000211 2000212 2000353 200003401 200020901 | ExplodingThrownWeapon 1010022
FanAtStartBullet 1010104 2000035 2000036 | ForkingBullet 2000008 2000031 2000338 2000339 | GatheringBullet 1010028
GroundBomb 101002301 101002302 2000037 | LanternBeam 1090001 | LaserBeam 1010106 | LaserFlash 1030119 2000213 2000332
LastShotBomb 2000052 | LateHurtingLaserSegment 1010113 | LightningBullet 1010018 | LightningRod 1010013
LowHoppingBullet 10210101 | MagneticBullet 1010012 | MonsterLaserSegment 1010116 | MoonRing 2001105
MoonRingMember 2001106 | OrbSatellite 10210902 | OrbWithSatellites 10210901
OwnAngleLaserFlash 2000044 200032301 200032303 200032305 200032308 | PiercingHomingBullet 1010016
PointBlankBlast 1090301 1090501 | RandomDebuffLaserSegment 200032501 | ReturningShot 2000328 | SawBullet 1010017
ShortLaser 1010205 2000324 2000325 | SignalGunBomb 2000053 | StartBurstEmitter 16000102 | StickingAreaBomb 2001101
StickyTimeBomb 1010014 | SwayingBullet 10210900 | ThinLaserSegment 1010114 | TimeBomb 1010021
)");
  std::string name;
  for (std::string word; words >> word;) {
    const auto id = ParseInt(word);
    if (!id) {
      if (word != "|") name = word;
      continue;
    }
    const auto made =
        run.World().CreateEntityByTypeID(*id, ETypeEntity::Bullet, middle, Rotation::identity, {.owner = &Hero()});
    std::string found = ClassName(typeid(*made));  // such as "(anonymous namespace)::GroundBomb<4000245, 9517>"
    found = found.substr(0, found.find('<'));
    EXPECT_EQ(found.substr(found.rfind(':') + 1), name) << *id;
  }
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
  const auto radiiAfter = [&](Trigger trigger) {  // after 4 s
    for (int i = 0; i < 60; ++i) {
      GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput(
          {.isLongPress = trigger == Held, .touchState = trigger == Held ? int(InputUIEventType::LongPress) : 0});
      run.Step();
    }
    std::vector<float> radii;
    for (const auto& bullet : bullets) {
      const TSVector fromHero = bullet->Position() - Hero().Position();
      if (bullet != ring) radii.push_back(TSVector{fromHero.x, 0, fromHero.z}.Length().ToFloat());
    }
    return radii;
  };
  EXPECT_THAT(radiiAfter(Released), Each(FloatNear(2, 0.01f)));
  EXPECT_THAT(radiiAfter(Held), Each(FloatNear(4, 0.01f)));
  EXPECT_THAT(radiiAfter(Released), Each(FloatNear(2, 0.01f)));
  ring->OnWeaponBeThrow();  // the hero throws his weapon away
  for (const auto& bullet : bullets) EXPECT_TRUE(bullet->IsDisposed());
}

// A member that stayed behind would keep the weapon from making a new ring.
TEST_F(WeaponBulletsTest, ARingFollowsItsHeroFartherThanItsRange) {
  Hero().WeaponComp->OnPickWeapon(ringWeapon, {.createPos = middle});
  const auto ring = Fire(ringOfBullets);
  const auto bullets = run.World().BulletList;
  while (Hero().Position().DistanceTo(middle) < ring->DistanceRange + 10) {
    Hero().SetPosition(Hero().Position() + TSVector{0.5_fp, 0, 0});
    run.Step();
  }
  for (const auto& bullet : bullets) {
    EXPECT_FALSE(bullet->IsRemoved());
    EXPECT_LT(bullet->Position().DistanceTo(Hero().Position()).ToFloat(), 3);
  }
}

TEST_F(WeaponBulletsTest, FliesFromEnemyToEnemyAndEndsAtTheFourthHit) {
  const auto first = AddTarget({0, 0, 2}), second = AddTarget({-2, 0, -1});
  const auto firstHits = Make<EventCount>(*first, EntityEvent::Hitted),
             secondHits = Make<EventCount>(*second, EntityEvent::Hitted);
  const auto bullet = Fire(piercing);
  EXPECT_TRUE(run.StepUntil([&] { return bullet->IsDisposed(); }, 13s));
  EXPECT_GT(secondHits->count, 0);
  EXPECT_EQ(firstHits->count + secondHits->count, 4);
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
    run.StepUntil([&] { return parent->IsDisposed(); }, 4s);
    for (const auto& child : Bullets()) {  // they stay where they were made
      children.push_back({child->transform->GetAngle().Round() % 360, (child->Position() - middle).Length().Round()});
      child->DisposeAll();
    }
    return children;
  };
  EXPECT_EQ(childrenOf(splitsInTwo), (Children{{315, 3}, {45, 3}}));  // at the end of its range
  EXPECT_EQ(childrenOf(makesFive), (Children{{0, 1}, {72, 1}, {144, 1}, {216, 1}, {288, 1}}));  // in its first frame
  EXPECT_EQ(childrenOf(makesThreeOnItsWay), (Children{{0, 5}, {120, 5}, {240, 5}}));            // after 5 m
}

TEST_F(WeaponBulletsTest, HurtsATargetOnItsWayOutAndBackToItsOwner) {
  const auto enemy = AddTarget({0, 0, 3});
  for (const int id : {boomerang, returning}) {
    const auto hits = Make<EventCount>(*enemy, EntityEvent::Hitted);
    const auto bullet = Fire(id);
    Hero().WeaponHolded = false;  // as if he had thrown his weapon
    FP farthest;
    const auto isBack = [&] {
      farthest = Max(farthest, (bullet->Position() - middle).Length());
      return bullet->IsDisposed();
    };
    ASSERT_TRUE(run.StepUntil(isBack, 5s));
    EXPECT_EQ(hits->count, 2);
    EXPECT_GT(farthest, 5);
    EXPECT_LT((bullet->Position() - middle).Length(), 2);
    EXPECT_EQ(Hero().WeaponHolded, id == boomerang);  // the other bullet isn't the weapon itself
  }
}

TEST_F(WeaponBulletsTest, ReturnsAThrownWeaponToItsThrower) {
  const auto enemy = AddTarget({0, 0, 3});
  for (const int id : {thrownBomb, boomerang, thrownWeapon}) {
    enemy->WeaponHolded = false;
    const auto bullet = Fire(id);
    run.Step();
    EXPECT_FALSE(Hero().WeaponHolded) << id;
    bullet->EntityOwn = enemy;  // as if the enemy had thrown it back
    bullet->DisposeAll();
    EXPECT_TRUE(Hero().WeaponHolded) << id;
    EXPECT_FALSE(enemy->WeaponHolded) << id;
  }
}

// A bullet that a hero's shield throws back belongs to him.
TEST_F(WeaponBulletsTest, HurtsEnemiesIfTheBulletOfABossBelongsToAHero) {
  constexpr int spinning = 15000601, straight = 1500060301;
  for (const int id : {spinning, straight}) {
    // The spinning one turns to the right, and reaches 1.5 m.
    const auto enemy = AddTarget(id == spinning ? TSVector{2, 0, 0} : TSVector{0, 0, 3});
    Fire(id);
    EXPECT_TRUE(run.StepUntil([&] { return LostHP(*enemy) > 0; }, 4s)) << id;
    enemy->DisposeAll();
  }
}

TEST_F(WeaponBulletsTest, StrikesTheFourNearestEnemiesWithLightning) {
  std::vector<Ref<MonsterEntity>> enemies;
  for (const FP distance : {1_fp, 1.5_fp, 2_fp, 2.5_fp, 3_fp}) enemies.push_back(AddTarget({0, 0, distance}));
  const auto areHurt = [&] {
    std::vector<bool> hurt;
    for (const auto& enemy : enemies) hurt.push_back(LostHP(*enemy) > 0);
    return hurt;
  };
  Fire(lightning);  // it strikes each 0.1 s, but only the first strike and then each fifth hurt
  run.Step(2);
  EXPECT_THAT(areHurt(), ElementsAre(true, true, true, true, false));
  for (const auto& enemy : enemies) Heal(*enemy);
  run.Step(6);
  EXPECT_THAT(areHurt(), Each(false));
  run.Step(2);
  EXPECT_THAT(areHurt(), ElementsAre(true, true, true, true, false));
}

// The end of its range doesn't end this bullet, but begins another hop.
TEST_F(WeaponBulletsTest, HopsTwiceAndThenStaysOnTheGround) {
  const auto bullet = Fire(hopping);
  run.Step();
  bullet->MoveSpd = 0;  // so only the test decides when the range ends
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
  bullet->OnRangeFlown();
  EXPECT_NEAR(highestIn(17), 1, 0.05);
  bullet->OnRangeFlown();
  EXPECT_NEAR(highestIn(3), 0, 0.001);
  EXPECT_FALSE(bullet->IsRemoved());
}

TEST_F(WeaponBulletsTest, CarriesTwoOrbsAroundAnOrb) {
  const auto middleOrb = Fire(orb);
  const auto orbs = Bullets();
  ASSERT_EQ(orbs.size(), 3u);
  constexpr int frames = 11;
  run.Step(frames);
  const TSVector first = orbs[1]->Position() - middleOrb->Position(),
                 second = orbs[2]->Position() - middleOrb->Position();
  constexpr int angle = 7 * (frames - 1);  // 7 degrees in each frame after the first
  EXPECT_NEAR(first.x.ToFloat(), Cos(angle).ToFloat(), 0.001);
  EXPECT_NEAR(first.z.ToFloat(), Sin(angle).ToFloat(), 0.001);
  EXPECT_NEAR((first + second).Length().ToFloat(), 0, 0.001);  // on the other side
}

// An object that a hero has left behind may still fire for him when he has left the battle.
TEST_F(WeaponBulletsTest, HurtsEnemiesAfterItsHeroHasLeft) {
  const Ref<Player> mate = run.World().CreateEntity<Player>(heroes::warden, middle, Rotation::identity);
  mate->InitWeapon();
  run.Step();
  mate->DisposeAll();
  run.Step(11s);  // a removed entity drops its references to others after 10 s, here to its weapons
  const auto fire = [&](int id) {
    run.World().BulletCreater().GenerateBullet({.EntSelf = mate.Get(), .BulletID = id, .pos = middle});
  };
  for (const int id : {hurtsAgain, splitsInTwo}) {
    const auto enemy = AddTarget({0, 0, 2});
    fire(id);
    run.Step(8);
    EXPECT_GT(LostHP(*enemy), 0) << id;
    enemy->DisposeAll();
    for (const auto& bullet : Bullets()) bullet->DisposeAll();
  }
  fire(ringOfBullets);  // would circle around him
  run.Step(2);
  EXPECT_THAT(Bullets(), IsEmpty());
}

TEST_F(WeaponBulletsTest, GivesADebuffInPlaceOfDamage) {
  const auto enemy = AddTarget({0, 0, 3});
  Fire(givesDebuff);  // its row has no attack, but the hero's weapon has, and each hit would take at least 1 HP
  run.Step(2);
  EXPECT_EQ(LostHP(*enemy), 0);
  EXPECT_TRUE(enemy->GetBuffByID(debuff));
}

TEST_F(WeaponBulletsTest, HurtsMoreFromNearby) {
  const auto lostAt = [&](FP distance) {  // from the edge of the target's body
    const auto enemy = AddTarget({0, 0, 3});
    enemy->SetPosition(middle + TSVector{0, 0, distance + enemy->GetRadius()});
    const auto bullet = Fire(hurtsMoreNearby);
    run.Step(2);
    const int64_t lost = LostHP(*enemy);
    bullet->DisposeAll();
    enemy->DisposeAll();
    return lost;
  };
  constexpr int rowAttack = 50;
  const int64_t far = lostAt(2.5_fp);
  EXPECT_GT(far, 0);
  EXPECT_EQ(lostAt(1.5_fp), far + rowAttack);      // within 2 m
  EXPECT_EQ(lostAt(0.5_fp), far + 2 * rowAttack);  // within 1 m
}

}  // namespace
