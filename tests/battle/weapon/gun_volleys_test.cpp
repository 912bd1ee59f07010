// The patterns in which bullets leave a hero's weapon.
#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bullet_data.h"
#include "battle/weapon/armed_hero.h"
#include "config/tables.h"
#include "config/tables/weapons.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

struct GunVolleysTest : HeroWeaponsTest {
  GunVolleysTest() { ChangeAttribute(Hero(), "CritRate%", -200 * percent); }  // no critical hits
};

TEST_F(GunVolleysTest, AFanSpreadsEvenlyToBothSides) {
  Pick(AddGun({{"iBulletNum", 4}, {"iSeparate", 1}}));  // iSeparate: its fan gets the bonus BulletForSide
  Attack();
  EXPECT_THAT(Headings(), UnorderedElementsAre(-22.5, -7.5, 7.5, 22.5));  // 15 degrees apart
  RemoveBullets();
  ChangeAttribute(Hero(), "BulletForSide", 1);  // one more bullet
  Attack();
  EXPECT_THAT(Headings(), UnorderedElementsAre(-30, -15, 0, 15, 30));
}

// A fan of two or four has no bullet in its middle. With the talent for one more bullet, a bow would never hit an enemy
// who is 7 m away. But as long as both bullets hit, the fan stays as it is.
TEST_F(GunVolleysTest, AnEvenFanTurnsToADistantEnemyIfItWouldMissHim) {
  constexpr int arrow = 9900003, wideShot = 9900004;
  AddToSampleGame(SmallBulletRow(arrow, {{"iBallistic", BulletMover::eRaycast}, {"sSpeed", 1}}));
  constexpr int box = 2;
  AddToSampleGame(
      SmallBulletRow(wideShot, {{"iHurtShapeType", box}, {"sHurtShapeParam", "400|3000|400"}, {"sSpeed", 1}}));
  const auto enemy = AddTarget({0, 0, 3});  // his radius is 0.8 m
  Hero().SetAttackTarget(enemy.Get());
  ChangeAttribute(Hero(), "BulletForSide", 1);
  const struct {
    int bullet;
    int distance;
    bool isTurned;
  } cases[]{
      {shot, 7, false},      // passes him at 7 m * sin(7.5 degrees) = 0.91 m, and has a radius of 0.2 m
      {shot, 8, true},       // 1.04 m
      {wideShot, 7, false},  // is 0.4 m wide, so it reaches 0.2 m to each side, too
      {wideShot, 8, true},   // 1.04 m
      {arrow, 6, false},     // 0.78 m. Only the middle of an arrow hits
      {arrow, 7, true},      // 0.91 m
  };
  for (const auto& [bullet, distance, isTurned] : cases) {
    Weapons().DestroyAllWeapon();
    Pick(AddGun({{"iSeparate", 1}, {"sBulletID", bullet}}));
    enemy->SetPosition(middle + TSVector{0, 0, distance});
    Attack();
    EXPECT_THAT(Headings(), isTurned ? UnorderedElementsAre(0.0, 15.0) : UnorderedElementsAre(-7.5, 7.5))
        << bullet << " at " << distance;
    RemoveBullets();
  }
}

