/*
 * Answers the events that concern the screen: tips, windows, the camera and notifications for the
 * UI. ScreenRows() lists them, each with a method or with a fixed answer. The methods hand the
 * event's data to the window, tip and view singletons and keep nothing themselves. Their result
 * tells whether the event ends here (true) or goes on to further listeners (false).
 */
#include "shell/battle/m_battle_logic.h"

#include "shell/events/rooms.h"
#include "shell/events/screen.h"
#include "shell/events/views.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"
#include "view/marl_game_view_mgr.h"

using namespace EventId;

std::span<const MBattleLogic::Row> MBattleLogic::ScreenRows() {
  // On<> ties an event to the method that takes it; the other rows have no method and just state
  // the answer. Gold has to stay goesOn: MUISys listens behind this node and would not hear of it
  // otherwise. The table is constexpr and static, so the span stays valid.
  static constexpr Row rows[] = {
      {L2M_ChangeTransforWeaponView, none, goesOn},
      {L2M_ChangeWeaponCostMpView, none, goesOn},
      {L2M_ChangeWeaponPart, none, goesOn},
      {L2M_ExpAdd, none, goesOn},
      {L2M_ShowChooseSkill, none, goesOn},
      {L2M_OnBuffAdd, none, goesOn},
      {L2M_OnBuffRemove, none, goesOn},
      {L2M_Battle_GetGold, none, goesOn},
      {L2M_InitSkillRandom, none, goesOn},
      On<&MBattleLogic::OnWeaponPartErr>(),
      {L2M_MaxHpChange, none, goesOn},
      {L2M_SkillBtnChangeState, none, goesOn},
      {L2M_RoomStateChange, none, goesOn},
      On<&MBattleLogic::OnGotoNextMap>(),
      {L2M_HpValueChange, none, goesOn},
      {L2M_MPValueChange, none, goesOn},
      {L2M_ShieldValueChange, none, goesOn},
      {L2M_Intensify, none, goesOn},
      {L2M_AddActiveSkill, none, goesOn},
      {L2M_CumulateStateChange, none, goesOn},
      {L2M_CumulateNumChange, none, goesOn},
      {L2M_CumulateWeaponChange, none, goesOn},
      {L2M_BattleGuideStep, none, done},
      {L2M_CamFocusEntity, none, goesOn},
      On<&MBattleLogic::OnCamZoomEntity>(),
      {L2M_CamFinishZoomEntity, none, goesOn},
      {L2MAchievementDot, none, done},
      On<&MBattleLogic::SendNotification>(),
      {L2M_SkillCDStart, none, goesOn},
      {L2M_SkillStart, none, goesOn},
      {L2M_SkillPlayAni, none, goesOn},
      {L2M_UpdateItemWear, none, done},
      {L2M_BuffShowTip, none, goesOn},
      {L2M_OpenUseItem_Panel, none, done},
      On<&MBattleLogic::OnShowLoading>(),
      {M2L_OnContinousFoodBuffAdd, none, goesOn},
      {M2L_OnContinousFoodBuffRemove, none, goesOn},
      {L2M_PlayCameraShake, none, done},
      On<&MBattleLogic::OnSetPanelShow>(),
      {L2M_PlaySound, none, done},
      {L2M_StopSound, none, done},
      On<&MBattleLogic::OnFloatTip>(),
      {L2M_ShowAdPopPanel, none, done},
  };
  return rows;
}

bool MBattleLogic::OnWeaponPartErr(const LMEvent_WeaponPartErr& evt) {
  // Shows the error and lets the event go on.
  FloatTipsManager::Show(evt.errTip);
  return false;
}

bool MBattleLogic::OnGotoNextMap(const LMEvent_GotoNextMap&) {
  // Effects of the map being left are called back, so that they do not stay on into the next one.
  MarlGameViewMgr::Get().RecallEffects();
  return false;
}

bool MBattleLogic::OnCamZoomEntity(const LMEvent_CamZoomEntity& evt) {
  // Run at once, as there is no zoom to wait for; an empty action is allowed.
  if (evt.OnZoomFinishAct) evt.OnZoomFinishAct();
  return false;
}

bool MBattleLogic::SendNotification(const LMEvent_SendNotification& evt) {
  // The name and body come from the logic and are passed on unchanged.
  CUIFrame::SendNotification(evt.notifyString, evt.body);
  return true;
}

bool MBattleLogic::OnShowLoading(const LMEvent_ShowLoading& evt) {
  // Showing takes the ordinary way by window id, hiding takes the loading window's own.
  if (evt.bShow)
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Loading);
  else
    App_Panel::Instance().CloseLoading();
  return true;
}

bool MBattleLogic::OnSetPanelShow(const LMEvent_L2M_SetPanelShow& evt) {
  // The event names the window, so a new one needs no change here.
  if (evt.Show)
    App_Panel::Instance().ShowWindow(evt.PanelType);
  else
    App_Panel::Instance().CloseWindow(evt.PanelType);
  return true;
}

bool MBattleLogic::OnFloatTip(const LMEvent_FloatTip& evt) {
  // Ends here, unlike the weapon part's error above.
  FloatTipsManager::Show(evt.TipContent);
  return true;
}
