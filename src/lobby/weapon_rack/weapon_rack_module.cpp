#include "lobby/weapon_rack/weapon_rack_module.h"

#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/town/town_context.h"
#include "battle/town/weapon_rack.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/solo_world.h"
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

// The server's data may be damaged, or newer than this client.
static bool IsKnownWeapon(int weapon) {
  if (WeaponData::IsWeapon(weapon) && CDTMgr::Instance().DT_Item.GetItemByID(weapon)) return true;
  Diagnostic::Error("【武器台】无法识别的武器 id:{0}", weapon);  // "unknown weapon"
  return false;
}

// --- the hero's weapons

void WeaponPlatform_Module::SendQueryWeaponInfoReq() {
  GetModuleData().syncState = SyncState::AwaitingList;
  Refresh();
}

void WeaponPlatform_Module::OnWorldDestroyed() {
  ++lastReplaceId;  // so that the end of a ReplaceWeapons() in this world is ignored
  GetModuleData().syncState = SyncState::NoTown;
  TownContext::Publish([](TownContext& town) { town.rack.weapons = {}; });  // the next town requests them
}

// Returns the weapons that the hero doesn't take into the run. Without a team, he takes all of them. In a team, he has
// those that he had when the match was made. If he has got others since then, they wait for him at home.
static std::vector<int> WeaponsLeftAtHome() {
  if (!Battle_Module::IsTeamMode()) return {};
  std::vector<int> leftAtHome = HeldWeapons_Module::GetModule().GetModuleData().held;
  const auto* const ownMember = Battle_Module::GetModule().match->OwnMember();
  for (const auto& taken : ownMember ? ownMember->weapon : Records<TWeapon>()) {
    const auto found = std::ranges::find(leftAtHome, taken->iWeaponID);
    if (found != leftAtHome.end()) leftAtHome.erase(found);
  }
  return leftAtHome;
}

void WeaponPlatform_Module::OnEnterFight() {
  if (!CGameBoot::IsBattleState() || GetModuleData().keepsServerList) return;
  ++runCount;
  SendUpdateWeaponSlot(WeaponsLeftAtHome());
}

// Called after each entry into the game: only the server knows what was forged or taken just before the connection was
// lost.
void WeaponPlatform_Module::Refresh() {
  ModuleData& data = GetModuleData();
  if (CGameBoot::IsBattleState() && !data.keepsServerList) Report(data.reported.back());  // the weapons left at home
  if (data.syncState == SyncState::NoTown) return;
  MarkUnconfirmed();
  data.keepsServerList = true;
  ProtoController::SendRequest(E_MSG_ID_QUERY_WEAPON_INFO, Make<TMsgReqQueryWeaponInfo>(), this,
                               &WeaponPlatform_Module::OnInfo);
}

void WeaponPlatform_Module::MarkUnconfirmed() {
  ++lastReplaceId;  // so that the end of a ReplaceWeapons() that still runs is ignored
  if (!HasServerWeapons()) return;
  GetModuleData().syncState = SyncState::Unconfirmed;
  GetModuleData().keepsServerList = true;  // the next run takes no weapon off that list
}

void WeaponPlatform_Module::SetRack(const Records<TWeaponPlat>& places) {
  auto& rack = GetModuleData().WeaponPlatforms = {};
  for (const auto& place : places) {
    if (place->cID == None) continue;
    if (place->cID >= Slot_Max) {
      Diagnostic::Error("【武器台】无法识别的类型 type:{0}", place->cID);  // "unknown type"
    } else if (place->iEquipID != 0 && IsKnownWeapon(place->iEquipID)) {
      rack[place->cID] = place->iEquipID;
    }
  }
  UpdateWeaponPlatform();
}

