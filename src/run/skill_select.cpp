#include "run/skill_select.h"

#include "battle/skill/skill_offers.h"
#include "config/tables.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"
#include "lobby/reward/common_reward_module.h"
#include "lobby/services/ads.h"
#include "lobby/team/battle_module.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/control.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"
#include "view/marl_game_view_mgr.h"

static constexpr PanelType window = PanelType::WindowID_ChooseSkill;

void SkillSelect_Module::QueueChoice(int level) {
  if (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_GameOver)) return;  // the run is over
  GetModuleData().levels.push_back(level);
  App_Panel::Instance().ShowWindow(window);
}

// The next choice may be drawn before the logic has given this skill to the hero. So it is excluded here.
void SkillSelect_Module::ChooseSkill(int skill) {
  auto& levels = GetModuleData().levels;
  X2LBridge::Post(MLEvent_AddSkill{.skillID = skill});
  CHeroSkillRandom::Instance().ExcludeSkillInRandList(skill);
  FloatTipsManager::ShowSkill(skill);
  if (!levels.empty()) levels.pop_front();
  auto queued = std::exchange(levels, {});  // saved, because OnClose() drops queued levels
  App_Panel::Instance().CloseWindow(window);
  if (queued.empty()) return;
  levels = std::move(queued);
  App_Panel::Instance().ShowWindow(window);
}

void SkillSelect_Module::OnFight(bool isFighting) {
  const CControlBase* const choice = CUIFrame::Instance().GetControl(GamePanelList::Row(window).ClassName);
  if (!choice || !choice->ViewObj) return;
  choice->ViewObj->SetActive(!isFighting);
  if (!isFighting) choice->ViewObj->IgnoreDoubleTap();  // the player may still be shooting
}

// --- cells and columns

void SkillSelectOnePanel::Init(int skill) {
  skillid = skill;
  const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skill);
  GetNode().SetActive(bool(row));
  if (!row) return;
  image->sprite = MarlGameViewMgr::GetSkillIcon(row->iSkillIcon);
  imageBg->sprite = MarlGameViewMgr::GetSkillIconBg();
  imageBg->SetNativeSize();
}

void SkillSelectColumnPanel::PlaceCells(double seconds) const {
  for (int i = 0; i < SkillColumns::cells; ++i) {
    list[std::size_t(i)].GetNode().local.position.y = SkillColumns::Height(index, i, seconds);
  }
}

// --- the window

void SkillSelectPanel::OnInitialize() {
  for (int c = 0; c < SkillColumns::count; ++c) {
    SkillSelectColumnPanel& column = columns[std::size_t(c)];
    column.index = c;
    for (int i = 0; i < SkillColumns::cells; ++i) {
      column.list[std::size_t(i)].mBtn->onClick = [this, c, i] { SetSelect(c, i); };
    }
    column.skillbutton->onClick = [&column] {  // OnControlNotify() receives the notification
      constexpr int chosenSound = 20031;
      CSoundMgr::LPlaySound(chosenSound);
      CUIFrame::SendNotification(N::BattleUI::BATTLE_CHOOSESKILL_SKILL_CHOOSE, column.OfferedSkill());
    };
  }
  BtnAds->onClick = [this] { OnBtnAds(); };
}

void SkillSelectPanel::OnOpen() {
  RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);  // the ad for BtnAds, which draws other skills
  BtnAds->GetNode().SetActive(!Battle_Module::IsTeamMode());
  ShowNewSkills();
}

void SkillSelectPanel::OnClose() {
  SkillSelect_Module::GetModule().GetModuleData().levels.clear();
  CUIFrame::SendNotification(N::BattleUI::BATTLE_CHOOSESKILL_TO_BATTLE_CLOSE);  // no window here receives this
}

// With fewer than nine skills, each column shows one of the first three in all its cells. 0: no skill.
std::vector<int> SkillSelectPanel::FillCells(std::vector<int> drawn) {
  constexpr std::size_t cellCount = SkillColumns::count * SkillColumns::cells;
  if (drawn.size() >= cellCount) return drawn;
  drawn.resize(SkillColumns::count);
  std::vector<int> cells;
  for (const int skill : drawn) cells.insert(cells.end(), SkillColumns::cells, skill);
  return cells;
}

