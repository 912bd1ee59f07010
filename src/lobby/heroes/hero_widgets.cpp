/*
 * Turns table rows and star counts into what the hero windows show. HeroAttributes adds the star
 * bonuses from RoleEditing_Module to a hero's base values, and AttributeBars spreads the sums over
 * four SliderItems. The other widgets get a row or a number from their window and draw it; apart
 * from the callback of a list entry, nothing here reports back.
 */
#include "lobby/heroes/hero_widgets.h"

#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/skills.h"
#include "core/framework/resource_mgr.h"
#include "lobby/heroes/role_editing_module.h"
#include "platform/text.h"
#include "resources/resource_manager.h"
#include "view/marl_game_view_mgr.h"

std::array<Row<TSkill_skill>, 3> SkillsOf(std::string_view skillCell) {
  std::array<Row<TSkill_skill>, 3> skills;
  const auto ids = Split(skillCell, '|');
  // Ids beyond the third are ignored. A piece that isn't a number leaves its own place null, and
  // the later ones keep theirs: "2001|x|2003" fills places 0 and 2.
  for (std::size_t i = 0; i < std::min(ids.size(), skills.size()); ++i) {
    if (const auto id = ParseInt(ids[i])) skills[i] = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(*id);
  }
  return skills;
}

HeroAttributes::HeroAttributes(const TCharacter_Char& hero, int stars)
    : HP(hero.iHP), MP(hero.iMP), Shield(hero.iShield), Crit(hero.iCritRate) {
  const auto bonuses = RoleEditing_Module::GetModule().GetStarBonuses(hero.iID, stars);
  // Both parts of Crit are in hundredths of a percent: a base of 500 and a step "CritRate% + 3",
  // read as 300, give 800.
  HP += bonuses.addHP, MP += bonuses.addMP, Shield += bonuses.addShield, Crit += bonuses.addCrit;
}

void HeroListEntry::UpdateUI(const TCharacter_Char& hero, int icon, bool isShown, ToggleGroup& group,
                             std::function<void(int hero)> onChosen) {
  name->text = hero.sName;
  img->sprite = ResourceMgr::LoadRes<Sprite>(Format("Images/RoleIcon/{0}", icon));
  // Set by hand, because the callback that otherwise switches the highlight is off during Set().
  selectHighlight->SetActive(isShown);
  btn_select->onValueChanged = nullptr;  // Set() below is no choice of the player
  group.Add(*btn_select);
  btn_select->Set(isShown);
  // Copies the id, since the callback may run long after the reference to the row is gone. An
  // entry that is switched off only loses its highlight; onChosen hears of the new choice alone.
  btn_select->onValueChanged = [this, id = hero.iID, onChosen = std::move(onChosen)](bool on) {
    selectHighlight->SetActive(on);
    if (on) onChosen(id);
  };
}

Ref<Sprite> HeroStars::StarSprite(bool isLit) {
  return ResourceManager::Load<Sprite>(isLit ? "Images/Common/icon_star_3" : "Images/Common/icon_star_2");
}

void HeroStars::UpdateLevel(int starCount) {
  if (starCount < 0) return;
  transBigStars->SetActive(starCount > smallStarCount);
  transSmallStars->SetActive(starCount <= smallStarCount);
  // With 4 stars, places 0 to 3 are lit and two stay dark.
  for (int i = 0; i < smallStarCount; ++i) small[std::size_t(i)].sprite = StarSprite(i < starCount);
}

void SliderItem::UpdateUI(int value, int max) {
  // Divides as float; whole numbers would give 0 for each value below the maximum.
  bar->Set(float(value) / float(max));
  TextCount->text = std::to_string(value);
}

void AttributeBars::UpdateUI(const HeroAttributes& attributes, int critUnit) {
  constexpr int fullHP = 15, fullMP = 250, fullShield = 10, fullCrit = 50;  // these values fill the bars
  SliderHP->UpdateUI(attributes.HP, fullHP);
  SliderEnergy->UpdateUI(attributes.MP, fullMP);
  SliderShield->UpdateUI(attributes.Shield, fullShield);
  // Whole division drops fractions: 850 in units of 100 is shown as 8.
  SliderCrit->UpdateUI(attributes.Crit / critUnit, fullCrit);
}

// The names are those of UpgradeData::param, after ReadStep has replaced the battle's other names.
SliderItem* AttributeBars::FindBar(std::string_view param) {
  if (param == "HPMax") return SliderHP.Get();
  if (param == "MPMax") return SliderEnergy.Get();
  if (param == "ShieldMax") return SliderShield.Get();
  if (param == "CritMax") return SliderCrit.Get();
  return nullptr;
}

void AttributeBars::ShowUpgrade(std::string_view param, int value) {
  // Clears all four bars first, or the addition of the step shown before would stay at its bar.
  for (const auto* const bar : {&SliderHP, &SliderEnergy, &SliderShield, &SliderCrit}) (*bar)->ShowUpgrade("");
  const int shown = param == "CritMax" ? value / percent : value;
  if (SliderItem* const bar = FindBar(param)) bar->ShowUpgrade(Format("+{0}", shown));
}

void HeroSkill::UpdateSkill(const TSkill_skill& skill, int icon) {
  skillIcon->sprite = MarlGameViewMgr::GetSkillIcon(icon);
  skillTitle->text = skill.sSkillName;
  skillContent->text = skill.sSkillDesc;
}