void WeaponPlatform_Module::OnInfo(const TMsgReqQueryWeaponInfo& request, const Ref<TMsgResQueryWeaponInfo>& reply) {
  ModuleData& data = GetModuleData();
  const bool isNewest = !ProtoController::IsPending(E_MSG_ID_QUERY_WEAPON_INFO, request);  // no other list is to come
  if (!reply || !isNewest || data.syncState == SyncState::NoTown) return;

  SetRack(reply->vecWeaponPlat);
  // The hero already has the weapons of an earlier reply, and may have changed them after this list was made.
  if (HasServerWeapons()) return;
  std::vector<int> list = reply->vecWeaponSlot;
  std::erase(list, 0);
  const bool wasReported = std::ranges::find(data.reported, list) != data.reported.end();
  if (wasReported && data.syncState == SyncState::Unconfirmed) {
    // The hero keeps his weapons, which are as new as the list or newer. So there is nothing to replace.
    constexpr bool isDone = true;
    return OnWeaponsReplaced(lastReplaceId, isDone);
  }
  if (wasReported) {
    list = data.reported.back();  // the hero of a new town gets the newest list, even if its report was lost
  } else {
    // The server has changed the list itself: for a weapon from the rack, or for another device.
    if (!ProtoController::IsPending(E_MSG_ID_UPDATE_WEAPON_SLOT)) data.reported.clear();
    data.reported.insert(data.reported.begin(), list);
  }
  std::erase_if(list, [](int weapon) { return !IsKnownWeapon(weapon); });
  ArmHero(list);
}

void WeaponPlatform_Module::ArmHero(const std::vector<int>& list) {
  ReplaceWeapons([list](Player& hero) {
    const auto slots = std::size_t(std::max<int64_t>(hero.DataEntity->attribute->WeaponSlotNum.ValueCount(), 0));
    const auto isSame = [](const auto& weapon, int id) { return weapon->ID == id; };
    const bool hasTheseWeapons = std::ranges::equal(hero.WeaponComp->WeaponList(), list, isSame);
    if (list.empty() || hasTheseWeapons) return;  // he keeps his weapons
    hero.WeaponComp->DestroyAllWeapon();
    for (std::size_t i = std::min(list.size(), slots); i-- > 0;) {  // backwards: each new weapon takes the first slot
      hero.WeaponComp->OnPickWeapon(list[i], {.createPos = hero.Position(), .playSound = true});
    }
  });
}

// Changes the hero's weapons on the logic core. That takes several steps, and only the last one is reported to the
// server.
void WeaponPlatform_Module::ReplaceWeapons(std::function<void(Player& hero)> change) {
  GetModuleData().syncState = SyncState::Changing;
  DoInSoloWorld([change = std::move(change), replaceId = ++lastReplaceId] {
    bool isDone = false;
    try {
      WorldMgr* const world = WorldMgr::Get();
      const Ref<Player> hero(world ? world->EntHost() : nullptr);
      if (!hero || !hero->WeaponComp) throw Failure("【武器台】无法获得主角角色");  // "can't find the hero"
      change(*hero);
      isDone = true;
    } catch (...) { ReportFailure("weapons"); }
    // Also after a failure, since no run can begin before this.
    DoOnMainCore([=] { GetModule().OnWeaponsReplaced(replaceId, isDone); });
  });
}

// Changes nothing itself. But when the logic core has finished the change of the hero, his weapons are reported.
void WeaponPlatform_Module::OnHeroChange() {
  if (HasServerWeapons()) ReplaceWeapons([](Player&) {});
}

// True if the hero only carries the weapon with which he has begun. The server need not know that one.
static bool HasOnlyFirstWeapon(const std::vector<int>& list) {
  const auto& hero = RoleEditing_Module::GetModule().GetModuleData().currSelectRole;
  const auto row = hero ? CDTMgr::Instance().DT_Character_Char.GetItemByID(hero->iRoleID) : nullptr;
  return row && list.size() == 1 &&
         (list[0] == row->iWeaponID || list[0] == CWeaponComp::GetRoleInitWeaponId(hero->iRoleID, hero->nLvl));
}

