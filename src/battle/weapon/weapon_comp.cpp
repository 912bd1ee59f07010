// The life of a hero's weapon component, and what the views are told about his weapons. weapon_changes.cpp has the
// changes of weapons.
#include "battle/weapon/weapon_comp.h"

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/weapon/hero_weapon.h"
#include "battle/world/timer_system.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "platform/text.h"
#include "proto/weapon.h"
#include "shell/events/hud.h"
#include "shell/events/reports.h"
#include "shell/events/views.h"
#include "shell/post.h"

namespace {

// A number of a cell like "4000002|300|100". Missing and damaged numbers are 0.
int NumberAt(const std::vector<std::string_view>& fields, std::size_t index) {
  return index < fields.size() ? ParseInt(fields[index]).value_or(0) : 0;
}

}  // namespace

// --- life

void CWeaponComp::CallAwake() {
  // Runs before the rest, and its counterpart does so in CallDestroy(). The handler registered
  // here must be removed there with the same event and the same method.
  BaseComponent::CallAwake();
  EntSelf = dynamic_cast<Entity*>(mEntity);
  mTimerSys = TimerSystem::Get();
  EntSelf->AddEvent(EntityEvent::AttackPrevEnd, {this, &CWeaponComp::OnShotReleased});
}

// StopWeapons() has to come before the slots and SecondWeaponDatas are emptied: it finds the
// weapons through WeaponsInUse(), which reads both, so afterwards their beams, hits and areas
// would no longer be reached.
void CWeaponComp::CallDestroy() {
  BaseComponent::CallDestroy();
  StopWeapons();
  const bool worldEnds = !TimerSystem::Get();  // then all helpers and effects end without NotifyLost()
  for (const auto& weapon : Clear()) {
    if (!worldEnds) NotifyLost(*weapon);
  }
  SecondWeaponDatas.clear();
  secondaryOf.clear();
  if (EntSelf) EntSelf->RemoveEvent(EntityEvent::AttackPrevEnd, {this, &CWeaponComp::OnShotReleased});
}

// Further calls do nothing, so the bare hands stay the same object. ReadSwingEffects() must come
// before the shape, which is built from swingFx; if the row names no effect, punchShape stays
// null.
void CWeaponComp::InitHandData() {
  if (fists) return;
  fists = Make<CarriedWeapon>(HandWeaponID, GetPlayer());
  ReadSwingEffects(*fists);
  // Where a punch hurts. Weapons whose swings have no shape of their own hurt in the same place.
  if (fists->swingFx) punchShape = std::make_shared<EffectShapeData>(*fists->swingFx);
}

// The cast to a reference throws std::bad_cast if the entity is not a Player, so this is for
// heroes only.
Player& CWeaponComp::GetPlayer() const { return dynamic_cast<Player&>(*mEntity); }
int CWeaponComp::SlotCount() const { return int(EntSelf->DataEntity->attribute->WeaponSlotNum.ValueCount()); }

Ref<CarriedWeapon> CWeaponComp::CurWeaponOf(const Entity* entity) {
  const bool isHero = entity && entity->TypeEntity == ETypeEntity::Hero && entity->WeaponComp;
  return isHero ? entity->WeaponComp->GetCurWeaponData() : nullptr;
}

// The main weapon comes last: the hero picks these weapons up in this order, and then has the last one in his hand.
std::vector<Ref<TWeapon>> CWeaponComp::GetWeapons() const {
  // With A, B and C in the slots and B in his hand, the result is A, C, B. With an empty hand it
  // is simply the order of the slots.
  std::vector<Ref<TWeapon>> records;
  const auto add = [&](const CarriedWeapon& weapon) {
    const auto record = Make<TWeapon>();
    record->iWeaponID = weapon.ID;
    record->iAccesoryID = weapon.Part->PartId;
    records.push_back(record);
  };
  const auto main = OwnMain();
  for (const auto& weapon : OwnWeapons()) {
    if (weapon != main) add(*weapon);
  }
  if (main) add(*main);
  return records;
}

