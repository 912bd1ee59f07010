/*
 * Keeps the client's copy of the warehouse in step with the server and sends the requests that
 * change it. A full list replaces the copy, the level and the used capacity; between lists, change
 * notifications overwrite single counts, and the capacity is counted again. Two flags remember
 * lost replies: isStale lets RefreshIfStale() ask for a new list, and mayHaveUpgraded holds back a
 * purchase until a list has come. The windows are told by notifications after the data have been
 * stored.
 */
#include "lobby/warehouse/ware_house_module.h"

#include <algorithm>
#include <climits>
#include <tuple>

#include "config/tables.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "lobby/bag/earnings.h"
#include "lobby/npc_task/npc_task_module.h"
#include "net/proto_controller.h"
#include "proto/enums.h"
#include "proto/zone.h"
#include "ui/framework/ui_frame.h"

using enum E_MSG_ID;

// Before the first list, this gives a shared empty one, so callers can loop without a null check.
// Don't keep the reference: it points into msgRspStoreQuery, which the next list replaces.
const Records<TItemParam>& WareHouse_Module::ModuleData::GetAllItem() const {
  static const Records<TItemParam> none;
  return msgRspStoreQuery ? msgRspStoreQuery->stItemList->vItemList : none;
}

int WareHouse_Module::ModuleData::GetItemCount(int id) const {
  for (const auto& item : GetAllItem()) {
    // A count too big for an int comes back as INT_MAX instead of wrapping round, and a negative
    // one as 0.
    if (item->iItemID == id) return int(std::clamp<int64_t>(item->uItemCount, 0, INT_MAX));
  }
  return 0;
}

std::vector<WareHouse_Module::ModuleData::StoredItem> WareHouse_Module::ModuleData::GetSortedItems() const {
  std::vector<StoredItem> items;
  for (const auto& stored : GetAllItem()) {
    // Items without a table row are logged and left out, because the sort below and the callers
    // read through `item`.
    const auto item = CDTMgr::Instance().DT_Item.GetItemByID(stored->iItemID);
    if (item)
      items.push_back({item, stored->uItemCount});
    else
      Diagnostic::Error("ResetItems error iId:{0}", stored->iItemID);
  }
  // std::greater puts the higher iQuality first and, within one quality, the higher iID. The sort
  // is stable, so entries of the same item keep the order of the server's list.
  std::ranges::stable_sort(items, std::greater(),
                           [](const StoredItem& one) { return std::tuple(one.item->iQuality, one.item->iID); });
  return items;
}

// --- requests

void WareHouse_Module::SendStoreQueryReq() {
  ProtoController::SendRequest(E_MSG_ID_STORE_QUERY, Make<TMsgReqStoreQuery>(), this, &WareHouse_Module::OnItemList);
}
void WareHouse_Module::RefreshIfStale() {
  // A request already on its way clears isStale if its reply comes, so a second one would be
  // wasted.
  if (GetModuleData().isStale && !ProtoController::IsPending(E_MSG_ID_STORE_QUERY)) SendStoreQueryReq();
}
void WareHouse_Module::SendStoreUpReq() {
  // If the level has risen unnoticed, the player would pay for a level whose price he hasn't seen.
  if (GetModuleData().mayHaveUpgraded) return RefreshIfStale();
  // While one purchase is unanswered no other is sent, so a double click can't buy two levels.
  ProtoController::SendUnlessPending(E_MSG_ID_STORE_UP, Make<TMsgReqStoreUp>(), this, &WareHouse_Module::OnUpgraded);
}

void WareHouse_Module::SendStoreDeleteReq(int item, int count) {
  const auto request = Make<TMsgReqStoreDelete>();
  request->iItemID = item;
  request->iNum = count;
  ProtoController::SendRequest(E_MSG_ID_STORE_DELETE, request, this, &WareHouse_Module::OnDeleted);
}

void WareHouse_Module::SendStoreExtractReq(int item, int count) {
  const auto request = Make<TMsgReqStoreExtract>();
  request->iItemID = item;
  request->iItemCount = count;
  ProtoController::SendRequest(E_MSG_ID_STORE_EXTRACT, request, this, &WareHouse_Module::OnExtracted);
}

