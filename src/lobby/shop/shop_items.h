// Parts for the windows of the shops: lists of goods, the question before a purchase, and a cover while a list loads.
#pragma once

#include "lobby/shop/shop_module.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "proto/enums.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/time_left.h"
#include "ui/widgets/ui_helpers.h"

// An item in a list of goods. Its button asks the window to show BuyConfirm.
class ShopItem : public Component {
 public:
  static void ShowBuyConfirm(int saleId);  // ignored if the item isn't for sale any more

 protected:
  Child<CButtonVok> BtnBuy{this, "BtnBuy"};
};

// An item that can be bought a few times a day.
class ShopLimitedItem : public ShopItem {
 public:
  void InitUI(const TSaleItemInfo& sale);

 private:
  Child<Image> ImgItemIconBG{this, "MainPanel/ItemIconBG"}, ImgItemIcon{this, "MainPanel/ItemIconBG/ItemIcon"},
      imgPriceIcon{this, "MainPanel/ItemPrice/CoinItem"};
  Child<Text> TxtItemName{this, "MainPanel/ItemName"}, TxtItemCnt{this, "MainPanel/ItemIconBG/ItemCnt"},
      TxtItemPrice{this, "MainPanel/ItemPrice/Price"}, TxtBuyBtn{this, "BtnBuy/Text"};
  Child<Node> TransSoldout{this, "Soldout", "售罄"};  // "sold out"
};

// Beans, which are bought for coins.
class ShopTopupItem : public ShopItem {
 public:
  void InitUI(const TSaleItemInfo& sale);

 private:
  Child<Image> ImgIconBG{this, "MainPanel"}, ImgIcon{this, "MainPanel/ItemIcon"};
  Child<Text> TxtTitle{this, "MainPanel/Title"}, TxtLumoCoinCnt{this, "BtnBuy/Price"};
};

// Covers a window until the server has sent the goods, but not for longer than 10 s.
class LoadingCover : public Component {
 public:
  void Show();
  void Hide() { GetNode().SetActive(false); }

 private:
  Child<RaycastImage> cover{this};
};

// Asks whether the player really wants to buy an item, and buys it. Its window calls SetSaleId() when it receives the
// notification BuyConfirm.
class BuyConfirm : public Component {
 public:
  bool countInName = false;           // the name is like "BeansX300"; set by the window that sells beans
  std::function<void()> onCannotPay;  // set by the ad shop, which then offers an ad for tickets
  void SetSaleId(int saleId);         // 0: closes the question
  void OnFill();                      // closes the question if the item isn't for sale any more

 private:
  void Awake() override;
  int BuySaleId = 0;  // 0: no question
  Child<Image> ItemIconBG{this, "Panel/ItemIconBG"}, ItemIcon{this, "Panel/ItemIconBG/ItemIcon"},
      CoinIcon{this, "Panel/BtnOK/Coin"};
  Child<Text> ItemName{this, "Panel/ItemName"}, ItemCount{this, "Panel/ItemIconBG/ItemCount"},
      CoinPrice{this, "Panel/BtnOK/Text"};
  Child<Node> words{this, "Panel/BtnOK/words", "购买"};  // "buy"
  Child<CButtonVok> BtnOK{this, "Panel/BtnOK"}, BtnCancel{this, "Panel/BtnCancel", "取消"};
  Child<RaycastImage> cover{this};
};

// A list with the goods of one kind of sale.
template <class Item, EN_SALE_TYPE saleType>
class ShopItemsCtrl : public Component {
 public:
  void OnInitUI() {
    ItemsParent.Fill(Shop_Module::GetModule().GetSaleItemList(saleType), KeyedBy(&TSaleItemInfo::iSaleId),
                     &Item::InitUI);
  }
  void Clear() { ItemsParent.Clear(); }

 private:
  void Awake() override { UseGridLayout(*list); }
  Child<Node> list{this, "ItemsParent"};
  ChildList<Item> ItemsParent{this, "ItemsParent/item"};
};

using ShopTopupItemsCtrl = ShopItemsCtrl<ShopTopupItem, EN_SALE_TYPE_CHARGE>;

class ShopLimitedItemsCtrl : public ShopItemsCtrl<ShopLimitedItem, EN_SALE_TYPE_DAY_SELECTION> {
 public:
  void OnInitUI();  // also starts the countdown, at whose end it requests the goods of the next day

 private:
  Child<CountdownText> TxtCountdown{this, "TxtCountdown"};
};
