/*
 * An event of the battle only fills in the texts. They appear, with a sound, when the loading
 * window reports that it has closed, and a timer hides them again.
 */
#include "ui/windows/stage_title.h"

#include "shell/app/sound_mgr.h"
#include "shell/events/rooms.h"
#include "ui/framework/battle_listener.h"

void StageTitle_Panel::OnInitialize() {
  letsPointerThrough = true;
  GetNode().Add<BattleListener>().Subscribe(this, &StageTitle_Panel::OnGotoNextMap);
}

void StageTitle_Panel::OnGotoNextMap(const LMEvent_GotoNextMap& map) {
  txtStageName->text = map.MapTitle;
  txtStageNum->text = map.MapName;
}

void StageTitle_Panel::OnControlNotify(const Notification& notification) {
  if (notification.Name != N::Mode_Loading::CloseLoadingActually) return;
  constexpr int gong = 20022;
  CSoundMgr::Instance().MPlaySound(gong);
  transPanel->SetActive(true);
  // An older timer would hide the new name too early: one started 0.7 s ago would leave it only
  // 0.3 s.
  if (hideRoutine) hideRoutine->Stop();
  constexpr double shownFor = 1;  // s
  hideRoutine = Run(After(shownFor, [this] { transPanel->SetActive(false); }));
}
