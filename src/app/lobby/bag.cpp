// An account's bag. Its first six slots are the shortcut bar, the others are boxes.
#include <algorithm>
#include <utility>

#include "app/lobby/lobby_server.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/bag/backpack_module.h"
#include "proto/zone.h"

using enum E_MSG_ID;

namespace {

constexpr int maxStack = BackPack_Module::maxStack, firstBox = BackPack_Module::shortcutCount;
using Bag = std::map<int, Ref<TBagSlot>>;

int Capacity() { return BackPack_Module::Capacity().value_or(0); }

void NotifyChange(LobbyClient& client, const TBagSlot& slot, int change) {
  const auto item = Make<TChangeItem>();
  item->iID = slot.iItemID;
  item->iChangeCnt = change;
  item->iCurCnt = slot.iItemCount;
  item->usIndex = slot.usIndex;
  item->shWear = slot.shWear;
  item->lUniqID = slot.lUniqID;
  client.PushChange(NotifyType_Item, item);
}

// The slot for new items: a stack with room for all of them, or else the first free slot. Food, seeds and materials may
// come onto the shortcut bar. Tools, weapon parts and others only get a box. Null: the bag is full.
Ref<TBagSlot> SlotFor(LobbyAccount& account, const TMsgReqGetItem& item, const TItem& row) {
  Bag& bag = account.bag;
  const bool isTool = BackPack_Module::IsTool(item.iItemID);
  for (const auto& [index, slot] : bag) {
    if (!isTool && slot->iItemID == item.iItemID && slot->iItemCount + item.iItemCount <= maxStack) return slot;
  }
  const bool fitsShortcutBar = row.iItemSortType < 4;
  int index = fitsShortcutBar ? 0 : firstBox;
  while (bag.contains(index)) ++index;
  if (index >= Capacity()) return nullptr;
  const auto slot = bag[index] = Make<TBagSlot>();
  slot->iItemID = item.iItemID;
  slot->usIndex = index;
  slot->shWear = item.shWear;
  const bool needsNumber = isTool && item.lUniqID == 0;
  slot->lUniqID = needsNumber ? ++account.lastToolId : item.lUniqID;
  return slot;
}

void OnList(LobbyClient& client, const TMsgReqBagList&) {
  const auto reply = Make<TMsgRspBagList>();
  reply->vBagList = std::initializer_list<Ref<TBagSlot>>{};
  for (const auto& [index, slot] : client.Account().bag) reply->vBagList.push_back(slot);
  reply->usBagSize = Capacity();
  client.SendReply(E_MSG_ID_GET_BAG_LIST, reply);
}

void ChangeCount(LobbyClient& client, TBagSlot& slot, int count) {
  slot.iItemCount += count;
  NotifyChange(client, slot, count);
}

// Items of one kind come into the bag, or leave the slot that the request names (a count below 0).
void OnChange(LobbyClient& client, const TMsgReqGetItem& request) {
  Bag& bag = client.Account().bag;
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(request.iItemID);
  if (!row || request.iItemCount == 0) return client.Refuse(E_MSG_ID_CHANGE_ITEM_NUM, E_SVR_RET_ERR_INVALIDPARAM);
  Ref<TBagSlot> slot;
  if (request.iItemCount > 0) {
    slot = SlotFor(client.Account(), request, *row);
    if (!slot) return client.Refuse(E_MSG_ID_CHANGE_ITEM_NUM, E_SVR_RET_BAG_ITEM_FULL);
  } else {
    const auto found = bag.find(request.usIndex);
    if (found != bag.end()) slot = found->second;
    const bool hasItems = slot && slot->iItemID == request.iItemID && slot->lUniqID == request.lUniqID &&
                          slot->iItemCount + request.iItemCount >= 0;
    if (!hasItems) return client.Refuse(E_MSG_ID_CHANGE_ITEM_NUM, E_SVR_RET_BAG_POS_NOT_FOUND);
  }
  ChangeCount(client, *slot, request.iItemCount);
  const auto reply = Make<TMsgRspGetItem>();
  reply->iItemID = slot->iItemID;
  reply->iItemCount = request.iItemCount;
  reply->usIndex = slot->usIndex;
  reply->shWear = slot->shWear;
  reply->lUniqID = slot->lUniqID;
  if (slot->iItemCount == 0) bag.erase(slot->usIndex);
  client.SendReply(E_MSG_ID_CHANGE_ITEM_NUM, reply);
}

// Exchanges the content of two slots. Both may be empty.
void OnSwap(LobbyClient& client, const TMsgReqSwapBagItem& request) {
  Bag& bag = client.Account().bag;
  const int first = request.usIndex1, second = request.usIndex2;
  // A full bag may have items behind its last slot: see LobbyServer::Give().
  const auto exists = [&](int index) { return (index >= 0 && index < Capacity()) || bag.contains(index); };
  if (!exists(first) || !exists(second)) return client.Refuse(E_MSG_ID_BAG_SWAP, E_SVR_RET_BAG_POS_ERROR);
  auto ofFirst = bag.extract(first), ofSecond = bag.extract(second);
  const auto putInto = [&](int index, auto& content) {
    const auto slot = content ? content.mapped() : Make<TBagSlot>();  // the reply also has a record for an empty slot
    slot->usIndex = index;
    if (content) bag[index] = slot;
    return slot;
  };
  const auto reply = Make<TMsgRspSwapBagItem>();
  reply->stSolt1 = putInto(first, ofSecond);
  reply->stSolt2 = putInto(second, ofFirst);
  client.SendReply(E_MSG_ID_BAG_SWAP, reply);
}

// Sorts the boxes by item id, and puts equal items together. The shortcut bar stays as it is.
void OnTidy(LobbyClient& client, const TMsgReqTidyBag&) {
  Bag& bag = client.Account().bag;
  std::vector<Ref<TBagSlot>> boxes;
  for (auto place = bag.lower_bound(firstBox); place != bag.end(); place = bag.erase(place)) {
    boxes.push_back(place->second);
  }
  std::ranges::stable_sort(boxes, {}, [](const auto& slot) { return slot->iItemID; });
  int index = firstBox;
  for (const auto& slot : boxes) {
    const Ref<TBagSlot> last = index > firstBox ? bag.at(index - 1) : nullptr;
    const bool isStackable = slot->lUniqID == 0;
    if (last && last->iItemID == slot->iItemID && isStackable) {
      const int moved = std::min(maxStack - last->iItemCount, slot->iItemCount);
      last->iItemCount += moved;
      slot->iItemCount -= moved;
      if (slot->iItemCount == 0) continue;
    }
    slot->usIndex = index;
    bag[index++] = slot;
  }
  const auto reply = Make<TMsgRspTidyBag>();
  reply->vBagList = std::initializer_list<Ref<TBagSlot>>{};
  for (const auto& [place, slot] : bag) reply->vBagList.push_back(slot);
  client.SendReply(E_MSG_ID_BAG_TIDY, reply);
}

// The items and balances that a run has brought.
void OnBatchChange(LobbyClient& client, const TMsgReqBatchChangeItemNum& request) {
  for (const auto& item : request.vecChangeItem) {
    const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item->iItemID);
    if (!row || item->iItemCount == 0) continue;
    const bool isWare = BackPack_Module::IsWarehouseItem(row->iID);
    const bool isNewInBag = item->iItemCount > 0 && !isWare && !client.Account().HasBalance(row->iID);
    const bool isNewTool = BackPack_Module::IsTool(row->iID) && item->lUniqID == 0;
    const auto slot = isNewInBag && !isNewTool ? SlotFor(client.Account(), *item, *row) : nullptr;
    if (slot)
      ChangeCount(client, *slot, item->iItemCount);
    else  // new tools get a box each. If the bag is full, items come behind its last box, so that none is lost
      client.server.ChangeItems(client.Account(), {{row->iID, item->iItemCount}},
                                isWare ? NotifyType_Store : NotifyType_Item);
  }
  const auto reply = Make<TMsgResBatchChangeItemNum>();
  client.SendReply(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, reply);
}

