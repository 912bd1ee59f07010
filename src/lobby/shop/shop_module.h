// The goods of the shops, in a list for each kind of sale. Also buys them, and claims the tickets that each ad brings.
#pragma once

#include <functional>
#include <map>

#include "core/framework/module.h"
#include "lobby/bag/bag_ledger.h"
#include "proto/bag.h"
#include "proto/shop.h"

enum EN_SALE_TYPE : int32_t;
struct TMsgReqWatchAD;
struct TMsgResWatchAD;

enum class AdShopGroupType { Gift = 1, Free };  // paid with tickets; paid by watching an ad

class Shop_Module : public Module<Shop_Module> {
 public:
  struct ModuleData {
    std::map<int, Records<TSaleItemInfo>> AllSaleItemList;  // by sale type
    std::map<int, int> SaleIdToSaleType;                    // by sale id; nothing reads this
    // s, by Time::Real: when the goods of the day and those of the ad shop change. 0: not known.
    double nextGoodsTime = 0, nextAdGoodsTime = 0;
    bool isAdShopSeen = false;           // the player has opened the ad shop since its goods changed
    int AdFreshShopCnt = 0;              // how often an ad can still replace the goods of the ad shop
    Records<TItemInfo> BuySuccessItems;  // bought items for the window ShopSuccess, until it closes
  };
  const Records<TSaleItemInfo>& GetSaleItemList(EN_SALE_TYPE saleType);  // empty: no list so far
  Records<TSaleItemInfo> AdShopGoods(AdShopGroupType group);             // the special offers first
  Ref<TSaleItemInfo> Find(int saleId);                                   // in any list. Null: not for sale any more
  // How often the player can still buy it. A purchase for an ad counts as soon as the ad is over.
  static int PurchasesLeft(const TSaleItemInfo& saleInfo);
  static int WatchAdGetTicketNum();  // how many tickets an ad brings

  void Refresh();
  // refreshFlag: new goods for the ad shop, since the player has watched an ad for them.
  void SendQuerySaleItemListReq(EN_SALE_TYPE saleType, bool refreshFlag);
  bool SendBuySaleItemReq(const TSaleItemInfo& saleInfo);    // false: he can't pay, and a tip has said so
  void BuyForAd(const TSaleItemInfo& saleInfo);              // call it once for each ad that he has watched
  void SendBuyAdTicketByWatchAdReq(bool isPopCommonReward);  // called by RIZeRezeded after each ad

  void ShowPurchase(const Ref<TMsgResBuySaleItem>& answer);  // shows what he has bought

  void OnOpenAdShop();
  struct AdCallbacks {
    std::function<void()> onPlayFinish, onPlayFail;  // may be empty
    bool showsTickets = false;                       // true: a window shows the tickets for the ad
  };
  void PlaySdkAd(const AdCallbacks& calls);
  // EN_SALE_TYPE_AD: the ad shop has a special offer that the player hasn't seen. Always false for other types.
  bool CheckAlert(EN_SALE_TYPE saleType);
  // A special offer of the ad shop: paid with tickets, and cheaper than usual or in demand.
  static bool CheckAdAleryBySaleInfo(const TSaleItemInfo& info) { return info.iGroupID == 1 && info.iHotSale != 0; }

 private:
  bool IsAdShopSeen();
  void AddAllSaleItemList(const TSaleItemList& list);
  void OnList(const TMsgReqQuerySaleItemList& request, const Ref<TMsgResQuerySaleItemList>& answer);
  void OnBought(const TMsgReqBuySaleItem&, const Ref<TMsgResBuySaleItem>& answer);
  void OnBoughtForMoney(const TMsgReqBuySaleItem& request, const Ref<TMsgResBuySaleItem>& answer,
                        const std::vector<Ref<BagLedger::Change>>& changes);
  template <bool show>
  void OnTickets(const TMsgReqWatchAD&, const Ref<TMsgResWatchAD>& answer);
};

// Purchases from the merchant of the town, for money or for an ad. He uses the same kind of request as the shops.
class CommonShop_Module : public Module<CommonShop_Module> {
 public:
  struct ModuleData {
    std::map<int, bool> pendingPurchases;  // purchases whose reply may still come, by sale id; true: an ad pays
  };
  void Refresh();                                     // requests the goods on his shelves
  void SendReqBuySaleItem(int iSaleId, bool isFree);  // isFree: the player has watched an ad for it
  static bool IsPurchasePending(int sale);            // a purchase waits for its reply; the item is on no shelf
  // A reply that came to no request of this module: the request has ended already, or a request of Shop_Module got the
  // reply. The purchase may be one of Shop_Module, too.
  void OnLateReply(const Ref<TMsgResBuySaleItem>& answer);

 private:
  void OnCreate() override;
  void OnStore(const TMsgReqHHZStore&, const Ref<TMsgResHHZStore>& answer);
  void OnBought(const TMsgReqBuySaleItem&, const Ref<TMsgResBuySaleItem>& answer);
  void OnBoughtForMoney(const TMsgReqBuySaleItem& request, const Ref<TMsgResBuySaleItem>& answer,
                        const std::vector<Ref<BagLedger::Change>>& changes);
  void ShowPurchase(const TMsgResBuySaleItem& answer);
};
