/*
 * Fills the ad shop's window from Shop_Module and turns presses into purchases, ads and requests
 * for goods. OnInitialize() wires the buttons once; OnOpen() asks for the goods and covers the
 * window until UpdateAll is notified; OnFill() draws the tickets, both lists and the countdown.
 * Goods, counts and times stay in the module, and the window itself remembers just the open tab.
 * Its two questions, to buy an item and to watch an ad for tickets, are opened by notifications
 * that reach OnControlNotify().
 */
#include "lobby/ad_shop/ad_shop_panel.h"

#include "config/tables.h"
#include "config/tables/items.h"
#include "core/time/time_util.h"
#include "lobby/bag/coins_module.h"
#include "lobby/reward/common_reward_module.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/framework/windows.h"
#include "ui/texts/float_tips.h"
#include "view/marl_game_view_mgr.h"

// The window may have been destroyed when an ad ends. So the callbacks of ads use no part of it.
static Shop_Module& Shop() { return Shop_Module::GetModule(); }
static void ShowAdUnfinished() { FloatTipsManager::Show("播放未完成"); }  // "the ad wasn't watched to its end"

// --- the goods

static void ShowItem(const TSaleItemInfo& sale, Image& frame, Image& icon, Text& name, Text& count) {
  if (const auto item = CDTMgr::Instance().DT_Item.GetItemByID(sale.iItemId)) {
    MarlGameViewMgr::SetQualityFrame(&frame, item->iQuality);
    icon.sprite = MarlGameViewMgr::GetItemIcon(item->sIcon);
  }
  name.text = sale.sName;
  const auto row = CDTMgr::Instance().DT_SaleItem.GetDataById(sale.iSaleId);
  if (row) count.text = std::to_string(row->iItemNum);
}

void AdShopGiftItem::InitUI(const TSaleItemInfo& sale) {
  // The order matters, since the values are compared with the table's numbers: Plain is 0, Cheaper
  // 1, Hot 2.
  enum { Plain, Cheaper, Hot };  // values of iHotSale
  ShowItem(sale, *ItemIconBG, *ItemIcon, *ItemName, *ItemCnt);
  if (const auto row = CDTMgr::Instance().DT_SaleItem.GetDataById(sale.iSaleId))
    CoinItem->sprite = CoinItem_tejia->sprite = MarlGameViewMgr::GetCurrencyIcon(row->iPriceType);
  // With a raw price of 100 and a sale price of 80, a Cheaper item shows 100 and 80 under tejia. A
  // Plain or Hot one shows just 80, under normal.
  Price->text = std::to_string(sale.iRawSaleMoney);
  Price_now->text = Price_tejia->text = std::to_string(sale.iSaleMoney);
  const bool isSoldOut = Shop().PurchasesLeft(sale) < 1;
  Soldout->SetActive(isSoldOut);
  Flag_remai->SetActive(sale.iHotSale == Hot);
  Flag_tejia->SetActive(sale.iHotSale == Cheaper);
  tejia->SetActive(sale.iHotSale == Cheaper);
  // A Hot item has the normal price box and differs from a Plain one by its flag. With an unlisted
  // value, both boxes are hidden.
  normal->SetActive(sale.iHotSale == Plain || sale.iHotSale == Hot);
  // Keeps copies, not the reference, which may be invalid by the time of the press. isSoldOut is
  // as old as the last fill.
  button->onClick = [id = sale.iSaleId, isSoldOut] {
    if (!isSoldOut) ShopItem::ShowBuyConfirm(id);
  };
}

// Called at the end of the ad that pays for the item. Each ad also brings tickets, which are shown together with it.
static void ClaimFreeItem(const TSaleItemInfo& sale) {
  // Without a row for the tickets, they aren't shown, but the item is still bought.
  if (const auto row = CDTMgr::Instance().DT_Item.GetItemByID(adTickets.ItemId)) {
    const auto tickets = Make<TItemInfo>();
    tickets->iItemId = adTickets.ItemId;
    tickets->iItemType = row->iItemType;
    tickets->iItemCount = Shop_Module::WatchAdGetTicketNum();
    Shop().GetModuleData().BuySuccessItems.push_back(tickets);
  }
  // Comes last, so that the tickets are in BuySuccessItems before the purchase starts.
  Shop().BuyForAd(sale);
}

void AdShopFreeItem::InitUI(const TSaleItemInfo& sale) {
  ShowItem(sale, *ItemIconBG, *ItemIcon, *ItemName, *ItemCnt);
  residue->text = Format("剩余次数：{0}", Shop().PurchasesLeft(sale));  // "left: {0}"
  BtnBuy->onClick = [id = sale.iSaleId] {
    // The goods may have changed since the fill, so the record is looked up at the press. If it is
    // gone, nothing happens.
    const auto current = Shop().Find(id);
    if (!current) return;
    // Counts again, since the number in residue may be outdated. This comes before the ad, so that
    // nobody watches one for an item he can't get.
    if (Shop().PurchasesLeft(*current) < 1) return FloatTipsManager::Show("剩余购买次数已用完");  // "none left"
    // The callback keeps the record, since the list may no longer have it when the ad ends.
    Shop().PlaySdkAd({.onPlayFinish = [current] { ClaimFreeItem(*current); }, .onPlayFail = ShowAdUnfinished});
  };
}

// --- the window

void AdShopTab::Select(bool selected) {
  Selected->SetActive(selected);
  Unselect->SetActive(!selected);
}

