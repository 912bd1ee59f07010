#include "lobby/warehouse/use_item_module.h"

#include <algorithm>
#include <tuple>

#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/farm/farm_module.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/warehouse/ware_house_module.h"

const UseItem_Module::UseKind* UseItem_Module::CurrentUse() {
  // Seeds have item ids from 1001 to 4999, and eggs from 60001 to 69999.
  static constexpr UseKind uses[] = {
      {1000, 4999, "请选择一个种子", "种植", &Farm_Module::SendReqFarming},
      {60000, 69999, "请选择一个蛋", "放养", [](int egg) { Rangeland_Module::GrazeAnimation(egg); }}};
  const int type = GetModuleData().UseType;
  return type >= 0 && type < int(std::size(uses)) ? &uses[type] : nullptr;
}

// The warehouse's list may have an item several times: these are added up.
std::vector<UseItem_Module::UsableItem> UseItem_Module::UsableItems() {
  std::vector<UsableItem> offers;
  const UseKind* const use = CurrentUse();
  for (const auto& stored : WareHouse_Module::GetModule().GetModuleData().GetAllItem()) {
    const int id = stored->iItemID;
    if (!use || id <= use->aboveId || id > use->lastId) continue;
    auto same = std::ranges::find(offers, id, &UsableItem::id);
    if (same == offers.end()) same = offers.insert(same, {id, 0, CDTMgr::Instance().DT_Item.GetItemByID(id)});
    same->count += stored->uItemCount;
  }
  std::ranges::sort(offers, std::greater(), [](const UsableItem& one) {
    return std::tuple(bool(one.item), one.item ? one.item->iQuality : 0, one.id);
  });
  return offers;
}
