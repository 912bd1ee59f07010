// The weapons that a hero has at the start, also if he takes the place of another hero.
#include <algorithm>

#include "battle/entity/player.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/constants.h"
#include "core/log/diagnostic.h"
#include "proto/battle_room.h"
#include "proto/enums.h"
#include "proto/weapon.h"
#include "shell/events/reports.h"
#include "shell/post.h"

// In the town, a hero starts with the weapon of his row. In a run, he starts with the weapons that he had in the town.
// In a team, the room's data say which ones these are.
void Player::InitWeapon() {
  WeaponComp->InitHandData();
  if (!WeaponComp->WeaponList().empty()) WeaponComp->DestroyAllWeapon();
  const auto pickOwn = [&] {
    if (Data_table) WeaponComp->OnPickWeapon(Data_table->iWeaponID);
  };
  if (!BattleContext::Get().InBattle()) return pickOwn();

  std::vector<Ref<TWeapon>> weapons;
  if (BattleContext::Get().isTeamBattle) {
    const TOnePVPRoomMemInfo* const member = BattleContext::Get().Member(PlayerUinID);
    if (!member) return Diagnostic::Error("InitWeapon error! uin:{0}", PlayerUinID);
    weapons = member->weapon;
  } else {
    const auto& alone = BattleContext::Get().weapons;
    if (!alone) {  // a new player's first run begins without a visit to the town
      Diagnostic::Error("InitWeapon error! weapons is null uin:{0}", PlayerUinID);
      return pickOwn();
    }
    weapons = *alone;
  }
  for (const auto& row : weapons) {
    if (!row || row->iWeaponID <= 0) continue;
    WeaponNormal* const weapon = WeaponComp->OnPickWeapon(row->iWeaponID);
    if (weapon && row->iAccesoryID > 0) weapon->InstallWeaponPart(row->iAccesoryID);
  }

  constexpr int magicLamp = 90015;
  const auto isLamp = [](const auto& weapon) { return weapon && weapon->ID == magicLamp; };
  if (IsSelf && std::ranges::any_of(WeaponComp->WeaponList(), isLamp)) {
    X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_MAGIC_LAMP, 1);
  }
}

// The weapon of the hero's row, or its stronger form from a certain level on.
int CWeaponComp::GetRoleInitWeaponId(int charId, int lv) {
  constexpr int strongerFrom = 2014;  // the row with these levels: "1001;5|1101;8", hero;level
  const auto& tables = CDTMgr::Instance();
  const auto hero = tables.DT_Character_Char.GetItemByID(charId);
  if (!hero) return -1;
  const auto global = tables.DT_Global.GetItemByID(strongerFrom);
  for (const auto& pair : CellEntries(global ? global->sParam1 : std::string_view(), 2)) {
    if (pair[0] != charId) continue;
    const int level = pair[1], stronger = WeaponNormal::GetStrengthWeapon(hero->iWeaponID);
    return lv >= level && level != -1 && stronger > 0 ? stronger : hero->iWeaponID;  // -1: never
  }
  return hero->iWeaponID;
}

// The player has chosen another hero, who takes over the weapons of the old one. Only the weapon that the old hero
// started with is replaced: by the one that the new hero started with.
void CWeaponComp::OnChangeHero(int beReplaceRoleLv, int beReplaceCharId, std::vector<Ref<WeaponNormal>> weapons) {
  if (weapons.empty()) return;
  const int oldInit = GetRoleInitWeaponId(beReplaceCharId, beReplaceRoleLv);
  if (oldInit == -1) return;

  // What the old hero started with, unless he has put it away.
  const auto given = std::ranges::find_if(
      weapons, [&](const auto& weapon) { return weapon && weapon->FirstFormID() == oldInit && !weapon->IsInherited; });

  // What the new hero started with: the weapon of his row, or its stronger form.
  Ref<WeaponNormal> own;
  if (given != weapons.end() || SlotCount() >= int(weapons.size()) + 1) {
    const int id = EntSelf->RowWeapon();
    const int stronger = WeaponNormal::GetStrengthWeapon(id);
    const auto match = std::ranges::find_if(WeaponList(), [&](const auto& weapon) {
      return stronger == 0 || weapon->FirstFormID() == id || weapon->FirstFormID() == stronger;
    });
    if (match != WeaponList().end()) own = *match;
  }

  struct Wanted {
    int id, part;
    bool isOwn, isMain;
  };
  std::vector<Wanted> wanted;
  for (auto weapon = weapons.begin(); weapon != weapons.end(); ++weapon) {
    if (!*weapon) continue;
    const bool replaced = own && weapon == given;  // no other one with the same ID: he may have bought those
    // His own weapon becomes the main one. If it replaces none, he doesn't get it, and the last of the others becomes
    // the main one.
    const WeaponNormal& taken = replaced ? *own : **weapon;
    wanted.push_back({taken.ID, taken.Part->PartId, replaced, own ? replaced : taken.IsMainWeapon});
  }

  // The main weapon comes last, since each new one gets into his hand.
  DestroyAllWeapon();
  const Wanted* main = nullptr;
  const auto pick = [this](const Wanted& weapon) {
    WeaponNormal* const fresh = OnPickWeapon(weapon.id, {.createPos = EntSelf->Position(), .playSound = true});
    if (!fresh) return;
    fresh->IsInherited = !weapon.isOwn;
    if (weapon.part != 0) fresh->InstallWeaponPart(weapon.part);
  };
  for (const Wanted& weapon : wanted) {
    if (weapon.isMain) {
      main = &weapon;
    } else {
      pick(weapon);
    }
  }
  if (main) pick(*main);
}
