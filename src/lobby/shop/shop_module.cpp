#include "lobby/shop/shop_module.h"

#include <algorithm>
#include <iterator>

#include "battle/weapon/weapon_data.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "lobby/bag/coins_module.h"
#include "lobby/bag/earnings.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/reward/common_reward_module.h"
#include "lobby/services/ads.h"
#include "lobby/weapon_rack/held_weapons.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "net/proto_controller.h"
#include "platform/engine/engine.h"
#include "proto/counts.h"
#include "proto/enums.h"
#include "shell/app/sound_mgr.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"

using enum E_MSG_ID;

// --- what is for sale

const Records<TSaleItemInfo>& Shop_Module::GetSaleItemList(EN_SALE_TYPE saleType) {
  static const Records<TSaleItemInfo> none;
  const auto& lists = GetModuleData().AllSaleItemList;
  const auto found = lists.find(saleType);
  return found == lists.end() ? none : found->second;
}

Records<TSaleItemInfo> Shop_Module::AdShopGoods(AdShopGroupType group) {
  Records<TSaleItemInfo> goods = GetSaleItemList(EN_SALE_TYPE_AD);
  std::erase_if(goods, [&](const auto& sale) { return sale->iGroupID != int(group); });
  std::ranges::stable_sort(goods, std::greater(), [](const auto& sale) { return sale->iHotSale; });
  return goods;
}

Ref<TSaleItemInfo> Shop_Module::Find(int saleId) {
  for (const auto& [saleType, list] : GetModuleData().AllSaleItemList) {
    const auto sale = std::ranges::find(list, saleId, &TSaleItemInfo::iSaleId);
    if (sale != list.end()) return *sale;
  }
  return nullptr;
}

void Shop_Module::Refresh() {
  SendQuerySaleItemListReq(EN_SALE_TYPE_ALL);
  RoleEditing_Module::GetModule().Refresh();  // a purchase may have brought a hero
}

void Shop_Module::SendQuerySaleItemListReq(EN_SALE_TYPE saleType, bool refreshFlag) {
  const auto request = Make<TMsgReqQuerySaleItemList>();
  request->eSaleType = saleType;
  request->iFunctionVersion = 2;  // the version of the shops in this client
  request->iRefreshFlag = refreshFlag;
  ProtoController::SendUnlessPending(E_MSG_ID_QUERY_SALE_ITEM_LIST, request, this, &Shop_Module::OnList);
}

// The time in so many seconds, by Time::RealNow(). It is at least one second from now: open windows request a new list
// at this time, and would otherwise do so in each frame.
static double TimeAfter(int seconds) { return Time::RealNow() + std::max(seconds, 1); }

// Called if the server sent no list. If new goods are due, an open shop waits for their list: it counts down once more,
// and then requests the list again.
void Shop_Module::RetryDueLists() {
  constexpr int retryDelay = 30;  // s
  bool isAnyDue = false;
  for (double* const nextTime : {&GetModuleData().nextGoodsTime, &GetModuleData().nextAdGoodsTime}) {
    const bool isDue = *nextTime != 0 && *nextTime <= Time::RealNow();
    if (!isDue) continue;
    *nextTime = TimeAfter(retryDelay);
    isAnyDue = true;
  }
  if (isAnyDue) CUIFrame::SendNotification(N::Mode_Shopping::UpdateAll);
}

void Shop_Module::OnList(const TMsgReqQuerySaleItemList& request, const Ref<TMsgResQuerySaleItemList>& reply) {
  auto& data = GetModuleData();
  data.isAdShopSeen = IsAdShopSeen();  // before nextAdGoodsTime changes, which decides about it
  if (!reply) return RetryDueLists();
  const bool hasReplacedAdGoods = request.iRefreshFlag != 0;
  if (hasReplacedAdGoods) data.isAdShopSeen = false;
  data.nextGoodsTime = TimeAfter(reply->iChangeDaySec);
  data.nextAdGoodsTime = TimeAfter(reply->iADStoreCountDown);
  data.AdFreshShopCnt = reply->iADFreshCnt;
  for (const auto& list : reply->vSaleItemList) AddAllSaleItemList(*list);
  CUIFrame::SendNotification(N::Mode_Shopping::UpdateAll);
}

// False if the tables lack the item, or a number is below 0.
static bool IsValidSale(const TSaleItemInfo& sale) {
  const bool isKnown = bool(CDTMgr::Instance().DT_Item.GetItemByID(sale.iItemId));
  const bool hasValidNumbers = std::min({sale.iSaleMoney, sale.iLimitBuyNum, sale.iBuyNum}) >= 0;
  if (isKnown && hasValidNumbers) return true;
  Diagnostic::Error("[商店] sale {0}: item {1}, price {2}, {3} of {4} bought", sale.iSaleId, sale.iItemId,
                    sale.iSaleMoney, sale.iBuyNum, sale.iLimitBuyNum);
  return false;
}

