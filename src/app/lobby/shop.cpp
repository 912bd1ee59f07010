// The shops. Each row of the sale table is an offer of one shop. The limits of purchases count for an account and a
// day.
#include <algorithm>

#include "app/lobby/heroes.h"
#include "app/lobby/merchant.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "lobby/bag/coins_module.h"
#include "proto/counts.h"
#include "proto/shop.h"

using enum E_MSG_ID;

namespace {

struct Purchases {            // of one account, and one day
  std::map<int, int> bought;  // counts by offer
  int64_t day = 0;
  int adRefreshesLeft = 3;  // how often the player can still renew the offers of the ad shop
};
Purchases& GetPurchases(LobbyClient& client) {
  auto& purchases = client.Account().GetData<Purchases>();
  const int64_t today = LobbyServer::Today();
  if (purchases.day != today) purchases = {.day = today};
  return purchases;
}

// How often the player has bought this offer today. A hero that he owns counts as sold out.
int BoughtToday(LobbyClient& client, const TSaleItem& row) {
  const bool isOwnedHero = row.iItemType == E_SERVER_ITEM_TYPE_ROLE && HasHero(client.Account(), row.iItemId);
  return isOwnedHero ? row.iLimitBuyNum : GetPurchases(client).bought[row.iID];
}

Ref<TSaleItemInfo> CreateSaleInfo(const TSaleItem& row, int bought) {
  const auto offer = Make<TSaleItemInfo>();
  offer->iSaleId = row.iID;
  offer->iItemId = row.iItemId;
  offer->iPriceType = row.iPriceType;
  offer->iSaleMoney = row.iSaleMoney;
  offer->iRawSaleMoney = row.iRawSaleMoney;
  offer->iSaleType = row.iSaleType;
  offer->iItemType = row.iItemType;
  offer->iLimitBuyNum = row.iLimitBuyNum;
  offer->iBuyNum = bought;
  offer->iHotSale = row.iHotSale;
  offer->iGroupID = row.iGroupID;
  if (const auto item = CDTMgr::Instance().DT_Item.GetItemByID(row.iItemId)) offer->sName = item->sName;
  return offer;
}

}  // namespace

static void OnList(LobbyClient& client, const TMsgReqQuerySaleItemList& request) {
  Purchases& purchases = GetPurchases(client);
  const auto rows = CDTMgr::Instance().DT_SaleItem.GetAllData();
  const bool renewsAdShop = request.eSaleType == EN_SALE_TYPE_AD && request.iRefreshFlag == 1;
  if (renewsAdShop) {  // the player can buy the same offers again
    if (purchases.adRefreshesLeft < 1) return client.Refuse(E_MSG_ID_QUERY_SALE_ITEM_LIST, E_SVR_RET_SALE_INVALID);
    --purchases.adRefreshesLeft;
    for (const TSaleItem& row : rows) {
      if (row.iSaleType == EN_SALE_TYPE_AD) purchases.bought.erase(row.iID);
    }
  }
  const auto reply = Make<TMsgResQuerySaleItemList>();
  reply->eSaleType = request.eSaleType;
  reply->iChangeDaySec = reply->iADStoreCountDown = LobbyServer::SecondsToTomorrow();
  reply->iADFreshCnt = purchases.adRefreshesLeft;
  reply->vSaleItemList = std::vector<Ref<TSaleItemList>>();
  for (const TSaleItem& row : rows) {
    const bool isRequested = request.eSaleType == EN_SALE_TYPE_ALL || row.iSaleType == request.eSaleType;
    if (row.iSaleType == 0 || !isRequested) continue;  // 0: in no shop
    auto& lists = reply->vSaleItemList;
    auto list = std::ranges::find(lists, row.iSaleType, &TSaleItemList::eSaleType);
    if (list == lists.end()) {
      list = lists.insert(lists.end(), Make<TSaleItemList>());
      (*list)->eSaleType = row.iSaleType;
    }
    (*list)->vSaleItemList.push_back(CreateSaleInfo(row, BoughtToday(client, row)));
  }
  client.SendReply(E_MSG_ID_QUERY_SALE_ITEM_LIST, reply);
}

// If the price is 0, the player has watched an ad instead: in the ad shop, or at the merchant (bAdFree).
static void OnBuy(LobbyClient& client, const TMsgReqBuySaleItem& request) {
  const auto refuse = [&](int code) { client.Refuse(E_MSG_ID_BUY_SALE_ITEM, code); };
  const auto row = CDTMgr::Instance().DT_SaleItem.GetDataById(request.iSaleId);
  if (!row) return refuse(E_SVR_RET_SALE_CONF_NOT_FOUND);
  const int bought = BoughtToday(client, *row);
  constexpr int maxTimes = 9999;  // in one purchase. With more, the products below might overflow
  const int times = request.iBuyNum;
  const bool isOverLimit = row->iLimitBuyNum > 0 && times > row->iLimitBuyNum - bought;
  if (times < 1 || times > maxTimes || isOverLimit) return refuse(E_SVR_RET_SALE_INVALID);
  const bool isFromMerchant = row->iSaleType == EN_SALE_TYPE_HHZ;
  if (isFromMerchant && !MerchantOffers(client, row->iID)) return refuse(E_SVR_RET_SALE_INVALID);

  const bool isHero = row->iItemType == E_SERVER_ITEM_TYPE_ROLE;
  const int price = isFromMerchant && request.bAdFree ? 0 : row->iSaleMoney * times;
  std::vector<LobbyServer::Item> trade{{row->iPriceType, -price}};
  if (!isHero) trade.push_back({row->iItemId, row->iItemNum * times});
  const bool hasWatchedAd = price == 0;
  if (const int refusal = client.server.Give(client.Account(), trade, hasWatchedAd)) return refuse(refusal);
  if (isHero) GiveHero(client.Account(), row->iItemId);
  if (isFromMerchant) TakeFromMerchant(client, row->iID);

  const auto item = Make<TItemInfo>();
  item->iItemId = row->iItemId;
  item->iItemCount = row->iItemNum * times;
  item->iItemType = row->iItemType;
  const auto reply = Make<TMsgResBuySaleItem>();
  reply->vecItemInfo.push_back(item);
  reply->iSaleId = row->iID;
  reply->iSaleType = row->iSaleType;
  reply->iBuyNum = GetPurchases(client).bought[row->iID] = bought + times;
  client.SendReply(E_MSG_ID_BUY_SALE_ITEM, reply);
}

static void OnAdWatched(LobbyClient& client, const TMsgReqWatchAD&) {
  constexpr int ticketsPerAd = 2008;  // a row of Global
  const int tickets = CDTMgr::Instance().DT_Global.Number(ticketsPerAd).value_or(0);
  client.server.ChangeItems(client.Account(), {{int(CoinType::AdTicket), tickets}});
  client.SendReply(E_MSG_ID_WATCH_AD, Make<TMsgResWatchAD>());
}

void RegisterShop(LobbyServer& server) {
  server.On(E_MSG_ID_QUERY_SALE_ITEM_LIST, OnList);
  server.On(E_MSG_ID_BUY_SALE_ITEM, OnBuy);
  server.On(E_MSG_ID_WATCH_AD, OnAdWatched);
}
