// The three kinds of charges. Most weapons charge while the trigger is held, some guns store shots while it is free,
// and some charge by shooting. A charge has steps, each of which takes half a second here.
#include "battle/bullet/bullet_data.h"
#include "battle/entity/animator.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/weapon/armed_hero.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

struct WeaponChargeTest : HeroWeaponsTest {
  int AddChargingGun(int steps, const TableCells& cells) {
    TableCells all{{"iCumulateGridNum", steps}, {"iCumulateEachTime", 500}};  // ms
    all.insert(all.end(), cells.begin(), cells.end());
    return AddGun(all);
  }
};

// --- while the trigger is held

TEST_F(WeaponChargeTest, ALongerChargeMakesTheShotStronger) {
  Pick(AddChargingGun(3, {{"iCumulate", 1},
                          {"iAttackAddMaxTime", 2000},
                          // for each step: attack, and 20 % for the chance and the damage of a critical hit
                          {"iAttackAdd", 10},
                          {"iCumulateAttackAddCirt", 2000},
                          {"iCumulateAttackAddCritDamage", 200}}));
  const auto attackOfBullet = [&] { return Bullets().at(0)->DataMgr().RunningAtkData; };
  Attack();
  const auto uncharged = attackOfBullet();
  RemoveBullets();
  HoldTrigger(2s);
  EXPECT_THAT(Bullets(), IsEmpty());
  run.Step(600ms);  // the trigger is released: the shot leaves
  const auto charged = attackOfBullet();
  EXPECT_EQ(charged->GetAttack(), uncharged->GetAttack() + 3 * 10);
  EXPECT_NEAR((charged->CritRate - uncharged->CritRate).ToFloat(), 0.6, 0.001);
  EXPECT_NEAR((charged->CritFac - uncharged->CritFac).ToFloat(), 0.6, 0.001);
}

TEST_F(WeaponChargeTest, AChargeCanMakeTheBulletLarger) {
  Pick(AddChargingGun(3, {{"iCumulate", 1}, {"iScaleCumulateInit", 800}, {"iScaleByCumulate", 1000}}));  // thousandths
  const auto sizeAfterCharge = [&](Duration time) {
    run.Take<LMEvent_ViewSetScale>();
    HoldTrigger(time);
    run.Step(600ms);  // the trigger is released: the shot leaves
    return run.Take<LMEvent_ViewSetScale>().at(0).Scale.ToFloat();
  };
  EXPECT_NEAR(sizeAfterCharge(750ms), 0.8 + 0.5, 0.1);  // half of a charge. The hero needs a moment to begin
  EXPECT_NEAR(sizeAfterCharge(2s), 0.8 + 1, 0.001);
}

TEST_F(WeaponChargeTest, AGunCanNeedALeastChargeForItsShot) {
  Pick(AddChargingGun(3, {{"iCumulate", 1}, {"iCumulateAttackMinTime", 600}}));  // ms
  for (const auto& [time, shots] : {std::pair(400ms, 0), {800ms, 1}}) {
    HoldTrigger(time);
    run.Step(600ms);
    EXPECT_THAT(Bullets(), SizeIs(shots)) << time.count();
  }
}

// The bullets leave one after another. The player begins the next charge before the last one leaves.
TEST_F(WeaponChargeTest, EachBulletOfAVolleyHasTheChargeOfItsShot) {
  Pick(AddChargingGun(3, {{"iCumulate", 1},
                          {"iAttackAddMaxTime", 1500},
                          {"iAttackAdd", 100},
                          {"iBulletNum", 3},
                          {"iBulletInterval", 100}}));
  HoldTrigger(2s);
  const int64_t uncharged = AttackValue();
  run.Step(2);
  HoldTrigger(2s);
  const auto attacks = [&] {
    std::vector<int64_t> values;
    for (const auto& bullet : Bullets()) values.push_back(bullet->DataMgr().RunningAtkData->GetAttack() - uncharged);
    return values;
  };
  EXPECT_THAT(attacks(), ElementsAre(310, 310, 310));  // the bullet's own 10, and 100 for each step
  run.Step(600ms);
  EXPECT_THAT(attacks(), testing::AllOf(SizeIs(6), testing::Each(310)));
  RemoveBullets();
  Attack();  // without a charge
  run.Step(200ms);
  EXPECT_THAT(attacks(), ElementsAre(10, 10, 10));
}

