// What the town's workshops make comes to lie before them, and flies into the warehouse.
#pragma once

#include <functional>

#include "battle/forward.h"
#include "platform/fixed.h"

class CGameObjFoodEntity4001;

// The item lies there for a second, moved by the offset along z. A weapon stays for the hero, and so does everything in
// a town without a warehouse. One of the two is told in the end: it failed when there is no such item. Logic core.
void LobbyItemFly(int itemId, TSVector dropPos, FP zOffset, FP flyTime, std::function<void()> flySucc,
                  std::function<void()> flyFail);
void FlyItem(const CGameObjFoodEntity4001& item, TSVector worldPos, FP flyTime);  // its view alone
