// The merchant of the town and his shelves.
#pragma once

#include "battle/town/houses.h"
#include "battle/town/people.h"
#include "battle/town/town_context.h"

class ItemPickup;
struct PropData;

// The merchant. For a price, he puts new goods on his shelves: the first press shows the price, and the second one
// pays. If that isn't free and ads are left for today, the first press offers an ad instead.
class TownMerchant : public NPCEntity {
 public:
  void TriggerOprate(Player& player) override;

 protected:
  void OnButtonChanged(Player& player, bool gets) override;
  bool IsOfferShown() const override { return shownPrice.has_value(); }

 private:
  std::optional<TownContext::Store::Refresh> shownPrice;  // by the first press. Empty: none yet
};
using NPCEntity2005 = TownMerchant;  // old name

// A shelf with something for sale. The first press asks whether to buy, and the second one buys. The goods on the first
// shelf are free after an ad, as long as ads are left for today.
class MerchantShelf : public TownFixture {
 public:
  MerchantShelf();
  ~MerchantShelf() override;
  static constexpr int FirstID = 50015, LastID = 50017;
  void TriggerOprate(Player& player) override;
  void ShowProp(const PropData* prop, TSVector place);  // puts the goods on the shelf. Null: empties the shelf

 protected:
  SkillBtnState ButtonState() const override;
  bool WantsButton() const override;
  void OnButtonChanged(Player& player, bool gets) override;
  bool IsOfferShown() const override { return askedSaleID != 0; }

 private:
  int GetSaleID() const;  // an id of DT_SaleItem. 0: nothing is for sale here
  int askedSaleID = 0;    // the first press has asked whether to buy this. 0: not asked
  Ref<ItemPickup> shown;  // the goods that the player sees
};
using CLobbyObjEntity50015 = MerchantShelf;  // old name
