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
  for (std::size_t i = 0; i < std::min(ids.size(), skills.size()); ++i) {
    if (const auto id = ParseInt(ids[i])) skills[i] = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(*id);
  }
  return skills;
}

HeroAttributes::HeroAttributes(const TCharacter_Char& hero, int stars)
    : HP(hero.iHP), MP(hero.iMP), Shield(hero.iShield), Crit(hero.iCritRate) {
  const auto sums = RoleEditing_Module::GetModule().GetStarBonuses(hero.iID, stars);
  HP += sums.addHP, MP += sums.addMP, Shield += sums.addShield, Crit += sums.addCrit;
}

void RoleSelectData::UpdateUI(const TCharacter_Char& hero, int icon, bool isShown, ToggleGroup& group,
                              std::function<void(int hero)> choose) {
  name->text = hero.sName;
  img->sprite = ResourceMgr::LoadRes<Sprite>(Format("Images/RoleIcon/{0}", icon));
  selectHighlight->SetActive(isShown);
  btn_select->onValueChanged = nullptr;
  group.Add(*btn_select);
  btn_select->Set(isShown);
  btn_select->onValueChanged = [this, id = hero.iID, choose = std::move(choose)](bool on) {
    selectHighlight->SetActive(on);
    if (on) choose(id);
  };
}

Ref<Sprite> HeroStars::StarSprite(bool lit) {
  return ResourceManager::Load<Sprite>(lit ? "Images/Common/icon_star_3" : "Images/Common/icon_star_2");
}

void HeroStars::UpdateLevel(int level) {
  if (level < 0) return;
  transBigStars->SetActive(level > smallStarCount);
  transSmallStars->SetActive(level <= smallStarCount);
  for (int i = 0; i < smallStarCount; ++i) small[std::size_t(i)].sprite = StarSprite(i < level);
}

void SliderItem::UpdateUI(int value, int max) {
  bar->Set(float(value) / float(max));
  TextCount->text = std::to_string(value);
}

// The last numbers are the values that fill the bars.
void AttributeBars::UpdateUI(const HeroAttributes& attributes, int critUnit) {
  SliderHP->UpdateUI(attributes.HP, 15);
  SliderEnergy->UpdateUI(attributes.MP, 250);
  SliderShield->UpdateUI(attributes.Shield, 10);
  SliderCrit->UpdateUI(attributes.Crit / critUnit, 50);
}

SliderItem* AttributeBars::FindBar(std::string_view param) {
  return param == "HPMax"       ? SliderHP.Get()
         : param == "MPMax"     ? SliderEnergy.Get()
         : param == "ShieldMax" ? SliderShield.Get()
         : param == "CritMax"   ? SliderCrit.Get()
                                : nullptr;
}

void AttributeBars::ShowUpgrade(std::string_view param, int value) {
  for (const auto* const bar : {&SliderHP, &SliderEnergy, &SliderShield, &SliderCrit}) (*bar)->ShowUpgrade("");
  if (SliderItem* const bar = FindBar(param)) bar->ShowUpgrade(Format("+{0}", value));
}

void HeroSkill::UpdateSkill(const TSkill_skill& skill, int icon) {
  skillIcon->sprite = MarlGameViewMgr::GetSkillIcon(icon);
  skillTitle->text = skill.sSkillName;
  skillContent->text = skill.sSkillDesc;
}
