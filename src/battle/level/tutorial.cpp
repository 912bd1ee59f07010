// The tutorial has a map of its own. This shows its steps as the player enters the rooms and wins the waves.

#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/battle_context.h"
#include "battle/world/timer_system.h"
#include "shell/post.h"

namespace {

// The rooms have the names of the map file. MapReader::ReadRoomName tells what their numbers mean.
constexpr const char *tutorialMap = "Level1_M_1_0000", *tutorialStart = "roomstart_0_17_17_1_1_0_24_0_0_0_0_2_2",
                     *tutorialFight = "room1_1_17_17_1_42_24_0_0_24", *tutorialEnd = "roomend_2_13_13_42_44_0_0_24_0";

void ShowGuide(EBattleGuideStep step, int subStep, bool forceUpdate = false) {
  X2MBridge::Send_LMEvent_BattleGuide(step, subStep, forceUpdate);
}
// delay: s
void ShowGuideLater(EBattleGuideStep step, int subStep, FP delay) {
  TimerSystem::Get()->AddDelayToTrrgger([step, subStep](FP) { ShowGuide(step, subStep); }, delay);
}

}  // namespace

void CMapMgr::ShowTutorialInRoom(const CRoomInstance& room) const {
  if (!BattleContext::Get().isTutorial || MapName != tutorialMap) return;
  const std::string& name = room.TmxInfo()->RoomName;
  if (name == tutorialStart) {
    ShowGuide(EBattleGuideStep::EGuide_ControlJoyStick, 1);
    ShowGuideLater(EBattleGuideStep::EGuide_ControlJoyStick, 2, 1);
  }
  if (name == tutorialFight) {
    // In the fight, this step is forced: if the player ran on before the step about the stick was shown, the tutorial
    // would still wait for that one.
    ShowGuide(EBattleGuideStep::EGuide_Aattack, 1, room.RoomState() == ERoomState::eFight);
    ShowGuide(EBattleGuideStep::EGuide_Aattack, 1);
  }
  if (name == tutorialEnd) ShowGuide(EBattleGuideStep::EGuide_Finish, 2, true);
}

void CRoomInstance::ShowTutorialAfterWave() const {
  if (!BattleContext::Get().isTutorial || RoomTmxInfo->RoomName != tutorialFight) return;
  if (CurLayer == 1) ShowGuideLater(EBattleGuideStep::EGuide_Skill, 1, 1);
  if (CurLayer == 2) ShowGuideLater(EBattleGuideStep::EGuide_Finish, 1, 1.5_fp);
}