void Shop_Module::AddAllSaleItemList(const TSaleItemList& list) {
  auto& data = GetModuleData();
  if (list.eSaleType <= EN_SALE_TYPE_ALL || list.eSaleType > EN_SALE_TYPE_MYSTICAL) return;
  auto& sales = data.AllSaleItemList[list.eSaleType] = list.vSaleItemList;
  std::erase_if(sales, [](const auto& sale) { return !IsValidSale(*sale); });
  for (const auto& sale : sales) data.SaleIdToSaleType.emplace(sale->iSaleId, list.eSaleType);
}

// --- buying

static Ref<TMsgReqBuySaleItem> MakeBuyRequest(int saleId, bool isForAd = false) {
  const auto request = Make<TMsgReqBuySaleItem>();
  request->iSaleId = saleId;
  request->iBuyNum = 1;
  request->bAdFree = isForAd;
  return request;
}

// What the player gets for a purchase. One sale may bring several pieces of the item.
static PropData PropFromSale(int saleId, int itemId) {
  const auto row = CDTMgr::Instance().DT_SaleItem.GetDataById(saleId);
  return {.Numebr = row ? row->iItemNum : 1, .IiD = itemId};
}

// For a player who buys the same thing again before the server has replied.
static void ShowPendingTip() { FloatTipsManager::Show("正在购买，请稍候"); }  // "buying, please wait"

int Shop_Module::PurchasesLeft(const TSaleItemInfo& saleInfo) {
  return saleInfo.iLimitBuyNum - saleInfo.iBuyNum -
         Earnings_Module::GetModule().CountPending(E_MSG_ID_BUY_SALE_ITEM, *MakeBuyRequest(saleInfo.iSaleId));
}

bool Shop_Module::SendBuySaleItemReq(const TSaleItemInfo& saleInfo) {
  if (const auto row = CDTMgr::Instance().DT_SaleItem.GetDataById(saleInfo.iSaleId)) {
    const auto price = uint32_t(saleInfo.iSaleMoney);
    constexpr bool showsTip = true;
    if (!Player_Module::GetModule().CheckEnoughCoin(CoinType(row->iPriceType), price, showsTip)) return false;
  }
  const auto request = MakeBuyRequest(saleInfo.iSaleId);
  if (ProtoController::IsPending(E_MSG_ID_BUY_SALE_ITEM, *request)) {
    ShowPendingTip();
    return true;
  }
  ProtoController::SendRequest(E_MSG_ID_BUY_SALE_ITEM, request, this, &Shop_Module::OnBought);
  return true;
}

void Shop_Module::BuyForAd(const TSaleItemInfo& saleInfo) {
  Earnings_Module::RequestItems({PropFromSale(saleInfo.iSaleId, saleInfo.iItemId)}, E_MSG_ID_BUY_SALE_ITEM,
                                MakeBuyRequest(saleInfo.iSaleId), this, &Shop_Module::OnBought);
}

// A reply goes to the oldest request with its message id. So this reply may be meant for a request of
// CommonShop_Module, which then gets the later reply to this shop's purchase.
void Shop_Module::OnBought(const TMsgReqBuySaleItem&, const Ref<TMsgResBuySaleItem>& reply) {
  // HHZ: the merchant of the town, whose purchases CommonShop_Module handles
  if (reply && reply->iSaleType == EN_SALE_TYPE_HHZ) return CommonShop_Module::GetModule().OnLateReply(reply);
  if (reply) return ShowPurchase(reply);
  // The purchase failed. So the tickets that were to be shown with it aren't shown, unless their window is open
  // already.
  if (!App_Panel::Instance().IsWindowOpened(PanelType::WindowID_ShopSuccess)) GetModuleData().BuySuccessItems.clear();
}

// Plays the sound of a purchase, and gives the player the heroes among the items.
static void ReceiveItems(const Records<TItemInfo>& items) {
  constexpr int purchaseSound = 10003;
  CSoundMgr::Instance().MPlaySound(purchaseSound);
  for (const auto& item : items) {
    if (item->iItemType == E_SERVER_ITEM_TYPE_ROLE) RoleEditing_Module::GetModule().AddRoleInfo(item->iItemId);
  }
}

