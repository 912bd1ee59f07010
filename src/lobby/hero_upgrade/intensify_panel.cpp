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
    // A hero may lack this skill. Then the whole entry disappears and its children keep their old
    // content.
    GetNode().SetActive(bool(skill));
    if (!skill) return;
    icon->sprite = MarlGameViewMgr::GetItemIcon(std::to_string(skill->iSkillIcon));
    Lock->SetActive(!isAwake);
    const std::string_view format = isAwake ? "{0}" : "<color=gray>{0}</color>";
    const char* const condition = isAwake ? "" : "\n解锁条件:升级到";  // "to unlock, upgrade to": it ends like that
    Name->text = Format(format, skill->sSkillName);
    // The condition is added after the closing tag, so only the skill's own text turns gray.
    Description->text = Format(format, skill->sSkillDesc) + condition;
    button->onLongPressing = [this] { FloatingWindow->SetActive(true); };
    button->onLongPressUp = [this] { FloatingWindow->SetActive(false); };
    // UpdateUI() runs with every fill that finds the hero, so a text left open for one hero
    // doesn't stay open for the next.
    FloatingWindow->SetActive(false);
  }

 private:
  Child<CLongPressBtn> button{this};
  Child<Image> icon{this, "icon"};
  Child<Node> Lock{this, "Lock"}, FloatingWindow{this, "FloatingWindow"};
  Child<Text> Name{this, "FloatingWindow/Name"}, Description{this, "FloatingWindow/Text"};
};

// ShowHero() only notes the hero and changes the model; the texts, stars and buttons are set in
// OnFill() from the module's data. Upgrade() doesn't touch the class display either. It asks the
// module to pay, and OnFill() later finds the payment done and shows the new class.
class IntensifyPower_Panel : public CPanelBase {
  void OnInitialize() override {
    BackBtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_IntensifyPower); };
    UpgradeBtn->onClick = [this] { Upgrade(); };
  }
  void OnOpen() override {
    // The routine that hides the hint may have ended with the window, so the last hint could still
    // be visible.
    HintText->GetNode().SetActive(false);
    // A new player chooses one of two heroes, and never sees the other.
    const bool isHidden = NowShadeId == CDT_Character_Char::RemovedRoleID;
    // front() needs at least one hero in the table.
    ShowHero(isHidden ? CDTMgr::Instance().DT_Character_Char.GetAllHeros().front()->iID : NowShadeId);
  }
  void OnFill() override;
  void ShowHero(int hero);
  void ShowSkills(const TCharacter_Char& hero);
  void ShowNextClass(const TCharacter_Char& hero);
  void Upgrade();
  void ShowHint(const char* text);

  int NowShadeId = RoleEditing_Module::firstHeroes[0];  // the hero that the window shows
  Ref<RunningRoutine> hintRoutine;                      // hides the hint after a second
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
  ChildList<HeroListEntry> SelectRoleItem{this, "IntensifyScrollRect/RoleContent/SelectRoleItem"};
  Child<RoleModelCtrl> modelCtrl{this, "RolePos/modelCtrl"};
};

// Used on opening and by the entries of the hero list. The id has to be stored before the fill,
// which reads it. Hero 3, for example, gets the model "ModelPrefab/Hero/entity3".
void IntensifyPower_Panel::ShowHero(int hero) {
  NowShadeId = hero;
  FillLater();
  modelCtrl->Initialize(Format("ModelPrefab/Hero/entity{0}", hero));
  modelCtrl->SetRoleAnimation("Idle");
}

void IntensifyPower_Panel::OnFill() {
  // Has to come first, because everything below reads the class that this may raise. It returns
  // true once for each payment, so later fills don't start the animation again.
  if (Classes().RaiseIfPaid()) modelCtrl->SetRoleAnimation("Victory");
  const auto heroes = CDTMgr::Instance().DT_Character_Char.GetAllHeros();
  SelectRoleItem.Fill(heroes, KeyedBy(&TCharacter_Char::iID), [&](HeroListEntry& line, const TCharacter_Char& hero) {
    line.UpdateUI(hero, hero.iID, hero.iID == NowShadeId, *group, [this](int id) { ShowHero(id); });
  });
  AccountGold->text = "0";  // gold only exists during a run
  const auto found = std::ranges::find(heroes, NowShadeId, &TCharacter_Char::iID);
  // If the table lacks this hero, the list is up to date but the details keep what they showed
  // before.
  if (found == heroes.end()) return;
  const TCharacter_Char& hero = **found;
  Name->text = hero.sName;
  Profession->text = hero.sTitle;
  ShowSkills(hero);
  ShowNextClass(hero);
  const int currentClass = Classes().GetStrengthenData(hero.iID).lv;
  // Class 2 lights the stars 0 and 1, class 0 none. A class above the number of stars would just
  // light them all.
  for (std::size_t i = 0; i < ClassStar.size(); ++i) ClassStar[i].SetActive(int(i) < currentClass);
}

