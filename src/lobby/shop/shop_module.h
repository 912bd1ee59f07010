// What the server sells: a list for each kind of shop. It buys from all of them, and claims the tickets for an ad.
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

enum class AdShopGroupType { Gift = 1, Free };  // for tickets; for an ad

class Shop_Module : public Module<Shop_Module> {
 public:
  struct ModuleData {
    std::map<int, Records<TSaleItemInfo>> AllSaleItemList;  // by sale type
    std::map<int, int> SaleIdToSaleType;                    // of the list in which it first came
    double nextDay = 0, nextAdDay = 0;   // when the lists of the day and of the ad shop change, by Time::Real
    bool isAdShopSeen = false;           // he has looked into it since its list changed
    int AdFreshShopCnt = 0;              // new lists of the ad shop that an ad still brings
    Records<TItemInfo> BuySuccessItems;  // bought, and not seen yet
  };
  const Records<TSaleItemInfo>& GetSaleItemList(EN_SALE_TYPE saleType);  // absent, too
  Records<TSaleItemInfo> AdShopGoods(AdShopGroupType group);             // the best bargains first
  Ref<TSaleItemInfo> Find(int saleId);                                   // in any list; none: no longer for sale
  static int Left(const TSaleItemInfo& saleInfo);                        // to be bought, without what he is owed
  static int WatchAdGetTicketNum();                                      // for each ad

  void Refresh();
  void SendQuerySaleItemListReq(EN_SALE_TYPE saleType, bool refreshFlag);  // of all types, for EN_SALE_TYPE_ALL
  bool SendBuySaleItemReq(const TSaleItemInfo& saleInfo);                  // false: he can't pay, and has been told
  void TakeForAd(const TSaleItemInfo& saleInfo);                           // one for each that he has watched
  void SendBuyAdTicketByWatchAdReq(bool isPopCommonReward);                // for RIZeRezeded, after each ad

  void Show(const Ref<TMsgResBuySaleItem>& answer);  // what he has bought

  void OnOpenAdShop();
  struct AdCalls {
    std::function<void()> onPlayFinish, onPlayFail;  // may be empty
    bool showsTickets = false;                       // the player sees the tickets that each ad brings
  };
  void PlaySdkAd(const AdCalls& calls);
  bool CheckAlert(EN_SALE_TYPE saleType);  // the ad shop has something new for nothing
  static bool CheckAdAleryBySaleInfo(const TSaleItemInfo& info) { return info.iGroupID == 1 && info.iHotSale != 0; }

 private:
  bool IsAdShopSeen();
  void AddAllSaleItemList(const TSaleItemList& list);
  void OnList(const TMsgReqQuerySaleItemList& request, const Ref<TMsgResQuerySaleItemList>& answer);
  void OnBought(const TMsgReqBuySaleItem&, const Ref<TMsgResBuySaleItem>& answer);
  void OnPaid(const TMsgReqBuySaleItem& request, const Ref<TMsgResBuySaleItem>& answer,
              const std::vector<Ref<BagLedger::Change>>& changes);
  template <bool show>
  void OnTickets(const TMsgReqWatchAD&, const Ref<TMsgResWatchAD>& answer);
};

// The merchant of the town sells for money, or for an ad that the player has watched. What he gave shows at once.
class CommonShop_Module : public Module<CommonShop_Module> {
 public:
  struct ModuleData {
    std::map<int, bool> unheard;  // sales whose answer may still come, and whether an ad pays
  };
  void Refresh();                                      // for his shelves
  void SendReqBuySaleItem(int iSaleId, bool isFree);   // free: after an ad
  static bool IsAsked(int sale);                       // it lies on no shelf until the server has answered
  void OnLate(const Ref<TMsgResBuySaleItem>& answer);  // to whichever of the two shops

 private:
  void OnCreate() override;
  void OnStore(const TMsgReqHHZStore&, const Ref<TMsgResHHZStore>& answer);
  void OnBought(const TMsgReqBuySaleItem&, const Ref<TMsgResBuySaleItem>& answer);
  void OnPaid(const TMsgReqBuySaleItem& request, const Ref<TMsgResBuySaleItem>& answer,
              const std::vector<Ref<BagLedger::Change>>& changes);
  void Show(const TMsgResBuySaleItem& answer);
};
