// What a window about a hero's growth shows of his skills: the one that he has from the start, and those that awake.
// Nothing here uses it: it is for who builds another such window.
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

  void UpdateAwakenData(std::string_view skillCell);  // what it does not name stays
  void UpdateDefaultSkill(Image& icon, Text& name, Text& desc) const;
  void UpdateAwakenSkill() {}
  static void UpdateWeapon(int weapon, Image& icon);

  // The pieces of a cell; none of an empty one.
  using Pieces = std::vector<std::string_view>;
  static Pieces StrSplite(std::string_view text, char separator);
  static Pieces Property(std::string_view text, char separator) { return StrSplite(text, separator); }
  static Pieces SplitePercentage(std::string_view text, char separator) { return StrSplite(text, separator); }
  static Pieces UpSpliteExpend(std::string_view text, char separator) { return StrSplite(text, separator); }
};
