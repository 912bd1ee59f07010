// The window in which the player raises the class of a hero for items of the bag. Only LMEvent_OnIntenify opens it,
// which nothing here posts.
#include <algorithm>

#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/skills.h"
#include "lobby/hero_upgrade/intensify_module.h"
#include "lobby/heroes/hero_widgets.h"
#include "lobby/heroes/role_editing_module.h"
#include "platform/text.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/long_press.h"
#include "view/marl_game_view_mgr.h"
#include "view/role_model_ctrl.h"

static IntensifyPower_Module& Classes() { return IntensifyPower_Module::GetModule(); }

namespace {

class Intensify_Btn : public Component {  // an awakening skill. A long press shows its text
 public:
  void UpdateUI(Row<TSkill_skill> skill, bool isAwake) {
    GetNode().SetActive(bool(skill));
    if (!skill) return;
    icon->sprite = MarlGameViewMgr::GetItemIcon(std::to_string(skill->iSkillIcon));
    Lock->SetActive(!isAwake);
    const std::string_view format = isAwake ? "{0}" : "<color=gray>{0}</color>";
    Name->text = Format(format, skill->sSkillName);
    Words->text = Format(format, skill->sSkillDesc) + (isAwake ? "" : "\n解锁条件:升级到");
    button->onLongPressing = [this] { FloatingWindow->SetActive(true); };
    button->onLongPressUp = [this] { FloatingWindow->SetActive(false); };
    FloatingWindow->SetActive(false);
  }

 private:
  Child<CLongPressBtn> button{this, ""};
  Child<Image> icon{this, "own:icon"};
  Child<Node> Lock{this, "Lock"}, FloatingWindow{this, "FloatingWindow"};
  Child<Text> Name{this, "FloatingWindow/Name"}, Words{this, "FloatingWindow/Text"};
};

class IntensifyPower_Panel : public CPanelBase {
  void OnInitialize() override {
    BackBtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_IntensifyPower); };
    UpgradeBtn->onClick = [this] { Upgrade(); };
  }
  void OnOpen() override {
    HintText->GetNode().SetActive(false);
    // The player never sees the first hero that he didn't choose.
    const bool isHidden = NowShadeId == CDT_Character_Char::RemovedRoleID;
    Choose(isHidden ? CDTMgr::Instance().DT_Character_Char.GetAllHeros().front()->iID : NowShadeId);
  }
  void OnFill() override;
  void Choose(int hero);
  void Upgrade();
  void ShowHint(const char* words);

  int NowShadeId = 1001;  // the hero that the window shows; 1001: the first one of the table
  Ref<RunningRoutine> hint;
  Child<Text> Name{this, "Name"}, Profession{this, "Profession"}, SkillName{this, "SkillName"},
      SkillDes{this, "SkillDes"}, NextClass{this, "Upgrade"}, UpGradGold{this, "UpGradGold"},
      AccountGold{this, "AccountGold"}, HintText{this, "HintText"};
  Child<Intensify_Btn> AwakenSkill{this, "AwakenSkill"}, AwakenSkillTwo{this, "AwakenSkillTwo"};
  ChildArray<Node> ClassStar{this, "ClassStar/star", RoleEditing_Module::ROLE_MAX_LEVEL};
  Child<Node> MaxStar{this, "MaxStar", "已满级"};
  Child<CButtonVok> UpgradeBtn{this, "UpgradeBtn"}, BackBtn{this, "BackBtn", "返回"};
  Child<Text> UpClass{this, "UpgradeBtn/UpClass"}, UpClassText{this, "UpgradeBtn/UpClass/Text"};
  Child<ScrollRect> IntensifyScrollRect{this, "IntensifyScrollRect"};
  Child<ToggleGroup> group{this, "IntensifyScrollRect/RoleContent"};
  ChildList<RoleSelectData> SelectRoleItem{this, "IntensifyScrollRect/RoleContent/SelectRoleItem"};
  Child<RoleModelCtrl> modelCtrl{this, "RolePos/modelCtrl"};
};

void IntensifyPower_Panel::Choose(int hero) {
  NowShadeId = hero;
  FillLater();
  modelCtrl->Initialize(Format("ModelPrefab/Hero/entity{0}", hero));
  modelCtrl->SetRoleAnimation("Idle");
}

void IntensifyPower_Panel::OnFill() {
  if (Classes().RaiseIfPaid()) modelCtrl->SetRoleAnimation("Victory");
  const auto heroes = CDTMgr::Instance().DT_Character_Char.GetAllHeros();
  SelectRoleItem.Fill(heroes, &TCharacter_Char::iID, [&](RoleSelectData& line, const TCharacter_Char& hero) {
    line.UpdateUI(hero, hero.iID, hero.iID == NowShadeId, *group, [this](int id) { Choose(id); });
  });
  AccountGold->text = "0";  // gold only exists during a run
  const auto found = std::ranges::find(heroes, NowShadeId, [](const auto& hero) { return hero->iID; });
  if (found == heroes.end()) return;
  const TCharacter_Char& hero = **found;
  const StrengthenData& now = Classes().GetStrengthenData(hero.iID);
  Name->text = hero.sName;
  Profession->text = hero.sTitle;
  const auto skills = SkillsOf(hero.sSkills);
  SkillName->text = skills[0] ? skills[0]->sSkillName : "";
  SkillDes->text = skills[0] ? skills[0]->sSkillDesc : "";
  AwakenSkill->UpdateUI(skills[1], skills[1] && skills[1]->iSkillID == now.AwkaeSkill);
  AwakenSkillTwo->UpdateUI(skills[2], skills[2] && skills[2]->iSkillID == now.AwkaeSkillTwo);
  const UpgradeData* const next = Classes().Next(hero.iID);
  const bool mayRise = Classes().CanRaise(hero);
  NextClass->text = next ? next->desc : "";
  UpGradGold->text = mayRise ? "" : "未解锁";
  UpClass->GetNode().SetActive(mayRise && next);
  UpClass->text = std::to_string(next && !next->costNum.empty() ? next->costNum[0] : 0);
  UpClassText->text = "升级";
  UpgradeBtn->SetEnabledLook(mayRise);
  const bool isHighest = Classes().IsHighest(hero.iID);
  MaxStar->SetActive(isHighest);
  UpgradeBtn->GetNode().SetActive(!isHighest);
  for (std::size_t i = 0; i < ClassStar.size(); ++i) ClassStar[i].SetActive(int(i) < now.lv);
}

void IntensifyPower_Panel::Upgrade() {
  using enum IntensifyPower_Module::RaiseResult;
  switch (Classes().RequestRaise(NowShadeId)) {
    case Locked: return ShowHint("未解锁");
    case TooHigh: return ShowHint("当前等级无法晋升");
    case CannotPay: modelCtrl->SetRoleAnimation("Defeat"); return ShowHint("道具不足");
    case Requested:
    case Impossible: return;
  }
}

void IntensifyPower_Panel::ShowHint(const char* words) {
  HintText->text = words;
  HintText->GetNode().SetActive(true);
  if (hint) hint->Stop();
  hint = Run(After(1, [this] { HintText->GetNode().SetActive(false); }));
}

}  // namespace

void RegisterIntensifyPower(Windows& windows) {
  windows.Add<IntensifyPower_Panel>("IntensifyPower_Control", "IntensifyPower/IntensifyPower_Panel",
                                    {N::Mode_IntensifyPower::SendIntensifyPower, N::Mode_BagItem::UpdateBackProp});
}
