// The set of named numbers that a fighter has, changed by key and value: "Attack" + 30, "CritRate%" + 1250.
// A percentage is counted in ten-thousandths.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "platform/fixed.h"
#include "platform/object.h"

struct GoodData;

// A division like that of two numbers, for products that have no place in one.
constexpr FP Quotient(Int128 a, int64_t b) {
  const UInt128 divisor = Magnitude(b), quotient = ((UInt128(a < 0 ? -a : a) << 32) + divisor / 2) / divisor;
  return FP::FromRaw(int64_t((a < 0) != (b < 0) ? -quotient : quotient));
}

// A whole number: its count, raised by a percentage.
class ValueBase {
 public:
  ValueBase() = default;
  explicit ValueBase(int64_t count, int64_t percent = 0);
  int64_t Value() const { return value; }
  int64_t ValueCount() const { return mValueCount; }
  bool Enable() const { return value > 0; }
  void ResetValueCount(int64_t count);
  void AddValueCount(int64_t n);
  void AddValuePercent(int64_t p);

 protected:
  void UpdateValue();
  int64_t value = 0, mValueCount = 0, mValuePercent = 0;
};

// Milliseconds.
class ValueTime : public ValueBase {
 public:
  using ValueBase::ValueBase;
  FP Seconds() const;
};

// A ratio. Percentages alone add up; one that holds a count is multiplied by them.
class ValueFPBase {
 public:
  ValueFPBase() = default;
  ValueFPBase(int64_t count, int64_t percent);
  FP Value() const { return value; }
  int64_t ValuePercent() const { return mValuePercent; }
  int64_t ValueLong() const;
  void ResetValueCount(int64_t c);
  void ResetValue(int64_t c, int64_t p);
  void ResetValuePercent(int64_t p);
  void AddValueCount(int64_t n);
  void AddValuePercent(int64_t p);

 private:
  void UpdateValue();
  FP value;
  int64_t mValueCountInit = 0, mValueCount = 0, mValuePercent = 0;
};

// A factor: each change multiplies it, its negative divides again.
class ValueMult {
 public:
  FP Value() const;
  int64_t ValueLong() const { return mValue; }
  void InitValue(int64_t v) { mValue = v; }
  void UpdateValue(int64_t v);

 private:
  int64_t mValue = 10000;
};

// Chances that are drawn one after the other: two of 20 % make 36 %.
class ValueReduce {
 public:
  FP Value() const { return value; }
  void UpdateValue(int64_t v);
  void InitValue(const ValueReduce& other) { *this = other; }

 private:
  FP value;
  std::vector<int64_t> mList;
};

// Of several that are held only the largest counts.
class ValueLargest {
 public:
  FP Value() const;
  int64_t ValueLong() const;
  void UpdateValue(int64_t v);  // its negative lets it go again

 private:
  std::vector<int64_t> mList;
};

// A count that is drawn anew at each reading.
class ValueRange {
 public:
  bool Enable() const { return count > 0; }
  int Count() const { return count; }
  int Min() const { return min; }
  int Max() const { return max; }
  int Value() const;  // draws from the battle's random numbers
  void UpdateCount(int n) { count += n; }
  void UpdateMin(int n) { min += n; }
  void UpdateMax(int n) { max += n; }

 private:
  int count = 0, min = 0, max = 0;
};

// The numbers alone: a copy of them is the same in everything.
struct AttributeValues {
#define ATTRIBUTE(type, name) type name;
#include "battle/combat/attribute_list.inc"

  int64_t HitVampireResult = 0, KillVampireResult = 0;  // HP for each hit and each kill
};

class CAttributeBase : public Object, public AttributeValues {
 public:
  static const FP NUM_TO_MULTIPLY;  // a ten-thousandth
  static constexpr int64_t MAX_CUMULATE_DUR = 5000;
  static const int restBetweenStuns;  // stuns.cpp
  static const int lostByDetour;      // damage_formulas.cpp

  explicit CAttributeBase(int CharID = -1);
  void InitAttributeData(int CharID);

  // What else must follow a change.
  std::function<void()> OnMoveSpeedUpdate;
  std::function<void(int64_t before)> OnHPUpdate, OnMPMaxUpdate;
  std::function<void(int64_t value)> OnAddCurrentShield, OnMpCostUpdate;

  // --- by key (attribute_keys.cpp)
  bool Excute(std::string_view type, int64_t value);  // false for an unknown key
  bool Excute(const GoodData& goodData);
  bool Excute(std::string_view goodsString);

  int64_t GetHPBase() const;
  void UpdateHitVampireResult();
  void UpdateKillVampireResult();
  void UpdateValueAll();                           // both: everything else follows its changes at once
  void AttributeTo(CAttributeBase& target) const;  // the values as they are now, without their history
  // The same in a set of its own, for whatever leaves its owner. All who ask before the next change share one: who
  // changes it makes a copy first.
  Ref<CAttributeBase> Snapshot(int CharID);

  // --- nothing here calls these
  void Reborn_Refresh_Count(int usecount) { RebornCount.AddValueCount(-usecount), snapshot = nullptr; }
  bool GetCanReborn();     // uses up one of his lives
  void DebugAttr() const;  // logs how fast and strong it makes its owner

 private:
  Ref<CAttributeBase> snapshot;
  int snapshotFor = -1;
};
