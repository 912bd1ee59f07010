#include "lobby/weapon_rack/weapon_rack_module.h"

#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/town/town_run.h"
#include "battle/town/weapon_rack.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/change_world.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/weapon_rack/held_weapons.h"
#include "lobby/workshop/workshop_module.h"
#include "net/proto_controller.h"
#include "platform/failure.h"
#include "shell/app/game_boot.h"
#include "shell/do.h"
#include "ui/texts/float_tips.h"

using enum E_MSG_ID;

// What the server says may be damaged, or newer than this client.
static bool IsKnown(int weapon) {
  if (WeaponData::IsWeapon(weapon) && CDTMgr::Instance().DT_Item.GetItemByID(weapon)) return true;
  Diagnostic::Error("【武器台】无法识别的武器 id:{0}", weapon);
  return false;
}

// --- the hero's weapons

void WeaponPlatform_Module::SendQueryWeaponInfoReq() {
  GetModuleData().bar = Bar::Unknown;
  Refresh();
}

void WeaponPlatform_Module::OnWorldGone() {
  ++lastChange;
  GetModuleData().bar = Bar::NoTown;
  TownRun::Publish([](TownRun& town) { town.rack.weapons = {}; });  // the next town asks
}

// A team's battle knows what each of them had when it was called. What he has come by since awaits him at home.
static std::vector<int> NotTaken() {
  if (!Battle_Module::IsTeamMode()) return {};
  std::vector<int> list = HeldWeapons_Module::GetModule().GetModuleData().held;
  const auto* const own = Battle_Module::GetModule().match->Own();
  for (const auto& taken : own ? own->weapon : Records<TWeapon>()) {
    const auto found = std::ranges::find(list, taken->iWeaponID);
    if (found != list.end()) list.erase(found);
  }
  return list;
}

void WeaponPlatform_Module::OnEnterFight() {
  if (!CGameBoot::IsBattleState() || GetModuleData().areAtHome) return;
  ++fights;
  SendUpdateWeaponSlot(NotTaken());
}

// What was forged or taken just before the connection was lost, the server alone knows.
void WeaponPlatform_Module::Refresh() {
  ModuleData& data = GetModuleData();
  if (CGameBoot::IsBattleState() && !data.areAtHome) Report(data.told.back());  // what he has left behind
  if (data.bar == Bar::NoTown) return;
  Doubt();
  data.areAtHome = true;
  ProtoController::Ask(E_MSG_ID_QUERY_WEAPON_INFO, Make<TMsgReqQueryWeaponInfo>(), this,
                       &WeaponPlatform_Module::OnInfo);
}

void WeaponPlatform_Module::Doubt() {
  ++lastChange;
  if (!IsArmed()) return;
  GetModuleData().bar = Bar::Doubted;
  GetModuleData().areAtHome = true;
}

void WeaponPlatform_Module::OnInfo(const TMsgReqQueryWeaponInfo& request, const Ref<TMsgResQueryWeaponInfo>& answer) {
  ModuleData& data = GetModuleData();
  const bool isOfThisTown = !ProtoController::IsAsked(E_MSG_ID_QUERY_WEAPON_INFO, request);
  if (!answer || !isOfThisTown || data.bar == Bar::NoTown) return;
  data.WeaponPlatforms = {};
  for (const auto& place : answer->vecWeaponPlat) {
    if (place->cID == None) continue;
    if (place->cID >= Slot_Max) {
      Diagnostic::Error("【武器台】无法识别的类型 type:{0}", place->cID);
    } else if (place->iEquipID != 0 && IsKnown(place->iEquipID)) {
      data.WeaponPlatforms[place->cID] = place->iEquipID;
    }
  }
  UpdateWeaponPlatform();
  if (IsArmed()) return;  // by an earlier list: this one may be older than his hand
  // Nor is it news when it has what the server was told before: he is ahead of it.
  std::vector<int> list = answer->vecWeaponSlot;
  std::erase(list, 0);
  if (std::ranges::find(data.told, list) == data.told.end()) {  // from the rack, or on another device
    if (!ProtoController::IsAsked(E_MSG_ID_UPDATE_WEAPON_SLOT)) data.told.clear();
    data.told.insert(data.told.begin(), list);
  } else if (data.bar == Bar::Doubted) {
    return OnRearmed(lastChange, true);
  } else {
    list = data.told.back();
  }
  std::erase_if(list, [](int weapon) { return !IsKnown(weapon); });
  Rearm([list](Player& hero) {
    const auto slots = std::size_t(std::max<int64_t>(hero.DataEntity->attribute->WeaponSlotNum.ValueCount(), 0));
    const auto isOwn = [](const auto& weapon, int id) { return weapon->ID == id; };
    if (list.empty() || std::ranges::equal(hero.WeaponComp->WeaponList(), list, isOwn)) return;  // he keeps his own
    hero.WeaponComp->DestroyAllWeapon();
    for (std::size_t i = std::min(list.size(), slots); i-- > 0;) {  // each comes to lie before the others
      hero.WeaponComp->OnPickWeapon(list[i], {.createPos = hero.Position(), .playSound = true});
    }
  });
}

