// The goods of the town's merchant, on the lobby server. He offers each player three at a time.
#include "app/lobby/merchant.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/bag/coins_module.h"
#include "proto/shop.h"

using enum E_MSG_ID;

namespace {

struct Shelves {  // of one account
  Ref<TMsgResHHZStore> store;
  std::size_t offeredCount = 0;  // goods that the merchant has offered so far
};

// Offers the next three goods of the table. After the last one, the first one comes again.
void Restock(Shelves& shelves) {
  constexpr std::size_t offerCount = 3;
  std::vector<int> goods;
  for (const TSaleItem& row : CDTMgr::Instance().DT_SaleItem.GetAllData()) {
    if (row.iSaleType == EN_SALE_TYPE_HHZ) goods.push_back(row.iID);
  }
  shelves.store->vecSaleID.clear();
  for (std::size_t i = 0; i < offerCount && !goods.empty(); ++i) {
    shelves.store->vecSaleID.push_back(goods[shelves.offeredCount++ % goods.size()]);
  }
}

Shelves& GetShelves(LobbyClient& client) {
  Shelves& shelves = client.Account().GetData<Shelves>();
  if (shelves.store) return shelves;
  shelves.store = Make<TMsgResHHZStore>();
  shelves.store->shFreeCnt = 1;          // how often the player gets new goods for nothing
  shelves.store->iNextRefreshCost = 20;  // coins, for new goods after that
  shelves.store->iCoinID = int(CoinType::LumoCoin);
  Restock(shelves);
  return shelves;
}

void OnStore(LobbyClient& client, const TMsgReqHHZStore&) {
  client.SendReply(E_MSG_ID_HHZ_STORE, GetShelves(client).store);
}

// New goods are free once, and for an ad. Otherwise they cost coins.
void OnRestock(LobbyClient& client, const TMsgReqHHZStoreRefresh& request) {
  Shelves& shelves = GetShelves(client);
  TMsgResHHZStore& store = *shelves.store;
  if (!request.bAdFree && store.shFreeCnt > 0) {
    --store.shFreeCnt;
  } else if (!request.bAdFree) {
    if (const int refusal = client.server.Pay(client.Account(), {{store.iCoinID, -store.iNextRefreshCost}}))
      return client.Refuse(E_MSG_ID_HHZ_STORE_REFRESH, refusal);
  }
  Restock(shelves);
  const auto reply = Make<TMsgResHHZStoreRefresh>();
  reply->stPanel = shelves.store;
  client.SendReply(E_MSG_ID_HHZ_STORE_REFRESH, reply);
}

}  // namespace

bool MerchantOffers(LobbyClient& client, int sale) {
  const auto& sales = GetShelves(client).store->vecSaleID;
  return std::ranges::find(sales, sale) != sales.end();
}

void TakeFromMerchant(LobbyClient& client, int sale) {
  constexpr int emptyPlace = 0;
  std::ranges::replace(GetShelves(client).store->vecSaleID, sale, emptyPlace);
}

void RegisterMerchant(LobbyServer& server) {
  server.On(E_MSG_ID_HHZ_STORE, OnStore);
  server.On(E_MSG_ID_HHZ_STORE_REFRESH, OnRestock);
}