void Shop_Module::ShowPurchase(const Ref<TMsgResBuySaleItem>& reply) {
  ReceiveItems(reply->vecItemInfo);
  std::ranges::copy(reply->vecItemInfo, std::back_inserter(GetModuleData().BuySuccessItems));
  for (const auto& [saleType, list] : GetModuleData().AllSaleItemList) {
    for (const auto& sale : list) {
      if (sale->iSaleId == reply->iSaleId) sale->iBuyNum = reply->iBuyNum;  // how often he has bought it by now
    }
  }
  CUIFrame::SendNotification(N::Mode_Shopping::BuySuccess, reply);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_ShopSuccess);
}

// --- the merchant

void CommonShop_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID_BUY_SALE_ITEM, this, &CommonShop_Module::OnLateReply);
}

bool CommonShop_Module::IsPurchasePending(int saleId) {
  constexpr bool isForAd = true;
  const auto forMoney = MakeBuyRequest(saleId), forAd = MakeBuyRequest(saleId, isForAd);
  return ProtoController::IsPending(E_MSG_ID_BUY_SALE_ITEM, *forMoney) ||
         Earnings_Module::GetModule().CountPending(E_MSG_ID_BUY_SALE_ITEM, *forAd) > 0;
}

static bool IsWeaponSale(int saleId) {
  const auto row = CDTMgr::Instance().DT_SaleItem.GetDataById(saleId);
  return row && WeaponData::IsWeapon(row->iItemId);
}
bool CommonShop_Module::IsWeaponPurchase(const TarsStruct& request) {
  const auto* const purchase = dynamic_cast<const TMsgReqBuySaleItem*>(&request);
  return purchase && IsWeaponSale(purchase->iSaleId);
}
bool CommonShop_Module::IsWeaponPending() {
  return std::ranges::any_of(GetModuleData().pendingPurchases, [](const auto& purchase) {
    return IsWeaponSale(purchase.first) && IsPurchasePending(purchase.first);
  });
}

void CommonShop_Module::SendReqBuySaleItem(int saleId, bool isFree) {
  if (IsPurchasePending(saleId)) return ShowPendingTip();
  const auto request = MakeBuyRequest(saleId, isFree);
  const auto row = CDTMgr::Instance().DT_SaleItem.GetDataById(saleId);
  const PropData item = PropFromSale(saleId, row ? row->iItemId : 0);
  // The server adds a weapon to its list of what the hero carries. So it must know all of that, also his first weapon,
  // which may not have been reported yet.
  if (WeaponData::IsWeapon(item.IiD))
    WeaponPlatform_Module::GetModule().OnWeaponChangeInLobby(HeldWeapons_Module::GetModule().GetModuleData().held);
  if (isFree)
    Earnings_Module::RequestItems({item}, E_MSG_ID_BUY_SALE_ITEM, request, this, &CommonShop_Module::OnBought,
                                  OnRefusal::CallbackHandlesError);
  else
    ProtoController::SendRequest(E_MSG_ID_BUY_SALE_ITEM, request, this, &CommonShop_Module::OnBought,
                                 OnRefusal::CallbackHandlesError);
  GetModuleData().pendingPurchases[saleId] = isFree;
  NPCTask_Module::RemoveFromStore(saleId);  // if the server refuses, the next list puts the item back
}

// If the request has ended without this reply, the item is on its shelf again. So ShowPurchase() refreshes the shelves.
void CommonShop_Module::OnLateReply(const Ref<TMsgResBuySaleItem>& reply) {
  if (reply->iRet != 0) return;
  if (GetModuleData().pendingPurchases.contains(reply->iSaleId))
    ShowPurchase(*reply);
  else if (reply->iSaleType != EN_SALE_TYPE_HHZ)
    Shop_Module::GetModule().ShowPurchase(reply);
}

void CommonShop_Module::Refresh() {
  ProtoController::SendRequest(E_MSG_ID_HHZ_STORE, Make<TMsgReqHHZStore>(), this, &CommonShop_Module::OnStore);
}
void CommonShop_Module::OnStore(const TMsgReqHHZStore&, const Ref<TMsgResHHZStore>& reply) {
  if (reply && !ProtoController::IsPending(E_MSG_ID_HHZ_STORE_REFRESH)) NPCTask_Module::GetModule().SetStore(*reply);
}

