/*
 * Fills the items in the lists of goods, and runs the question that comes before a purchase. A
 * button passes on only a sale id. BuyConfirm also keeps just the id and finds the sale again at
 * each step, so it follows a list that the server has replaced in the meantime. OK closes the
 * question first and then sends the purchase through Shop_Module.
 */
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
  if (const auto sale = Shop_Module::GetModule().Find(saleId))
    CUIFrame::SendNotification(N::Mode_Shopping::BuyConfirm, sale);
}

void ShopLimitedItem::InitUI(const TSaleItemInfo& sale) {
  if (const auto item = CDTMgr::Instance().DT_Item.GetItemByID(sale.iItemId)) {
    MarlGameViewMgr::SetQualityFrame(ImgItemIconBG.Get(), item->iQuality);
    ImgItemIcon->sprite = MarlGameViewMgr::GetItemIcon(item->sIcon);
    TxtItemName->text = item->sName;
  }
  // Without this row, the price icon and the number of pieces stay as they were. The price itself
  // comes from the sale.
  if (const auto row = CDTMgr::Instance().DT_SaleItem.GetDataById(sale.iSaleId)) {
    imgPriceIcon->sprite = MarlGameViewMgr::GetCurrencyIcon(row->iPriceType);
    TxtItemCnt->text = std::to_string(row->iItemNum);
  }
  TxtItemPrice->text = std::to_string(sale.iSaleMoney);
  // With a limit of 5 and 2 bought, 3 are left. With 5 bought, 0 are left: the sold-out sign
  // replaces the button's text, and a click does nothing.
  const int purchasesLeft = sale.iLimitBuyNum - sale.iBuyNum;
  const bool isSoldOut = purchasesLeft < 1;
  TransSoldout->SetActive(isSoldOut);
  TxtBuyBtn->GetNode().SetActive(!isSoldOut);
  TxtBuyBtn->text = Format("剩余购买次数:{0}", purchasesLeft);  // "Purchases left:3"
  // Copies the id, because `sale` is only a reference and the click comes long after this call.
  BtnBuy->onClick = [saleId = sale.iSaleId, isSoldOut] {
    if (!isSoldOut) ShowBuyConfirm(saleId);
  };
}

void ShopTopupItem::InitUI(const TSaleItemInfo& sale) {
  // Set before the return below, so that the button also works for an item that the tables lack.
  // BuyConfirm then stays closed and can log the reason.
  BtnBuy->onClick = [saleId = sale.iSaleId] { ShowBuyConfirm(saleId); };
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(sale.iItemId);
  const auto row = CDTMgr::Instance().DT_SaleItem.GetDataById(sale.iSaleId);
  if (!item || !row) return;
  constexpr int blue = 3, purple = 4;
  TxtTitle->text = Format("{0}颗卢莫豆", row->iItemNum);  // "300 Lumo beans"
  TxtLumoCoinCnt->text = std::to_string(row->iSaleMoney);
  // Any other quality keeps the background that the image already has.
  if (item->iQuality == blue) ImgIconBG->sprite = MarlGameViewMgr::GetCommonIcon("shop_bg_beans_01");
  if (item->iQuality == purple) ImgIconBG->sprite = MarlGameViewMgr::GetCommonIcon("shop_bg_beans_02");
  ImgIcon->sprite = MarlGameViewMgr::GetItemIcon(row->sPicRes);
}

void LoadingCover::Show() {
  constexpr double maxWait = 10;  // s. The list may never come
  GetNode().SetActive(true);
  Run(After(maxWait, [this] { Hide(); }));
}

// --- the question

void BuyConfirm::Awake() {
  BtnCancel->onClick = [this] { SetSaleId(0); };
  BtnOK->onClick = [this] {
    // Has to come before SetSaleId(0), which overwrites BuySaleId.
    const auto sale = Shop_Module::GetModule().Find(BuySaleId);
    SetSaleId(0);
    const bool isAdShop = bool(onCannotPay);
    if (!sale) {
      if (isAdShop) Diagnostic::Error("[广告商店]购买广告券商品失败 data为空");  // "purchase for ad tickets failed"
      return;
    }
    const bool canPay = Shop_Module::GetModule().SendBuySaleItemReq(*sale);
    // A purchase that is still pending also counts as true, so only a lack of coins leads to this
    // call.
    if (!canPay && isAdShop) onCannotPay();
  };
}

// Logs which of the item's two rows the tables lack: "True" stands for a missing one.
static void LogMissingRows(const TSaleItemInfo& sale) {
  const bool hasItem = bool(CDTMgr::Instance().DT_Item.GetItemByID(sale.iItemId));
  const bool hasSaleItem = bool(CDTMgr::Instance().DT_SaleItem.GetDataById(sale.iSaleId));
  Diagnostic::Error("[TopUp_Panel] cant open confirmpanel=>item=={0}   saleitem={1}", hasItem ? "False" : "True",
                    hasSaleItem ? "False" : "True");
}

void BuyConfirm::SetSaleId(int saleId) {
  BuySaleId = saleId;
  OnFill();
  const auto sale = Shop_Module::GetModule().Find(saleId);
  const bool isStillClosed = sale && !GetNode().IsActive();  // the tables lack the item
  const bool isTopUp = countInName;
  if (isStillClosed && isTopUp) LogMissingRows(*sale);  // the other windows don't log this
}

// Needs only BuySaleId, so it can run again after a new list and then shows the new price. If it
// closes the question, it keeps the id.
void BuyConfirm::OnFill() {
  const auto sale = Shop_Module::GetModule().Find(BuySaleId);
  const auto item = sale ? CDTMgr::Instance().DT_Item.GetItemByID(sale->iItemId) : nullptr;
  const auto row = sale ? CDTMgr::Instance().DT_SaleItem.GetDataById(sale->iSaleId) : nullptr;
  GetNode().SetActive(item && row);
  if (!item || !row) return;
  MarlGameViewMgr::SetQualityFrame(ItemIconBG.Get(), item->iQuality);
  ItemIcon->sprite = MarlGameViewMgr::GetItemIcon(item->sIcon);
  ItemName->text = countInName ? Format("{0}X{1}", item->sName, row->iItemNum) : std::string(item->sName);
  ItemCount->text = std::to_string(row->iItemNum);
  CoinIcon->sprite = MarlGameViewMgr::GetCurrencyIcon(row->iPriceType);
  CoinPrice->text = std::to_string(sale->iSaleMoney);
}

// --- the countdown

void ShopLimitedItemsCtrl::OnInitUI() {
  // The base method isn't virtual: a call through the base class would fill the list but start no
  // countdown.
  ShopItemsCtrl::OnInitUI();
  const auto getText = [](int seconds) {
    return Format("刷新倒计时:{0}", TimeUtil::ConvertSecsToTimeStringCN(seconds));  // "New goods in:"
  };
  Shop_Module& shop = Shop_Module::GetModule();
  TxtCountdown->CountDownTo(shop.GetModuleData().nextGoodsTime, getText, [&shop] {
    // The time is read again at the end, not copied at the start. If it was 1000 and a list has
    // moved it to 5000, no request is needed at 1000.
    const bool hasNewList = shop.GetModuleData().nextGoodsTime > Time::RealNow();  // it came just before the end
    if (!hasNewList) shop.SendQuerySaleItemListReq(EN_SALE_TYPE_ALL);
  });
}