// A talent that the player may have chosen has this bonus. These guns fire in their own way, and have none of it: a
// beam, an amulet, stars, three barrels, two kinds of bombs, a ring, and a bullet for each enemy.
TEST_F(GunVolleysTest, EachOtherGunOfTheGameFiresOneBulletMoreWithTheBonusBulletForSide) {
  const std::set<int> withoutBonus{
      weapons::laser, 80025, weapons::astrolabe, 80035, weapons::lastShot, weapons::signalGun, 81105, 83022};
  const auto countBullets = [&] {
    std::set<int> bullets;  // run-time ids
    Attack();
    for (int frame = 0; frame < 4; ++frame) {  // some guns have a pause between their bullets
      run.Step();
      for (const auto& bullet : Bullets()) bullets.insert(bullet->ID);
    }
    RemoveBullets();
    return bullets.size();
  };
  for (const TWeapon_Remote& gun : CDTMgr::Instance().DT_Weapon_Remote.GetAllItems()) {
    if (withoutBonus.contains(gun.iWeaponID)) continue;
    Weapons().DestroyAllWeapon();
    Pick(gun.iWeaponID);
    const std::size_t usualBullets = countBullets();
    ChangeAttribute(Hero(), "BulletForSide", 1);
    EXPECT_EQ(countBullets(), usualBullets + 1) << gun.iWeaponID;
    ChangeAttribute(Hero(), "BulletForSide", -1);
  }
}

TEST_F(GunVolleysTest, SomeGunsRepeatEachShotWithTheBonusBulletQuickShoot) {
  ChangeAttribute(Hero(), "BulletQuickShoot", 2);
  for (const auto& [canRepeat, bullets] : {std::pair(0, 1), {1, 3}}) {
    Pick(AddGun({{"iEnableContinue", canRepeat}}));
    Attack();
    run.Step(300ms);  // 0.1 s between two shots
    EXPECT_THAT(Headings(), SizeIs(bullets));
    RemoveBullets();
  }
}

TEST_F(GunVolleysTest, AShotCanPushTheHeroBackOrForward) {
  TurnHero(90);
  for (const int push : {-50, 30}) {  // cm
    Hero().SetPosition(middle);
    Pick(AddGun({{"iFireOffset", push}}));
    Attack();
    EXPECT_NEAR((Hero().Position() - middle).x.ToFloat(), push / 100.0, 0.01);
  }
}

TEST_F(GunVolleysTest, BulletsOfSomeGunsFlyToTheHerosTarget) {
  constexpr int arrow = 9900003;
  AddToSampleGame(BulletRow(arrow, {{"iBallistic", BulletMover::eRaycast}}));
  const auto enemy = AddTarget({3, 0, 0});  // the hero looks along +z
  Hero().SetAttackTarget(enemy.Get());
  for (const int follows : {0, 1}) {
    Pick(AddGun({{"sBulletID", arrow}, {"iTraceTarget", follows}}));
    Attack();
    run.Step(600ms);
    EXPECT_EQ(LostHP(*enemy) > 0, follows);
  }
}

TEST_F(GunVolleysTest, AGunHasItsOwnChanceOfCriticalHits) {
  const auto chanceOf = [&](int gun) {
    Pick(gun);
    RemoveBullets();
    Attack();
    return Bullets().at(0)->DataMgr().RunningAtkData->CritRate.ToFloat();
  };
  EXPECT_NEAR(chanceOf(AddGun({{"iCrit", 2500}})) - chanceOf(AddGun()), 0.25, 0.001);
}

// iCostType 2: each bullet costs energy.
TEST_F(GunVolleysTest, AnAttributeCanTakeAllBulletsButTheLastOneAndItsPrice) {
  ChangeAttribute(Hero(), "BulletForSide", -2);
  for (const auto& [usualBullets, bullets] : {std::pair(1, 1), {2, 1}, {4, 2}}) {
    Weapons().DestroyAllWeapon();
    Pick(AddGun({{"iBulletNum", usualBullets}, {"iSeparate", 1}, {"iCostType", 2}, {"iAttackCost", 5}}));
    EXPECT_EQ(MainWeapon().GetMPCost(), 5 * bullets);
    Attack();
    EXPECT_THAT(Headings(), SizeIs(bullets)) << usualBullets;
    RemoveBullets();
  }
}

