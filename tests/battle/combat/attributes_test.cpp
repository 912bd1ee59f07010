// The attributes of a fighter, and the keys that change them. Percentages are in ten-thousandths: 2500 is 25 %.
#include "battle/combat/attributes.h"

#include <gtest/gtest.h>

#include <optional>

#include "battle/combat/hero_attribute.h"
#include "support/percent.h"

namespace {

constexpr double tolerance = 1e-6;

double AsDouble(const auto& attribute) { return double(attribute.Value().raw) / 0x1p32; }

TEST(AttributesTest, WholeNumbersAreFlooredAfterTheirPercentage) {
  EXPECT_EQ(ValueBase(100, 2500).Value(), 125);
  EXPECT_EQ(ValueBase(100, -10000).Value(), 0);
  EXPECT_EQ(ValueBase(-100).Value(), -101);  // a ten-thousandth is inexact, and the floor of -100.00001 is -101
  EXPECT_EQ(ValueBase(300000).Value(), 300000);
  EXPECT_EQ(ValueTime(3000).Seconds(), 3);
}

TEST(AttributesTest, PercentagesAddUpUnlessThereIsACountToScale) {
  ValueFPBase ratio;
  ratio.AddValuePercent(2000);
  ratio.AddValuePercent(3000);
  EXPECT_EQ(ratio.ValueLong(), 5000);
  EXPECT_NEAR(AsDouble(ratio), 0.5, tolerance);

  ratio.ResetValueCount(2000);
  ratio.AddValuePercent(5000);
  EXPECT_EQ(ratio.Value(), FP(3) / 10);  // 0.2, and 50 % more
  ratio.ResetValue(100000, 250000);
  EXPECT_EQ(ratio.Value(), 260);  // 10, and 25 times more
}

TEST(AttributesTest, ANegativeChangeTakesAFactorOrChanceBack) {
  ValueMult factor;
  factor.AddValue(2000);
  EXPECT_EQ(factor.ValueLong(), 12000);
  factor.AddValue(-2000);
  EXPECT_EQ(factor.ValueLong(), 9999);  // 10000, but for rounding

  ValueReduce chance;
  chance.AddValue(2000);
  chance.AddValue(5000);
  EXPECT_NEAR(AsDouble(chance), 0.6, tolerance);  // 1 - 0.8 × 0.5
  chance.AddValue(-3000);                         // was never added
  EXPECT_NEAR(AsDouble(chance), 0.6, tolerance);
  chance.AddValue(-5000);
  EXPECT_NEAR(AsDouble(chance), 0.2, tolerance);
}

TEST(AttributesTest, SpecialKeysHaveTheirOwnRules) {
  CAttributeBase set;
  EXPECT_EQ(set.HitRate.ValueLong(), 0);  // without a character
  EXPECT_EQ(set.WeaponSlotNum.Value(), 2);

  // Only the largest value counts. A negative one removes the value of that size.
  set.Excute("KillMonsterLessHP%", 10 * percent);
  set.Excute("KillMonsterLessHP%", 5 * percent);
  set.Excute("KillMonsterLessHP%", -10 * percent);
  EXPECT_EQ(set.KillMonsterLessHP.ValueLong(), 500);

  set.Excute("CumulateDur_Minus%", 30 * percent);
  set.Excute("CumulateDur_Minus%", 30 * percent);
  set.Excute("CumulateDur_Minus%", -30 * percent);
  EXPECT_NEAR(AsDouble(set.CumulateDur_MinusPercent), 0.3, tolerance);

  EXPECT_TRUE(set.Excute("TrapHit%", 10 * percent));   // known, but without an effect
  EXPECT_FALSE(set.Excute("trapHit%", 10 * percent));  // unknown
  EXPECT_FALSE(set.Excute("", 1));
}

TEST(AttributesTest, ANewHpMaximumIsReportedWithTheOldOne) {
  CAttributeBase set;
  std::optional<int64_t> before;
  set.OnHPUpdate = [&](int64_t value) { before = value; };
  set.Excute("HPMax", 200);
  set.Excute("HPMax", 100);
  EXPECT_EQ(before, 200);
  set.Excute("HPMax%", 50 * percent);
  EXPECT_EQ(before, 300);
  set.Excute("HPMax", 100);
  EXPECT_EQ(before, 450);           // 300, and 50 % more
  EXPECT_EQ(set.GetHPBase(), 600);  // 400, and 50 % more

  CAttributeBase fragile;  // a maximum of 1 HP never changes
  fragile.Excute("HPMax", 1);
  EXPECT_TRUE(fragile.Excute("HPMax", 100));
  EXPECT_EQ(fragile.GetHPBase(), 1);
}

TEST(AttributesTest, LifeStealGrowsWithTheHpMaximum) {
  CAttributeBase set;
  set.Excute("HPMax", 200);
  set.Excute("HitVampire", 5);
  set.Excute("HitVampire%", 10 * percent);
  EXPECT_EQ(set.HitVampireResult, 5 + 20);  // 5 HP, and 10 % of the maximum
  set.Excute("HPMax", 100);
  EXPECT_EQ(set.HitVampireResult, 5 + 30);
}

TEST(AttributesTest, BonusesForARunAreNeitherAttributesNorCards) {
  CHeroAttribute hero;
  constexpr int noCharacter = -1;
  hero.Init(noCharacter);
  for (const char* change : {"Global_UP_EquipAll% + 10", "Global_UP_Pet% + 5", "Global_HarvestLevel + 1", "Attack + 30",
                             "LevelUp:Luck + 1"}) {
    hero.ExcuteHero(change);
  }
  EXPECT_EQ(hero.Up_Weapon.ValueLong(), 1000);  // by EquipAll
  EXPECT_EQ(hero.Up_Pet.ValueLong(), 1500);     // by EquipAll and Pet
  EXPECT_EQ(hero.Up_Hero.ValueLong(), 0);
  EXPECT_EQ(hero.attribute->AttackValue.Value(), 30);
  EXPECT_EQ(hero.levelups, std::vector<std::string>{"LevelUp:Luck + 1"});
  hero.ClearBattle();
  EXPECT_EQ(hero.Up_Pet.ValueLong(), 0);
}

TEST(AttributesTest, ACopyHasTheCurrentValuesOfMostAttributes) {
  CAttributeBase original, copy, copyOfCopy;
  original.Excute("Attack", 30);
  original.Excute("Defence%", 50 * percent);
  original.Excute("CritRate%", 12.5 * percent);
  original.Excute("TrapHittedReduce%", 20 * percent);
  original.Excute("AttackModify%", 10 * percent);
  original.Excute("MissRate%", 20 * percent);
  original.Excute("BulletForward", 2);
  original.AttributeTo(copy);
  copy.AttributeTo(copyOfCopy);
  EXPECT_EQ(copyOfCopy.AttackValue.Value(), 30);
  EXPECT_EQ(copyOfCopy.CritRatePercent.ValueLong(), 1250);
  EXPECT_EQ(copyOfCopy.TrapDef.ValueLong(), 2000);
  EXPECT_EQ(copyOfCopy.AttackModify.ValueLong(), 11000);
  EXPECT_EQ(copyOfCopy.Bullet_Forward.Value(), 1);  // isn't copied

  copy.Excute("MissRate%", -20 * percent);
  EXPECT_NEAR(AsDouble(original.MissRate), 0.2, tolerance);
  copyOfCopy.Excute("TrapHittedReduce%", 50 * percent);
  EXPECT_NEAR(AsDouble(copyOfCopy.TrapDef), 0.3, tolerance);  // 0.2, and 50 % more: the copy has it as a count
}

}  // namespace
