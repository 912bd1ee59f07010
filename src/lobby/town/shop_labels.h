// The labels over the merchant and his shelves: an offer with its price, and the price of new offers.
#pragma once

#include "config/row.h"
#include "view/hud/object_label.h"

struct TItem;
struct TSaleItem;

class CLobbyObjEventWeaponInfo : public ObjectLabel {  // the values and the price of a weapon for sale
 public:
  CLobbyObjEventWeaponInfo() : ObjectLabel(50) {}
  void Init(int weapon, BaseEntityView& view, int price, bool isFreeForAd);

 private:
  Child<Rectangle> rect{this, "rect"};
  Child<Text> Text_Name{this, "rect/Text_Name"}, Text_Atk{this, "rect/Text_Atk"}, Text_Energy{this, "rect/Text_Energy"},
      Text_Crit{this, "rect/Text_Crit"}, Text_Offset{this, "rect/Text_Offset"}, Text_Price{this, "rect/Text_Price"};
  Child<Node> GoldIcon{this, "rect/GoldIcon"};
};

// The label for everything but weapons. For a weapon, it shows `weaponTips` in its place.
class CLobbyObjEventNPCTips : public ObjectLabel {
 public:
  CLobbyObjEventNPCTips() : ObjectLabel(0) {}
  void Init(BaseEntityView& view, CLobbyObjEventWeaponInfo* weaponTips);
  bool ShowGoods(int sale, bool isFreeForAd);        // an offer of DT_SaleItem; false: the label says "sold out"
  void ShowUnlock(int level);                        // the merchant's level that opens the shelf
  void ShowRefeshInfo(int cost, int freeRefreshes);  // the cost counts if no free refresh is left
  void Show(bool show);                              // always hides the weapon's label

 private:
  enum Icon { None, Gold, Heart };
  void Fill(const std::string& title, const std::string& price, Icon icon, std::string_view description = {});
  Child<Node> Tips01{this, "Tips01"}, Image_Gold{this, "Tips01/Image_Gold"}, Image_Xin{this, "Tips01/Image_Xin"};
  Child<Rectangle> rect01{this, "Tips01"}, rect02{this, "Tips01/Description"};
  Child<Text> Text_01{this, "Tips01/Text_01"}, Text_02{this, "Tips01/Text_02"}, Text_level{this, "Tips01/Text_level"},
      Text_03{this, "Tips01/Description/Text_03"};
  Weak<CLobbyObjEventWeaponInfo> WeaponTips;
};
