// The tutorial has a map of its own. This shows its steps as the player enters the rooms and wins the waves.

#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/battle_context.h"
#include "battle/world/timer_system.h"
#include "shell/post.h"

namespace {

using enum EBattleGuideStep;

// The rooms have the names of the map file. map_file.h tells what their numbers mean.
constexpr const char *tutorialMap = "Level1_M_1_0000", *startRoom = "roomstart_0_17_17_1_1_0_24_0_0_0_0_2_2",
                     *fightRoom = "room1_1_17_17_1_42_24_0_0_24", *lastRoom = "roomend_2_13_13_42_44_0_0_24_0";

// Sub-steps, by which the tutorial's window knows what to show (BattleGuide_Panel).
constexpr int openWindow = 1, showStick = 2;           // of EGuide_ControlJoyStick
constexpr int showButton = 1;                          // of EGuide_Aattack and EGuide_Skill
constexpr int showNextRoom = 1, showPortalButton = 2;  // of EGuide_Finish

// forceUpdate: the step begins even if the player has skipped earlier ones.
void ShowGuide(EBattleGuideStep step, int subStep, bool forceUpdate = false) {
  X2MBridge::Send_LMEvent_BattleGuide(step, subStep, forceUpdate);
}
void ShowGuideLater(EBattleGuideStep step, int subStep, FP delay) {  // delay: s
  TimerSystem::Get()->AddDelayToTrrgger([step, subStep](FP) { ShowGuide(step, subStep); }, delay);
}

}  // namespace

void CMapMgr::ShowTutorialInRoom(const CRoomInstance& room) const {
  if (!BattleContext::Get().isTutorial || MapName != tutorialMap) return;
  const std::string& name = room.TmxInfo()->RoomName;
  if (name == startRoom) {
    ShowGuide(EGuide_ControlJoyStick, openWindow);
    ShowGuideLater(EGuide_ControlJoyStick, showStick, 1);
  }
  if (name == fightRoom) {
    // In the fight, this step is forced: if the player ran on before the step about the stick was shown, the tutorial
    // would still wait for that one.
    const bool isFight = room.RoomState() == ERoomState::eFight;
    ShowGuide(EGuide_Aattack, showButton, isFight);
  }
  if (name == lastRoom) {
    constexpr bool forceUpdate = true;
    ShowGuide(EGuide_Finish, showPortalButton, forceUpdate);
  }
}

void CRoomInstance::ShowTutorialAfterWave() const {
  if (!BattleContext::Get().isTutorial || RoomTmxInfo->RoomName != fightRoom) return;
  if (CurLayer == 1) ShowGuideLater(EGuide_Skill, showButton, 1);
  if (CurLayer == 2) ShowGuideLater(EGuide_Finish, showNextRoom, 1.5_fp);
}
