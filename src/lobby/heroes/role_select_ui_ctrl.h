// Functions for windows in which the player chooses a hero. They fill widgets that the window passes.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "lobby/heroes/hero_widgets.h"
#include "platform/handler.h"
#include "ui/widgets/button_vok.h"
#include "view/role_model_ctrl.h"

class RoleSelect_UICtrl {
 public:
  // Lets the player turn the model with his finger on `area`, until the returned subscription is destroyed. Does
  // nothing if `area` is null. speedRotation: degrees for each unit that the finger moves.
  [[nodiscard]] static Subscription InitRoleModel(RoleModelCtrl& model, RoleRotation* area, float speedRotation);
  static void UpdateRoleModel(RoleModelCtrl& model, const std::string& path, int weapon, const std::string& animation);
  // Shows the first skill of the cell. In this window its icon is the one numbered like the skill itself, not
  // `iSkillIcon`.
  static void UpdateSkill(std::string_view skillCell, HeroSkill& skill);
  static void UpdateWeapon(int weapon, Text& title, Text& content, Image& icon);
  // isOwned: the button selects the hero. Otherwise it buys him.
  static void UpdateButton(CButtonVok& button, bool isOwned, int roleid);

  static void SwitchRole(int hero);
  static void UnlockRole(int hero);

  // --- nothing here calls these
  static void InitRoleSelection(ChildList<HeroListEntry>& list, ToggleGroup& group,
                                std::function<void(int hero)> select);
  static void OnOpen() {}
  static void UpdateAttriSlider(SliderItem& bar, int value, int max) { bar.UpdateUI(value, max); }
};
