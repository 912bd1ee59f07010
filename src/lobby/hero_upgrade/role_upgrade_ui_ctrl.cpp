/*
 * Holds the icons and texts of three skills between two calls. UpdateAwakenData looks up the
 * cell's rows through SkillsOf and copies them into the fields; UpdateDefaultSkill later writes
 * the first skill's fields to a window's widgets, so the cell has to be read before that. The
 * weapon icon and the splitting of cells are static and touch none of these fields.
 */
#include "lobby/hero_upgrade/role_upgrade_ui_ctrl.h"

#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "lobby/heroes/hero_widgets.h"
#include "platform/text.h"
#include "view/marl_game_view_mgr.h"

void RoleUpgrade_UICtrl::UpdateAwakenData(std::string_view skillCell) {
  const auto skills = SkillsOf(skillCell);
  const auto fill = [](const Row<TSkill_skill>& skill, Ref<Sprite>& icon, std::string& name, std::string& desc) {
    if (!skill) return;
    icon = MarlGameViewMgr::GetSkillIcon(skill->iSkillIcon);
    name = skill->sSkillName;
    desc = skill->sSkillDesc;
  };
  fill(skills[0], defaultSKL_Icon, defaultSKL_Name, defaultSKL_Desc);
  fill(skills[1], awakenSKL1_Icon, awakenSKL1_Name, awakenSKL1_Desc);
  fill(skills[2], awakenSKL2_Icon, awakenSKL2_Name, awakenSKL2_Desc);
}

void RoleUpgrade_UICtrl::UpdateDefaultSkill(Image& icon, Text& name, Text& desc) const {
  icon.sprite = defaultSKL_Icon;
  name.text = defaultSKL_Name;
  desc.text = defaultSKL_Desc;
}

void RoleUpgrade_UICtrl::UpdateWeapon(int weapon, Image& icon) {
  // An unknown weapon id ends as a null sprite, and the image then keeps the picture it had.
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(weapon);
  const auto sprite = item ? MarlGameViewMgr::GetWeaponIcon(item->sIcon) : nullptr;
  if (sprite) icon.sprite = sprite;
}

RoleUpgrade_UICtrl::Pieces RoleUpgrade_UICtrl::StrSplite(std::string_view text, char separator) {
  return text.empty() ? Pieces() : Split(text, separator);
}
