/*
 * Works out what the window for choosing an item may offer. UseType picks one of two fixed
 * descriptions, and the warehouse's entries are filtered by its range of ids, added up and sorted.
 * The result isn't kept, so each call goes by the UseType and the warehouse list of that moment.
 */
#include "lobby/warehouse/use_item_module.h"

#include <algorithm>
#include <tuple>

#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/farm/farm_module.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/warehouse/ware_house_module.h"

// The descriptions are static, so the returned pointer stays valid even after UseType changes.
const UseItem_Module::UseKind* UseItem_Module::CurrentUse() {
  static constexpr UseKind sowing{.firstId = 1001,
                                  .lastId = 4999,
                                  .title = "请选择一个种子",  // "choose a seed"
                                  .buttonText = "种植",       // "sow"
                                  .onChosen = &Farm_Module::SendReqFarming};
  static constexpr UseKind hatching{.firstId = 60001,
                                    .lastId = 69999,
                                    .title = "请选择一个蛋",  // "choose an egg"
                                    .buttonText = "放养",     // "put out to graze"
                                    .onChosen = [](int egg) { Rangeland_Module::GrazeAnimation(egg); }};
  switch (GetModuleData().UseType) {
    case ChoosesSeed: return &sowing;
    case ChoosesEgg: return &hatching;
    default: return nullptr;
  }
}

// The warehouse's list may have several entries for an item: their counts are added up.
std::vector<UseItem_Module::UsableItem> UseItem_Module::UsableItems() {
  std::vector<UsableItem> offers;
  const UseKind* const use = CurrentUse();
  for (const auto& stored : WareHouse_Module::GetModule().GetModuleData().GetAllItem()) {
    const int id = stored->iItemID;
    if (!use || id < use->firstId || id > use->lastId) continue;
    auto offer = std::ranges::find(offers, id, &UsableItem::id);
    // A new offer starts at 0 because the next line adds the count for new and known ids alike:
    // entries of 3 and 4 for one id give 7. insert() may move the vector's memory, so the iterator
    // it returns replaces the old one.
    if (offer == offers.end()) offer = offers.insert(offer, {id, 0, CDTMgr::Instance().DT_Item.GetItemByID(id)});
    offer->count += stored->uItemCount;
  }
  // Descending by the whole tuple: items with a table row first, then the higher iQuality, then
  // the higher id. An item without a row has no quality to read, hence the 0.
  std::ranges::sort(offers, std::greater(), [](const UsableItem& one) {
    return std::tuple(bool(one.item), one.item ? one.item->iQuality : 0, one.id);
  });
  return offers;
}
