#include "lobby/warehouse/use_item_module.h"

#include <algorithm>
#include <tuple>

#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/farm/farm_module.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/warehouse/ware_house_module.h"

const UseItem_Module::UseKind* UseItem_Module::CurrentUse() {
  static constexpr UseKind uses[] = {{1001, 4999, "请选择一个种子", "种植", &Farm_Module::SendReqFarming},  // a seed
                                     {60001, 69999, "请选择一个蛋", "放养",
                                      [](int egg) { Rangeland_Module::GrazeAnimation(egg); }}};  // hatches an egg
  const int type = GetModuleData().UseType;
  return type >= 0 && type < int(std::size(uses)) ? &uses[type] : nullptr;
}

// The warehouse's list may have several entries for an item: their counts are added up.
std::vector<UseItem_Module::UsableItem> UseItem_Module::UsableItems() {
  std::vector<UsableItem> offers;
  const UseKind* const use = CurrentUse();
  for (const auto& stored : WareHouse_Module::GetModule().GetModuleData().GetAllItem()) {
    const int id = stored->iItemID;
    if (!use || id < use->firstId || id > use->lastId) continue;
    auto offer = std::ranges::find(offers, id, &UsableItem::id);
    if (offer == offers.end()) offer = offers.insert(offer, {id, 0, CDTMgr::Instance().DT_Item.GetItemByID(id)});
    offer->count += stored->uItemCount;
  }
  std::ranges::sort(offers, std::greater(), [](const UsableItem& one) {
    return std::tuple(bool(one.item), one.item ? one.item->iQuality : 0, one.id);
  });
  return offers;
}
