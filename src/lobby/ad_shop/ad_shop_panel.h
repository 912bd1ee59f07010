// The ad shop. One tab sells for tickets, which each ad brings; in the other one, an ad pays for each item.
#pragma once

#include "lobby/shop/shop_items.h"
#include "ui/framework/panel.h"

// An item that costs tickets.
class AdShopGiftItem : public Component {
 public:
  void InitUI(const TSaleItemInfo& entry);

 private:
  Child<CButtonVok> button{this, ""};
  Child<Image> ItemIconBG{this, "MainPanel/ItemIconBG"}, ItemIcon{this, "MainPanel/ItemIconBG/ItemIcon"};
  Child<Text> ItemCnt{this, "MainPanel/ItemIconBG/ItemCnt"}, ItemName{this, "MainPanel/ItemIconBG/ItemName"};
  // tejia: at a special price. remai: sells well.
  Child<Node> tejia{this, "MainPanel/ItemPrice/tejia"}, normal{this, "MainPanel/ItemPrice/normal"};
  Child<Text> Price{this, "MainPanel/ItemPrice/tejia/Price"}, Price_tejia{this, "MainPanel/ItemPrice/tejia/Price_now"},
      Price_now{this, "MainPanel/ItemPrice/normal/Price_now"};
  Child<Image> CoinItem_tejia{this, "MainPanel/ItemPrice/tejia/CoinItem"},
      CoinItem{this, "MainPanel/ItemPrice/normal/CoinItem"};
  Child<Node> Soldout{this, "Soldout", "售罄"}, Flag_tejia{this, "Flag/tejia", "特价"},
      Flag_remai{this, "Flag/remai", "热卖"};
};

// An item that costs an ad.
class AdShopFreeItem : public Component {
 public:
  void InitUI(const TSaleItemInfo& entry);

 private:
  Child<Text> residue{this, "MainPanel/ItemPrice/residue"}, ItemName{this, "MainPanel/ItemIconBG/ItemName"},
      ItemCnt{this, "MainPanel/ItemIconBG/ItemCnt"};
  Child<Image> ItemIconBG{this, "MainPanel/ItemIconBG"}, ItemIcon{this, "MainPanel/ItemIconBG/ItemIcon"};
  Child<CButtonVok> BtnBuy{this, "BtnBuy", "领取"};
};

class AdShopTab : public Component {
 public:
  void Select(bool selected);
  Child<CButtonVok> button{this, ""};

 private:
  Child<Node> Selected{this, "Select"}, Unselect{this, "Unselect"};
};

class AdShop_Panel : public CPanelBase {
  void OnInitialize() override;
  void OnOpen() override;
  void OnFill() override;
  void OnControlNotify(const Notification& news) override;
  void Open(AdShopGroupType group);
  static void WatchAdForTickets();   // shows an ad, which brings tickets
  static void WatchAdForNewGoods();  // shows an ad, which replaces the goods

  AdShopGroupType curOpenGroup = AdShopGroupType::Gift;
  Child<CButtonVok> btnClose{this, "btnClose", "返回"}, btnRefresh{this, "btnRefresh", "看广告刷新"},
      btnTicketHelp{this, "btnTicketHelp", "?"};
  Child<Text> txtTitle{this, "txtTitle"}, txtTicket{this, "txtTicket"};
  Child<CountdownText> txtCountdown{this, "txtCountdown"};
  Child<Image> imgTicket{this, "imgTicket"};
  Child<AdShopTab> tabGift{this, "tabGift", "礼券"}, tabFree{this, "tabFree", "免费"};
  Child<Node> giftList{this, "giftList"}, freeList{this, "freeList"};
  ChildList<AdShopGiftItem> giftItem{this, "giftList/AdShop_Item_gift"};
  ChildList<AdShopFreeItem> freeItem{this, "freeList/AdShop_Item_free"};
  Child<BuyConfirm> buyConfirm{this, "buyConfirm"};
  Child<RaycastImage> buyTicketConfirm{this, "buyTicketConfirm"};
  Child<CButtonVok> btnWatch{this, "buyTicketConfirm/Panel/BtnOK", "看广告"},
      btnCancel{this, "buyTicketConfirm/Panel/BtnCancel", "取消"};
  Child<LoadingCover> loading{this, "loading"};
};
