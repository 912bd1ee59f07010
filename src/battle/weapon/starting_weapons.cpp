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
void CWeaponComp::OnChangeHero(int oldHeroLevel, int oldHeroID, std::vector<Ref<CarriedWeapon>> oldWeapons) {
  if (oldWeapons.empty()) return;
  const int oldStartWeapon = GetRoleInitWeaponId(oldHeroID, oldHeroLevel);
  if (oldStartWeapon == -1) return;

  // The old hero may have put this weapon away.
  const auto replaced = std::ranges::find_if(oldWeapons, [&](const auto& weapon) {
    return weapon && weapon->FirstFormID() == oldStartWeapon && !weapon->IsInherited;
  });

  // The new hero only has the weapon that he started with.
  Ref<CarriedWeapon> startWeapon;
  const bool hasFreeSlot = SlotCount() >= int(oldWeapons.size()) + 1;
  if ((replaced != oldWeapons.end() || hasFreeSlot) && !WeaponList().empty()) startWeapon = WeaponList()[0];

  struct Wanted {
    int id, part;
    bool isStartWeapon;  // of the new hero
    bool isMain;
  };
  std::vector<Wanted> wanted;
  for (auto weapon = oldWeapons.begin(); weapon != oldWeapons.end(); ++weapon) {
    if (!*weapon) continue;
    // Others with the same ID aren't replaced: the old hero may have bought them.
    const bool isReplaced = startWeapon && weapon == replaced;
    const CarriedWeapon& taken = isReplaced ? *startWeapon : **weapon;
    // The start weapon becomes the main one. If it replaces none, the new hero doesn't get it, and the last of the
    // others becomes the main one.
    const bool isMain = startWeapon ? isReplaced : taken.IsMainWeapon;
    wanted.push_back({taken.ID, taken.Part->PartId, isReplaced, isMain});
  }

  // Each weapon that he picks up gets into his hand, so the main weapon comes last.
  DestroyAllWeapon();
  const auto pick = [this](const Wanted& weapon) {
    CarriedWeapon* const fresh =
        OnPickWeapon(weapon.id, {.createPos = EntSelf->Position(), .playSound = true, .part = weapon.part});
    if (fresh) fresh->IsInherited = !weapon.isStartWeapon;
  };
  const Wanted* main = nullptr;
  for (const Wanted& weapon : wanted) {
    if (weapon.isMain) {
      main = &weapon;
    } else {
      pick(weapon);
    }
  }
  if (main) pick(*main);
}
