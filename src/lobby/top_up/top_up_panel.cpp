/*
 * Opening the window clears the chosen sale and requests the sales of the charge type, each fill
 * writes both balances and refills the offers and the confirmation, and a BuyConfirm notification
 * hands the chosen sale to the confirmation.
 */
#include "lobby/top_up/top_up_panel.h"

#include "lobby/bag/coins_module.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/windows.h"

void TopUp_Panel::OnInitialize() {
  BtnClose->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_TopUp); };
  TopupConfirmPanel->countInName = true;
}

void TopUp_Panel::OnOpen() {
  // With id 0, a choice from the last visit doesn't carry over.
  TopupConfirmPanel->SetSaleId(0);
  Shop_Module::GetModule().SendQuerySaleItemListReq(EN_SALE_TYPE_CHARGE);
}

void TopUp_Panel::OnFill() {
  const auto& balances = Player_Module::GetModule().GetModuleData();
  TextGold->text = std::to_string(balances.LumoCoin);
  TextLumoDou->text = std::to_string(balances.LumoBean);
  TopupItemCtrl->OnInitUI();
  TopupConfirmPanel->OnFill();
}

void TopUp_Panel::OnControlNotify(const Notification& notification) {
  if (notification.Name != N::Mode_Shopping::BuyConfirm) return;
  // A body that isn't a sale gives null here and leaves the current choice as it is.
  if (const auto* const sale = notification.Body.Entity<TSaleItemInfo>()) TopupConfirmPanel->SetSaleId(sale->iSaleId);
}

void RegisterTopUp(Windows& windows) {
  using Shopping = N::Mode_Shopping;
  using Balance = N::Player_Data;
  windows.Add<TopUp_Panel>("TopUp_Control", "TopUp/TopUp_Panel",
                           {Shopping::UpdateAll, Shopping::BuyConfirm, Shopping::BuySuccess, Balance::LumoBeanChange,
                            Balance::LumoCoinChange});
}
