/*
 * Fills the pause window with the time, stage, theme and skills of the run, and holds the game
 * while it is open. A press on a skill's icon sends a notification, which comes back to the window
 * in OnControlNotify() and ends in SelectSkill(), so the icons needn't know the window. Leaving
 * the run goes from the main core to the logic core and back, because the result is built there.
 */
#include "run/game_pause.h"

#include "battle/entity/player.h"
#include "battle/skill/skill_agent.h"
#include "battle/world/battle_context.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/skills.h"
#include "core/framework/resource_mgr.h"
#include "core/log/diagnostic.h"
#include "core/time/time_util.h"
#include "lobby/bag/earnings.h"
#include "lobby/team/battle_module.h"
#include "platform/text.h"
#include "run/leave_battle.h"
#include "shell/app/sound_mgr.h"
#include "shell/do.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/widgets/ui_helpers.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

// The icon sends this name and the window compares with it, so both must use the same constant.
static constexpr const char* skillSelected = N::Battle_GamePause::Battle_GamePause_SlectSkill;

// Expects a skill that has a row in DT_Skill_Skill; ShowSkills() has read that row before it calls
// this.
void GamePauseSkill_Panel::Init(int skill) {
  mSkillID = skill;
  const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skill);
  imageIcon->sprite = MarlGameViewMgr::GetSkillIcon(row->iSkillIcon);
  imageBg->sprite = MarlGameViewMgr::GetSkillIconBg();
  imageBg->color = {125 / 255.f, 166 / 255.f, 222 / 255.f};  // light blue
  mSkillBtn->onClick = [this] { OnClick(); };
}

// The active node of imageSelect is itself the record of the selection, so a press on the selected
// skill sends nothing.
void GamePauseSkill_Panel::OnClick() const {
  const bool isSelected = imageSelect->GetNode().IsActive();
  if (!isSelected) CUIFrame::SendNotification(skillSelected, mSkillID);
}

// A team can't wait for one player, and the tutorial has to be played to its end.
bool GamePause_Panel::IsAllowed() { return !Battle_Module::IsTeamMode() && !BattleContext::Get().isTutorial; }

void GamePause_Panel::OnInitialize() {
  Button_Continue->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_Pause); };
  Button_Home->onClick = [this] { OnBtnHome(); };
  UseGridLayout(*Skill_Contents);
}

void GamePause_Panel::OnOpen() {
  // OnBtnHome() sets it and nothing else clears it; without this, the button would stay dead when
  // the window is opened again.
  isLeaving = false;
  Text_used_time->text = TimeUtil::ConvertSecsToTimeString(FP::FromRaw(battleStatus.aliveTime).Floor());
  Text_Stage_Name->text = Format("关卡{0}-{1}", battleStatus.stage.load(), battleStatus.layer.load());  // "level 1-2"
  ShowSkills();
  ShowTheme();
  // OnClose() has to pass the same object to end this pause.
  GameMgr::SetPauseGame(true, this);
  CSoundMgr::Instance().MPauseMusic();
}

void GamePause_Panel::OnClose() {
  GameMgr::SetPauseGame(false, this);
  CSoundMgr::Instance().MResumeMusic();
}

void GamePause_Panel::ShowTheme() {
  // Stays hidden until the picture has arrived, so the theme of an earlier run doesn't show
  // meanwhile, nor if loading fails.
  ThemeIcon->GetNode().SetActive(false);
  const std::string path = "Images/GamePause/img_map_" + std::to_string(MarlGameViewMgr::Get().ThemeID);
  // Holds the image weakly, since loading may end after the window is gone; the callback then does
  // nothing.
  ResourceMgr::LoadResAsync<Sprite>(path, [icon = Weak<Image>(ThemeIcon)](const Ref<Sprite>& picture) {
    if (!icon || !picture) return;
    icon->sprite = picture;
    icon->GetNode().SetActive(true);
  });
}

// --- the hero's skills

std::vector<int> SkillsOfOwnHero() {
  // Empty if there is no view, no Player behind it or no skill agent. EventEffectData::IsUseless()
  // then counts no skill as owned.
  const BaseEntityView* const view = MarlGameViewMgr::Get().OwnHeroView();
  const auto* const hero = view ? dynamic_cast<const Player*>(view->BaseEntSelf.Get()) : nullptr;
  return hero && hero->SkillAgent ? hero->SkillAgent->GetShowSkillList() : std::vector<int>();
}

void GamePause_Panel::ShowSkills() {
  listSkillItems.Clear();
  int firstSkill = 0;
  for (const int skill : SkillsOfOwnHero()) {
    // A skill without an icon is logged and left out, and so it can't become the first selection
    // either.
    if (CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skill)->iSkillIcon == 0) {
      Diagnostic::Error("Player Skill Have a error SkillID:::{0}", skill);
      continue;
    }
    listSkillItems.Add().Init(skill);
    if (firstSkill == 0) firstSkill = skill;
  }
  // The first skill shown is selected at the start; 0 means that none was shown.
  SelectSkill(firstSkill);
}

void GamePause_Panel::OnControlNotify(const Notification& notification) {
  if (notification.Name == skillSelected && notification.Body.Is<int>()) SelectSkill(notification.Body.As<int>());
}

// Marks the icons by id and fills the texts from the skill's row. Without a row, both texts are
// hidden and no icon need match.
void GamePause_Panel::SelectSkill(int skill) {
  for (std::size_t i = 0; i < listSkillItems.size(); ++i) {
    listSkillItems[i].SetSelect(listSkillItems[i].mSkillID == skill);
  }
  const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skill);
  for (const auto* const text : {&Text_select_skill_name, &Text_select_skill_des}) {
    (*text)->GetNode().SetActive(bool(row));
  }
  if (!row) return;
  Text_select_skill_name->text = row->sSkillName;
  Text_select_skill_des->text = row->sSkillDesc;
}

// --- leaving the run

// The result of the run has to be built on the logic core, and before LeaveBattle() ends the world there.
void GamePause_Panel::OnBtnHome() {
  // The steps below run later on other cores, so a second press could come before the window is
  // gone and start them twice.
  if (isLeaving) return;
  isLeaving = true;
  // Read here on the main core and copied into the lambda, so the logic core needn't ask the
  // module.
  const bool isTeam = Battle_Module::IsTeamMode();
  DoOnLogicCore([isTeam] {
    constexpr bool showsResult = false;  // the player goes home at once
    // Null if the world has ended already. Then no result is posted, but the player still goes
    // home.
    Player* const hero = WorldMgr::Get() ? WorldMgr::Get()->EntHost() : nullptr;
    if (hero && !isTeam) X2MBridge::Post(hero->BuildGameOverEvent(showsResult));
    // Queued from inside the logic core's step, so that LeaveBattle() can't start before the
    // result has been built from the hero.
    DoOnMainCore([] {
      Earnings_Module::GetModule().DropStoredReward();  // a player who gives up gets nothing
      LeaveBattle();
    });
  });
}