// A tool wears out. At 0 it breaks.
void OnWear(LobbyClient& client, const TMsgReqItemWearUpdata& request) {
  Bag& bag = client.Account().bag;
  const auto found = bag.find(request.usIndex);
  if (found == bag.end() || !BackPack_Module::IsTool(found->second->iItemID))
    return client.Refuse(E_MSG_ID_ITEM_WEAR_UPDATA, E_SVR_RET_BAG_POS_NOT_FOUND);
  const auto slot = found->second;
  slot->shWear = request.shWear;
  if (slot->shWear < 1) {
    NotifyChange(client, *slot, -std::exchange(slot->iItemCount, 0));
    bag.erase(found);
  }
  const auto reply = Make<TMsgResItemWearUpdata>();
  reply->usIndex = request.usIndex;
  reply->shWear = request.shWear;
  client.SendReply(E_MSG_ID_ITEM_WEAR_UPDATA, reply);
}

}  // namespace

void RegisterBag(LobbyServer& server) {
  server.On(E_MSG_ID_GET_BAG_LIST, OnList);
  server.On(E_MSG_ID_CHANGE_ITEM_NUM, OnChange);
  server.On(E_MSG_ID_BAG_SWAP, OnSwap);
  server.On(E_MSG_ID_BAG_TIDY, OnTidy);
  server.On(E_MSG_ID_BATCH_CHANGE_ITEM_NUM, OnBatchChange);
  server.On(E_MSG_ID_ITEM_WEAR_UPDATA, OnWear);
}