void WeaponPlatform_Module::OnWeaponsReplaced(int replaceId, bool isDone) {
  if (replaceId != lastReplaceId) return;
  if (!isDone) return MarkUnconfirmed();
  ModuleData& data = GetModuleData();
  const auto& list = HeldWeapons_Module::GetModule().GetModuleData().held;
  data.syncState = SyncState::Synced;
  data.keepsServerList = false;
  // Right after the login, a hero who has only his first weapon isn't reported. That happens with the next change.
  if (!std::exchange(data.IsGameStart, false) || !HasOnlyFirstWeapon(list)) Report(list);
  HeldWeapons_Module::GetModule().GivePendingGrants();
}

void WeaponPlatform_Module::OnWeaponChangeInLobby(const std::vector<int>& list) {
  if (GetModuleData().syncState == SyncState::Synced) Report(list);
}

void WeaponPlatform_Module::Report(const std::vector<int>& list) {
  const auto& reported = GetModuleData().reported;
  const bool isConfirmed = reported.size() == 1;
  const bool isReported =
      reported.back() == list && (isConfirmed || ProtoController::IsPending(E_MSG_ID_UPDATE_WEAPON_SLOT));
  // While the player takes a weapon from the rack, the server may have added it to its list already. This list doesn't
  // have the weapon yet, and would remove it again.
  const bool isTakingWeapon = ProtoController::IsPending(E_MSG_ID_WEAPON_PLAT_PICK);
  if (!isReported && !isTakingWeapon) SendUpdateWeaponSlot(list);
}

void WeaponPlatform_Module::SendUpdateWeaponSlot(const std::vector<int>& list) {
  const auto request = Make<TMsgReqUpdateWeaponSlot>();
  request->vecWeaponSlot = list.empty() ? std::vector{0, 0} : list;  // an empty list is sent as two empty slots
  GetModuleData().reported.push_back(list);
  ProtoController::SendRequest(E_MSG_ID_UPDATE_WEAPON_SLOT, request, this, &WeaponPlatform_Module::OnUpdated,
                               OnRefusal::CallbackHandlesError);
}

// A report that was lost or refused is repeated with the hero's next change or the server's next list. The first one
// that is refused is also repeated at once.
void WeaponPlatform_Module::OnUpdated(const TMsgReqUpdateWeaponSlot&, const Ref<TMsgResUpdateWeaponSlot>& reply) {
  if (!reply) return;
  auto& reported = GetModuleData().reported;
  if (reply->iRet != 0) {
    ProtoErrorTip::ShowTips(reply->iRet);
    const bool isFirst = reported.size() == 2;  // the confirmed list, and the refused one
    if (isFirst) Report(reported.back());
  } else if (!ProtoController::IsPending(E_MSG_ID_UPDATE_WEAPON_SLOT)) {
    reported.erase(reported.begin(), reported.end() - 1);  // the last one is confirmed
  }
}

// --- the rack

void WeaponPlatform_Module::UpdateWeaponPlatform() {
  TownContext::Publish([&](TownContext& town) {
    std::ranges::copy(GetModuleData().WeaponPlatforms.begin() + Slot_1, GetModuleData().WeaponPlatforms.end(),
                      town.rack.weapons.begin());
    town.rack.isOpen = OnTriggerWeaponPlatformCondition();
  });
  DoOnLogicCore(&WeaponRackPlace::ShowAll);
}

bool WeaponPlatform_Module::OnTriggerWeaponPlatformCondition() const {
  return WorkShop_Module::GetModule().GetWorkShopLv(E_ITEM_USE_TYPE_SMITHY) > 0;
}

bool WeaponPlatform_Module::CheckPlatformIsFullOnMerge() {
  const auto& slots = GetModuleData().WeaponPlatforms;  // the server puts no forged weapons on the third slot
  return std::ranges::all_of(std::array{Slot_1, Slot_2, Slot_4, Slot_5}, [&](int slot) { return slots[slot] != 0; });
}

