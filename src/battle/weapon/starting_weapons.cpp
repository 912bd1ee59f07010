// The weapons that a hero has at the start, also if he takes the place of another hero.
#include <algorithm>

#include "battle/entity/player.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "core/log/diagnostic.h"
#include "proto/battle_room.h"
#include "proto/enums.h"
#include "proto/weapon.h"
#include "shell/app/common_function.h"
#include "shell/events/reports.h"
#include "shell/post.h"

// In the town, a hero starts with the weapon of his row. In a run, he starts with the weapons that he had in the town.
// In a team, the room's data say which ones these are.
void Player::InitWeapon() {
  WeaponComp->InitHandData();
  if (!WeaponComp->WeaponList().empty()) WeaponComp->DestroyAllWeapon();
  const auto pickWeaponOfRow = [&] {
    if (Data_table) WeaponComp->OnPickWeapon(Data_table->iWeaponID);
  };
  if (!BattleContext::Get().InBattle()) return pickWeaponOfRow();

  std::vector<Ref<TWeapon>> weapons;
  if (BattleContext::Get().isTeamBattle) {
    const TOnePVPRoomMemInfo* const member = BattleContext::Get().Member(PlayerUinID);
    if (!member) return Diagnostic::Error("InitWeapon error! uin:{0}", PlayerUinID);
    weapons = member->weapon;
  } else {
    const auto& alone = BattleContext::Get().weapons;
    if (!alone) {  // a new player's first run begins without a visit to the town
      Diagnostic::Trace("InitWeapon error! weapons is null uin:{0}", PlayerUinID);
      return pickWeaponOfRow();
    }
    weapons = *alone;
  }
  for (const auto& record : weapons) {
    if (!record || record->iWeaponID <= 0) continue;
    WeaponComp->OnPickWeapon(record->iWeaponID, {.part = record->iAccesoryID});
  }

  constexpr int magicLamp = 90015;
  const auto isLamp = [](const auto& weapon) { return weapon && weapon->ID == magicLamp; };
  if (IsSelf && std::ranges::any_of(WeaponComp->WeaponList(), isLamp)) {
    X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_MAGIC_LAMP, 1);
  }
}

int CWeaponComp::GetRoleInitWeaponId(int charId, int lv) {
  const auto hero = CDTMgr::Instance().DT_Character_Char.GetItemByID(charId);
  return hero ? CommonFunction::GetStrengthenWeaponID(charId, lv, hero->iWeaponID) : -1;
}

// The player has chosen another hero, who takes over the weapons of the old one. Only the weapon that the old hero
// started with is replaced: by the one that the new hero started with.
void CWeaponComp::OnChangeHero(int oldHeroLevel, int oldHeroID, std::vector<Ref<CarriedWeapon>> weapons) {
  if (weapons.empty()) return;
  const int oldStartWeapon = GetRoleInitWeaponId(oldHeroID, oldHeroLevel);
  if (oldStartWeapon == -1) return;

  // The new hero's start weapon takes the place of the old one, and becomes the main weapon. Others with the same ID as
  // the old one stay: the old hero may have bought them.
  const Ref<CarriedWeapon> startWeapon = WeaponList().empty() ? nullptr : WeaponList()[0];  // null: an unknown hero
  auto main = std::ranges::find_if(
      weapons, [&](const auto& weapon) { return weapon->FirstFormID() == oldStartWeapon && !weapon->IsInherited; });
  if (main != weapons.end() && startWeapon) {
    *main = startWeapon;
  } else if (int(weapons.size()) >= SlotCount()) {
    // The old hero has put his start weapon away, so the new one doesn't get his own, and holds what the old one held.
    // But if he has a free slot, he holds the last weapon.
    main = std::ranges::find_if(weapons, [](const auto& weapon) { return weapon->IsMainWeapon; });
  }

  // Each weapon that he picks up gets into his hand, so the main weapon comes last.
  if (main != weapons.end()) std::rotate(main, main + 1, weapons.end());
  DestroyAllWeapon();
  for (const auto& weapon : weapons) {
    CarriedWeapon* const fresh =
        OnPickWeapon(weapon->ID, {.createPos = EntSelf->Position(), .playSound = true, .part = weapon->Part->PartId});
    if (fresh) fresh->IsInherited = weapon != startWeapon;
  }
}
