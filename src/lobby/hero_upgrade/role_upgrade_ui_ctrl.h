// Icons, names and texts of a hero's skills, for a window about his upgrades: the first skill, and two that awake with
// his stars. Nothing here uses this class.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/engine/widgets.h"

class RoleUpgrade_UICtrl {
 public:
  Ref<Sprite> defaultSKL_Icon, awakenSKL1_Icon, awakenSKL2_Icon;
  std::string defaultSKL_Name, awakenSKL1_Name, awakenSKL2_Name;
  std::string defaultSKL_Desc, awakenSKL1_Desc, awakenSKL2_Desc;

  // Reads a cell such as "2001|2002|2003". Skills that it lacks stay as they were.
  void UpdateAwakenData(std::string_view skillCell);
  void UpdateDefaultSkill(Image& icon, Text& name, Text& desc) const;
  void UpdateAwakenSkill() {}
  static void UpdateWeapon(int weapon, Image& icon);

  // Splits a cell. An empty text has no pieces. All four functions do the same.
  using Pieces = std::vector<std::string_view>;
  static Pieces StrSplite(std::string_view text, char separator);
  static Pieces Property(std::string_view text, char separator) { return StrSplite(text, separator); }
  static Pieces SplitePercentage(std::string_view text, char separator) { return StrSplite(text, separator); }
  static Pieces UpSpliteExpend(std::string_view text, char separator) { return StrSplite(text, separator); }
};