void WeaponPlatform_Module::Add2Platform(int slot, int item) {
  // "no such type"
  if (slot <= None || slot >= Slot_Max) return Diagnostic::Error("【武器台】不存在的类型info type:{0}", slot);
  if (!IsKnownWeapon(item)) return;
  GetModuleData().WeaponPlatforms[slot] = item;
  UpdateWeaponPlatform();
}

void WeaponPlatform_Module::SendWeaponPlatPickReq(int slot) {
  if (!HasServerWeapons()) {
    FloatTipsManager::Show("正在准备，请稍候");  // "preparing, please wait"
    return UpdateWeaponPlatform();               // the button comes back with the hero's next step
  }
  const auto request = Make<TMsgReqQueryWeaponPlatPick>();
  request->iID = slot;
  // The server puts the weapon into a free slot of its own list. So it must know all that the hero carries, also his
  // first weapon, which may not have been reported yet.
  OnWeaponChangeInLobby(HeldWeapons_Module::GetModule().GetModuleData().held);
  ProtoController::SendUnlessPending(E_MSG_ID_WEAPON_PLAT_PICK, request, this, &WeaponPlatform_Module::OnPicked,
                                     runCount);
}

// The hero gets the weapon from the rack. If he had no free slot, the server has chosen one of his weapons to take its
// place on the rack.
void WeaponPlatform_Module::OnPicked(const TMsgReqQueryWeaponPlatPick&, const Ref<TMsgResWeaponPlatPick>& reply,
                                     int runsBefore) {
  UpdateWeaponPlatform();                // the player can take weapons again
  if (!reply) return MarkUnconfirmed();  // the server may have given him the weapon all the same
  if (!reply->stWeaponPlat) return Diagnostic::Error("【武器台】服务器返回数据异常 stWeaponPlat为null");
  ModuleData& data = GetModuleData();
  const int slot = reply->stWeaponPlat->cID, givenUp = reply->stWeaponPlat->iEquipID;
  const int weapon = slot < Slot_Max ? data.WeaponPlatforms[slot] : 0;
  if (weapon == 0) {
    FloatTipsManager::Show("槽位上没有武器 无法取走武器");  // "there is no weapon to take"
    return Diagnostic::Error("【武器台】没有找到武器台槽位 无法取走武器 slot:{0}", slot);
  }
  data.WeaponPlatforms[slot] = givenUp != 0 && IsKnownWeapon(givenUp) ? givenUp : 0;

  // If a run has begun or is loading, the weapon becomes a grant: the hero gets it there or in the next town. That
  // isn't needed if the run leaves the server's list as it is (keepsServerList), as the weapon is on that list.
  const bool hasRunBegun = runsBefore != runCount;
  const bool isRunLoading = CGameBoot::IsBattleState() && !data.keepsServerList;
  if (hasRunBegun || isRunLoading) {
    // If the player has taken two weapons, the second may have replaced the first, which is on the rack again.
    auto& grants = HeldWeapons_Module::GetModule().GetModuleData().pendingGrants;
    const auto replaced = std::ranges::find(grants, givenUp, &HeldWeapons_Module::Grant::weapon);
    if (replaced != grants.end()) grants.erase(replaced);
    return HeldWeapons_Module::GetModule().OnGranted(weapon);
  }
  data.reported = {{}};  // the server has changed its list
  UpdateWeaponPlatform();
  if (!HasServerWeapons()) return;  // the hero gets the weapon with the server's next list
  ReplaceWeapons([=](Player& hero) {
    CWeaponComp& weapons = *hero.WeaponComp;
    weapons.TmpResumeWeapon();  // ends a temporary weapon, with which he couldn't take another one
    const auto& list = weapons.WeaponList();
    const auto old = std::ranges::find(list, givenUp, [](const auto& one) { return one->ID; });
    if (old != list.end()) {
      weapons.ChangeWeapon(int(old - list.begin()));
      weapons.DestroyMainWeapon(hero.Position());
    }
    weapons.OnPickWeapon(weapon, {.createPos = hero.Position(), .playSound = true});
  });
}
