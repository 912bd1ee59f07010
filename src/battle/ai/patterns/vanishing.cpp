#include "battle/ai/patterns/vanishing.h"

#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"

using enum EAIBehaviorState;

void AIBehavior_move15000604::Initialize() {
  AIBehavior_move::Initialize();
  skillTime = Now() + 2;
  Vanish();
}

EAIBehaviorState AIBehavior_move15000604::FrameTick(FP) {
  if (skillTime > Now()) return RUNNING;
  if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) ComeBack(room->RandomPositionInRoom(2));
  return SUCCESS;
}

void AIBehavior_move15000604::Vanish() {
  away = true;
  AtEnd("away", [this, home = Entity->Position()] {  // interrupted while it was gone: it is back where it vanished
    if (!away) return;
    AppearAt({home.x, 0, home.z});
    Entity->SetActive(true);
  });
  LaterInRun(0.28_fp, [this] { AppearAt(Entity->Position() + TSVector::up * 100); });
  Flash(left, false);
}

void AIBehavior_move15000604::ComeBack(TSVector position) {
  AppearAt(position);
  away = false;
  Flash(entered, true);
}

void AIBehavior_move15000604::Flash(Mark& mark, bool isSeen) {
  mark.Show(Entity->Position(), 1250);
  LaterInRun(0.28_fp, [this, isSeen] { Entity->SetActive(isSeen); });
}
