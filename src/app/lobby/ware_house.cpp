// An account's warehouse. The player can raise its level, which makes it larger.
#include "app/lobby/lobby_server.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "platform/text.h"

using enum E_MSG_ID;

namespace {

void OnQuery(LobbyClient& client, const TMsgReqStoreQuery&) {
  LobbyAccount& account = client.Account();
  const auto reply = Make<TMsgRspStoreQuery>();
  reply->stItemList = Make<TItemListParam>();
  reply->usStoreLv = account.storeLevel;
  for (const auto& [id, count] : account.store) {
    const auto item = Make<TItemParam>();
    item->iItemID = id;
    item->uItemCount = count;
    reply->stItemList->vItemList.push_back(item);
    // The used capacity is the sum of the counts, not the number of different items: counts of 3
    // and 5 use 8.
    reply->iUseCapacity += count;
  }
  client.SendReply(E_MSG_ID_STORE_QUERY, reply);
}

void OnUpgrade(LobbyClient& client, const TMsgReqStoreUp&) {
  LobbyAccount& account = client.Account();
  // The price is in the row of the level to be reached: at level 2, row 3 is read. Without such a
  // row the request is refused before anything is paid.
  const auto row = CDTMgr::Instance().DT_Warehouse.GetItemByID(account.storeLevel + 1);
  if (!row) return client.Refuse(E_MSG_ID_STORE_UP, E_SVR_RET_ERR_INVALIDPARAM);
  if (const int refusal = client.server.Pay(account, LobbyServer::ParsePrice(row->sUpgradeCost), NotifyType_Store))
    return client.Refuse(E_MSG_ID_STORE_UP, refusal);
  const auto reply = Make<TMsgRspStoreUp>();
  // Reached only when Pay() has returned 0. The level is raised first, so the reply carries the
  // new one.
  reply->iStoreLv = ++account.storeLevel;
  client.SendReply(E_MSG_ID_STORE_UP, reply);
}

void OnDelete(LobbyClient& client, const TMsgReqStoreDelete& request) {
  LobbyAccount& account = client.Account();
  // The count is negated for the removal, so it must be at least 1: a request for -5 would
  // otherwise add 5 items.
  if (request.iNum < 1 || !client.server.ChangeItems(account, {{request.iItemID, -request.iNum}}, NotifyType_Store))
    return client.Refuse(E_MSG_ID_STORE_DELETE, E_SVR_RET_BAG_ITEM_NOT_ENOUGH);
  const auto reply = Make<TMsgRspStoreDelete>();
  reply->iDelItemID = request.iItemID;
  // Read after the removal, so the client gets the number that is left.
  reply->iCurNum = account.OwnedCount(request.iItemID, NotifyType_Store);
  client.SendReply(E_MSG_ID_STORE_DELETE, reply);
}

// Moves items from the warehouse into the bag.
void OnExtract(LobbyClient& client, const TMsgReqStoreExtract& request) {
  LobbyAccount& account = client.Account();
  const int item = request.iItemID, count = request.iItemCount;
  // NotifyType_Store makes this call take from the warehouse. As in OnDelete(), a count below 1 is
  // refused before the sign is turned.
  if (count < 1 || !client.server.ChangeItems(account, {{item, -count}}, NotifyType_Store))
    return client.Refuse(E_MSG_ID_STORE_EXTRACT, E_SVR_RET_BAG_ITEM_NOT_ENOUGH);
  // The same count without NotifyType_Store goes into the bag. This comes after the removal, so a
  // refused request adds nothing there.
  client.server.ChangeItems(account, {{item, count}});
  const auto reply = Make<TMsgRspStoreExtract>();
  reply->iItemID = item;
  reply->iItemCount = count;
  client.SendReply(E_MSG_ID_STORE_EXTRACT, reply);
}

}  // namespace

void RegisterWareHouse(LobbyServer& server) {
  server.On(E_MSG_ID_STORE_QUERY, OnQuery);
  server.On(E_MSG_ID_STORE_UP, OnUpgrade);
  server.On(E_MSG_ID_STORE_DELETE, OnDelete);
  server.On(E_MSG_ID_STORE_EXTRACT, OnExtract);
}
