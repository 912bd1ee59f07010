// The window with the goods of the day, and the one that shows what the player has bought.
#pragma once

#include "lobby/shop/shop_items.h"
#include "ui/framework/panel.h"
#include "ui/widgets/ui_helpers.h"

class Shop_Panel : public CPanelBase {
  void OnInitialize() override;
  void OnOpen() override;
  void OnFill() override;
  void OnControlNotify(const Notification& notification) override;

  Child<CButtonVok> BtnClose{this, "BtnClose", "返回"};
  Child<Text> TextGold{this, "TextGold"};        // not gold, but the balance of ad tickets
  Child<Text> TextLumoDou{this, "TextLumoDou"};  // the balance of beans
  Child<ShopLimitedItemsCtrl> LimitedItemCtrl{this, "LimitedItemCtrl"};
  Child<BuyConfirm> BuyConfirmPanel{this, "BuyConfirmPanel"};
  Child<LoadingCover> LoadingPanel{this, "LoadingPanel"};
};

class BoughtItem : public Component {
 public:
  void Show(const TItemInfo& item);

 private:
  Child<Image> ItemIconBG{this, "ItemIconBG"}, ItemIcon{this, "ItemIconBG/ItemIcon"};
  Child<Text> ItemCount{this, "ItemIconBG/ItemCount"}, ItemName{this, "ItemIconBG/ItemName"};
};

class ShopSuccess_Panel : public CPanelBase {
  void OnInitialize() override;
  void OnFill() override;
  void OnClose() override { Shop_Module::GetModule().GetModuleData().BuySuccessItems.clear(); }
  Child<CButtonVok> btnClose{this, "btnClose", "确定"};
  Child<Node> transContent{this, "transContent"};
  ChildList<BoughtItem> copyItem{this, "transContent/copyItem"};
};
