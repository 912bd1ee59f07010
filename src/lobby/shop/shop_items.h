// The goods in the windows of the shops: a list for each kind, whose lines ask the window to confirm a purchase.
#pragma once

#include "lobby/shop/shop_module.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "proto/enums.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/time_left.h"
#include "ui/widgets/ui_helpers.h"

class ShopItem : public Component {
 public:
  static void AskToBuy(int saleId);  // nothing when it is no longer for sale

 protected:
  Child<CButtonVok> BtnBuy{this, "BtnBuy"};
};

class ShopLimitedItem : public ShopItem {
 public:
  void InitUI(const TSaleItemInfo& entry);

 private:
  Child<Image> ImgItemIconBG{this, "MainPanel/ItemIconBG"}, ImgItemIcon{this, "MainPanel/ItemIconBG/ItemIcon"},
      imgPriceIcon{this, "MainPanel/ItemPrice/CoinItem"};
  Child<Text> TxtItemName{this, "MainPanel/ItemName"}, TxtItemCnt{this, "MainPanel/ItemIconBG/ItemCnt"},
      TxtItemPrice{this, "MainPanel/ItemPrice/Price"}, TxtBuyBtn{this, "BtnBuy/Text"};
  Child<Node> TransSoldout{this, "Soldout", "售罄"};
};

class ShopTopupItem : public ShopItem {
 public:
  void InitUI(const TSaleItemInfo& entry);

 private:
  Child<Image> ImgIconBG{this, "MainPanel"}, ImgIcon{this, "MainPanel/ItemIcon"};
  Child<Text> TxtTitle{this, "MainPanel/Title"}, TxtLumoCoinCnt{this, "BtnBuy/Price"};
};

// Lies over a window until its goods have come, or for a while.
class LoadingCover : public Component {
 public:
  void Show();
  void Hide() { GetNode().SetActive(false); }

 private:
  Child<RaycastImage> cover{this, ""};
};

// Asks before it buys one. The windows that show it have it heard of BuyConfirm.
class BuyConfirm : public Component {
 public:
  bool countInName = false;  // for its window, like the next one
  std::function<void()> onCannotPay;
  void Ask(int saleId);  // 0: nothing more
  void OnFill();         // it closes when that is no longer for sale

 private:
  void Awake() override;
  int BuySaleId = 0;
  Child<Image> ItemIconBG{this, "Panel/ItemIconBG"}, ItemIcon{this, "Panel/ItemIconBG/ItemIcon"},
      CoinIcon{this, "Panel/BtnOK/Coin"};
  Child<Text> ItemName{this, "Panel/ItemName"}, ItemCount{this, "Panel/ItemIconBG/ItemCount"},
      CoinPrice{this, "Panel/BtnOK/Text"};
  Child<Node> words{this, "Panel/BtnOK/own:words", "购买"};
  Child<CButtonVok> BtnOK{this, "Panel/BtnOK"}, BtnCancel{this, "Panel/BtnCancel", "取消"};
  Child<RaycastImage> cover{this, ""};
};

template <class Item, EN_SALE_TYPE saleType>
class ShopItemsCtrl : public Component {
 public:
  void OnInitUI() {
    ItemsParent.Fill(Shop_Module::GetModule().GetSaleItemList(saleType), &TSaleItemInfo::iSaleId, &Item::InitUI);
  }
  void Clear() { ItemsParent.Clear(); }

 private:
  void Awake() override { StandInRows(*list); }
  Child<Node> list{this, "ItemsParent"};
  Rows<Item> ItemsParent{this, "ItemsParent/item"};
};

using ShopTopupItemsCtrl = ShopItemsCtrl<ShopTopupItem, EN_SALE_TYPE_CHARGE>;

class ShopLimitedItemsCtrl : public ShopItemsCtrl<ShopLimitedItem, EN_SALE_TYPE_DAY_SELECTION> {
 public:
  void OnInitUI();  // asks for the next day's goods when it is over

 private:
  Child<TimeLeft> TxtCountdown{this, "TxtCountdown"};
};
