// The attributes of a fighter (attack, maximum HP, speeds, chances), and the classes of their values. Tables change
// them by key: "Attack + 30" adds 30, "CritRate% + 12.5" adds 1250. Percentages and ratios are in ten-thousandths:
// 10000 is the whole.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "platform/fixed.h"
#include "platform/object.h"

struct GoodData;

// a / b, rounded like the division of two FP, for products a that are too long for an FP.
constexpr FP Quotient(Int128 a, int64_t b) {
  const UInt128 divisor = Magnitude(b), quotient = ((UInt128(a < 0 ? -a : a) << 32) + divisor / 2) / divisor;
  return FP::FromRaw(int64_t((a < 0) != (b < 0) ? -quotient : quotient));
}

// A whole number: count × (1 + percent), floored. The percent is in ten-thousandths.
class ValueBase {
 public:
  ValueBase() = default;
  explicit ValueBase(int64_t count, int64_t percent = 0);
  int64_t Value() const { return value; }
  int64_t ValueCount() const { return mValueCount; }
  void ResetValueCount(int64_t count);  // the percent becomes 0
  void AddValueCount(int64_t more);
  void AddValuePercent(int64_t more);

  // --- nothing here calls this
  bool Enable() const { return value > 0; }

 protected:
  void UpdateValue();
  int64_t value = 0, mValueCount = 0, mValuePercent = 0;
};

class ValueTime : public ValueBase {  // ms
 public:
  using ValueBase::ValueBase;
  FP Seconds() const;
};

// A ratio, such as a chance or a bonus. Usually it has only a percent: +2000 and +3000 make 0.5. If it has a count,
// too, the percent scales the count: 2000 and +5000 make 0.3. Both are in ten-thousandths.
class ValueFPBase {
 public:
  ValueFPBase() = default;
  ValueFPBase(int64_t count, int64_t percent);
  FP Value() const { return value; }
  int64_t ValuePercent() const { return mValuePercent; }
  int64_t ValueLong() const;  // Value() in ten-thousandths
  void ResetValue(int64_t count, int64_t percent);
  void ResetValuePercent(int64_t percent);  // the count becomes 0
  void AddValueCount(int64_t more);
  void AddValuePercent(int64_t more);

  // --- nothing here calls this
  void ResetValueCount(int64_t count);  // the percent becomes 0

 private:
  void UpdateValue();
  FP value;
  int64_t mValueCount = 0, mValuePercent = 0;  // count 0: there is only a percent
};

// A factor, 1 at first. +2000 multiplies it by 1.2, and -2000 divides it by 1.2 again.
class ValueMult {
 public:
  FP Value() const;
  int64_t ValueLong() const { return mValue; }
  void AddValue(int64_t change);

 private:
  int64_t mValue = 10000;
};

// A chance that consists of independent chances: two of 20 % make 36 %. A negative value takes away a chance of the
// same size, and does nothing while there is none.
class ValueReduce {
 public:
  FP Value() const { return value; }
  void AddValue(int64_t change);

 private:
  FP value;
  std::vector<int64_t> changes;  // those that no opposite has cancelled
};

// The largest of the values that were added, or 0. A negative value takes away a value of the same size, and does
// nothing while there is none.
class ValueLargest {
 public:
  FP Value() const;
  int64_t ValueLong() const;
  void AddValue(int64_t change);

 private:
  std::vector<int64_t> changes;  // those that no opposite has cancelled
};

// A random whole number from min to max. Each call of Value() makes a random draw. While the count is 0, Value() is 0.
class ValueRange {
 public:
  int Count() const { return count; }
  int Min() const { return min; }
  int Max() const { return max; }
  int Value() const;
  void UpdateCount(int more) { count += more; }
  void UpdateMin(int more) { min += more; }
  void UpdateMax(int more) { max += more; }

  // --- nothing here calls this
  bool Enable() const { return count > 0; }

 private:
  int count = 0, min = 0, max = 0;
};

// The values without the callbacks of CAttributeBase. An assignment restores all of them exactly, unlike AttributeTo().
struct AttributeValues {
#define ATTRIBUTE(type, name) type name;
#include "battle/combat/attribute_list.inc"

  int64_t HitVampireResult = 0, KillVampireResult = 0;  // HP that the fighter gets for each hit and each kill
};

class CAttributeBase : public Object, public AttributeValues {
 public:
  static const FP NUM_TO_MULTIPLY;                   // turns ten-thousandths into a ratio
  static constexpr int64_t MAX_CUMULATE_DUR = 5000;  // ten-thousandths: charges become shorter by half at most
  static const int stunCooldownMs;                   // ms, in stuns.cpp
  static const int damageChangePerDetour;            // ten-thousandths, in damage_formulas.cpp

  // CharID is a row of the character table. -1, or no row: attack, maximum HP, HitRate and CritValue are 0.
  explicit CAttributeBase(int CharID = -1);
  void InitAttributeData(int CharID);

  // Called after a change of these attributes. "before" is the maximum before the change, "value" the amount added.
  std::function<void()> OnMoveSpeedUpdate;
  std::function<void(int64_t before)> OnHPUpdate, OnMPMaxUpdate;
  std::function<void(int64_t value)> OnAddCurrentShield, OnAddMaxShield, OnMpCostUpdate;

  // --- by key (attribute_keys.cpp). Excute applies a change
  bool Excute(std::string_view type, int64_t value);  // "Attack", 30. false: unknown key
  bool Excute(const GoodData& goodData);
  bool Excute(std::string_view goodsString);  // "Attack + 30"

  bool isFragile = false;     // has 1 HP in its row, so that any hit kills it. This maximum never changes
  int64_t GetHPBase() const;  // the maximum HP
  int64_t GetMPBase() const;  // the maximum energy
  void UpdateLifeSteal();     // HitVampireResult and KillVampireResult. All other values are always up to date

  // Copies the current values, except for a few (notCopied in attributes.cpp). A count and its percent become a single
  // number.
  void AttributeTo(CAttributeBase& target) const;
  // Such a copy, for a bullet that has left its shooter. All bullets until the next change of this set share one copy,
  // so a bullet has to make its own copy before it changes anything.
  Ref<CAttributeBase> Snapshot(int CharID);

  // --- nothing here calls these
  void Reborn_Refresh_Count(int usecount) { RebornCount.AddValueCount(-usecount), snapshot = nullptr; }
  bool GetCanReborn();     // uses up one of RebornCount's revivals. false: none left
  void DebugAttr() const;  // logs speed and attack

 private:
  Ref<CAttributeBase> snapshot;  // null: none since the last change
  int snapshotCharID = -1;       // its CharID
};