void AdShop_Panel::OnInitialize() {
  btnClose->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_AdShop); };
  tabGift->button->onClick = [this] { Open(AdShopGroupType::Gift); };
  tabFree->button->onClick = [this] { Open(AdShopGroupType::Free); };
  btnRefresh->onClick = WatchAdForNewGoods;
  btnTicketHelp->onClick = [] {  // "each ad that is watched to its end brings {0} tickets"
    FloatTipsManager::Show(Format("每完整看1次视频广告，均会获得{0}张礼券", Shop_Module::WatchAdGetTicketNum()));
  };
  // Goes through OnControlNotify(), which then shows buyTicketConfirm.
  buyConfirm->onCannotPay = [] { CUIFrame::SendNotification(N::Mode_Shopping::OpenBuyAdTicket); };
  btnWatch->onClick = WatchAdForTickets;
  btnCancel->onClick = [this] { buyTicketConfirm->GetNode().SetActive(false); };
  imgTicket->sprite = MarlGameViewMgr::GetCurrencyIcon(int(CoinType::AdTicket));
  // One * gives the Child, the second its node.
  for (const auto* const list : {&giftList, &freeList}) UseGridLayout(**list);
}

static void RequestGoods() {
  constexpr bool replacesGoods = false;
  Shop().SendQuerySaleItemListReq(EN_SALE_TYPE_AD, replacesGoods);
}

// Resets what an earlier visit may have left: both questions are closed and the gift tab is
// selected.
void AdShop_Panel::OnOpen() {
  RequestGoods();
  buyConfirm->SetSaleId(0);  // closes the question
  buyTicketConfirm->GetNode().SetActive(false);
  loading->Show();
  Open(AdShopGroupType::Gift);
  Shop().OnOpenAdShop();
  CUIFrame::SendNotification(N::Mode_Shopping::OpenAdShopPanel);
}

// Only switches what is visible. OnFill() fills both lists whichever tab is open, so no refill is
// needed here.
void AdShop_Panel::Open(AdShopGroupType group) {
  const bool isFree = group == AdShopGroupType::Free;
  curOpenGroup = group;
  tabGift->Select(!isFree);
  tabFree->Select(isFree);
  giftList->SetActive(!isFree);
  freeList->SetActive(isFree);
  txtTitle->text = isFree ? "免费商城" : "礼券商城";  // "free shop", "ticket shop"
}

void AdShop_Panel::OnFill() {
  txtTicket->text = std::to_string(Player_Module::GetModule().GetModuleData().AdTicket);
  giftItem.Fill(Shop().AdShopGoods(AdShopGroupType::Gift), KeyedBy(&TSaleItemInfo::iSaleId), &AdShopGiftItem::InitUI);
  freeItem.Fill(Shop().AdShopGoods(AdShopGroupType::Free), KeyedBy(&TSaleItemInfo::iSaleId), &AdShopFreeItem::InitUI);
  buyConfirm->OnFill();
  // Must stay below the fills, which don't depend on the time.
  if (Shop().GetModuleData().nextAdGoodsTime == 0) return;  // not known yet
  const auto toText = [](int seconds) {                     // "new goods in {0}"
    return Format("{0} 自动刷新", TimeUtil::ConvertSecsToTimeStringCN(seconds));
  };
  // Reads the time anew. If the countdown ends at 1000 and a list has already set 4600, nothing is
  // requested; if it is still 1000, the goods are.
  const auto onEnd = [] {
    const bool hasNewList = Shop().GetModuleData().nextAdGoodsTime > Time::RealNow();  // it came just before the end
    if (!hasNewList) RequestGoods();
  };
  txtCountdown->CountDownTo(Shop().GetModuleData().nextAdGoodsTime, toText, onEnd);
}

void AdShop_Panel::OnControlNotify(const Notification& notification) {
  using Shopping = N::Mode_Shopping;
  if (notification.Name == Shopping::UpdateAll) loading->Hide();
  if (notification.Name == Shopping::OpenBuyAdTicket) buyTicketConfirm->GetNode().SetActive(true);
  if (notification.Name == Shopping::BuyAdTicketSuccess) buyTicketConfirm->GetNode().SetActive(false);
  // Lets only BuyConfirm pass, so handlers of other notifications belong above it. In the free tab
  // the question stays closed, since an ad pays there.
  if (notification.Name != Shopping::BuyConfirm || curOpenGroup == AdShopGroupType::Free) return;
  if (const auto* const sale = notification.Body.Entity<TSaleItemInfo>()) buyConfirm->SetSaleId(sale->iSaleId);
}

// --- ads

void AdShop_Panel::WatchAdForTickets() { Shop().PlaySdkAd({.onPlayFail = ShowAdUnfinished, .showsTickets = true}); }

void AdShop_Panel::WatchAdForNewGoods() {
  if (Shop().GetModuleData().AdFreshShopCnt < 1) return FloatTipsManager::Show("刷新次数已用完");  // "none left"
  // Runs only if the ad was finished. Unlike RequestGoods(), it passes true for replacesGoods.
  const auto requestNewGoods = [] {
    constexpr bool replacesGoods = true;
    Shop().SendQuerySaleItemListReq(EN_SALE_TYPE_AD, replacesGoods);
  };
  // The ad for a free item leaves showsTickets unset, as ClaimFreeItem() adds the tickets itself.
  Shop().PlaySdkAd({.onPlayFinish = requestNewGoods, .showsTickets = true});
}

void RegisterAdShop(Windows& windows) {
  using Shopping = N::Mode_Shopping;
  // OnControlNotify() has branches for four of these six names; BuySuccess and AdTicketChange have
  // none there.
  windows.Add<AdShop_Panel>("AdShop_Control", "AdShop/AdShop_Panel",
                            {Shopping::BuyConfirm, Shopping::BuySuccess, Shopping::UpdateAll,
                             N::Player_Data::AdTicketChange, Shopping::OpenBuyAdTicket, Shopping::BuyAdTicketSuccess});
}
