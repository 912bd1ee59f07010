// What the windows about heroes share: the list to choose from, stars, attribute bars and the text of a skill.
#pragma once

#include <array>
#include <functional>
#include <string_view>

#include "config/row.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

struct TCharacter_Char;
struct TSkill_skill;

// The skill that a hero has from the start, and those that awake in him; none for what the cell does not name.
std::array<Row<TSkill_skill>, 3> SkillsOf(std::string_view skillCell);

struct HeroAttributes {
  HeroAttributes(const TCharacter_Char& hero, int stars);  // with all that his steps add until then
  int HP, MP, Shield, Crit;                                // the last one in hundredths
};

class RoleSelectData : public Component {  // a line of the list
 public:
  // What is shown is ticked; who ticks another one chooses that.
  void UpdateUI(const TCharacter_Char& hero, int icon, bool isShown, ToggleGroup& group,
                std::function<void(int hero)> choose);

 private:
  Child<Toggle> btn_select{this, ""};
  Child<Image> img{this, "Icon"};
  Child<Node> selectHighlight{this, "Frame/own:selectHighlight"};
  Child<Text> name{this, "Frame/Name"};
};

class HeroStars : public Component {
 public:
  static constexpr int smallOnes = 6;  // the seventh star is a big one, in the place of all
  void UpdateLevel(int level);
  Image& Star(int level) { return level > smallOnes ? *big : small[std::size_t(level - 1)]; }
  static Ref<Sprite> Lit(bool lit);

 private:
  Child<Node> transSmallStars{this, "Sstars"}, transBigStars{this, "Lstars"};
  Cells<Image> small{this, "Sstars/star", smallOnes};
  Child<Image> big{this, "Lstars/star"};
};

class SliderItem : public Component {
 public:
  void UpdateUI(int value, int max);  // full from there on; the number goes on
  void ShowUpgrade(std::string text) { upgradeCnt->text = std::move(text); }

 private:
  Child<Slider> bar{this, ""};
  Child<Text> TextCount{this, "Count"}, upgradeCnt{this, "Count/upgradeCnt"};
};

class AttributeBars : public Component {
 public:
  void UpdateUI(const HeroAttributes& attributes, int critUnit);  // how much of it counts as one
  void ShowUpgrade(std::string_view param, int value);            // what the next star adds; none for other names
  SliderItem* Of(std::string_view param);                         // HPMax, MPMax, ShieldMax, CritMax

 private:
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
