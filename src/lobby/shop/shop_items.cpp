#include "lobby/shop/shop_items.h"

#include "config/tables.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "core/time/time_util.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "ui/framework/ui_frame.h"
#include "view/marl_game_view_mgr.h"

void ShopItem::ShowBuyConfirm(int saleId) {
  if (const auto entry = Shop_Module::GetModule().Find(saleId))
    CUIFrame::SendNotification(N::Mode_Shopping::BuyConfirm, entry);
}

void ShopLimitedItem::InitUI(const TSaleItemInfo& entry) {
  if (const auto item = CDTMgr::Instance().DT_Item.GetItemByID(entry.iItemId)) {
    MarlGameViewMgr::SetQualityFrame(ImgItemIconBG.Get(), item->iQuality);
    ImgItemIcon->sprite = MarlGameViewMgr::GetItemIcon(item->sIcon);
    TxtItemName->text = item->sName;
  }
  if (const auto row = CDTMgr::Instance().DT_SaleItem.GetDataById(entry.iSaleId)) {
    imgPriceIcon->sprite = MarlGameViewMgr::GetCurrencyIcon(row->iPriceType);
    TxtItemCnt->text = std::to_string(row->iItemNum);
  }
  TxtItemPrice->text = std::to_string(entry.iSaleMoney);
  const int left = entry.iLimitBuyNum - entry.iBuyNum;
  TransSoldout->SetActive(left < 1);
  TxtBuyBtn->GetNode().SetActive(left > 0);
  TxtBuyBtn->text = Format("剩余购买次数:{0}", left);
  BtnBuy->onClick = [id = entry.iSaleId, left] {
    if (left > 0) ShowBuyConfirm(id);
  };
}

void ShopTopupItem::InitUI(const TSaleItemInfo& entry) {
  BtnBuy->onClick = [id = entry.iSaleId] { ShowBuyConfirm(id); };
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(entry.iItemId);
  const auto row = CDTMgr::Instance().DT_SaleItem.GetDataById(entry.iSaleId);
  if (!item || !row) return;
  TxtTitle->text = Format("{0}颗卢莫豆", row->iItemNum);
  TxtLumoCoinCnt->text = std::to_string(row->iSaleMoney);
  if (item->iQuality == 3) ImgIconBG->sprite = MarlGameViewMgr::GetCommonIcon("shop_bg_beans_01");  // blue
  if (item->iQuality == 4) ImgIconBG->sprite = MarlGameViewMgr::GetCommonIcon("shop_bg_beans_02");  // purple
  ImgIcon->sprite = MarlGameViewMgr::GetItemIcon(row->sPicRes);
}

void LoadingCover::Show() {
  constexpr double patience = 10;  // s; the list may never come
  GetNode().SetActive(true);
  Run(After(patience, [this] { Hide(); }));
}

// --- the question

void BuyConfirm::Awake() {
  BtnCancel->onClick = [this] { SetSaleId(0); };
  BtnOK->onClick = [this] {
    const auto entry = Shop_Module::GetModule().Find(BuySaleId);
    SetSaleId(0);  // closes the question, and forgets BuySaleId
    if (!entry && onCannotPay) Diagnostic::Error("[广告商店]购买广告券商品失败 data为空");
    if (entry && !Shop_Module::GetModule().SendBuySaleItemReq(*entry) && onCannotPay) onCannotPay();
  };
}

void BuyConfirm::SetSaleId(int saleId) {
  BuySaleId = saleId;
  OnFill();
  const auto entry = Shop_Module::GetModule().Find(saleId);
  if (!entry || !countInName || GetNode().IsActive()) return;
  // The question stays closed if the tables lack the item. Only the top-up window, which sets countInName, reports it.
  const auto missing = [](bool found) { return found ? "False" : "True"; };
  Diagnostic::Error("[TopUp_Panel] cant open confirmpanel=>item=={0}   saleitem={1}",
                    missing(bool(CDTMgr::Instance().DT_Item.GetItemByID(entry->iItemId))),
                    missing(bool(CDTMgr::Instance().DT_SaleItem.GetDataById(saleId))));
}

void BuyConfirm::OnFill() {
  const auto entry = Shop_Module::GetModule().Find(BuySaleId);
  const auto item = entry ? CDTMgr::Instance().DT_Item.GetItemByID(entry->iItemId) : nullptr;
  const auto row = entry ? CDTMgr::Instance().DT_SaleItem.GetDataById(entry->iSaleId) : nullptr;
  GetNode().SetActive(item && row);
  if (!item || !row) return;
  MarlGameViewMgr::SetQualityFrame(ItemIconBG.Get(), item->iQuality);
  ItemIcon->sprite = MarlGameViewMgr::GetItemIcon(item->sIcon);
  ItemName->text = countInName ? Format("{0}X{1}", item->sName, row->iItemNum) : std::string(item->sName);
  ItemCount->text = std::to_string(row->iItemNum);
  CoinIcon->sprite = MarlGameViewMgr::GetCurrencyIcon(row->iPriceType);
  CoinPrice->text = std::to_string(entry->iSaleMoney);
}

// --- the countdown

void ShopLimitedItemsCtrl::OnInitUI() {
  ShopItemsCtrl::OnInitUI();
  const auto words = [](int seconds) { return Format("刷新倒计时:{0}", TimeUtil::ConvertSecsToTimeStringCN(seconds)); };
  Shop_Module& shop = Shop_Module::GetModule();
  TxtCountdown->CountDownTo(shop.GetModuleData().nextGoodsTime, words, [&shop] {
    const bool isListNew = shop.GetModuleData().nextGoodsTime > Time::RealNow();  // it came just before the end
    if (!isListNew) shop.SendQuerySaleItemListReq(EN_SALE_TYPE_ALL, false);
  });
}
