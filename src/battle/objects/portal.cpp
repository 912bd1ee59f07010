#include "battle/objects/portal.h"

#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"

SkillBtnState CRoomObjGoodEntity10501::Use() const { return SkillBtnState::ePortal; }

void CRoomObjGoodEntity10501::OnTranslate(Player& player) {
  if (Served() != &player) return;
  bEnableOprate = false;  // a second press would leave out a map
  CMapMgr::Get()->GotoNextMap(false);
}
