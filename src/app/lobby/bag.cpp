// An account's bag. Its first six places are the shortcut bar, the others are boxes.
#include <algorithm>
#include <utility>

#include "app/lobby/lobby_server.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/bag/backpack_module.h"
#include "proto/zone.h"

using enum E_MSG_ID;

namespace {

constexpr int stack = BackPack_Module::maxStack, firstBox = BackPack_Module::shortcutCount;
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

// The place for new items: a stack with room for all of them, or else the first free place. Food, seeds and materials
// (sort types below 4) may get a place on the shortcut bar. Tools, weapon parts and others only get a box. Null: the
// bag is full.
Ref<TBagSlot> SlotFor(LobbyAccount& account, const TMsgReqGetItem& item, const TItem& row) {
  Bag& bag = account.bag;
  const bool isTool = BackPack_Module::IsTool(item.iItemID);
  for (const auto& [index, slot] : bag) {
    if (!isTool && slot->iItemID == item.iItemID && slot->iItemCount + item.iItemCount <= stack) return slot;
  }
  int index = row.iItemSortType < 4 ? 0 : firstBox;
  while (bag.contains(index)) ++index;
  if (index >= Capacity()) return nullptr;
  const auto slot = bag[index] = Make<TBagSlot>();
  slot->iItemID = item.iItemID;
  slot->usIndex = index;
  slot->shWear = item.shWear;
  slot->lUniqID = item.lUniqID != 0 || !isTool ? item.lUniqID : ++account.lastToolId;
  return slot;
}

void OnList(LobbyClient& client, const TMsgReqBagList&) {
  const auto reply = Make<TMsgRspBagList>();
  reply->vBagList = std::initializer_list<Ref<TBagSlot>>{};
  for (const auto& [index, slot] : client.Account().bag) reply->vBagList.push_back(slot);
  reply->usBagSize = Capacity();
  client.SendReply(E_MSG_ID_GET_BAG_LIST, reply);
}

void Change(LobbyClient& client, TBagSlot& slot, int count) {
  slot.iItemCount += count;
  NotifyChange(client, slot, count);
}

// One item comes into the bag, or leaves it (a count below 0).
void OnChange(LobbyClient& client, const TMsgReqGetItem& request) {
  Bag& bag = client.Account().bag;
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(request.iItemID);
  if (!row || request.iItemCount == 0) return client.Refuse(E_MSG_ID_CHANGE_ITEM_NUM, E_SVR_RET_ERR_INVALIDPARAM);
  Ref<TBagSlot> slot;
  if (request.iItemCount > 0) {
    slot = SlotFor(client.Account(), request, *row);
  } else if (const auto found = bag.find(request.usIndex); found != bag.end()) {
    const bool isMeant = found->second->iItemID == request.iItemID && found->second->lUniqID == request.lUniqID;
    if (isMeant && found->second->iItemCount + request.iItemCount >= 0) slot = found->second;
  }
  if (!slot) {
    return client.Refuse(E_MSG_ID_CHANGE_ITEM_NUM,
                         request.iItemCount > 0 ? E_SVR_RET_BAG_ITEM_FULL : E_SVR_RET_BAG_POS_NOT_FOUND);
  }
  Change(client, *slot, request.iItemCount);
  const auto reply = Make<TMsgRspGetItem>();
  reply->iItemID = slot->iItemID;
  reply->iItemCount = request.iItemCount;
  reply->usIndex = slot->usIndex;
  reply->shWear = slot->shWear;
  reply->lUniqID = slot->lUniqID;
  if (slot->iItemCount == 0) bag.erase(slot->usIndex);
  client.SendReply(E_MSG_ID_CHANGE_ITEM_NUM, reply);
}

void OnSwap(LobbyClient& client, const TMsgReqSwapBagItem& request) {
  Bag& bag = client.Account().bag;
  const int first = request.usIndex1, second = request.usIndex2;
  const auto exists = [](int index) { return index >= 0 && index < Capacity(); };
  if (!exists(first) || !exists(second)) return client.Refuse(E_MSG_ID_BAG_SWAP, E_SVR_RET_BAG_POS_ERROR);
  auto one = bag.extract(first), other = bag.extract(second);
  const auto put = [&](auto& from, int index) {
    const auto slot = from ? from.mapped() : Make<TBagSlot>();
    slot->usIndex = index;
    if (from) bag[index] = slot;
    return slot;
  };
  const auto reply = Make<TMsgRspSwapBagItem>();
  reply->stSolt1 = put(other, first);
  reply->stSolt2 = put(one, second);
  client.SendReply(E_MSG_ID_BAG_SWAP, reply);
}

// Leaves the shortcut bar alone. Sorts the boxes by item id, and puts equal items together.
void OnTidy(LobbyClient& client, const TMsgReqTidyBag&) {
  Bag& bag = client.Account().bag;
  std::vector<Ref<TBagSlot>> boxes;
  for (auto place = bag.lower_bound(firstBox); place != bag.end(); place = bag.erase(place)) {
    boxes.push_back(place->second);
  }
  std::ranges::stable_sort(boxes, {}, [](const auto& slot) { return slot->iItemID; });
  int index = firstBox;
  for (const auto& slot : boxes) {
    const auto last = bag.find(index - 1);
    if (last != bag.end() && last->first >= firstBox && last->second->iItemID == slot->iItemID && slot->lUniqID == 0) {
      const int moved = std::min(stack - last->second->iItemCount, slot->iItemCount);
      last->second->iItemCount += moved;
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
    if (item->iItemCount > 0 && !isWare && !client.Account().balances.contains(row->iID)) {
      const bool isNewTool = BackPack_Module::IsTool(row->iID) && item->lUniqID == 0;
      const auto slot = isNewTool ? nullptr : SlotFor(client.Account(), *item, *row);
      if (slot)
        Change(client, *slot, item->iItemCount);
      else  // a place for each new tool; without room, behind the last box
        client.server.ChangeItems(client.Account(), {{row->iID, item->iItemCount}});
      continue;
    }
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