// The hero's weapons change in several steps; the server hears of the last one.
void WeaponPlatform_Module::Rearm(std::function<void(Player& hero)> change) {
  GetModuleData().bar = Bar::Changing;
  ChangeWorld([change = std::move(change), number = ++lastChange] {
    bool isDone = false;
    try {
      WorldMgr* const world = WorldMgr::Get();
      const Ref<Player> hero(world ? world->EntHost() : nullptr);
      if (!hero || !hero->WeaponComp) throw Failure("【武器台】无法获得主角角色");
      change(*hero);
      isDone = true;
    } catch (...) { ReportFailure("weapons"); }
    DoOnMainCore([=] { GetModule().OnRearmed(number, isDone); });  // in any case: a run waits for it
  });
}

void WeaponPlatform_Module::OnHeroChange() {
  if (IsArmed()) Rearm([](Player&) {});
}

// A new player's hero has his first weapon wherever he comes from.
static bool IsFirstWeapon(const std::vector<int>& list) {
  const auto& hero = RoleEditing_Module::GetModule().GetModuleData().currSelectRole;
  const auto row = hero ? CDTMgr::Instance().DT_Character_Char.GetItemByID(hero->iRoleID) : nullptr;
  return row && list.size() == 1 &&
         (list[0] == row->iWeaponID || list[0] == CWeaponComp::GetRoleInitWeaponId(hero->iRoleID, hero->nLvl));
}

void WeaponPlatform_Module::OnRearmed(int change, bool isDone) {
  if (change != lastChange) return;
  if (!isDone) return Doubt();
  ModuleData& data = GetModuleData();
  const auto& list = HeldWeapons_Module::GetModule().GetModuleData().held;
  data.bar = Bar::Known;
  data.areAtHome = false;
  if (!std::exchange(data.IsGameStart, false) || !IsFirstWeapon(list)) Report(list);  // else with the next change
  HeldWeapons_Module::GetModule().GiveGrants();
}

void WeaponPlatform_Module::OnWeaponChangeInLobby(const std::vector<int>& list) {
  if (GetModuleData().bar == Bar::Known) Report(list);
}

// What he has asked for on the rack the server may have given him already, and would take it away again.
void WeaponPlatform_Module::Report(const std::vector<int>& list) {
  const auto& told = GetModuleData().told;
  const bool isSaid =
      told.back() == list && (told.size() == 1 || ProtoController::IsAsked(E_MSG_ID_UPDATE_WEAPON_SLOT));
  if (!isSaid && !ProtoController::IsAsked(E_MSG_ID_WEAPON_PLAT_PICK)) SendUpdateWeaponSlot(list);
}

void WeaponPlatform_Module::SendUpdateWeaponSlot(const std::vector<int>& list) {
  const auto request = Make<TMsgReqUpdateWeaponSlot>();
  request->vecWeaponSlot = list.empty() ? std::vector{0, 0} : list;  // each empty hand
  GetModuleData().told.push_back(list);
  ProtoController::Ask(E_MSG_ID_UPDATE_WEAPON_SLOT, request, this, &WeaponPlatform_Module::OnUpdated,
                       OnRefusal::PassReply);
}

// What was lost or refused is said again with the next change or list, and the first refusal at once.
void WeaponPlatform_Module::OnUpdated(const TMsgReqUpdateWeaponSlot&, const Ref<TMsgResUpdateWeaponSlot>& answer) {
  if (!answer) return;
  auto& told = GetModuleData().told;
  if (answer->iRet != 0) {
    ProtoErrorTip::ShowTips(answer->iRet);
    if (told.size() == 2) Report(told.back());
  } else if (!ProtoController::IsAsked(E_MSG_ID_UPDATE_WEAPON_SLOT)) {
    told.erase(told.begin(), told.end() - 1);
  }
}

