// The keys with which tables change attributes: "Attack", "CritRate%". Most are in attribute_keys.inc.
#include <unordered_map>

#include "battle/combat/attributes.h"
#include "config/tables/goods.h"

namespace {

using Set = CAttributeBase;
using Change = void (*)(Set& set, int64_t value);  // what a key does

// For attributes whose changes aren't just added up: see AddValue() of their classes.
template <auto attribute>
void Combine(Set& set, int64_t value) {
  (set.*attribute).AddValue(value);
}

// The HP for each hit and each kill are computed from six attributes.
template <auto attribute>
void ChangeLifeSteal(Set& set, int64_t value) {
  (set.*attribute).AddValueCount(value);
  set.UpdateLifeSteal();
}

// Raises the maximum of the shield. A hero's shield rises by the same number, or by his share of it if a weapon does
// this: see KeepShares.
void AddShield(Set& set, int64_t value) {
  set.Shield.AddValueCount(value);
  if (set.OnAddMaxShield) set.OnAddMaxShield(value);
}

void AddMaxEnergy(Set& set, int64_t value) {
  const int64_t before = set.GetMPBase();
  set.MPValueMax.AddValueCount(value);
  if (set.OnMPMaxUpdate) set.OnMPMaxUpdate(before);
}

const std::unordered_map<std::string_view, Change> changes = {
#define COUNT(key, name) {key, [](Set& set, int64_t value) { set.name.AddValueCount(value); }},
#define PERCENT(key, name) {key, [](Set& set, int64_t value) { set.name.AddValuePercent(value); }},
#include "battle/combat/attribute_keys.inc"
    {"MissRate%", Combine<&Set::MissRate>},
    {"AttackModify%", Combine<&Set::AttackModify>},
    // A bullet may kill a wounded monster at once.
    {"KillMonsterLessHP%", Combine<&Set::KillMonsterLessHP>},            // if it has less than this share of its HP
    {"KillMonsterLessHPRatio%", Combine<&Set::KillMonsterLessHPRatio>},  // the chance of that
    {"HitVampire", ChangeLifeSteal<&Set::HitVampire>},
    {"HitVampire%", ChangeLifeSteal<&Set::HitVampirePercent>},
    {"HitVampireAdd%", ChangeLifeSteal<&Set::HitVampireAddPercent>},
    {"KillVampire", ChangeLifeSteal<&Set::KillVampire>},
    {"KillVampire%", ChangeLifeSteal<&Set::KillVampirePercent>},
    {"KillVampireAdd%", ChangeLifeSteal<&Set::KillVampireAddPercent>},
    // Ranges from which a random number is drawn: see ValueRange.
    {"ArrowEjectCount", [](Set& set, int64_t value) { set.ArrowEject.UpdateCount(int(value)); }},
    {"ArrowEjectMin", [](Set& set, int64_t value) { set.ArrowEject.UpdateMin(int(value)); }},
    {"ArrowEjectMax", [](Set& set, int64_t value) { set.ArrowEject.UpdateMax(int(value)); }},
    {"ReboundWall", [](Set& set, int64_t value) { set.ReboundWall.UpdateCount(int(value)); }},
    {"ReboundWallMin", [](Set& set, int64_t value) { set.ReboundWall.UpdateMin(int(value)); }},
    {"ReboundWallMax", [](Set& set, int64_t value) { set.ReboundWall.UpdateMax(int(value)); }},
    // The entity that owns the attributes has to know of these changes, since its HP, energy, speed or shield follow.
    {"HPMax",
     [](Set& set, int64_t value) {
       if (set.isFragile) return;  // it keeps its 1 HP, so that any hit kills it
       const int64_t before = set.GetHPBase();
       set.HPValue.AddValueCount(value);
       set.UpdateLifeSteal();
       if (set.OnHPUpdate) set.OnHPUpdate(before);
     }},
    {"HPMax%",
     [](Set& set, int64_t value) {
       if (set.isFragile) return;
       const int64_t before = set.GetHPBase();
       set.HPValuePercent.AddValuePercent(value);
       set.UpdateLifeSteal();
       if (set.OnHPUpdate) set.OnHPUpdate(before);
     }},
    {"MPMax", AddMaxEnergy},
    {"MPValueMax", AddMaxEnergy},
    {"MPValueMax%",
     [](Set& set, int64_t value) {
       const int64_t before = set.GetMPBase();
       set.MPValueMaxPercent.AddValuePercent(value);
       if (set.OnMPMaxUpdate) set.OnMPMaxUpdate(before);
     }},
    {"MoveSpeed",
     [](Set& set, int64_t value) {
       set.MoveSpeed.AddValueCount(value);
       if (set.OnMoveSpeedUpdate) set.OnMoveSpeedUpdate();
     }},
    {"MoveSpeed%",
     [](Set& set, int64_t value) {
       set.MoveSpeedPercent.AddValuePercent(value);
       if (set.OnMoveSpeedUpdate) set.OnMoveSpeedUpdate();
     }},
    {"MPCostAdd",
     [](Set& set, int64_t value) {
       set.MPCostAdd.AddValueCount(value);
       if (set.OnMpCostUpdate) set.OnMpCostUpdate(value);
     }},
    {"AddShieldValue", AddShield},
    {"ShieldMax", AddShield},
    {"ShieldRecover",
     [](Set& set, int64_t value) {
       if (set.OnAddCurrentShield) set.OnAddCurrentShield(value);
     }},
    {"TrapHit%", [](Set&, int64_t) {}},  // a known key without an effect
};

}  // namespace

bool CAttributeBase::Excute(std::string_view type, int64_t value) {
  const auto found = changes.find(type);
  if (found == changes.end()) return false;
  snapshot = nullptr;
  found->second(*this, value);
  snapshot = nullptr;  // again: a callback of the change may have shot a bullet, which took a snapshot
  return true;
}

bool CAttributeBase::Excute(const GoodData& goodData) { return Excute(goodData.goodType, goodData.value); }
bool CAttributeBase::Excute(std::string_view goodsString) { return Excute(CDT_Goods_Goods::GetGoodData(goodsString)); }