// The attribute adds a bullet only to guns with iSeparate 1.
TEST_F(GunVolleysTest, OnlyBulletsThatLeaveHaveAPrice) {
  ChangeAttribute(Hero(), "BulletForSide", 1);
  for (const auto& [isSeparate, bullets] : {std::pair(0, 2), {1, 3}}) {
    Pick(AddGun({{"iBulletNum", 2}, {"iSeparate", isSeparate}, {"iCostType", 2}, {"iAttackCost", 5}}));
    EXPECT_EQ(MainWeapon().GetMPCost(), 5 * bullets);
    Attack();
    EXPECT_THAT(Headings(), SizeIs(bullets));
    RemoveBullets();
  }
}

// A gun with 10 ms between its three bullets. That is less than a logic frame, so all three leave in the frame after
// the attack.
const TableCells delayedBullets{{"iBulletNum", 3}, {"iBulletInterval", 10}};

TEST_F(GunVolleysTest, AVolleyInRandomOrderFliesInOneDirection) {
  Pick(AddGun({{"iBulletNum", 3}, {"iBulletInterval", 10}, {"iRandomOrder", 1}}));
  Attack();
  run.Step();
  EXPECT_THAT(Headings(), ElementsAre(0, 0, 0));
}

// The player has paid for all bullets when he pulls the trigger.
TEST_F(GunVolleysTest, DelayedBulletsLeaveEvenIfTheWeaponIsGone) {
  Pick(AddGun(delayedBullets));
  Attack();
  Weapons().DestroyAllWeapon();
  EXPECT_THAT(Bullets(), IsEmpty());
  run.Step();
  EXPECT_THAT(Headings(), UnorderedElementsAre(-15, 0, 15));
}

TEST_F(GunVolleysTest, DelayedBulletsDontLeaveInAnotherMap) {
  Pick(AddGun(delayedBullets));
  Attack();
  ++run.Map().CurMapIndex;  // as if the next map had begun
  run.Step(3);
  EXPECT_THAT(Bullets(), IsEmpty());
}

TEST_F(GunVolleysTest, AStaffHurtsTheNearestEnemiesWithoutBullets) {
  constexpr int spark = 9900003;
  constexpr const char* damages = "3;50|1;100";  // 50 to each of three targets or more, and 100 to one or two
  AddToSampleGame(BulletRow(spark, {{"sMultipleTargetAttact", damages}}));
  const auto near = AddTarget({0, 0, 3}), far = AddTarget({0, 0, 3.5_fp}), farthest = AddTarget({0, 0, -4});
  const auto attackWith = [&](int mostTargets) {  // returns the HP that each enemy has lost
    for (const auto& enemy : {near, far, farthest}) Heal(*enemy);
    Pick(
        AddGun({{"iAttackType", WeaponRemoteAttackType::Magic}, {"sBulletID", spark}, {"iMaxAttackNum", mostTargets}}));
    Attack();
    return std::vector{LostHP(*near), LostHP(*far), LostHP(*farthest)};
  };
  EXPECT_THAT(attackWith(2), ElementsAre(100, 100, 0));
  EXPECT_THAT(attackWith(3), ElementsAre(50, 50, 50));
  EXPECT_EQ(GetMulTargetHurt(damages, 0), 0);  // without a target
  EXPECT_THAT(Bullets(), IsEmpty());
}

TEST_F(GunVolleysTest, AGunCanFireListedBulletsSideBySide) {
  Pick(AddGun({{"iAttackType", WeaponRemoteAttackType::CustomBullets},
               {"iBulletNum", 4},
               {"sExtraAttackParam", Format("{0}|{1}", shot, otherShot)}}));
  Attack();
  EXPECT_THAT(Headings(), ElementsAre(-22.5, -7.5));  // the first two of a fan of four: the list ends there
  EXPECT_EQ(Bullets()[0]->IDType, shot);
  EXPECT_EQ(Bullets()[1]->IDType, otherShot);
}

TEST_F(GunVolleysTest, AGunCanFireToAllSides) {
  Pick(AddGun({{"iAttackType", WeaponRemoteAttackType::CenterSeparateBullet}, {"iBulletNum", 4}}));
  Attack();
  EXPECT_THAT(Headings(), ElementsAre(0, 90, 180, -90));
}

