#include "battle/objects/portal.h"

#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/world/battle_run.h"
#include "shell/events/windows.h"
#include "shell/post.h"

SkillBtnState CRoomObjGoodEntity10501::Use() const { return SkillBtnState::ePortal; }

void CRoomObjGoodEntity10501::OnPress(Player& player) {
  const BattleRun& run = BattleRun::Get();
  if (run.isGuided && run.guideStep == EBattleGuideStep::EGuide_Finish) {
    X2MBridge::Post(LMEvent_BattleGuideStep{.guideStep = EBattleGuideStep::EGuide_Finish, .curSubStep = 3});
    CMapMgr::Get()->TutorialEnds = true;
  }
  OnTranslate(player);
  Withdraw();
}

void CRoomObjGoodEntity10501::OnTranslate(Player& player) {
  if (Served() != &player) return;
  bEnableOprate = false;  // a second press would leave out a map
  CMapMgr::Get()->GotoNextMap(false);
}
