// Items that lie or fly in the town: what a workshop has made.
#pragma once

#include <functional>

#include "battle/forward.h"
#include "platform/fixed.h"

class ItemPickup;

// Shows what a workshop of the town has made: the item lies in front of it, and then flies into the warehouse. Two
// kinds of items stay, and the hero can take them: weapons, and all items if the town has no warehouse. onEnd is called
// at the end, and also if the item doesn't exist. Logic core.
void LobbyItemFly(int itemId, TSVector workshopPos, std::function<void()> onEnd);

void FlyItem(const ItemPickup& item, TSVector worldPos, FP flyTime);  // moves only the view. flyTime: s
void RemoveShownItem(ItemPickup& item);