TEST_F(WeaponChargeTest, AnAttackHasItsFullChargeHoweverThePlayerReleasesFire) {
  constexpr int axe = 98001;
  const TableCells cells{{"iCumulate", 1},
                         {"iCumulateGridNum", 3},
                         {"iCumulateEachTime", 500},
                         {"iAttackAdd", 10},  // for each step
                         {"iAttackAddMaxTime", 2000}};
  AddToSampleGame(MeleeRow(axe, cells));
  for (const int weapon : {AddGun(cells), axe}) {
    enum class Afterwards { Waits, PressesAgain };
    const auto damage = [&](TSVector2 stick, Afterwards then) {
      const auto enemy = AddTarget({0, 0, 1.5_fp});
      Pick(weapon);
      run.stick = stick;
      HoldTrigger(1.6s);
      run.stick = {};
      then == Afterwards::Waits ? run.Step(2s) : HoldTrigger(2s);  // the second press is held, so it only charges
      const int64_t lost = LostHP(*enemy);
      enemy->RemoveFromWorld();
      Weapons().DestroyAllWeapon();
      Hero().SetPosition(middle);
      return lost;
    };
    SCOPED_TRACE(weapon);
    constexpr TSVector2 stands, walksToEnemy{0, 1};
    const int64_t usual = damage(stands, Afterwards::Waits);
    EXPECT_GT(usual, 0);
    EXPECT_EQ(damage(walksToEnemy, Afterwards::Waits), usual) << "he releases the stick and fire at once";
    EXPECT_EQ(damage(stands, Afterwards::PressesAgain), usual)
        << "no logic frame lies between the release and the next press";
  }
}

TEST_F(WeaponChargeTest, TheBonusGrowsWithTimeUntilTheLastStep) {
  constexpr int axe = 98001;
  AddToSampleGame(MeleeRow(
      axe, {{"iCumulateGridNum", 3}, {"iCumulateEachTime", 500}, {"iAttackAdd", 10}, {"iAttackAddMaxTime", 2000}}));
  const CarriedWeapon& weapon = Pick(axe);
  EXPECT_EQ(weapon.GetAttackAddByTime(-1), 0);
  EXPECT_EQ(weapon.GetAttackAddByTime(1.2_fpf), 24);  // 2.4 steps
  EXPECT_EQ(weapon.GetAttackAddByTime(3), 30);
  EXPECT_EQ(weapon.GetCumulateClipLen("AttackEnd"), 0);  // only guns have this clip
}

TEST_F(WeaponChargeTest, TheHeroCanShortenHisChargesByHalfAtMost) {
  const CarriedWeapon& weapon = Pick(AddChargingGun(3, {{"iCumulate", 1}}));
  ChangeAttribute(Hero(), "CumulateDur_Minus%", 20 * percent);
  EXPECT_NEAR(weapon.GetCumulateEachTime().ToFloat(), 0.5 * 0.8, 0.001);
  ChangeAttribute(Hero(), "CumulateDur_Minus%", 60 * percent);
  EXPECT_EQ(weapon.GetCumulateEachTime(), 0.25_fp);
}

TEST_F(WeaponChargeTest, ADamagingAreaHurtsOneEnemyAfterAnother) {
  Pick(AddGun({{"iWeaponAttackAIType", WeaponAttackAIType::AttackAI_Auto_Collider},
               {"sWeaponAttackAIExtraParam", "0|0|4000001"}}));  // the third number is the area's effect
  run.Step();
  // AddTarget() runs three frames, and the area hurts the new enemy in them.
  for (const int enemy : {1, 2}) EXPECT_GT(LostHP(*AddTarget({0, 0, 1})), 0) << enemy;
}

