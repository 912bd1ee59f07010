#include "lobby/warehouse/ware_house_module.h"

#include <algorithm>
#include <climits>
#include <tuple>

#include "config/tables.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "lobby/npc_task/npc_task_module.h"
#include "net/proto_controller.h"
#include "proto/enums.h"
#include "proto/zone.h"
#include "ui/framework/ui_frame.h"

using enum E_MSG_ID;
using M = WareHouse_Module;

const Records<TItemParam>& M::ModuleData::GetAllItem() const {
  static const Records<TItemParam> none;
  return msgRspStoreQuery ? msgRspStoreQuery->stItemList->vItemList : none;
}

int M::ModuleData::GetItemCount(int id) const {
  for (const auto& item : GetAllItem()) {
    if (item->iItemID == id) return int(std::clamp<int64_t>(item->uItemCount, 0, INT_MAX));
  }
  return 0;
}

std::vector<M::ModuleData::Stored> M::ModuleData::GetSortedItems() const {
  std::vector<Stored> items;
  for (const auto& stored : GetAllItem()) {
    const auto item = CDTMgr::Instance().DT_Item.GetItemByID(stored->iItemID);
    if (item)
      items.push_back({item, stored->uItemCount});
    else
      Diagnostic::Error("ResetItems error iId:{0}", stored->iItemID);
  }
  std::ranges::stable_sort(items, std::greater(),
                           [](const Stored& one) { return std::tuple(one.item->iQuality, one.item->iID); });
  return items;
}

// --- requests

void M::SendStoreQueryReq() {
  ProtoController::Ask(E_MSG_ID_STORE_QUERY, Make<TMsgReqStoreQuery>(), this, &M::OnQueried, OnRefusal::PassReply);
}
void M::RefreshIfStale() {
  if (GetModuleData().isStale && !ProtoController::IsAsked(E_MSG_ID_STORE_QUERY)) SendStoreQueryReq();
}
void M::SendStoreUpReq() {
  if (GetModuleData().mayHaveGrown) return RefreshIfStale();  // or he might pay for a level whose price he hasn't seen
  ProtoController::AskOnce(E_MSG_ID_STORE_UP, Make<TMsgReqStoreUp>(), this, &M::OnRaised);
}

void M::SendStoreDeleteReq(int item, int count) {
  const auto request = Make<TMsgReqStoreDelete>();
  request->iItemID = item;
  request->iNum = count;
  ProtoController::Ask(E_MSG_ID_STORE_DELETE, request, this, &M::OnDeleted);
}

void M::SendStoreExtractReq(int item, int count) {
  const auto request = Make<TMsgReqStoreExtract>();
  request->iItemID = item;
  request->iItemCount = count;
  ProtoController::Ask(E_MSG_ID_STORE_EXTRACT, request, this, &M::OnExtracted);
}

// --- replies and notifications

void M::OnCreate() { ProtoController::addRecvCallback(E_MSG_ID_CHANGE_NOTIFY, this, &M::ParseMsgChangeNotify); }

void M::OnQueried(const TMsgReqStoreQuery&, const Ref<TMsgRspStoreQuery>& reply) {
  if (!reply) return;
  ModuleData& data = GetModuleData();
  data.isStale = reply->iRet != 0;
  if (data.isStale) return ProtoErrorTip::ShowTips(reply->iRet);
  if (!reply->stItemList) reply->stItemList = Make<TItemListParam>();
  data.msgRspStoreQuery = reply;
  data.mayHaveGrown = false;
  data.StoreLevel = reply->usStoreLv;
  data.UsedCapacity = reply->iUseCapacity;
  CUIFrame::SendNotification(N::Mode_WareHouse::WareHouse_QueryAll);
  NPCTask_Module::RefreshCostTask();
}

void M::OnRaised(const TMsgReqStoreUp&, const Ref<TMsgRspStoreUp>& reply) {
  GetModuleData().mayHaveGrown = !reply;
  if (!reply) return;
  GetModuleData().StoreLevel = reply->iStoreLv;
  CUIFrame::SendNotification(N::Mode_WareHouse::WareHouse_StoreUP);
}

// The items themselves change with the notification that follows.
void M::OnDeleted(const TMsgReqStoreDelete&, const Ref<TMsgRspStoreDelete>& reply) {
  if (reply) CUIFrame::SendNotification(N::Mode_WareHouse::WareHouse_DeleteItem);
}
void M::OnExtracted(const TMsgReqStoreExtract&, const Ref<TMsgRspStoreExtract>& reply) {
  if (reply) CUIFrame::SendNotification(N::Mode_WareHouse::WareHouse_StoreExtract);
}

void M::ParseMsgChangeNotify(const Ref<TMsgChangeNotify>& news) {
  if (const auto& query = GetModuleData().msgRspStoreQuery) {
    auto& items = query->stItemList->vItemList;
    for (const auto& type : news->astChangeTypeList) {
      if (type->usType != NotifyType_Store) continue;
      for (const auto& change : type->astChangeItemlist) {
        const auto found = std::ranges::find(items, change->iID, [](const auto& item) { return item->iItemID; });
        if (change->iCurCnt < 1) {
          if (found != items.end()) items.erase(found);
        } else if (found != items.end()) {
          (*found)->uItemCount = change->iCurCnt;
        } else {
          const auto item = Make<TItemParam>();
          item->iItemID = change->iID;
          item->uItemCount = change->iCurCnt;
          items.push_back(item);
        }
      }
    }
    ResetCapacity();
  }
  CUIFrame::SendNotification(N::Mode_WareHouse::WareHouse_ChangeItem);
  NPCTask_Module::RefreshCostTask();
}

void M::ResetCapacity() {
  int64_t used = 0;
  for (const auto& item : GetModuleData().GetAllItem()) used += std::clamp<int64_t>(item->uItemCount, 0, INT_MAX);
  GetModuleData().UsedCapacity = int(std::min<int64_t>(used, INT_MAX));
}
