#pragma once

#include <functional>

#include "battle/forward.h"
#include "platform/fixed.h"

class CGameObjFoodEntity4001;

// Shows what a workshop of the town has made: the item lies at dropPos, moved by zOffset, and after a second it flies
// into the warehouse. A weapon stays there for the hero to take, and so does any item if the town has no warehouse. At
// the end, this calls flySucc; flyFail only if the item doesn't exist. Logic core.
void LobbyItemFly(int itemId, TSVector dropPos, FP zOffset, FP flyTime, std::function<void()> flySucc,
                  std::function<void()> flyFail);
void FlyItem(const CGameObjFoodEntity4001& item, TSVector worldPos, FP flyTime);  // moves only its view
