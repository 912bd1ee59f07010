// A hero's strength levels, which players see as stars. Each level brings attributes, skills, a buff, or a better
// version of the weapon with which the hero begins.
#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/skill/skill_comp.h"
#include "battle/weapon/weapon_comp.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "core/log/diagnostic.h"
#include "shell/app/common_function.h"

void Player::SetStrengthenLevel(int nLv) {
  const int levelBefore = std::exchange(StrengthenLevel, nLv);
  for (int level = levelBefore + 1; level <= nLv; ++level) SetAttrOnStrenthen(level);
}

void Player::SetAttrOnStrenthen(int nLevel) {
  const auto& tables = CDTMgr::Instance();
  const int id = Data_table ? tables.DT_Character_Char.GetStrengthenID(Data_table->iID, nLevel) : 0;
  const auto row = id != 0 ? tables.DT_Character_Strength.GetItemByID(id) : nullptr;
  if (!row) return;

  // --- attributes, a passive skill, a buff
  if (!row->sStrengthenAttribute.empty()) DataEntity->attribute->Excute(row->sStrengthenAttribute);
  if (row->iExtraSkillID != 0) AddPassiveSkill(row->iExtraSkillID);
  if (row->iStrengthenBuff != 0) AddBuff(row->iStrengthenBuff);

  // --- a better version of his first weapon, if he still carries it
  if (row->iStrengthenWeaponID != 0) {
    const int firstWeapon = CWeaponComp::GetRoleInitWeaponId(Data_table->iID, nLevel - 1);
    const auto isFirstWeapon = [&](const auto& weapon) { return weapon && weapon->ID == firstWeapon; };
    const auto& weapons = WeaponComp->WeaponList();
    const auto found = std::ranges::find_if(weapons, isFirstWeapon);
    if (found != weapons.end() && !WeaponComp->Replace2NewWeapon((*found)->UID, row->iStrengthenWeaponID)) {
      Diagnostic::Error("[Player] 强化替换武器失败 wp:{0} nextWp:{1}", firstWeapon, row->iStrengthenWeaponID);
    }
  }

  // --- another active or passive skill
  if (row->iAwakenSkillID == 0) return;
  if (CommonFunction::IsActiveSkill(row->iAwakenSkillID)) {
    SkillComp->ChangeActiveSkill(row->iAwakenSkillID);
  } else {
    AddPassiveSkill(row->iAwakenSkillID);
  }
}
