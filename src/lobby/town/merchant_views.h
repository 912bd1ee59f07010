// The views of the merchant (2005) and of his three shelves. Both need two presses: the first one asks whether to pay
// the price, and the second one pays it.
#pragma once

#include "battle/town/town_context.h"
#include "lobby/town/people_views.h"
#include "lobby/town/shop_labels.h"
#include "view/objects/operable_view.h"

class MerchantShelfView : public UsableObjectView {  // a shelf
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;
  std::string GetTips() const override { return "确认购买？"; }  // "Do you want to buy it?"
  void SetNameShow(bool isShown) override;

 private:
  void OnShowName(const LMEvent_MapItemShowName& event) override;
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
  void ResetTips() override;
  // New offers have come. The client also requests them when the merchant's level has changed, which may open shelves.
  void OnShopOrInfoRefresh();
  void UpdateLock();
  void UpdateQuestion();
  void UpdateItem();
  std::size_t ShelfIndex() const;  // among the shelves, from 0 on
  int SaleId() const;              // the id of the shelf's offer in DT_SaleItem; 0: nothing is for sale
  Weak<ShopOfferLabel> offerLabel;
  Weak<Node> lockObj;     // shown until the merchant likes the player enough for this shelf
  int shownItem = 0;      // the item that lies on the shelf; 0: none
  int saleToConfirm = 0;  // the offer that the next press buys; 0: the next press asks first
};
using CLobbyObjViewDiQi = MerchantShelfView;  // old name

class TownMerchantView : public NPCView {  // the merchant. He sells new goods for his shelves
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;

 private:
  void OnShowName(const LMEvent_MapItemShowName& event) override;
  bool OnPlayerOprate(const LMEvent_OnPlalyerOprate& press) override;
  Weak<ShopOfferLabel> mNPCTips;
  // The price of new goods that the player sees: the next press pays it. Empty: the next press shows the price first.
  std::optional<TownContext::Store::Refresh> shownPrice;
};
using NPCView2005 = TownMerchantView;  // old name
