#include "lobby/weapon_rack/held_weapons.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/solo_world.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "net/proto_controller.h"
#include "proto/enums.h"
#include "proto/zone.h"
#include "shell/app/game_boot.h"
#include "shell/do.h"

void HeldWeapons_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID::E_MSG_ID_CHANGE_NOTIFY, this, &HeldWeapons_Module::ParseMsgChangeNotify);
}

void HeldWeapons_Module::ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification) {
  for (const auto& type : notification->astChangeTypeList) {
    if (type->usType != NotifyType_EquipmentAdd) continue;
    for (const auto& change : type->astChangeItemlist) OnGranted(change->iID);
  }
}

bool HeldWeapons_Module::Holds(int item) {
  const auto& held = GetModuleData().held;
  return std::ranges::find(held, item) != held.end();
}

void HeldWeapons_Module::OnGranted(int weapon) {
  if (!WeaponData::IsWeapon(weapon)) return Diagnostic::Error("BackPack: {0} is no weapon", weapon);
  static int lastNumber = 0;
  auto& grants = GetModuleData().pendingGrants;
  grants.push_back({weapon, ++lastNumber});
  Give(grants.back());
}

void HeldWeapons_Module::GivePendingGrants() {
  for (const Grant& grant : GetModuleData().pendingGrants) Give(grant);  // doesn't change the list at once
}

// Gives the weapon to the hero if that is possible now. Otherwise the grant stays pending, and GivePendingGrants()
// tries again. It isn't possible in a team's run, where DoInSoloWorld() does nothing, and in a new town before the hero
// has got his own weapons, which would replace the granted one.
void HeldWeapons_Module::Give(Grant grant) {
  using SyncState = WeaponPlatform_Module::SyncState;
  const bool hasOwnWeapons = WeaponPlatform_Module::GetModule().GetModuleData().syncState == SyncState::Synced;
  if (!CGameBoot::IsBattleState() && !hasOwnWeapons) return;
  DoInSoloWorld([grant] {
    WorldMgr* const world = WorldMgr::Get();
    const Ref<Player> hero(world ? world->EntHost() : nullptr);
    if (!hero || !hero->WeaponComp) return;
    const bool isTaken =
        hero->WeaponComp->OnPickWeapon(grant.weapon, {.createPos = hero->Position(), .playSound = true});
    if (!isTaken) return;
    DoOnMainCore([grant] {
      std::erase_if(GetModule().GetModuleData().pendingGrants,
                    [&](const Grant& one) { return one.number == grant.number; });
    });
  });
}
