/*
 * Fills the widgets that a hero window passes in from the config tables, and turns presses on its
 * button into requests to RoleEditing_Module. The functions keep no state between calls, so a
 * window has to call them again whenever the shown hero, his ownership or the selection changes.
 */
#include "lobby/heroes/role_select_ui_ctrl.h"

#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "lobby/heroes/role_editing_module.h"
#include "view/marl_game_view_mgr.h"

Subscription RoleSelect_UICtrl::InitRoleModel(RoleModelCtrl& model, RoleRotation* area, float speedRotation) {
  if (!area) return nullptr;
  // The handler holds the model weakly, so a drag that comes after the model is gone does nothing.
  return area->DragCallback.Subscribe([model = Weak(&model), speedRotation](const PointerEvent& event) {
    // The minus sign turns the model against the sign of the drag: at speed 1, a drag of 10 units
    // along x passes -10.
    if (model) model->RotateModel(-event.delta.x * speedRotation);
  });
}

void RoleSelect_UICtrl::InitRoleSelection(ChildList<HeroListEntry>& list, ToggleGroup& group,
                                          std::function<void(int hero)> select) {
  const auto heroes = CDTMgr::Instance().DT_Character_Char.GetAllHeros();
  list.Fill(heroes, KeyedBy(&TCharacter_Char::iID), [&](HeroListEntry& line, const TCharacter_Char& hero) {
    line.UpdateUI(hero, hero.iID, false, group, select);  // false: no line is selected at first
  });
}

void RoleSelect_UICtrl::UpdateRoleModel(RoleModelCtrl& model, const std::string& path, int weapon,
                                        const std::string& animation) {
  model.Initialize(path, weapon);
  model.SetRoleAnimation(animation);
}

void RoleSelect_UICtrl::UpdateSkill(std::string_view skillCell, HeroSkill& skill) {
  if (const auto first = SkillsOf(skillCell)[0]) skill.UpdateSkill(*first, first->iSkillID);
}

void RoleSelect_UICtrl::UpdateWeapon(int weapon, Text& title, Text& content, Image& icon) {
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(weapon);
  if (!item) return;
  title.text = item->sName;
  content.text = item->sDec;
  // Without a sprite for this weapon, the icon keeps the one it had.
  if (const auto sprite = MarlGameViewMgr::GetWeaponIcon(item->sIcon)) icon.sprite = sprite;
}

void RoleSelect_UICtrl::UpdateButton(CButtonVok& button, bool isOwned, int roleid) {
  Node& node = button.GetNode();
  if (Node* const unlocked = node.FindChild("Unlocked")) unlocked->SetActive(isOwned);
  if (Node* const locked = node.FindChild("Locked")) locked->SetActive(!isOwned);
  const bool isSelected = isOwned && RoleEditing_Module::GetModule().IsSelected(roleid);
  // For the selected hero there is nothing left to do here, so the whole button disappears,
  // whichever child was activated above.
  node.SetActive(!isSelected);
  // The handler copies both values, so a press acts on the state at the time of this call.
  // Assigning it also replaces the handler of the hero shown before.
  button.onClick = [=] { isOwned ? SwitchRole(roleid) : UnlockRole(roleid); };
}

void RoleSelect_UICtrl::SwitchRole(int hero) { RoleEditing_Module::GetModule().SendSelectRoleReq(hero); }
void RoleSelect_UICtrl::UnlockRole(int hero) { RoleEditing_Module::GetModule().SendUnlockRoleReq(hero); }