// --- what happens to the hero

void CWeaponComp::OnGotoNextMap() {
  // The loop runs over a copy of the list, so it stays valid even if a weapon's handler changes
  // the slots.
  for (const auto& weapon : std::vector(WeaponList())) weapon->HeroWeapon->OnGotoNextMap();
}
void CWeaponComp::OnRoleDead() {
  for (const auto& weapon : std::vector(WeaponList())) weapon->HeroWeapon->OnRoleDead();
}

// The result is a new list, so callers may change SecondWeaponDatas while they go through it.
// Weapons that merely wait in a slot are not in it, and the bare hands are missing until
// InitHandData() has made them.
std::vector<Ref<CarriedWeapon>> CWeaponComp::WeaponsInUse() const {
  auto weapons = SecondWeaponDatas;
  for (const auto& weapon : {BareHands(), MainWeapon()}) {
    if (weapon) weapons.push_back(weapon);
  }
  return weapons;
}
// The areas around the hero keep hurting; ending those takes StopWeapons(). Shots still in the
// queue would otherwise be fired by later ticks, after the attack was cancelled.
void CWeaponComp::CancelAttacks() {
  for (const auto& weapon : WeaponsInUse()) {
    weapon->queuedShots = 0;
    ExitAttack(weapon.Get());
    ClearHitInfos(*weapon);
  }
}
void CWeaponComp::StopWeapons() {
  CancelAttacks();
  for (const auto& weapon : WeaponsInUse()) RemoveHurtingAreas(*weapon);
}
// Brings back the areas only: cancelled swings, beams and queued shots stay lost. A skill's charge
// begins at zero, not where it stood.
void CWeaponComp::RestartWeapons() {
  for (const auto& weapon : WeaponsInUse()) CreateHurtingAreas(*weapon);
  RestartSpellCharge();
}

// The views show the secondary weapon as active again.
void CWeaponComp::OnRoleReviveSucc() {
  for (const auto& [id, weapon] : secondaryOf) ShowUseEffect(weapon.Get(), Use::Begins);
}

// --- what the views are told

void CWeaponComp::OnceViewExists(std::function<void()> send) {
  // Since `send` may run much later, it must hold copies of what it needs and no pointers to
  // weapons, which may be gone by then.
  if (EntSelf->EntView) {
    send();
  } else {
    EntSelf->CacheViewFuncList.push_back(std::move(send));
  }
}

void CWeaponComp::ReportWeapons() const {
  if (!EntSelf->IsSelf) return;
  std::vector<int> slotWeapons;  // unlike GetWeapons() in the order of the slots
  for (const auto& weapon : OwnWeapons()) slotWeapons.push_back(weapon->ID);
  X2MBridge::Post(LMEvent_WeaponsChanged{.weapons = GetWeapons(), .slotWeapons = std::move(slotWeapons)});
}

WeaponViewData CWeaponComp::GetViewState(const CarriedWeapon* weapon) const {
  if (!weapon) return {};
  // A negative number means that the weapon has no cost of its own for display. With -1 and a real
  // cost of 3 the view shows 3, but with 0 it shows 0.
  const int cost = weapon->GetShowMpCost();
  return {.ID = weapon->ID,
          .PartId = weapon->Part->PartId,
          .MPCost = cost >= 0 ? cost : weapon->GetMPCost(),
          .IsCheaper = EntSelf->DataEntity->attribute->MPCostAdd.ValueCount() < 0,
          .IsMainWeapon = weapon->IsMainWeapon,
          .HasSecondWeapon = weapon->IsSecondWeapon()};
}