// Draws the skills that the window offers, without those that are missing in the table.
static std::vector<int> DrawSkills() {
  std::vector<int> drawn = CHeroSkillRandom::Instance().GetSkill9();
  const auto isUnknown = [](int skill) { return !CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skill); };
  const auto unknownCount = std::erase_if(drawn, isUnknown);
  if (unknownCount > 0) Diagnostic::Error("[SkillSelectPanel] {0} of the skills have no row", unknownCount);
  return drawn;
}

void SkillSelectPanel::ShowNewSkills() {
  const auto& levels = SkillSelect_Module::GetModule().GetModuleData().levels;
  const auto skills = FillCells(levels.empty() ? std::vector<int>() : DrawSkills());
  for (std::size_t c = 0; c < columns.size(); ++c) {
    for (std::size_t i = 0; i < SkillColumns::cells; ++i) {
      columns[c].list[i].Init(skills[c * SkillColumns::cells + i]);
    }
    columns[c].text->text.clear();
  }

  // The columns start to turn. Until they have stopped, the player can't choose.
  constexpr int none = -1;
  SetSelect(none, none);
  cantclickObj->GetNode().SetActive(true);
  stoppedColumns = 0;
  startedAt = Time::UnscaledNow();
  ChooseDesc->text = "请选择一个技能";                                              // "choose a skill"
  TextDesc->text = Format("请选择{0}级技能", levels.empty() ? 1 : levels.front());  // "choose a skill for level 2"
  FillLater();
}

// Without a skill to choose, the window closes again. ShowNewSkills() would be too early: ShowWindow() still has to
// list it as open.
void SkillSelectPanel::OnFill() {
  const bool hasSkills = columns[0].list[0].Skill() != 0;
  if (!hasSkills) App_Panel::Instance().CloseWindow(window);
}

void SkillSelectPanel::Update() {
  const double seconds = Time::UnscaledNow() - startedAt;
  // The end of a fourth column, which doesn't exist: by then the last column has also come back to the middle.
  if (stoppedColumns == SkillColumns::count && seconds > SkillColumns::StopSeconds(SkillColumns::count)) return;
  for (std::size_t c = 0; c < columns.size(); ++c) columns[c].PlaceCells(seconds);
  // Each column that stops shows the description of its skill.
  while (stoppedColumns < SkillColumns::count && seconds >= SkillColumns::StopSeconds(stoppedColumns)) {
    const SkillSelectColumnPanel& column = columns[std::size_t(stoppedColumns)];
    const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(column.OfferedSkill());
    column.text->text = row ? row->sSkillDesc : "";
    ++stoppedColumns;
    if (stoppedColumns == SkillColumns::count) CUIFrame::SendNotification(N::BattleUI::BATTLE_CHOOSESKILL_ACTION_END);
  }
}

void SkillSelectPanel::SetSelect(int column, int cell) {
  for (int c = 0; c < SkillColumns::count; ++c) {
    columns[std::size_t(c)].skillbutton->GetNode().SetActive(c == column);
    for (int i = 0; i < SkillColumns::cells; ++i) {
      columns[std::size_t(c)].list[std::size_t(i)].SetSelect(c == column && i == cell);
    }
  }
}

void SkillSelectPanel::OnControlNotify(const Notification& notification) {
  if (notification.Name == N::BattleUI::BATTLE_CHOOSESKILL_ACTION_END) cantclickObj->GetNode().SetActive(false);
  if (notification.Name == N::BattleUI::BATTLE_CHOOSESKILL_SKILL_CHOOSE && notification.Body.Is<int>()) {
    SkillSelect_Module::GetModule().ChooseSkill(notification.Body.As<int>());
  }
}

void SkillSelectPanel::OnBtnAds() {
  ClaimAfterAd(AdSituationEnum::SkillSelect, WhileOpen([this] {
                 BtnAds->GetNode().SetActive(false);
                 ShowNewSkills();
               }));
}
