// The attributes of a fighter, and the classes of their values. Percentages and ratios are in ten-thousandths: 10000 is
// the whole.
#include "battle/combat/attributes.h"

#include <algorithm>

#include "battle/weapon/weapon_slots.h"
#include "battle/world/random_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"

// As a fixed-point number this is slightly more than 1/10000 (raw 429497 instead of 429496.73). So
// 100 with +2000 gives 120 after flooring, where a factor rounded down would give 119.
const FP CAttributeBase::NUM_TO_MULTIPLY = FP(1) / 10000;

namespace {

// count × (1 + percent), floored. The product is too long for 64 bits.
int64_t Scale(int64_t count, int64_t percent) {
  // The product still has the 32 fractional bits of raw. The shift drops them, which rounds
  // towards minus infinity: 55 with +1000 is 60.5 and becomes 60.
  return int64_t(Int128(count) * (10000 + percent) * CAttributeBase::NUM_TO_MULTIPLY.raw >> 32);
}

template <std::size_t n>
constexpr bool IsOneOf(std::string_view name, const std::string_view (&names)[n]) {
  for (const std::string_view other : names) {
    if (other == name) return true;
  }
  return false;
}

// AttributeTo() leaves these out.
constexpr std::string_view notCopied[] = {"HitVampirePercent",  // contained in the copied HitVampire
                                          "HitVampireAddPercent",
                                          "KillVampirePercent",  // contained in the copied KillVampire
                                          "KillVampireAddPercent",
                                          "Bullet_Forward",
                                          "Bullet_Backward",
                                          "Bullet_Side",
                                          "Bullet_ForSide",
                                          "Bullet_Continue",
                                          "RebornHP",
                                          "RebornHPPercent",
                                          "DistanceAttackValueDis",
                                          "DistanceAttackValuePercent",
                                          "WeaponRoundBackAttackPercent",
                                          "Monster_DizzyDelay"};

// Each attribute of the list that occurs in names adds 1. So the sum reaches n only if every name
// is an attribute and none is listed twice.
template <std::size_t n>
constexpr bool AllKnown(const std::string_view (&names)[n]) {
  std::size_t hits = 0;
#define ATTRIBUTE(type, name) hits += IsOneOf(#name, names);
#include "battle/combat/attribute_list.inc"
#undef ATTRIBUTE
  return hits == n;
}
static_assert(AllKnown(notCopied));  // a misspelt name would have no effect

// Flattens count and percent into a count: 100 with +2000 becomes 120. A later +1000 makes 132 of
// the copy, but 130 of the original.
void Copy(const ValueBase& from, ValueBase& to) { to.ResetValueCount(from.Value()); }
// Here the result goes into the percent, with count 0, so later percentages are added to it
// instead of scaling it.
void Copy(const ValueFPBase& from, ValueFPBase& to) { to.ResetValuePercent(from.ValueLong()); }
void Copy(const ValueMult& from, ValueMult& to) { to = from; }
void Copy(const ValueReduce& from, ValueReduce& to) { to = from; }
void Copy(const ValueLargest& from, ValueLargest& to) { to = from; }
void Copy(const ValueRange& from, ValueRange& to) { to = from; }

}  // namespace

// --- values

ValueBase::ValueBase(int64_t count, int64_t percent) : mValueCount(count), mValuePercent(percent) { UpdateValue(); }
void ValueBase::UpdateValue() { value = Scale(mValueCount, mValuePercent); }
void ValueBase::ResetValueCount(int64_t count) {
  mValueCount = count;
  mValuePercent = 0;
  UpdateValue();
}
void ValueBase::AddValueCount(int64_t more) {
  mValueCount += more;
  UpdateValue();
}
void ValueBase::AddValuePercent(int64_t more) {
  mValuePercent += more;
  UpdateValue();
}

FP ValueTime::Seconds() const { return FP(value) / 1000; }

ValueFPBase::ValueFPBase(int64_t count, int64_t percent) { ResetValue(count, percent); }

