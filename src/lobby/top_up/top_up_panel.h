// The window that sells beans for coins.
#pragma once

#include "lobby/shop/shop_items.h"
#include "ui/framework/panel.h"

class TopUp_Panel : public CPanelBase {
  void OnInitialize() override;
  void OnOpen() override;
  void OnFill() override;
  void OnControlNotify(const Notification& notification) override;

  Child<CButtonVok> BtnClose{this, "BtnClose", "返回"};
  Child<Text> TextGold{this, "TextGold"}, TextLumoDou{this, "TextLumoDou"};  // the balances of coins and of beans
  Child<ShopTopupItemsCtrl> TopupItemCtrl{this, "TopupItemCtrl"};
  Child<BuyConfirm> TopupConfirmPanel{this, "TopupConfirmPanel"};
};
