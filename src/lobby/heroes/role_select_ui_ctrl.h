// What a window needs to let a player choose a hero, whatever else it shows.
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
  // The figure turns with the finger until the answer goes. No area: it stands still.
  [[nodiscard]] static Subscription InitRoleModel(RoleModelCtrl& model, RoleRotation* area, float speedRotation);
  static void UpdateRoleModel(RoleModelCtrl& model, const std::string& path, int weapon, const std::string& animation);
  static void UpdateSkill(std::string_view skillCell, HeroSkill& skill);  // the first one
  static void UpdateWeapon(int weapon, Text& title, Text& content, Image& icon);
  static void UpdateButton(CButtonVok& button, bool available, int roleid);  // chooses him, or else unlocks him

  static void SwitchRole(int hero);
  static void UnlockRole(int hero);

  // --- nothing here calls these
  static void InitRoleSelection(Rows<RoleSelectData>& list, ToggleGroup& group, std::function<void(int hero)> select);
  static void OnOpen() {}
  static void UpdateAttriSlider(SliderItem& bar, int value, int max) { bar.UpdateUI(value, max); }
};
