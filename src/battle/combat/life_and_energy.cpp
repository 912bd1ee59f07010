// HP and energy: their maximum, heals, and the keys that change them, such as "HPRecover".
#include <algorithm>

#include "battle/combat/buff_records.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "shell/events/hud.h"
#include "shell/post.h"

static Ref<PlayerView> ViewOf(Entity* entity) {
  auto* const player = dynamic_cast<Player*>(entity);
  return player ? player->mPlayerView : nullptr;
}

int64_t CEntityData::GetHpMaxValue() const { return attribute->GetHPBase(); }
int64_t CEntityData::GetMPValueMax() const { return attribute->GetMPBase(); }

FP CEntityData::GetHPPercent() const { return MaxHP == 0 ? FP(1) : FP(CurrentHP) / FP(MaxHP); }

// If the maximum sinks, the current value is limited to it. If it rises, the current value rises by the same amount,
// less what was hidden: see HiddenLosses.
static int64_t AdjustToNewMax(int64_t current, int64_t before, int64_t after, int64_t& hidden) {
  const int64_t rise = after - before, lacking = before - current;
  const int64_t stillLacking = rise > 0 ? lacking + std::min(hidden, rise) : std::max<int64_t>(lacking + rise, 0);
  hidden += lacking - stillLacking;
  return after - stillLacking;
}

// Rounds up if the maximum is larger than before the first change, and down if it is smaller. Otherwise shots would be
// free: a hero with 1 of 100 energy takes a weapon that doubles the maximum, has 2, fires for 1, and changes back. If
// the half that is left were rounded up, he would have 1 again.
int64_t KeptShare::Follow(int64_t current, int64_t before, int64_t after, int64_t least) {
  const bool isAsItWas = current == last && before == lastMax;  // nothing but weapons has changed it since
  if (!isAsItWas) first = current, firstMax = before;
  if (firstMax <= 0 || after <= 0) first = 0;  // nothing is left, also if the maximum rises again
  const FP share = first > 0 ? Quotient(Int128(first) * after, firstMax) : FP(0);
  last = std::max<int64_t>(after > firstMax ? share.Ceil() : share.Floor(), least);
  lastMax = after;
  return last;
}

// While a weapon changes the maximum (keepsShares), the hero keeps his share of it. The share is computed from the
// attributes: if they add up to 0 or less, MaxHP and MpMax are still 1, but he has no energy left.
void CEntityData::OnHPUpdate(int64_t before) {
  const int64_t after = GetHpMaxValue(), least = std::min<int64_t>(CurrentHP, 1);  // no weapon kills its hero
  const int64_t maxBefore = std::exchange(MaxHP, std::max<int64_t>(after, 1));
  HiddenLosses none;
  CurrentHP = keepsShares ? hpShare.Follow(CurrentHP, before, after, least)
                          : AdjustToNewMax(CurrentHP, maxBefore, MaxHP, (hiddenByBuff ? *hiddenByBuff : none).hp);
  EntSelf->DispatchEvent(EntityEvent::MaxHpChange, 0, {maxBefore, MaxHP, CurrentHP});
  if (keepsShares) SendChangeHPView();
}

void CEntityData::OnMPMaxUpdate(int64_t before) {
  const int64_t after = GetMPValueMax();
  const int64_t maxBefore = std::exchange(MpMax, std::max<int64_t>(after, 1));
  HiddenLosses none;
  CurrentMP = keepsShares ? energyShare.Follow(CurrentMP, before, after)
                          : AdjustToNewMax(CurrentMP, maxBefore, MpMax, (hiddenByBuff ? *hiddenByBuff : none).energy);
  EntSelf->DispatchEvent(EntityEvent::MaxMPChange, 0, {maxBefore, MpMax, CurrentMP});
}

void CEntityData::SendMPView(int64_t change) {
  if (EntSelf->TypeEntity == ETypeEntity::Hero)
    X2MBridge::Send_LMEvent_MPValueChange(ViewOf(EntSelf), int(CurrentMP), int(MpMax), int(change));
}

void CEntityData::ChangeMPValue(int64_t cost) {
  CurrentMP = std::min(std::max<int64_t>(CurrentMP - cost, 0), MpMax);
  SendMPView(-cost);
}

void CEntityData::Attribute_MP(int64_t value) { ChangeMPValue(-value); }

void CEntityData::SendChangeHPView() {
  if (EntSelf->TypeEntity == ETypeEntity::Hero) EntSelf->SendChangeHPView(0);
}

// --- healing

static FP Share(int64_t tenThousandths, int64_t whole) { return Quotient(Int128(tenThousandths) * whole, 10000); }

FP CEntityData::GetHP2HPAddPercent() const { return attribute->HP2HPAddPercent.Value() * (1 - GetHPPercent()); }

// HPAdd is a bonus to each heal, and HPAddPercent scales the whole. With a bonus below 0, a heal may give nothing, but
// it takes no HP. A value below 0 is a price in HP. It has no bonus, and leaves at least 1 HP.
void CEntityData::SendHeal(FP value, FP extraShare) {
  int64_t change = value.Floor();
  if (value < 0) {
    change = std::max(change, 1 - CurrentHP);
  } else {
    const FP whole = value + FP(attribute->HPAdd.Value());
    change = std::max((whole * (1 + attribute->HPAddPercent.Value()) * (1 + extraShare)).Floor(), 0);
  }
  WorldMgr::Get()->SendRecover(EntSelf, change);
}

void CEntityData::Attribute_HP(int64_t value) { SendHeal(value, GetHP2HPAddPercent()); }
void CEntityData::Attribute_HPPercent(int64_t value) { SendHeal(Share(value, MaxHP), GetHP2HPAddPercent()); }
void CEntityData::Attribute_HPBasePercent(int64_t value) { SendHeal(Share(value, MaxHP)); }

// --- keys that CAttributeBase doesn't know

bool CEntityData::ExcuteOtherKey(std::string_view name, int64_t value) {
  if (name == "HPRecover") {
    Attribute_HP(value);
  } else if (name == "HPRecover%") {
    Attribute_HPPercent(value);
  } else if (name == "HPRecoverBase%") {
    Attribute_HPBasePercent(value);
  } else if (name == "HPRecoverFixed") {
    WorldMgr::Get()->SendRecover(EntSelf, value);
  } else if (name == "HPRecoverFixed%") {
    WorldMgr::Get()->SendRecover(EntSelf, Share(value, MaxHP).Ceil());
  } else if (name == "MPRecover") {
    Attribute_MP(value);
  } else if (name == "MaxLevel") {
    MaxLevel += int(value);
  } else if (name == "Exp") {
    AddExp(FP(value) * Max(1 + attribute->ExpGet.Value(), 0));
  } else if (name == "Invincible") {
    UpdateInvincible(value > 0);
  } else {
    // The name is empty if a text couldn't be read, and that has been reported.
    if (!name.empty()) Diagnostic::Error("[CEntityData] nobody knows the attribute {0}", name);
    return false;
  }
  return true;
}
