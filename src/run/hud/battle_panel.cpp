/*
 * Connects the widgets of the battle window to their two sources of data. Interface notifications
 * arrive in OnControlNotify(), while events of the battle go to the handlers that OnInitialize()
 * subscribes. OnInitialize() also sets the layout and the buttons' actions, and OnOpen() sets what
 * depends on the run, such as the gold and the buttons for teams.
 */
#include "run/hud/battle_panel.h"

#include "battle/level/room_instance.h"
#include "battle/world/game_mgr.h"
#include "lobby/team/battle_module.h"
#include "platform/text.h"
#include "run/game_pause.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/battle_listener.h"
#include "ui/framework/control.h"
#include "ui/framework/ui_frame.h"
#include "view/marl_game_view_mgr.h"

void Battle_Panel::OnControlNotify(const Notification& notification) {
  using Battle = N::BattleUI;
  using Voice = N::Mode_Voice_Sdk;
  // The type of the body is tested before it is read, so a notification with another body changes
  // nothing.
  if (notification.Name == Battle::BATTLE_GET_GOLD && notification.Body.Is<FP>())
    Text_Gold->text = Format("{0}", notification.Body.As<FP>());
  if (notification.Name == Battle::BATTLE_GAME_QUIT_BATTLE) Text_Gold->text = "0";
  if (notification.Name == Battle::BATTLEUI_HIDE_PAUSE) Btn_Pause->GetNode().SetActive(false);
  if (notification.Name == Battle::BATTLEUI_SHOW_PAUSE) Btn_Pause->GetNode().SetActive(true);
  if (notification.Name == Voice::On_Voice_State_Chane) voiceOprate->Refresh();
  if (notification.Name == Voice::On_SomeBody_Speak_Start) voiceOprate->ShowSpeaking(true);
  if (notification.Name == Voice::On_SomeBody_Speak_End) voiceOprate->ShowSpeaking(false);
  // The button of the bag is hidden during a fight.
  if (notification.Name == Battle::BATTLE_ROOM_STATE_CHANGE && notification.Body.Is<int>()) {
    BackPack->SetActive(notification.Body.As<ERoomState>() != ERoomState::eFight);
  }
}

void Battle_Panel::OnInitialize() {
  letsPointerThrough = true;
  // The anchors come first, because the position is measured from them.
  JoyPos->anchorMin = JoyPos->anchorMax = {0, 0};
  JoyPos->SetAnchoredPosition({200, 160});  // from the lower left corner
  Btn_Pause->onClick = [] {
    // Tested at each press, so the pause window can't be opened from here while the action is
    // already paused.
    if (!battleStatus.isActionPaused) App_Panel::Instance().ShowWindow(PanelType::WindowID_Pause);
  };
  Button_Back->onClick = [] { App_Panel::Instance().ShowWindow(PanelType::WindowID_BackPack); };
  BtnDPS->onClick = ToggleDPS;
  // The parameter type of each handler tells which event it receives.
  BattleListener& battle = GetNode().Add<BattleListener>();
  battle.Subscribe(this, &Battle_Panel::OnNewLevel);
  battle.Subscribe(this, &Battle_Panel::OnRoom);
  battle.Subscribe(this, &Battle_Panel::OnTheme);
  battle.Subscribe(this, &Battle_Panel::OnNextMap);
  battle.Subscribe(this, &Battle_Panel::OnBoss);
  battle.Subscribe(this, &Battle_Panel::OnBossHit);
}

// The ranking's window is open during the whole battle of a team. So this only hides it, or shows it again.
void Battle_Panel::ToggleDPS() {
  const char* const className = GamePanelList::Row(PanelType::WindowID_DPS).ClassName;
  const CControlBase* const ranking = CUIFrame::Instance().GetControl(className);
  // Does nothing while the ranking's window or its view doesn't exist.
  if (ranking && ranking->ViewObj) ranking->ViewObj->SetActive(!ranking->ViewObj->IsActive());
}

void Battle_Panel::OnOpen() {
  Text_Gold->text = "0";
  MarlGameViewMgr::Get().BattlePanel = texts;  // the views keep used texts there
  // Relies on the place that OnInitialize() gave JoyPos.
  joyStick->SetInitPos(JoyPos->GetNode().WorldTransform().position);
  const bool isTeam = Battle_Module::IsTeamMode();
  // Decided again at each opening, since the next run may be of another kind. Notifications can
  // still hide or show this button later.
  Btn_Pause->GetNode().SetActive(GamePause_Panel::IsAllowed());
  BtnDPS->GetNode().SetActive(isTeam);
  voiceOprate->GetNode().SetActive(isTeam);
}