// Both states are taken now, and the message may go out later. The old weapon may no longer exist
// then, so the lambda must not capture the pointers.
void CWeaponComp::PostWeaponChange(CarriedWeapon* old, CarriedWeapon* weapon, WeaponGroupType group) {
  OnceViewExists([this, old = GetViewState(old), weapon = GetViewState(weapon), group] {
    X2MBridge::Post(LMEvent_ChangeWeaponView{.View = EntSelf->EntView,
                                             .IsSelf = EntSelf->IsSelf,
                                             .oldWeaponData = old,
                                             .weaponData = weapon,
                                             .WeaponGroupType = group});
  });
}

// Null is a normal argument: ShowChargeSteps() passes the result of a dynamic_cast.
void CWeaponComp::SendChangeCostMpView(const CarriedWeapon* weaponData) {
  if (!weaponData || !EntSelf->IsSelf) return;
  X2MBridge::Post(LMEvent_ChangeWeaponCostMpView{.weaponData = GetViewState(weaponData)});
}

// The weapon's list is already empty when the effects are disposed of, so a second call finds
// nothing to end.
void CWeaponComp::RemoveHurtingAreas(CarriedWeapon& weapon) {
  EntSelf->DisposeEffectList(std::exchange(weapon.hurtingAreas, {}));
}
void CWeaponComp::CreateHurtingAreas(CarriedWeapon& weapon) {
  // Makes repeated calls harmless: without this, each restart would put another set of areas on
  // top of the old one.
  RemoveHurtingAreas(weapon);
  if (weapon.GetAttackAIType() != WeaponAttackAIType::AttackAI_Auto_Collider) return;
  // The string needs a name of its own, because the pieces in the loop are views into it.
  const std::string effects = weapon.GetWeaponAIExtraParamsByType(WeaponAttackAIType::AttackAI_Auto_Collider);
  for (const std::string_view text : Split(effects, ',')) {  // "4000001,4000002"
    // A doubled or trailing comma is no fault: "4000001,,4000002" still gives both effects.
    if (text.empty()) continue;
    const auto id = ParseInt(text);
    if (!id) break;  // a damaged cell: the effects before the fault remain
    if (auto effect = EntSelf->CreatePhysicEffectByID(*id)) weapon.hurtingAreas.push_back(std::move(effect));
  }
}

void CWeaponComp::ShowUseEffect(const CarriedWeapon* weapon, Use use) {
  if (!weapon) return;
  const bool isActive = use == Use::Begins;
  const int effect = isActive ? weapon->GetActiveEffFxId() : weapon->GetDisableEffFxId();
  if (effect == 0) return;
  OnceViewExists([this, effect, isActive] {
    X2MBridge::Post(LMEvent_PlayWeaponActiveDisableEff{.View = EntSelf->EntView, .isActive = isActive, .fxID = effect});
  });
}

void CWeaponComp::ReadSwingEffects(WeaponData& weapon) {
  // Without a main effect, the charged and the additional effects are not read either.
  if (weapon.GetFxID() == 0) return;
  const auto& effects = CDTMgr::Instance().DT_Fx_Fx;
  weapon.swingFx = effects.GetItemByID(weapon.GetFxID());
  if (weapon.GetCumulateAttackFxID() > 0) weapon.chargedSwingFx = effects.GetItemByID(weapon.GetCumulateAttackFxID());
  weapon.moreSwingFx.clear();
  for (const auto& entry : CDTMgr::SpliteStrToString(weapon.GetMoreFxIDs(), ';')) {
    const auto fields = Split(entry, '|');
    // "4000002|300|100;4000003" gives two entries: the first lasts 300 and starts after 100, the
    // second has 0 for both.
    const int effect = NumberAt(fields, 0), duration = NumberAt(fields, 1), delay = NumberAt(fields, 2);
    const auto row = effect != 0 ? effects.GetItemByID(effect) : nullptr;
    // An entry with an unknown effect is left out and the later ones move up, so SwingHit::fxIndex
    // counts the entries kept here, not those in the cell.
    if (row) weapon.moreSwingFx.push_back({row, duration, delay});
  }
}
