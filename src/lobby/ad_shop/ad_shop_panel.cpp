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
static void ShowAdUnfinished() { FloatTipsManager::Show("播放未完成"); }

// --- the goods

static void ShowItem(const TSaleItemInfo& entry, Image& frame, Image& icon, Text& name, Text& count) {
  if (const auto item = CDTMgr::Instance().DT_Item.GetItemByID(entry.iItemId)) {
    MarlGameViewMgr::SetQualityFrame(&frame, item->iQuality);
    icon.sprite = MarlGameViewMgr::GetItemIcon(item->sIcon);
  }
  name.text = entry.sName;
  const auto row = CDTMgr::Instance().DT_SaleItem.GetDataById(entry.iSaleId);
  if (row) count.text = std::to_string(row->iItemNum);
}

void AdShopGiftItem::InitUI(const TSaleItemInfo& entry) {
  enum { Plain, Cheaper, Hot };  // values of iHotSale
  ShowItem(entry, *ItemIconBG, *ItemIcon, *ItemName, *ItemCnt);
  if (const auto row = CDTMgr::Instance().DT_SaleItem.GetDataById(entry.iSaleId))
    CoinItem->sprite = CoinItem_tejia->sprite = MarlGameViewMgr::GetCurrencyIcon(row->iPriceType);
  Price->text = std::to_string(entry.iRawSaleMoney);
  Price_now->text = Price_tejia->text = std::to_string(entry.iSaleMoney);
  Soldout->SetActive(Shop().PurchasesLeft(entry) < 1);
  Flag_remai->SetActive(entry.iHotSale == Hot);
  Flag_tejia->SetActive(entry.iHotSale == Cheaper);
  tejia->SetActive(entry.iHotSale == Cheaper);
  normal->SetActive(entry.iHotSale == Plain || entry.iHotSale == Hot);
  button->onClick = [id = entry.iSaleId, left = Shop().PurchasesLeft(entry)] {
    if (left > 0) ShopItem::ShowBuyConfirm(id);
  };
}

// The ad is over. Its tickets are shown together with the item.
static void ClaimFreeItem(const TSaleItemInfo& entry) {
  if (const auto row = CDTMgr::Instance().DT_Item.GetItemByID(adTickets.ItemId)) {
    const auto tickets = Make<TItemInfo>();
    tickets->iItemId = adTickets.ItemId;
    tickets->iItemType = row->iItemType;
    tickets->iItemCount = Shop_Module::WatchAdGetTicketNum();
    Shop().GetModuleData().BuySuccessItems.push_back(tickets);
  }
  Shop().BuyForAd(entry);
}

void AdShopFreeItem::InitUI(const TSaleItemInfo& entry) {
  ShowItem(entry, *ItemIconBG, *ItemIcon, *ItemName, *ItemCnt);
  residue->text = Format("剩余次数：{0}", Shop().PurchasesLeft(entry));
  BtnBuy->onClick = [id = entry.iSaleId] {
    const auto offered = Shop().Find(id);  // kept for the callback: a new list may lack the item
    if (!offered) return;
    if (Shop().PurchasesLeft(*offered) < 1) return FloatTipsManager::Show("剩余购买次数已用完");
    Shop().PlaySdkAd({.onPlayFinish = [offered] { ClaimFreeItem(*offered); }, .onPlayFail = ShowAdUnfinished});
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
  btnTicketHelp->onClick = [] {
    FloatTipsManager::Show(Format("每完整看1次视频广告，均会获得{0}张礼券", Shop_Module::WatchAdGetTicketNum()));
  };
  buyConfirm->onCannotPay = [] { CUIFrame::SendNotification(N::Mode_Shopping::OpenBuyAdTicket); };
  btnWatch->onClick = WatchAdForTickets;
  btnCancel->onClick = [this] { buyTicketConfirm->GetNode().SetActive(false); };
  imgTicket->sprite = MarlGameViewMgr::GetCurrencyIcon(int(CoinType::AdTicket));
  for (const auto* const list : {&giftList, &freeList}) UseGridLayout(**list);
}

void AdShop_Panel::OnOpen() {
  Shop().SendQuerySaleItemListReq(EN_SALE_TYPE_AD, false);
  buyConfirm->SetSaleId(0);
  buyTicketConfirm->GetNode().SetActive(false);
  loading->Show();
  Open(AdShopGroupType::Gift);
  Shop().OnOpenAdShop();
  CUIFrame::SendNotification(N::Mode_Shopping::OpenAdShopPanel);
}

void AdShop_Panel::Open(AdShopGroupType group) {
  const bool isFree = group == AdShopGroupType::Free;
  curOpenGroup = group;
  tabGift->Select(!isFree);
  tabFree->Select(isFree);
  giftList->SetActive(!isFree);
  freeList->SetActive(isFree);
  txtTitle->text = isFree ? "免费商城" : "礼券商城";
}

void AdShop_Panel::OnFill() {
  txtTicket->text = std::to_string(Player_Module::GetModule().GetModuleData().AdTicket);
  giftItem.Fill(Shop().AdShopGoods(AdShopGroupType::Gift), &TSaleItemInfo::iSaleId, &AdShopGiftItem::InitUI);
  freeItem.Fill(Shop().AdShopGoods(AdShopGroupType::Free), &TSaleItemInfo::iSaleId, &AdShopFreeItem::InitUI);
  buyConfirm->OnFill();
  if (Shop().GetModuleData().nextAdGoodsTime == 0) return;  // not known yet
  const auto words = [](int seconds) { return Format("{0} 自动刷新", TimeUtil::ConvertSecsToTimeStringCN(seconds)); };
  txtCountdown->CountDownTo(Shop().GetModuleData().nextAdGoodsTime, words, [] {
    if (Shop().GetModuleData().nextAdGoodsTime > Time::RealNow()) return;  // a new list came just before the end
    Shop().SendQuerySaleItemListReq(EN_SALE_TYPE_AD, false);
  });
}

void AdShop_Panel::OnControlNotify(const Notification& news) {
  using Shopping = N::Mode_Shopping;
  if (news.Name == Shopping::UpdateAll) loading->Hide();
  if (news.Name == Shopping::OpenBuyAdTicket) buyTicketConfirm->GetNode().SetActive(true);
  if (news.Name == Shopping::BuyAdTicketSuccess) buyTicketConfirm->GetNode().SetActive(false);
  if (news.Name != Shopping::BuyConfirm || curOpenGroup == AdShopGroupType::Free) return;
  if (const auto* const entry = news.Body.Entity<TSaleItemInfo>()) buyConfirm->SetSaleId(entry->iSaleId);
}

// --- ads

void AdShop_Panel::WatchAdForTickets() { Shop().PlaySdkAd({.onPlayFail = ShowAdUnfinished, .showsTickets = true}); }

void AdShop_Panel::WatchAdForNewGoods() {
  if (Shop().GetModuleData().AdFreshShopCnt < 1) return FloatTipsManager::Show("刷新次数已用完");
  const auto renew = [] { Shop().SendQuerySaleItemListReq(EN_SALE_TYPE_AD, true); };
  Shop().PlaySdkAd({.onPlayFinish = renew, .showsTickets = true});
}

void RegisterAdShop(Windows& windows) {
  using Shopping = N::Mode_Shopping;
  windows.Add<AdShop_Panel>("AdShop_Control", "AdShop/AdShop_Panel",
                            {Shopping::BuyConfirm, Shopping::BuySuccess, Shopping::UpdateAll,
                             N::Player_Data::AdTicketChange, Shopping::OpenBuyAdTicket, Shopping::BuyAdTicketSuccess});
}