// --- the rack

void WeaponPlatform_Module::UpdateWeaponPlatform() {
  TownRun::Publish([&](TownRun& town) {
    std::ranges::copy(GetModuleData().WeaponPlatforms.begin() + Slot_1, GetModuleData().WeaponPlatforms.end(),
                      town.rack.weapons.begin());
    town.rack.isOpen = OnTriggerWeaponPlatformCondition();
  });
  DoOnLogicCore(&CLobbyObjEntity50031::ShowAll);
}

bool WeaponPlatform_Module::OnTriggerWeaponPlatformCondition() const {
  return WorkShop_Module::GetModule().GetWorkShopLv(E_ITEM_USE_TYPE_SMITHY) > 0;
}

bool WeaponPlatform_Module::CheckPlatformIsFullOnMerge() {
  const auto& slots = GetModuleData().WeaponPlatforms;  // the third one stays free
  return std::ranges::all_of(std::array{Slot_1, Slot_2, Slot_4, Slot_5}, [&](int slot) { return slots[slot] != 0; });
}

void WeaponPlatform_Module::Add2Platform(int slot, int item) {
  if (slot <= None || slot >= Slot_Max) return Diagnostic::Error("【武器台】不存在的类型info type:{0}", slot);
  if (!IsKnown(item)) return;
  GetModuleData().WeaponPlatforms[slot] = item;
  UpdateWeaponPlatform();
}

void WeaponPlatform_Module::SendWeaponPlatPickReq(int slot) {
  const auto request = Make<TMsgReqQueryWeaponPlatPick>();
  request->iID = slot;
  // It counts his free hands by its own list, and may not have heard of his first weapon.
  OnWeaponChangeInLobby(HeldWeapons_Module::GetModule().GetModuleData().held);
  ProtoController::AskOnce(E_MSG_ID_WEAPON_PLAT_PICK, request, this, &WeaponPlatform_Module::OnPicked, fights);
}

// What he gives up for it lies in its place from now on, and not on the floor.
void WeaponPlatform_Module::OnPicked(const TMsgReqQueryWeaponPlatPick&, const Ref<TMsgResWeaponPlatPick>& answer,
                                     int fightsBefore) {
  UpdateWeaponPlatform();       // what still lies there may be asked for again
  if (!answer) return Doubt();  // he may have been given it all the same
  if (!answer->stWeaponPlat) return Diagnostic::Error("【武器台】服务器返回数据异常 stWeaponPlat为null");
  ModuleData& data = GetModuleData();
  const int slot = answer->stWeaponPlat->cID, givenUp = answer->stWeaponPlat->iEquipID;
  const int weapon = slot < Slot_Max ? data.WeaponPlatforms[slot] : 0;
  if (weapon == 0) {
    FloatTipsManager::Show("槽位上没有武器 无法取走武器");
    return Diagnostic::Error("【武器台】没有找到武器台槽位 无法取走武器 slot:{0}", slot);
  }
  data.WeaponPlatforms[slot] = givenUp != 0 && IsKnown(givenUp) ? givenUp : 0;
  // He could not wait, and it waits for him. From a run that goes without his weapons the server keeps it on its list.
  const bool setsOut = CGameBoot::IsBattleState() && !data.areAtHome;
  if (fightsBefore != fights || setsOut) {
    auto& grants = HeldWeapons_Module::GetModule().GetModuleData().grants;
    const auto first = std::ranges::find(grants, givenUp, &HeldWeapons_Module::Grant::weapon);
    if (first != grants.end()) grants.erase(first);  // of two that he asked for: it lies on the rack again
    return HeldWeapons_Module::GetModule().OnGranted(weapon);
  }
  data.told = {{}};
  UpdateWeaponPlatform();
  if (!IsArmed()) return;  // the list that is to come has it
  Rearm([=](Player& hero) {
    CWeaponComp& arms = *hero.WeaponComp;
    arms.TmpResumeWeapon();  // else he could take none
    const auto& list = arms.WeaponList();
    const auto old = std::ranges::find(list, givenUp, [](const auto& one) { return one->ID; });
    if (old != list.end()) {
      arms.ChangeWeapon(int(old - list.begin()));
      arms.DestroyMainWeapon(hero.Position());
    }
    arms.OnPickWeapon(weapon, {.createPos = hero.Position(), .playSound = true});
  });
}
