/*
 * Fills the shop window and the window that lists bought items from the data of the shop module
 * and the player module. Opening the shop requests the sale items and covers the window until
 * UpdateAll arrives. A BuyConfirm notification then passes the id of the chosen sale to the
 * confirmation part. The second window reads BuySuccessItems, which stay in the shop module until
 * that window closes.
 */
#include "lobby/shop/shop_panel.h"

#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/bag/coins_module.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/windows.h"
#include "view/marl_game_view_mgr.h"

static Shop_Module& Shop() { return Shop_Module::GetModule(); }

void Shop_Panel::OnInitialize() {
  BtnClose->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_Shop); };
}

void Shop_Panel::OnOpen() {
  // Replaces the id that a BuyConfirm notification may have left during an earlier opening.
  BuyConfirmPanel->SetSaleId(0);
  Shop().SendQuerySaleItemListReq(EN_SALE_TYPE_ALL);
  LoadingPanel->Show();
}

void Shop_Panel::OnFill() {
  const auto& balances = Player_Module::GetModule().GetModuleData();
  TextLumoDou->text = std::to_string(balances.LumoBean);
  TextGold->text = std::to_string(balances.AdTicket);  // not gold, despite its name
  LimitedItemCtrl->OnInitUI();
  BuyConfirmPanel->OnFill();
}

void Shop_Panel::OnControlNotify(const Notification& notification) {
  if (notification.Name == N::Mode_Shopping::UpdateAll) LoadingPanel->Hide();
  if (notification.Name != N::Mode_Shopping::BuyConfirm) return;
  // A body without a TSaleItemInfo leaves the chosen sale as it is.
  if (const auto* const sale = notification.Body.Entity<TSaleItemInfo>()) BuyConfirmPanel->SetSaleId(sale->iSaleId);
}

// --- the bought items

void ShopSuccess_Panel::OnInitialize() {
  btnClose->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_ShopSuccess); };
  UseGridLayout(*transContent);
}

void ShopSuccess_Panel::OnFill() {
  const auto isKnown = [](const Ref<TItemInfo>& item) {
    return bool(CDTMgr::Instance().DT_Item.GetItemByID(item->iItemId));
  };
  // BoughtItem::Show uses the table row without checking it, so ids that have no row must be
  // dropped before the list is filled.
  Records<TItemInfo> knownItems;
  std::ranges::copy_if(Shop().GetModuleData().BuySuccessItems, std::back_inserter(knownItems), isKnown);
  copyItem.Fill(knownItems, KeyedBy(&TItemInfo::iItemId), &BoughtItem::Show);
}

void BoughtItem::Show(const TItemInfo& item) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item.iItemId);
  MarlGameViewMgr::SetQualityFrame(ItemIconBG.Get(), row->iQuality);
  ItemIcon->sprite = MarlGameViewMgr::GetItemIcon(row->sIcon);
  ItemCount->text = std::to_string(item.iItemCount);
  ItemName->text = row->sName;
}

void RegisterShop(Windows& windows) {
  using Shopping = N::Mode_Shopping;
  using Balance = N::Player_Data;
  windows.Add<Shop_Panel>("Shop_Control", "Shop/Shop_Panel",
                          {Shopping::BuyConfirm, Shopping::BuySuccess, Shopping::UpdateAll, Balance::LumoBeanChange,
                           Balance::LumoCoinChange, Balance::AdTicketChange});
  windows.Add<ShopSuccess_Panel>("ShopSuccess_Control", "Shop/ShopSuccess_Panel");
}
