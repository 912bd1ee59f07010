// The goods of the shops, in a list for each kind of sale. Also buys them, and claims the tickets that each ad brings.
#pragma once

#include <functional>
#include <map>

#include "core/framework/module.h"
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
    // s, by Time::RealNow(): when the goods of the day and those of the ad shop change. 0: not known.
    double nextGoodsTime = 0, nextAdGoodsTime = 0;
    bool isAdShopSeen = false;           // the player has opened the ad shop since its goods changed
    int AdFreshShopCnt = 0;              // how often an ad can still replace the goods of the ad shop
    Records<TItemInfo> BuySuccessItems;  // bought items for the window ShopSuccess, until it closes
  };
  const Records<TSaleItemInfo>& GetSaleItemList(EN_SALE_TYPE saleType);  // empty: no list so far
  Records<TSaleItemInfo> AdShopGoods(AdShopGroupType group);             // the special offers first
  Ref<TSaleItemInfo> Find(int saleId);                                   // in any list. null: not for sale any more
  // How often the player can still buy it. A purchase for an ad counts as soon as the ad is over.
  static int PurchasesLeft(const TSaleItemInfo& saleInfo);
  static int WatchAdGetTicketNum();  // how many tickets an ad brings

  void Refresh();
  // refreshFlag: replaces the goods of the ad shop, since the player has watched an ad for this.
  void SendQuerySaleItemListReq(EN_SALE_TYPE saleType, bool refreshFlag = false);
  bool SendBuySaleItemReq(const TSaleItemInfo& saleInfo);  // false: the player can't pay, and sees a tip
  void BuyForAd(const TSaleItemInfo& saleInfo);            // call it once for each ad that he has watched
  // RIZeRezeded calls this after each ad. isPopCommonReward: opens a window with the tickets.
  void SendBuyAdTicketByWatchAdReq(bool isPopCommonReward);

  void ShowPurchase(const Ref<TMsgResBuySaleItem>& reply);  // opens a window with the bought items

  void OnOpenAdShop();
  struct AdCallbacks {
    std::function<void()> onPlayFinish, onPlayFail;  // may be empty
    bool showsTickets = false;                       // opens a window with the tickets for the ad
  };
  void PlaySdkAd(const AdCallbacks& callbacks);
  // EN_SALE_TYPE_AD: the ad shop has a special offer that the player hasn't seen. Always false for other types.
  bool CheckAlert(EN_SALE_TYPE saleType);
  // A special offer of the ad shop: paid with tickets, and cheaper than usual or in demand.
  static bool CheckAdAleryBySaleInfo(const TSaleItemInfo& info) {
    return info.iGroupID == int(AdShopGroupType::Gift) && info.iHotSale != 0;
  }

 private:
  bool IsAdShopSeen();
  void AddAllSaleItemList(const TSaleItemList& list);
  void RetryDueLists();
  void OnList(const TMsgReqQuerySaleItemList& request, const Ref<TMsgResQuerySaleItemList>& reply);
  void OnBought(const TMsgReqBuySaleItem&, const Ref<TMsgResBuySaleItem>& reply);
  template <bool isPopCommonReward>
  void OnTickets(const TMsgReqWatchAD&, const Ref<TMsgResWatchAD>& reply);
};

// Purchases from the merchant of the town ("HHZ" in the names of messages), for money or for an ad. The request has the
// same message id as the purchases of Shop_Module.
class CommonShop_Module : public Module<CommonShop_Module> {
 public:
  struct ModuleData {
    std::map<int, bool> pendingPurchases;  // purchases whose reply may still come, by sale id; true: an ad pays
  };
  void Refresh();                                            // requests the goods on his shelves
  void SendReqBuySaleItem(int saleId, bool isFree = false);  // isFree: the player has watched an ad for the item
  static bool IsPurchasePending(int saleId);                 // until the reply comes, the item is on no shelf
  bool IsWeaponPending();                                    // the player buys a weapon, and has no reply yet
  static bool IsWeaponPurchase(const TarsStruct& request);   // false also for requests of other kinds
  // A reply that came to no request of this module: the request has ended already, or a request of Shop_Module got the
  // reply. The purchase may be one of Shop_Module, too.
  void OnLateReply(const Ref<TMsgResBuySaleItem>& reply);

 private:
  void OnCreate() override;
  void OnStore(const TMsgReqHHZStore&, const Ref<TMsgResHHZStore>& reply);
  void OnBought(const TMsgReqBuySaleItem&, const Ref<TMsgResBuySaleItem>& reply);
  void ShowPurchase(const TMsgResBuySaleItem& reply);
};
