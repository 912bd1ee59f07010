// The keys with which tables change attributes: "Attack", "CritRate%". Most are in attribute_keys.inc.
#include <unordered_map>

#include "battle/combat/attributes.h"
#include "config/tables/goods.h"

namespace {

using Change = void (*)(CAttributeBase& set, int64_t value);

int64_t MaxEnergy(const CAttributeBase& set) {
  return (FP(set.MPValueMax.Value()) * (1 + set.MPValueMaxPercent.Value())).Floor();
}

void AddShield(CAttributeBase& set, int64_t value) {
  set.Shield.AddValueCount(value);
  if (set.OnAddCurrentShield) set.OnAddCurrentShield(value);
}

const std::unordered_map<std::string_view, Change> changes = {
#define COUNT(key, name) {key, [](CAttributeBase& set, int64_t value) { set.name.AddValueCount(value); }},
#define RATIO(key, name) {key, [](CAttributeBase& set, int64_t value) { set.name.AddValuePercent(value); }},
#define PERCENT RATIO
#include "battle/combat/attribute_keys.inc"
    COUNT("DizzyDelay", Monster_DizzyDelay)
    RATIO("Attack%", AttackValuePercent)
    {"ArrowEjectCount", [](CAttributeBase& set, int64_t value) { set.ArrowEject.UpdateCount(int(value)); }},
    {"ArrowEjectMin", [](CAttributeBase& set, int64_t value) { set.ArrowEject.UpdateMin(int(value)); }},
    {"ArrowEjectMax", [](CAttributeBase& set, int64_t value) { set.ArrowEject.UpdateMax(int(value)); }},
    {"ReboundWall", [](CAttributeBase& set, int64_t value) { set.ReboundWall.UpdateCount(int(value)); }},
    {"ReboundWallMin", [](CAttributeBase& set, int64_t value) { set.ReboundWall.UpdateMin(int(value)); }},
    {"ReboundWallMax", [](CAttributeBase& set, int64_t value) { set.ReboundWall.UpdateMax(int(value)); }},
#define VAMPIRE(key, name) \
  {key, [](CAttributeBase& set, int64_t value) { set.name.AddValueCount(value), set.UpdateValueAll(); }},
    VAMPIRE("HitVampire", HitVampire)
    VAMPIRE("HitVampire%", HitVampirePercent)
    VAMPIRE("HitVampireAdd%", HitVampireAddPercent)
    VAMPIRE("KillVampire", KillVampire)
    VAMPIRE("KillVampire%", KillVampirePercent)
    VAMPIRE("KillVampireAdd%", KillVampireAddPercent)
    {"MissRate%", [](CAttributeBase& set, int64_t value) { set.MissRate.UpdateValue(value); }},
    {"AttackModify%", [](CAttributeBase& set, int64_t value) { set.AttackModify.UpdateValue(value); }},
    {"KillMonsterLessHP%", [](CAttributeBase& set, int64_t value) { set.KillMonsterLessHP.UpdateValue(value); }},
    {"KillMonsterLessHPRatio%",
     [](CAttributeBase& set, int64_t value) { set.KillMonsterLessHPRatio.UpdateValue(value); }},
    RATIO("CumulateDur_Minus%", CumulateDur_MinusPercent)
    {"HPMax",  // a maximum of 1 HP never changes, so any hit still kills this fighter
     [](CAttributeBase& set, int64_t value) {
       if (set.HPValue.Value() == 1) return;
       const int64_t before = set.GetHPBase();
       set.HPValue.AddValueCount(value);
       set.UpdateValueAll();
       if (set.OnHPUpdate) set.OnHPUpdate(before);
     }},
    {"HPMax%",
     [](CAttributeBase& set, int64_t value) {
       const int64_t before = set.GetHPBase();
       if (before == 1) return;
       set.HPValuePercent.AddValuePercent(value);
       set.UpdateValueAll();
       if (set.OnHPUpdate) set.OnHPUpdate(before);
     }},
    {"MPValueMax",
     [](CAttributeBase& set, int64_t value) {
       const int64_t before = MaxEnergy(set);
       set.MPValueMax.AddValueCount(value);
       if (set.OnMPMaxUpdate) set.OnMPMaxUpdate(before);
     }},
    {"MPValueMax%",
     [](CAttributeBase& set, int64_t value) {
       const int64_t before = MaxEnergy(set);
       set.MPValueMaxPercent.AddValuePercent(value);
       if (set.OnMPMaxUpdate) set.OnMPMaxUpdate(before);
     }},
    {"MoveSpeed",
     [](CAttributeBase& set, int64_t value) {
       set.MoveSpeed.AddValueCount(value);
       if (set.OnMoveSpeedUpdate) set.OnMoveSpeedUpdate();
     }},
    {"MoveSpeed%",
     [](CAttributeBase& set, int64_t value) {
       set.MoveSpeedPercent.AddValuePercent(value);
       if (set.OnMoveSpeedUpdate) set.OnMoveSpeedUpdate();
     }},
    {"MPCostAdd",
     [](CAttributeBase& set, int64_t value) {
       set.MPCostAdd.AddValueCount(value);
       if (set.OnMpCostUpdate) set.OnMpCostUpdate(value);
     }},
    {"AddShieldValue", AddShield},
    {"ShieldMax", AddShield},
    {"ShieldRecover",
     [](CAttributeBase& set, int64_t value) {
       if (set.OnAddCurrentShield) set.OnAddCurrentShield(value);
     }},
    {"TrapHit%", [](CAttributeBase&, int64_t) {}},  // a known key without an effect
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