// The percent scales the count. Without a count, the percent is the value itself. Both are in ten-thousandths, so their
// product is divided by 10000 twice.
void ValueFPBase::UpdateValue() {
  // A count of 0 changes the meaning of the percent: +5000 gives 0.3 with a count of 2000, as 2000
  // × 15000 / 100000000, but 0.5 without one.
  value = mValueCount != 0 ? Quotient(Int128(mValueCount) * (mValuePercent + 10000), 100000000)
                           : FP(mValuePercent) * CAttributeBase::NUM_TO_MULTIPLY;
}
int64_t ValueFPBase::ValueLong() const { return mValueCount != 0 ? Scale(mValueCount, mValuePercent) : mValuePercent; }
void ValueFPBase::ResetValueCount(int64_t count) { ResetValue(count, 0); }
void ValueFPBase::ResetValuePercent(int64_t percent) { ResetValue(0, percent); }
void ValueFPBase::ResetValue(int64_t count, int64_t percent) {
  mValuePercent = percent;
  mValueCount = count;
  UpdateValue();
}
void ValueFPBase::AddValueCount(int64_t more) {
  mValueCount += more;
  UpdateValue();
}
void ValueFPBase::AddValuePercent(int64_t more) {
  mValuePercent += more;
  UpdateValue();
}

FP ValueMult::Value() const { return FP(mValue) * CAttributeBase::NUM_TO_MULTIPLY; }
// +2000 multiplies the value by 1.2, and -2000 divides it by 1.2 again.
void ValueMult::AddValue(int64_t change) {
  if (change > 0) {
    mValue = Scale(mValue, change);
  } else {
    // Dividing undoes an increase, up to the flooring to whole ten-thousandths. Multiplying by 0.8
    // after +2000 would leave 0.96.
    mValue = (FP(mValue) / (FP(10000 - change) * CAttributeBase::NUM_TO_MULTIPLY)).Floor();
  }
}

// A value and its opposite cancel each other, in either order. So a buff's change leaves nothing behind when it ends.
static void AddOrCancel(std::vector<int64_t>& list, int64_t change) {
  // Erases one entry only: after 2000, 2000 and -2000, one 2000 remains. A negative change without
  // a partner waits in the list until its opposite arrives.
  if (const auto opposite = std::ranges::find(list, -change); opposite != list.end()) {
    list.erase(opposite);
  } else {
    list.push_back(change);
  }
}

void ValueReduce::AddValue(int64_t change) {
  AddOrCancel(changes, change);
  // Computed anew from the whole list, since a chance of 100 % makes the product practically 0 and
  // couldn't be divided out again. 2000 and 3000 give 1 - 0.8 × 0.7 = 0.44. Waiting negatives are
  // skipped.
  FP noneHappens = 1;  // the chance of that
  for (const int64_t chance : changes) {
    if (chance > 0) noneHappens *= 1 - FP(chance) * CAttributeBase::NUM_TO_MULTIPLY;
  }
  value = 1 - noneHappens;
}

int64_t ValueLargest::ValueLong() const {
  // The maximum of an empty list is undefined, hence the test. Negatives that wait for their
  // opposite may be alone in the list, so 0 is the lower limit.
  return changes.empty() ? 0 : std::max<int64_t>(std::ranges::max(changes), 0);
}
FP ValueLargest::Value() const { return FP(ValueLong()) * CAttributeBase::NUM_TO_MULTIPLY; }
void ValueLargest::AddValue(int64_t change) { AddOrCancel(changes, change); }

// The count is only a switch: 1 and 3 give the same range.
int ValueRange::Value() const { return count < 1 ? 0 : RandomMgr::Get().Range(min, max + 1); }

// --- the set

CAttributeBase::CAttributeBase(int CharID) {
  HitRate = CritValue = BodyScale = CritSuperValue = ValueFPBase(0, 10000);  // 100 %
  Bullet_Forward = ValueBase(1);
  WeaponSlotNum = ValueBase(WeaponSlots::initialSlotCount);
  Monster_DizzyDelay = ValueTime(stunCooldownMs);
  InitAttributeData(CharID);
}