// A reply goes to the oldest request with its message id. So this reply may be about an earlier purchase, from the
// merchant or in the shop. Then the reply to this request is still to come, and the purchase stays in
// `pendingPurchases`.
void CommonShop_Module::OnBought(const TMsgReqBuySaleItem& request, const Ref<TMsgResBuySaleItem>& reply) {
  const bool isForThisRequest = reply && reply->iSaleId == request.iSaleId;
  if (!isForThisRequest) GetModuleData().pendingPurchases[request.iSaleId] = request.bAdFree;
  // Without a reply, the server may have given the hero the weapon all the same. So his list of weapons is requested.
  // Not after a refusal: if a run begins before the list comes, the weapons that he takes along also stay at home.
  if (!reply && IsWeaponPurchase(request)) WeaponPlatform_Module::GetModule().Refresh();
  if (!reply) return;
  if (reply->iRet != 0) {
    ProtoErrorTip::ShowTips(reply->iRet);
    return Refresh();  // puts the item back on its shelf
  }
  constexpr int unknownType = 0;  // some servers leave the type out
  const bool isFromMerchant = reply->iSaleType == EN_SALE_TYPE_HHZ || reply->iSaleType == unknownType;
  if (isFromMerchant) return ShowPurchase(*reply);
  Shop_Module::GetModule().ShowPurchase(reply);
  Refresh();  // if the server has refused this purchase, the item has to come back to its shelf
}

void CommonShop_Module::ShowPurchase(const TMsgResBuySaleItem& reply) {
  const auto purchase = GetModuleData().pendingPurchases.extract(reply.iSaleId);
  const bool wasForAd = purchase && purchase.mapped();
  ReceiveItems(reply.vecItemInfo);
  Rewards items = RewardsOf(reply.vecItemInfo);
  if (wasForAd) items.push_back(adTickets);
  CommonReward_Module::ShowWindow(std::move(items));
  Refresh();
}

// --- ads

int Shop_Module::WatchAdGetTicketNum() {
  constexpr int ticketsPerAdRow = 2008;
  return CDTMgr::Instance().DT_Global.Number(ticketsPerAdRow).value_or(0);
}

// Several requests may be pending, so the callback itself has to know whether to open the window.
void Shop_Module::SendBuyAdTicketByWatchAdReq(bool isPopCommonReward) {
  const auto onReply = isPopCommonReward ? &Shop_Module::OnTickets<true> : &Shop_Module::OnTickets<false>;
  Earnings_Module::RequestItems({{.Numebr = WatchAdGetTicketNum(), .IiD = adTickets.ItemId}}, E_MSG_ID_WATCH_AD,
                                Make<TMsgReqWatchAD>(), this, onReply, OnRefusal::CallbackHandlesError);
}

template <bool isPopCommonReward>
void Shop_Module::OnTickets(const TMsgReqWatchAD&, const Ref<TMsgResWatchAD>& reply) {
  if (!reply || reply->iRet != E_SVR_RET_SUCCESS) return;  // the player sees no error: he can't do anything about it
  if constexpr (isPopCommonReward) {
    const auto row = CDTMgr::Instance().DT_Item.GetItemByID(adTickets.ItemId);
    // "the tables lack this item"
    if (!row) return Diagnostic::Error("[广告商店]没有得到正确的道具配置 item id: {0}", adTickets.ItemId);
    CommonReward_Module::ShowWindow({{row->iItemType, adTickets.ItemId, WatchAdGetTicketNum()}});
  }
  CUIFrame::SendNotification(N::Mode_Shopping::BuyAdTicketSuccess);
}

void Shop_Module::OnOpenAdShop() {
  ModuleData& data = GetModuleData();
  // If the goods are out of date, the window has requested new ones, and the player will see them at once. The time 0
  // lets IsAdShopSeen() count them as seen.
  if (data.nextAdGoodsTime <= Time::RealNow()) data.nextAdGoodsTime = 0;
  data.isAdShopSeen = true;
  RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);
}

void Shop_Module::PlaySdkAd(const AdCallbacks& callbacks) {
  const auto onAdEnd = [=](AdPlayState result) {
    const auto& callback = result == AdPlayState::Suc ? callbacks.onPlayFinish : callbacks.onPlayFail;
    if (callback) callback();
  };
  RIZeRezeded::ShowAd(onAdEnd, QVAdTypeEnum::Reward, AdSituationEnum::Shop, callbacks.showsTickets);
}

// Becomes false again as soon as new goods are due, even if their list hasn't come yet.
bool Shop_Module::IsAdShopSeen() {
  const ModuleData& data = GetModuleData();
  return data.isAdShopSeen && (data.nextAdGoodsTime == 0 || data.nextAdGoodsTime > Time::RealNow());
}

bool Shop_Module::CheckAlert(EN_SALE_TYPE saleType) {
  return saleType == EN_SALE_TYPE_AD && !IsAdShopSeen() &&
         std::ranges::any_of(GetSaleItemList(saleType), [](const auto& sale) { return CheckAdAleryBySaleInfo(*sale); });
}
