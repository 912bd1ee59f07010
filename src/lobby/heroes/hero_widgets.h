// Widgets for all windows about heroes: an entry of the hero list, stars, attribute bars, and a skill's text.
#pragma once

#include <array>
#include <functional>
#include <string_view>

#include "config/row.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

struct TCharacter_Char;
struct TSkill_skill;

// Reads a cell such as "2001|2002|2003": the hero's first skill, and two that awake with his stars. Null: not in the
// cell.
std::array<Row<TSkill_skill>, 3> SkillsOf(std::string_view skillCell);

struct HeroAttributes {  // of a hero with this number of stars
  HeroAttributes(const TCharacter_Char& hero, int stars);
  int HP, MP, Shield;
  int Crit;  // in hundredths of a percent
};

class HeroListEntry : public Component {  // a hero in the list
 public:
  // `isShown`: the window shows this hero now. `onChosen` is called when the player taps the entry.
  void UpdateUI(const TCharacter_Char& hero, int icon, bool isShown, ToggleGroup& group,
                std::function<void(int hero)> onChosen);

 private:
  Child<Toggle> btn_select{this};
  Child<Image> img{this, "Icon"};
  Child<Node> selectHighlight{this, "Frame/selectHighlight"};
  Child<Text> name{this, "Frame/Name"};
};
using RoleSelectData = HeroListEntry;  // old name

class HeroStars : public Component {
 public:
  static constexpr int smallStarCount = 6;  // with seven stars, one big star is shown in place of the small ones
  void UpdateLevel(int starCount);
  // The star that a hero got last when he has this many, from 1 on.
  Image& Star(int starCount) { return starCount > smallStarCount ? *big : small[std::size_t(starCount - 1)]; }

 private:
  static Ref<Sprite> StarSprite(bool isLit);
  Child<Node> transSmallStars{this, "Sstars"}, transBigStars{this, "Lstars"};
  ChildArray<Image> small{this, "Sstars/star", smallStarCount};
  Child<Image> big{this, "Lstars/star"};
};

class SliderItem : public Component {  // an attribute's bar
 public:
  void UpdateUI(int value, int max);  // the bar is full at `max`, but the number may be higher
  void ShowUpgrade(std::string text) { upgradeCnt->text = std::move(text); }

 private:
  void Awake() override { bar->interactable = false; }  // the player can't drag it
  Child<Slider> bar{this};
  Child<Text> TextCount{this, "Count"}, upgradeCnt{this, "Count/upgradeCnt"};
};

class AttributeBars : public Component {
 public:
  // `critUnit`: the unit in which the critical rate is shown, in hundredths of a percent.
  void UpdateUI(const HeroAttributes& attributes, int critUnit = percent);
  void ShowUpgrade(std::string_view param, int value);  // "+50" at a bar, for the next star. Empty: none
  SliderItem* FindBar(std::string_view param);          // HPMax, MPMax, ShieldMax or CritMax; null for other names

 private:
  static constexpr int percent = 100;
  Child<SliderItem> SliderHP{this, "SliderHP"}, SliderEnergy{this, "SliderEnergy"}, SliderShield{this, "SliderShield"},
      SliderCrit{this, "SliderCrit"};
};

class HeroSkill : public Component {
 public:
  void UpdateSkill(const TSkill_skill& skill, int icon);

 private:
  Child<Image> skillIcon{this, "SkillBase/SkillIcon"};
  Child<Text> skillTitle{this, "Desc/Title"}, skillContent{this, "Desc/Content"};
};
