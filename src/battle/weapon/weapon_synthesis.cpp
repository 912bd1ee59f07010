#include "battle/weapon/weapon_synthesis.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/objects/pickups.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_data.h"
#include "config/cells.h"
#include "config/tables/items.h"
#include "shell/events/notify_strings.h"
#include "shell/events/windows.h"
#include "shell/post.h"

bool WeaponFormula::Contains(int id) const { return std::ranges::find(weaponId, id) != weaponId.end(); }

bool WeaponFormula::CanComPose(const std::vector<int>& weapons) const {
  for (std::size_t i = 0; i < weaponId.size(); ++i) {
    if (std::ranges::count(weapons, weaponId[i]) < needNum[i]) return false;
  }
  return true;
}

using Formulas = std::vector<std::shared_ptr<const WeaponFormula>>;

// A weapon's recipe is in its row of the item table: "0;88001;2|0;88002;1", type;weapon;number.
static Formulas ReadFormulas() {
  constexpr int weaponItem = 3;
  Formulas formulas;
  for (const auto& row : DataTableMgr::Instance().GetAllItem()) {
    if (row.iItemType != weaponItem || row.sComPoseFormula.empty() || row.sComPoseFormula == "0;0;0") continue;  // none
    const auto formula = std::make_shared<WeaponFormula>();
    for (const auto& [kind, id, count] : CellItems(row.sComPoseFormula)) {
      formula->type.push_back(kind);
      formula->weaponId.push_back(id);
      formula->needNum.push_back(count);
    }
    formula->targetWeaponId = row.iID;
    formulas.push_back(formula);
  }
  return formulas;
}

// The recipes are read once for all heroes, and again after the tables have been loaded anew.
static const Formulas& AllFormulas() {
  static const TAllGameCfg* readFrom = nullptr;
  static Formulas formulas;
  const TAllGameCfg* const data = DataTableMgr::Instance().AllGameCfg();
  if (std::exchange(readFrom, data) != data) formulas = ReadFormulas();
  return formulas;
}

std::shared_ptr<const WeaponFormula> CWeaponComp::GetWeaponComPoseFormulas(int weaponId) const {
  std::vector<int> weapons{weaponId};
  for (const auto& weapon : WeaponList()) weapons.push_back(weapon->ID);
  for (const auto& formula : AllFormulas()) {
    if (formula->Contains(weaponId) && formula->CanComPose(weapons)) return formula;
  }
  return nullptr;
}

// By the player's button.
void CWeaponComp::OnSythesisWeapon() {
  const auto formula = OfferedFormula;
  if (!formula || CheckWeaponLocked()) return;
  Player& player = GetPlayer();
  const Ref<WeaponPickup> drop(dynamic_cast<WeaponPickup*>(player.OptTarget.Get()));
  if (IsDeadOrRemoved(drop.Get()) || !drop->dropData) return;  // he may have picked it up already
  // All materials are found first, and then taken. The weapon on the ground has to be one of them.
  const auto ground = Make<CarriedWeapon>(drop->dropData->ItemId, player);
  auto left = WeaponList();
  left.insert(left.begin(), ground);
  std::vector<Ref<CarriedWeapon>> used;
  for (std::size_t i = 0; i < formula->weaponId.size(); ++i) {
    const bool isOptional = formula->needNum[i] == 0;  // one weapon is used if he has it
    for (int missing = std::max(formula->needNum[i], 1); missing > 0; --missing) {
      const auto found = std::ranges::find(left, formula->weaponId[i], [](const auto& weapon) { return weapon->ID; });
      if (found == left.end()) {
        if (isOptional) break;
        return;
      }
      used.push_back(*found);
      left.erase(found);
    }
  }
  if (std::ranges::find(used, ground) == used.end()) return;
  for (const auto& weapon : used) {
    player.BattleData().RemoveItemInternal(weapon->ID, 1, 0);  // one piece, with the UID 0
    NotifyLost(*weapon);
    constexpr bool randomPos = true;
    DropPart(*weapon, player.Position(), randomPos);
  }
  left.insert(left.begin(), Make<CarriedWeapon>(formula->targetWeaponId, player));
  OnMainWeaponChanged(ReplaceAll(std::move(left)));
  OnSecondaryWeaponChanged();
  player.BattleData().OnPickWeapon(formula->targetWeaponId);
  drop->RemoveFromWorld();
  X2MBridge::Post(
      LMEvent_SendNotification{.notifyString = N::BattleUI::BATTLE_UI_SYNTHESIS_SUCCESS, .body = Ref<Player>(&player)});
}