// Position 0 is the normal skill, 1 and 2 are the awakening skills. SkillsOf() has to return at
// least three entries, since the size isn't checked here; a null entry means that the hero has no
// skill there.
void IntensifyPower_Panel::ShowSkills(const TCharacter_Char& hero) {
  const StrengthenData& state = Classes().GetStrengthenData(hero.iID);
  const auto skills = SkillsOf(hero.sSkills);
  SkillName->text = skills[0] ? skills[0]->sSkillName : "";
  SkillDes->text = skills[0] ? skills[0]->sSkillDesc : "";
  // Each awakening skill is compared with its own field of the state, in which 0 means that none
  // has awoken. The test for null comes first because the id is read through the row.
  AwakenSkill->UpdateUI(skills[1], skills[1] && skills[1]->iSkillID == state.AwkaeSkill);
  AwakenSkillTwo->UpdateUI(skills[2], skills[2] && skills[2]->iSkillID == state.AwkaeSkillTwo);
}

// Combines two independent questions: whether the hero can be raised at all, and whether there is
// a step whose index is his class plus 1. The price needs both, the description only the step.
void IntensifyPower_Panel::ShowNextClass(const TCharacter_Char& hero) {
  const UpgradeData* const next = Classes().GetNextStep(hero.iID);
  const bool canRaise = Classes().CanRaise(hero), hasHighestClass = Classes().HasHighestClass(hero.iID);
  NextClass->text = next ? next->desc : "";
  // Despite its name, the label UpGradGold never shows a price. UpClass does.
  UpGradGold->text = canRaise ? "" : "未解锁";  // "locked"
  // The word on the button is a child of this label, so it appears and disappears together with
  // the price.
  UpClass->GetNode().SetActive(canRaise && next);
  // Shows the first cost, the same entry that RequestRaise() takes from the bag. The checks avoid
  // reading a missing step or an empty list.
  UpClass->text = std::to_string(next && !next->costNum.empty() ? next->costNum[0] : 0);  // the price
  UpClassText->text = "升级";                                                             // "upgrade"
  // Nothing depends on this look for correctness: RequestRaise() tests the lock again.
  UpgradeBtn->SetEnabledLook(canRaise);
  // With five steps the button stays up to class 4 and gives way to MaxStar at 5. RequestRaise()
  // already answers TooHigh at class 4, because 4 + 1 reaches the number of steps. A hero without
  // steps shows MaxStar at class 0.
  UpgradeBtn->GetNode().SetActive(!hasHighestClass);
  MaxStar->SetActive(hasHighestClass);
}

// Reports only refusals that the player should know of. After Requested the class is still the old
// one until the payment is done, and a further press in the meantime comes back as Impossible,
// without a hint.
void IntensifyPower_Panel::Upgrade() {
  using enum IntensifyPower_Module::RaiseResult;
  switch (Classes().RequestRaise(NowShadeId)) {
    case Locked: return ShowHint("未解锁");                                              // "locked"
    case TooHigh: return ShowHint("当前等级无法晋升");                                   // "no higher class"
    case CannotPay: modelCtrl->SetRoleAnimation("Defeat"); return ShowHint("道具不足");  // "too few items"
    case Requested:
    case Impossible: return;
  }
}

void IntensifyPower_Panel::ShowHint(const char* text) {
  HintText->text = text;
  HintText->GetNode().SetActive(true);
  // Otherwise the routine of an earlier hint would cut this one short: with hints at 0 and 0.6
  // seconds, the second would vanish at 1.0 instead of 1.6.
  if (hintRoutine) hintRoutine->Stop();
  hintRoutine = Run(After(1, [this] { HintText->GetNode().SetActive(false); }));
}

}  // namespace

// The module doesn't announce a finished payment by itself; RaiseIfPaid() has to ask for it. The
// window therefore also listens for changes of the bag, from which the price is taken.
void RegisterIntensifyPower(Windows& windows) {
  windows.Add<IntensifyPower_Panel>("IntensifyPower_Control", "IntensifyPower/IntensifyPower_Panel",
                                    {N::Mode_IntensifyPower::SendIntensifyPower, N::Mode_BagItem::UpdateBackProp});
}
