// The labels over the merchant and his shelves: an offer with its price, and the price of new offers.
#pragma once

#include "config/row.h"
#include "view/hud/object_label.h"

struct TItem;
struct TSaleItem;

class WeaponOfferLabel : public ObjectLabel {  // the values and the price of a weapon for sale
 public:
  WeaponOfferLabel() : ObjectLabel(offsetAbove) {}
  void Init(int weapon, BaseEntityView& view, int price, bool isFreeForAd);

 private:
  static constexpr float offsetAbove = 50;
  Child<Rectangle> rect{this, "rect"};
  Child<Text> Text_Name{this, "rect/Text_Name"}, Text_Atk{this, "rect/Text_Atk"}, Text_Energy{this, "rect/Text_Energy"},
      Text_Crit{this, "rect/Text_Crit"}, Text_Offset{this, "rect/Text_Offset"}, Text_Price{this, "rect/Text_Price"};
  Child<Node> GoldIcon{this, "rect/GoldIcon"};
};
using CLobbyObjEventWeaponInfo = WeaponOfferLabel;  // old name

// The label for everything but weapons. For a weapon, it hides and shows `weaponLabel` in its place.
class ShopOfferLabel : public ObjectLabel {
 public:
  ShopOfferLabel() : ObjectLabel(0) {}
  void Init(BaseEntityView& view, WeaponOfferLabel* weaponLabel);  // weaponLabel: null for the merchant
  bool ShowGoods(int saleId, bool isFreeForAd);  // an offer of DT_SaleItem; false: the label says "sold out"
  void ShowUnlock(int level);                    // the merchant's level that opens the shelf
  // Asks whether the player wants new goods on all shelves. The cost counts if no free refresh is left.
  void ShowRefeshInfo(int cost, int freeRefreshes);
  void Show(bool isShown);  // hides the weapon's label in any case

 private:
  enum Icon { None, Gold, Heart };  // behind the price
  void Fill(const std::string& title, const std::string& price, Icon icon, std::string_view description = {});
  Child<Node> Tips01{this, "Tips01"}, Image_Gold{this, "Tips01/Image_Gold"}, Image_Xin{this, "Tips01/Image_Xin"};
  Child<Rectangle> rect01{this, "Tips01"}, rect02{this, "Tips01/Description"};
  Child<Text> Text_01{this, "Tips01/Text_01"}, Text_02{this, "Tips01/Text_02"}, Text_level{this, "Tips01/Text_level"},
      Text_03{this, "Tips01/Description/Text_03"};
  Weak<WeaponOfferLabel> WeaponTips;
};
using CLobbyObjEventNPCTips = ShopOfferLabel;  // old name
