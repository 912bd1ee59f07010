#include "lobby/bag/bag_in_world.h"

#include <map>
#include <utility>

#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/solo_world.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "shell/app/game_boot.h"
#include "shell/events/battle.h"
#include "shell/post.h"

void BagInWorld::OnWorldReady(const std::vector<PropData>& bag) {
  hasWorld = true;
  // The bag may have changed while the world was loading. In a team, DoInSoloWorld does nothing: all devices must keep
  // the same bags.
  DoInSoloWorld([bag] {
    WorldMgr* const world = WorldMgr::Get();
    const Ref<Player> hero(world ? world->EntHost() : nullptr);
    if (hero) hero->BattleData().InitItemFromBackpack(bag);
  });
  for (const PropData& item : std::exchange(dropped, {})) DropUncarried(item);  // these aren't in the bag
}

void BagInWorld::Clear() {
  dropped.clear();
  Publish({});
}

void BagInWorld::Publish(const std::vector<PropData>& bag) {
  BattleContext::Publish([&](BattleContext& context) { context.bag = bag; });
}

// Counts each item in all slots together, since the server may only have moved it.
void BagInWorld::AddGains(const std::vector<PropData>& oldBag, const std::vector<PropData>& newBag) const {
  std::map<std::pair<int, int64_t>, int> gainedCounts;  // by id and unique id
  for (const PropData& stack : newBag) gainedCounts[{stack.IiD, stack.UID}] += stack.Numebr;
  for (const PropData& stack : oldBag) gainedCounts[{stack.IiD, stack.UID}] -= stack.Numebr;
  for (PropData item : newBag) {
    item.Numebr = std::exchange(gainedCounts[{item.IiD, item.UID}], 0);  // 0 for further stacks of the same item
    if (item.Numebr > 0) Add(item);
  }
}

// In a run, items for the warehouse are left out: the battle would count them as loot, and the player would get them
// twice. Without a world, nothing is sent: the next one begins with the whole bag.
void BagInWorld::Add(const PropData& item) const {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.IiD);
  if (!hasWorld || !row) return;
  const bool wouldBeLoot = CGameBoot::IsBattleState() && GoesToWarehouse(*row, item.UID);
  if (!wouldBeLoot) X2LBridge::Send_MLEvent_PropPick(item);
}

void BagInWorld::Drop(const PropData& item) {
  if (hasWorld)
    X2LBridge::Send_MLEvent_PropDiscard(item);
  else
    dropped.push_back(item);
}

// The battle subtracts each dropped item from those that the hero carries. So this one is added first, unless Add()
// leaves it out.
void BagInWorld::DropUncarried(const PropData& item) {
  Add(item);
  Drop(item);
}