// Each Excute() adds to what the set holds, so the constructor's defaults have to be there first,
// and a second call would add the row again.
void CAttributeBase::InitAttributeData(int CharID) {
  const auto row = CharID == -1 ? nullptr : CDTMgr::Instance().DT_Character_Char.GetItemByID(CharID);
  if (!row) {  // the constructor has set both to 100 %. Now they become 0
    Excute("HitRate%", -10000);
    Excute("CritValue%", -10000);
    return;
  }
  Excute("Attack", row->iAttack);
  Excute("MoveSpeed", row->iSpeed);
  Excute("HPMax", row->iHP);
  // Set after HPMax, because the change for that key does nothing once isFragile is true, and the
  // maximum would stay 0. The skills below can't raise it any more.
  isFragile = row->iHP == 1;
  Excute("RotateSpeed", row->iRotateSpeed);
  Excute("BodyHit", row->iBodyAttack);
  Excute("MPValueMax", row->iMP);
  Excute("AttackSpeed%", row->iAttackSpeed);
  Excute("CritRate%", row->iCritRate);
  Excute("AddShieldValue", row->iShield);
  for (const char* key : {"BulletEjectCeof%", "BulletThroughCeof%", "BulletReboundCeof%"})
    Excute(key, damageChangePerDetour);
  for (const int skill : CellNumbers(row->sSkills, '|')) {
    const auto skillRow = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skill);
    if (!skillRow) continue;
    for (const std::string& change : CDTMgr::SpliteStrToString(skillRow->sAttributes, '|')) Excute(change);
  }
}

int64_t CAttributeBase::GetHPBase() const { return (FP(HPValue.Value()) * (1 + HPValuePercent.Value())).Floor(); }
int64_t CAttributeBase::GetMPBase() const { return (FP(MPValueMax.Value()) * (1 + MPValueMaxPercent.Value())).Floor(); }

bool CAttributeBase::GetCanReborn() {
  if (RebornCount.Value() <= 0) return false;
  Reborn_Refresh_Count(1);  // uses up one revival
  return true;
}

// Flat HP and the share of the maximum are summed before the bonus: 5 HP, 1 % of 1000 and a bonus
// of 20 % make 18. Since the maximum HP counts, its changes have to call this too.
void CAttributeBase::UpdateLifeSteal() {
  const FP maxHP = GetHPBase();
  const FP forHit = FP(HitVampire.Value()) + HitVampirePercent.Value() * maxHP;
  const FP forKill = FP(KillVampire.Value()) + KillVampirePercent.Value() * maxHP;
  HitVampireResult = (forHit * (1 + HitVampireAddPercent.Value())).Floor();
  KillVampireResult = (forKill * (1 + KillVampireAddPercent.Value())).Floor();
}

void CAttributeBase::DebugAttr() const {
  Diagnostic::Log("MoveSpeed :{0}", MoveSpeed.Value());
  Diagnostic::Log("MoveSpeed% :{0}", MoveSpeedPercent.Value());
  Diagnostic::Log("AttackValue :{0}", AttackValue.Value());
  Diagnostic::Log("AttackValuePercent% :{0}", AttackValuePercent.Value());
}

// Copies the current values, for example for a bullet that has left its shooter.
void CAttributeBase::AttributeTo(CAttributeBase& target) const {
// The type of each attribute selects the overload of Copy(). No callback of the target is called,
// and its callbacks and isFragile stay its own.
#define ATTRIBUTE(type, name) \
  if constexpr (!IsOneOf(#name, notCopied)) Copy(name, target.name);
#include "battle/combat/attribute_list.inc"
#undef ATTRIBUTE
  // The results already contain the percentages of life steal, which aren't copied.
  target.HitVampire.ResetValueCount(HitVampireResult);
  target.KillVampire.ResetValueCount(KillVampireResult);
  target.UpdateLifeSteal();
}

Ref<CAttributeBase> CAttributeBase::Snapshot(int CharID) {
  // Excute() and Reborn_Refresh_Count() drop the cached copy. A value changed past them would
  // leave an outdated one here. Just one CharID is kept, so alternating between two rebuilds the
  // copy each time.
  if (!snapshot || snapshotCharID != CharID) {
    // The row of CharID supplies what AttributeTo() leaves out.
    snapshot = Make<CAttributeBase>(CharID);
    snapshotCharID = CharID;
    AttributeTo(*snapshot);
  }
  return snapshot;
}
