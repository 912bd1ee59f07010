// The ad shop. Its first tab sells items for tickets: each ad brings some. In its second tab, items cost no tickets,
// but the player watches an ad for each of them.
#pragma once

#include "lobby/shop/shop_items.h"
#include "ui/framework/panel.h"

// An item that costs tickets. Some are on sale (tejia), and show their old price, too. Others sell well (remai).
class AdShopGiftItem : public Component {
 public:
  void InitUI(const TSaleItemInfo& sale);

 private:
  Child<CButtonVok> button{this};
  Child<Image> ItemIconBG{this, "MainPanel/ItemIconBG"}, ItemIcon{this, "MainPanel/ItemIconBG/ItemIcon"};
  Child<Text> ItemCnt{this, "MainPanel/ItemIconBG/ItemCnt"}, ItemName{this, "MainPanel/ItemIconBG/ItemName"};
  Child<Node> tejia{this, "MainPanel/ItemPrice/tejia"}, normal{this, "MainPanel/ItemPrice/normal"};
  Child<Text> Price{this, "MainPanel/ItemPrice/tejia/Price"};  // the old price
  Child<Text> Price_tejia{this, "MainPanel/ItemPrice/tejia/Price_now"},
      Price_now{this, "MainPanel/ItemPrice/normal/Price_now"};
  Child<Image> CoinItem_tejia{this, "MainPanel/ItemPrice/tejia/CoinItem"},
      CoinItem{this, "MainPanel/ItemPrice/normal/CoinItem"};
  Child<Node> Soldout{this, "Soldout", "售罄"};        // "sold out"
  Child<Node> Flag_tejia{this, "Flag/tejia", "特价"};  // "on sale"
  Child<Node> Flag_remai{this, "Flag/remai", "热卖"};  // "sells well"
};

// An item that costs an ad.
class AdShopFreeItem : public Component {
 public:
  void InitUI(const TSaleItemInfo& sale);

 private:
  Child<Text> residue{this, "MainPanel/ItemPrice/residue"};  // how often he can still buy it
  Child<Text> ItemName{this, "MainPanel/ItemIconBG/ItemName"}, ItemCnt{this, "MainPanel/ItemIconBG/ItemCnt"};
  Child<Image> ItemIconBG{this, "MainPanel/ItemIconBG"}, ItemIcon{this, "MainPanel/ItemIconBG/ItemIcon"};
  Child<CButtonVok> BtnBuy{this, "BtnBuy", "领取"};  // "claim"
};

class AdShopTab : public Component {
 public:
  void Select(bool selected);
  Child<CButtonVok> button{this};

 private:
  Child<Node> Selected{this, "Select"}, Unselect{this, "Unselect"};
};

class AdShop_Panel : public CPanelBase {
  void OnInitialize() override;
  void OnOpen() override;
  void OnFill() override;
  void OnControlNotify(const Notification& notification) override;
  void Open(AdShopGroupType group);
  static void WatchAdForTickets();
  static void WatchAdForNewGoods();

  AdShopGroupType curOpenGroup = AdShopGroupType::Gift;
  Child<CButtonVok> btnClose{this, "btnClose", "返回"};            // "back"
  Child<CButtonVok> btnRefresh{this, "btnRefresh", "看广告刷新"};  // "watch an ad for new goods"
  Child<CButtonVok> btnTicketHelp{this, "btnTicketHelp", "?"};
  Child<Text> txtTitle{this, "txtTitle"}, txtTicket{this, "txtTicket"};
  Child<CountdownText> txtCountdown{this, "txtCountdown"};
  Child<Image> imgTicket{this, "imgTicket"};
  Child<AdShopTab> tabGift{this, "tabGift", "礼券"}, tabFree{this, "tabFree", "免费"};  // "tickets", "free"
  Child<Node> giftList{this, "giftList"}, freeList{this, "freeList"};
  ChildList<AdShopGiftItem> giftItem{this, "giftList/AdShop_Item_gift"};
  ChildList<AdShopFreeItem> freeItem{this, "freeList/AdShop_Item_free"};
  Child<BuyConfirm> buyConfirm{this, "buyConfirm"};
  Child<RaycastImage> buyTicketConfirm{this, "buyTicketConfirm"};  // offers an ad to a player without enough tickets
  Child<CButtonVok> btnWatch{this, "buyTicketConfirm/Panel/BtnOK", "看广告"};     // "watch an ad"
  Child<CButtonVok> btnCancel{this, "buyTicketConfirm/Panel/BtnCancel", "取消"};  // "cancel"
  Child<LoadingCover> loading{this, "loading"};
};
