// The attributes of a fighter, and the keys that change them. Percentages are in ten-thousandths: 25 * percent is 2500.
#include "battle/combat/attributes.h"

#include <gtest/gtest.h>

#include <optional>

#include "battle/combat/hero_attribute.h"
#include "support/config.h"
#include "support/percent.h"

namespace {

constexpr double tolerance = 1e-6;

double AsDouble(const auto& attribute) { return double(attribute.Value().raw) / 0x1p32; }

TEST(AttributesTest, WholeNumbersAreFlooredAfterTheirPercentage) {
  EXPECT_EQ(ValueBase(100, 25 * percent).Value(), 125);
  EXPECT_EQ(ValueBase(100, -100 * percent).Value(), 0);
  EXPECT_EQ(ValueBase(300000).Value(), 300000);
  // A ten-thousandth is inexact, and the floor of -100.00001 is -101. This stays so: all devices of a team must agree.
  EXPECT_EQ(ValueBase(-100).Value(), -101);
}

TEST(AttributesTest, TimesAreInMilliseconds) { EXPECT_EQ(ValueTime(3000).Seconds(), 3); }

// A ratio has a count and a percentage. Without a count, the percentage is the ratio.
TEST(AttributesTest, PercentagesAddUpUnlessThereIsACountToScale) {
  ValueFPBase ratio;
  ratio.AddValuePercent(20 * percent);
  ratio.AddValuePercent(30 * percent);
  EXPECT_EQ(ratio.ValueLong(), 50 * percent);
  EXPECT_NEAR(AsDouble(ratio), 0.5, tolerance);

  ratio.ResetValueCount(20 * percent);
  ratio.AddValuePercent(50 * percent);
  EXPECT_EQ(ratio.Value(), FP(3) / 10);  // 0.2, and 50 % more
  ratio.ResetValue(1000 * percent, 2500 * percent);
  EXPECT_EQ(ratio.Value(), 260);  // 10, and 25 times more
}

TEST(AttributesTest, ANegativeChangeTakesAFactorBack) {
  ValueMult factor;
  factor.AddValue(20 * percent);
  EXPECT_EQ(factor.ValueLong(), 120 * percent);
  factor.AddValue(-20 * percent);
  EXPECT_EQ(factor.ValueLong(), 100 * percent - 1);  // a rounding error
}

TEST(AttributesTest, ChancesOfSeveralSourcesAreCombined) {
  ValueReduce chance;
  chance.AddValue(20 * percent);
  chance.AddValue(50 * percent);
  EXPECT_NEAR(AsDouble(chance), 0.6, tolerance);  // 1 - 0.8 × 0.5
  chance.AddValue(-30 * percent);                 // no source has given this
  EXPECT_NEAR(AsDouble(chance), 0.6, tolerance);
  chance.AddValue(-50 * percent);
  EXPECT_NEAR(AsDouble(chance), 0.2, tolerance);
}

// A debuff ends by the opposite change.
TEST(AttributesTest, ADebuffWithoutAValueToTakeAwayLeavesNothingBehind) {
  for (const char* const key : {"MissRate%", "KillMonsterLessHP%"}) {
    CAttributeBase set;
    const auto value = [&] { return AsDouble(set.MissRate) + AsDouble(set.KillMonsterLessHP); };
    set.Excute(key, -20 * percent);
    EXPECT_EQ(value(), 0) << key;
    set.Excute(key, 20 * percent);  // a talent, while the debuff lasts
    EXPECT_EQ(value(), 0) << key;
    set.Excute(key, 20 * percent);  // the debuff ends
    EXPECT_NEAR(value(), 0.2, tolerance) << key;
    set.Excute(key, -20 * percent);
    EXPECT_EQ(value(), 0) << key;
  }
}

TEST(AttributesTest, ASetWithoutACharacterHasNoHitRateAndTwoWeaponSlots) {
  const CAttributeBase set;
  EXPECT_EQ(set.HitRate.ValueLong(), 0);
  EXPECT_EQ(set.WeaponSlotNum.Value(), 2);
}

TEST(AttributesTest, OnlyTheLargestValueCountsForKillsAtOnce) {
  CAttributeBase set;
  set.Excute("KillMonsterLessHP%", 10 * percent);
  set.Excute("KillMonsterLessHP%", 5 * percent);
  EXPECT_EQ(set.KillMonsterLessHP.ValueLong(), 10 * percent);
  set.Excute("KillMonsterLessHP%", -10 * percent);  // removes the value of that size
  EXPECT_EQ(set.KillMonsterLessHP.ValueLong(), 5 * percent);
}

TEST(AttributesTest, AllValuesCountForShorterCharges) {
  CAttributeBase set;
  set.Excute("CumulateDur_Minus%", 30 * percent);
  set.Excute("CumulateDur_Minus%", 30 * percent);
  EXPECT_NEAR(AsDouble(set.CumulateDur_MinusPercent), 0.6, tolerance);
  set.Excute("CumulateDur_Minus%", -30 * percent);
  EXPECT_NEAR(AsDouble(set.CumulateDur_MinusPercent), 0.3, tolerance);
}

TEST(AttributesTest, UnknownKeysAreRefused) {
  CAttributeBase set;
  EXPECT_FALSE(set.Excute("trapHit%", 10 * percent));
  EXPECT_FALSE(set.Excute("", 1));
  EXPECT_TRUE(set.Excute("TrapHit%", 10 * percent));  // has no effect, but the game's data may have it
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
}

// Some monsters have 1 HP so that any hit kills them.
TEST(AttributesTest, TheMaximumOfAMonsterWithASingleHpNeverChanges) {
  constexpr int fragileMonster = 7, otherMonster = 8;
  LoadConfig("[Character_Char]\niID iHP\n7 1\n8 2\n");
  CAttributeBase fragile(fragileMonster), other(otherMonster);
  for (CAttributeBase* const set : {&fragile, &other}) {
    EXPECT_TRUE(set->Excute("HPMax", -1));
    EXPECT_TRUE(set->Excute("HPMax", 100));
    EXPECT_TRUE(set->Excute("HPMax%", 100 * percent));
  }
  EXPECT_EQ(fragile.GetHPBase(), 1);
  EXPECT_EQ(other.GetHPBase(), 202);  // 2 - 1 + 100, and as much again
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

TEST(AttributesTest, BonusesForARunAreNoAttributes) {
  CHeroAttribute hero;
  constexpr int noCharacter = -1;
  hero.Init(noCharacter);
  for (const char* change : {"Global_UP_EquipAll% + 10", "Global_UP_Pet% + 5", "Attack + 30", "LevelUp:Luck + 1"}) {
    hero.ExcuteHero(change);
  }
  EXPECT_EQ(hero.Up_Weapon.ValueLong(), 10 * percent);  // "EquipAll" are weapons, armour, ornaments and pets
  EXPECT_EQ(hero.Up_Pet.ValueLong(), 15 * percent);
  EXPECT_EQ(hero.Up_Hero.ValueLong(), 0);
  EXPECT_EQ(hero.attribute->AttackValue.Value(), 30);
  EXPECT_EQ(hero.levelups, std::vector<std::string>{"LevelUp:Luck + 1"});
  hero.ClearBattle();
  EXPECT_EQ(hero.Up_Pet.ValueLong(), 0);
}

// Bullets get such a copy of their shooter's attributes.
TEST(AttributesTest, ACopyHasTheCurrentValuesOfMostAttributes) {
  CAttributeBase original, copy, copyOfCopy;
  original.Excute("Attack", 30);
  original.Excute("Defence", 10);
  original.Excute("CritRate%", 12.5 * percent);
  original.Excute("TrapHittedReduce%", 20 * percent);
  original.Excute("AttackModify%", 10 * percent);
  original.Excute("MissRate%", 20 * percent);
  original.Excute("BulletForward", 2);
  original.AttributeTo(copy);
  copy.AttributeTo(copyOfCopy);
  EXPECT_EQ(copyOfCopy.AttackValue.Value(), 30);
  EXPECT_EQ(copyOfCopy.DefenceValue.Value(), 10);
  EXPECT_EQ(copyOfCopy.CritRatePercent.ValueLong(), 1250);
  EXPECT_NEAR(AsDouble(copyOfCopy.MissRate), 0.2, tolerance);
  EXPECT_EQ(copyOfCopy.TrapDef.ValueLong(), 20 * percent);
  EXPECT_EQ(copyOfCopy.AttackModify.ValueLong(), 110 * percent);
  EXPECT_EQ(copyOfCopy.Bullet_Forward.Value(), 1);  // more bullets for a shot: isn't copied

  copy.Excute("MissRate%", -20 * percent);
  EXPECT_NEAR(AsDouble(original.MissRate), 0.2, tolerance);
  copyOfCopy.Excute("TrapHittedReduce%", 50 * percent);
  EXPECT_EQ(copyOfCopy.TrapDef.ValueLong(), 70 * percent);  // percentages still add up
}

}  // namespace