// --- replies and notifications

void WareHouse_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID_CHANGE_NOTIFY, this, &WareHouse_Module::ParseMsgChangeNotify);
}

void WareHouse_Module::OnItemList(const TMsgReqStoreQuery&, const Ref<TMsgRspStoreQuery>& reply) {
  ModuleData& data = GetModuleData();
  data.isStale = !reply;
  // Without a reply the old list stays in use and is just marked as stale.
  if (!reply) return;
  // GetAllItem() and ParseMsgChangeNotify() use stItemList without a null check, so a reply that
  // lacks it gets an empty list before it is stored.
  if (!reply->stItemList) reply->stItemList = Make<TItemListParam>();
  data.msgRspStoreQuery = reply;
  data.mayHaveUpgraded = false;
  data.StoreLevel = reply->usStoreLv;
  data.UsedCapacity = reply->iUseCapacity;
  // Comes after all the fields are set, since whoever reacts to it may read them at once.
  CUIFrame::SendNotification(N::Mode_WareHouse::WareHouse_QueryAll);
  NPCTask_Module::RefreshCostTask();
  Earnings_Module::GetModule().OnList();
}

void WareHouse_Module::OnUpgraded(const TMsgReqStoreUp&, const Ref<TMsgRspStoreUp>& reply) {
  // Without a reply it is unknown whether the server has raised the level, so StoreLevel may now
  // be too low.
  GetModuleData().mayHaveUpgraded = !reply;
  if (!reply) return;
  GetModuleData().StoreLevel = reply->iStoreLv;
  CUIFrame::SendNotification(N::Mode_WareHouse::WareHouse_StoreUP);
}

// The items themselves change with the notification that follows.
void WareHouse_Module::OnDeleted(const TMsgReqStoreDelete&, const Ref<TMsgRspStoreDelete>& reply) {
  if (reply) CUIFrame::SendNotification(N::Mode_WareHouse::WareHouse_DeleteItem);
}
void WareHouse_Module::OnExtracted(const TMsgReqStoreExtract&, const Ref<TMsgRspStoreExtract>& reply) {
  if (reply) CUIFrame::SendNotification(N::Mode_WareHouse::WareHouse_StoreExtract);
}

// `count` is the new total, not a difference. A missing item is appended first, and a count below
// 1 removes the entry. So 0 for an id that isn't in the list adds an entry and erases it again,
// which leaves the list as it was.
static void SetItemCount(Records<TItemParam>& items, int id, int count) {
  auto item = std::ranges::find(items, id, [](const auto& one) { return one->iItemID; });
  if (item == items.end()) {
    item = items.insert(items.end(), Make<TItemParam>());
    (*item)->iItemID = id;
  }
  (*item)->uItemCount = count;
  if (count < 1) items.erase(item);
}

// The notification has the new count of each item that has changed.
void WareHouse_Module::ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& notification) {
  // Without a list the changes are skipped: a list built from them alone would lack all the items
  // that haven't changed.
  if (const auto& list = GetModuleData().msgRspStoreQuery) {
    for (const auto& type : notification->astChangeTypeList) {
      // A notification can hold changes of several types, and those of other types must not alter
      // the warehouse's counts.
      if (type->usType != NotifyType_Store) continue;
      for (const auto& change : type->astChangeItemlist)
        SetItemCount(list->stItemList->vItemList, change->iID, change->iCurCnt);
    }
    // The code above changes only single counts, so the total has to be counted again, once after
    // all the changes.
    ResetCapacity();
  }
  CUIFrame::SendNotification(N::Mode_WareHouse::WareHouse_ChangeItem);
  NPCTask_Module::RefreshCostTask();
}

void WareHouse_Module::ResetCapacity() {
  // Added up in 64 bits: two counts of 2,000,000,000 would overflow an int. Their sum of
  // 4,000,000,000 is then cut to INT_MAX for UsedCapacity.
  int64_t used = 0;
  for (const auto& item : GetModuleData().GetAllItem()) used += std::clamp<int64_t>(item->uItemCount, 0, INT_MAX);
  GetModuleData().UsedCapacity = int(std::min<int64_t>(used, INT_MAX));
}