TEST_F(WeaponChargeTest, AChargeAndADamagingAreaEndWithTheirWeapon) {
  const int64_t uncharged = AttackValue();
  Pick(AddChargingGun(3, {{"iCumulate", 1},
                          {"sXuliAttr", "Attack + 7"},  // while it charges
                          {"iWeaponAttackAIType", WeaponAttackAIType::AttackAI_Auto_Collider},
                          {"sWeaponAttackAIExtraParam", "0|0|4000001"}}));  // the third number is the area's effect
  ASSERT_THAT(MainWeapon().hurtingAreas, SizeIs(1));
  const auto area = MainWeapon().hurtingAreas[0];
  HoldTrigger(600ms);
  const AniFSMMachine_entity& machine = *Hero().AnimComp->AniFSMMachine;
  ASSERT_TRUE(machine.IsCumulating());
  EXPECT_EQ(AttackValue(), uncharged + 7);
  Weapons().DestroyMainWeapon(middle);
  EXPECT_EQ(machine.CurStateName(), "Idle");
  EXPECT_EQ(AttackValue(), uncharged);
  run.Step(2);
  EXPECT_TRUE(area->IsDisposed());
}

// Some weapons make their hero stronger while they charge, or the longer they fire. If he also got the HP that they add
// to his maximum, each attack would heal him.
TEST_F(WeaponChargeTest, AnAttackThatRaisesTheMaximumHpDoesNotHeal) {
  const int64_t maxHP = Hero().HPMaxValue();
  const int charging = AddChargingGun(3, {{"iCumulate", 1}, {"sXuliAttr", "HPMax + 100"}});
  const int growing =
      AddGun({{"sAddAttrPerSec", "HPMax + 100"}, {"iAddAttrInterval", 300}, {"iAddAttrMaxTime", 2000}});  // ms
  for (const int gun : {charging, growing}) {
    SCOPED_TRACE(gun);
    Pick(gun);
    Hero().SetHPValue(60);
    HoldTrigger(1s);
    EXPECT_GT(Hero().HPMaxValue(), maxHP);
    run.Step(2s);  // without the trigger, the attack and its bonus end
    EXPECT_EQ(Hero().HPMaxValue(), maxHP);
    EXPECT_EQ(Hero().HPValue(), 60);
  }
}

// Some skills charge by themselves, without a trigger, in the time that the hero's weapon needs for its charge.
TEST_F(WeaponChargeTest, ASkillChargesInTheChargeTimeOfTheWeapon) {
  const auto full = Make<EventCount>(Hero(), EntityEvent::CumulateFull);
  constexpr bool charges = true;
  Weapons().SetSpellCharge(Pick(AddChargingGun(3, {})), charges);
  run.Step(1.4s);
  EXPECT_EQ(full->count, 0);
  run.Step(200ms);
  EXPECT_EQ(full->count, 1);
}

// --- stored shots

struct StoredShotsTest : WeaponChargeTest {
  const int gauge = AddChargingGun(
      4, {{"iAttackType", WeaponRemoteAttackType::CumulateBulletNotAttack_OnceOne}, {"sExtraParam", glow}});
  static constexpr int glow = 4000214;  // the effect of a gun that has stored all shots
};

TEST_F(StoredShotsTest, AGunStoresShotsWhileTheTriggerIsFree) {
  Pick(gauge);
  Attack();  // it has one shot at first
  EXPECT_THAT(Bullets(), SizeIs(1));
  Attack();
  EXPECT_THAT(Bullets(), SizeIs(1)) << "no shot is stored";
  run.Step(1.1s);
  EXPECT_EQ(MainWeapon().CumulateVal, 2);
  run.Step(3s);
  EXPECT_EQ(MainWeapon().CumulateVal, 4);
}