// The bullets make the ground around the enemy dangerous. If he stands still, they miss him.
TEST_F(GunVolleysTest, BulletsFromTheSkyFall3MetresFromTheNearestEnemy) {
  constexpr int raindrop = 9900004;
  AddToSampleGame(BulletRow(raindrop, {{"sSpeed", 8}, {"iBallistic", BulletMover::eTrackTargetPos}}));
  const auto near = AddTarget({0, 0, 3});
  AddTarget({0, 0, -4});
  Pick(AddGun({{"iAttackType", WeaponRemoteAttackType::CallBullet}, {"iBulletNum", 3}, {"sBulletID", raindrop}}));
  Attack();
  run.Step(300ms);  // the last one leaves after 0.2 s
  ASSERT_THAT(Bullets(), SizeIs(3));
  for (const auto& bullet : Bullets()) {
    EXPECT_NEAR(bullet->MoveMgr().endPoint->DistanceTo(near->Position()).ToFloat(), 3, 0.001);
    EXPECT_GT(bullet->Position().y, 4);  // still falling
  }
}

TEST_F(GunVolleysTest, AGunThatDrawsMoreBulletsThanItHasTakesEachOfThem) {
  const int gun = AddGun({{"sBulletID", Format("{0}|{1}", shot, otherShot)}, {"iRandomBulletIDNum", 5}});
  EXPECT_THAT(Pick(gun).GetBulletIDs(), UnorderedElementsAre(shot, otherShot));
}

TEST_F(GunVolleysTest, ABulletHasTheHerosBonusForItsElement) {
  constexpr int fireball = 9900005;
  AddToSampleGame(BulletRow(fireball, {{"sArgs", "Att_Fire"}}));
  ChangeAttribute(Hero(), "Att_Fire_Add", 20);  // HP more for each hit
  ChangeAttribute(Hero(), "Att_Ice_Add", 50);
  const auto enemy = AddTarget({0, 0, 3});
  const auto hitWith100Attack = [&](int bulletID) {  // returns the HP that the enemy loses
    Heal(*enemy);
    const auto bullet = Fire(bulletID);
    bullet->DataMgr().RunningAtkData->SetAttack(100);
    bullet->TrigHurt(*enemy);
    return LostHP(*enemy);
  };
  EXPECT_EQ(hitWith100Attack(shot), 100);
  EXPECT_EQ(hitWith100Attack(fireball), 120);
}

TEST_F(GunVolleysTest, AMeleeWeaponCanThrowBulletsWithEachThirdSwing) {
  constexpr int axe = 98001;
  const std::string threeBullets = Format("{0}|3|10|3", shot);  // three, 10 degrees apart, with each third swing
  AddToSampleGame(MeleeRow(axe, {{"sExtraBulletID", threeBullets}}));
  CarriedWeapon& weapon = Pick(axe);
  EXPECT_EQ(weapon.GetBulletID(0), 0);  // only guns have bullets for each attack
  std::vector<std::size_t> flying;      // after each swing
  for (int i = 0; i < 3; ++i) {
    constexpr bool ignoreCooldown = true;
    EXPECT_TRUE(Weapons().AttackSword(&weapon, ignoreCooldown));
    flying.push_back(Bullets().size());
  }
  EXPECT_THAT(flying, ElementsAre(0, 0, 3));
  EXPECT_THAT(Headings(), UnorderedElementsAre(-10, 0, 10));
}

TEST(PhaseDataTest, ReadsOffsetsInThousandths) {
  EXPECT_EQ(PhaseData::ParseVector("100|0|-250"), (TSVector{FP(1) / 10, 0, -FP(1) / 4}));
  EXPECT_EQ(PhaseData::ParseVector("100|0"), TSVector());  // a number is missing
}

}  // namespace
