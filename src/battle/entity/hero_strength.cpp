// A hero's strength levels, which players see as stars. Each one brings attributes, skills, a buff, or a better version
// of the hero's own weapon.
#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/skill/skill_comp.h"
#include "battle/weapon/weapon_comp.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "core/log/diagnostic.h"
#include "shell/app/common_function.h"

// Adds only the levels that are new.
void Player::SetStrengthenLevel(int nLv) {
  for (int level = std::exchange(StrengthenLevel, nLv) + 1; level <= nLv; ++level) SetAttrOnStrenthen(level);
}

void Player::SetAttrOnStrenthen(int nLevel) {
  const auto& tables = CDTMgr::Instance();
  const int id = Data_table ? tables.DT_Character_Char.GetStrengthenID(Data_table->iID, nLevel) : 0;
  const auto row = id != 0 ? tables.DT_Character_Strength.GetItemByID(id) : nullptr;
  if (!row) return;
  if (!row->sStrengthenAttribute.empty()) DataEntity->attribute->Excute(row->sStrengthenAttribute);
  if (row->iExtraSkillID != 0) AddPassiveSkill(row->iExtraSkillID);
  if (row->iStrengthenBuff != 0) AddBuff(row->iStrengthenBuff);
  if (row->iStrengthenWeaponID != 0) {
    const auto& weapons = WeaponComp->WeaponList();
    const auto own = std::ranges::find_if(weapons, [&](const auto& w) { return w && w->ID == Data_table->iWeaponID; });
    if (own != weapons.end() && !WeaponComp->Replace2NewWeapon((*own)->UID, row->iStrengthenWeaponID)) {
      Diagnostic::Error("[Player] 强化替换武器失败 wp:{0} nextWp:{1}", Data_table->iWeaponID, row->iStrengthenWeaponID);
    }
  }
  if (row->iAwakenSkillID == 0) return;
  if (CommonFunction::IsActiveSkill(row->iAwakenSkillID)) {
    SkillComp->ChangeActiveSkill(row->iAwakenSkillID);
  } else {
    AddPassiveSkill(row->iAwakenSkillID);
  }
}
