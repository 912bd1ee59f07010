// The items that lie on the ground of the battle or the town.
#pragma once

#include "battle/objects/pickups.h"
#include "battle/world/world_mgr.h"

inline int CountOnGround(int item) {
  int count = 0;
  WorldMgr::Get()->ForEachEntity([&](const BaseEntity& entity) {
    const auto* const pickup = dynamic_cast<const ItemPickup*>(&entity);
    if (!pickup || !pickup->CanOperate || !pickup->dropData) return;  // not an item, or one that is only shown
    if (pickup->dropData->ItemId == item) count += pickup->dropData->ItemCout;
  });
  return count;
}