TEST_F(StoredShotsTest, TheBarBeginsWithTheFirstShotAndFillsWithTheOthers) {
  const int salvo =  // fires all stored shots together, and gets one in each second
      AddGun(
          {{"iAttackType", WeaponRemoteAttackType::CumulateBulletNotAttack}, {"iAttackSpeed", 500}, {"iBulletNum", 4}});
  Pick(AddGun());
  for (const int gun : {gauge, salvo}) {
    for (int times = 0; times < 2; ++times) {  // he picks the gun up, puts it away, and takes it again
      run.Step();
      run.Take<LMEvent_CumulateStateChange>();
      times == 0 ? void(Pick(gun)) : Weapons().ChangeWeapon();
      EXPECT_EQ(MainWeapon().CumulateVal, 1);
      run.Step();
      const auto bar = run.Take<LMEvent_CumulateStateChange>();
      ASSERT_THAT(bar, SizeIs(1));
      EXPECT_TRUE(bar[0].IsShow);
      EXPECT_EQ(bar[0].CurGridNum, 1);
      EXPECT_EQ(bar[0].GridNum, 4);
      EXPECT_NEAR(bar[0].EachTime.ToFloat(), gun == gauge ? 0.5 : 1, 0.001);
      Weapons().ChangeWeapon();
    }
  }
}

TEST_F(StoredShotsTest, TheMainGunAndASecondaryOneNeedTheirOwnStoredShots) {
  const int secondary = AddChargingGun(4, {{"iAttackType", WeaponRemoteAttackType::CumulateBulletNotAttack_OnceOne},
                                           {"sBulletID", otherShot},
                                           {"iWeaponAttackAIType", WeaponAttackAIType::AttackAI_Trigger_FollowAttack}});
  const int bringer = AddGun({{"iSecondaryWeaponID", secondary}}), plain = AddGun();
  const struct {
    int main;
    std::vector<int> fired;  // by two presses in a row. A gun that stores shots begins with one
  } cases[] = {{plain, {shot, shot, otherShot}}, {gauge, {shot, otherShot}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.main);
    Weapons().DestroyAllWeapon();
    Pick(bringer);
    Pick(c.main);
    const int64_t energy = Energy();
    for (int press = 0; press < 2; ++press) {
      HoldTrigger(7);  // 0.46 s: the guns cool down
      run.Step(3);
    }
    std::vector<int> fired;
    for (const auto& bullet : Bullets()) fired.push_back(bullet->IDType);
    EXPECT_THAT(fired, testing::UnorderedElementsAreArray(c.fired));
    EXPECT_EQ(energy - Energy(), std::ssize(c.fired));  // each shot costs 1
    RemoveBullets();
  }
}

TEST_F(StoredShotsTest, ASecondaryGunGlowsOnceWhenItIsFull) {
  const int bringer = AddGun({{"iSecondaryWeaponID", gauge}}), main = AddGun(), next = AddGun();
  Pick(bringer);
  Pick(main);
  run.Step(2s);
  const CarriedWeapon& secondary = *Weapons().SecondWeaponDatas.at(0);
  const auto firstGlow = secondary.chargeEffect;
  ASSERT_TRUE(firstGlow);
  Pick(next);  // in place of the main weapon. The secondary one begins to store shots again
  run.Step(2s);
  EXPECT_TRUE(firstGlow->IsDisposed());
  EXPECT_FALSE(secondary.chargeEffect->IsDisposed());
}

// --- charging by shooting

TEST_F(WeaponChargeTest, AGunThatChargesByShootingFiresASpecialBullet) {
  // One bullet for each shot, and another one for the third.
  const std::string pattern = Format("1|3|{0}", otherShot);
  CarriedWeapon& weapon = Pick(AddChargingGun(
      3, {{"iAttackType", WeaponRemoteAttackType::CummulateBulletAttack}, {"sExtraAttackParam", pattern}}));
  std::vector<int> charges{weapon.CumulateVal}, fired;
  for (int i = 0; i < 4; ++i) {
    RemoveBullets();
    Attack();
    run.Step();  // only the special bullet leaves at once
    fired.push_back(Bullets().at(0)->IDType);
    charges.push_back(weapon.CumulateVal);
  }
  EXPECT_THAT(fired, ElementsAre(shot, shot, otherShot, shot));
  EXPECT_THAT(charges, ElementsAre(1, 2, 3, 1, 2));
}

}  // namespace
