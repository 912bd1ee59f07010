// One item of a price, with two counts: how many the player has, and how many the price needs, as in "15/20".
#pragma once

#include "config/cells.h"
#include "platform/engine/children.h"
#include "ui/widgets/button_vok.h"

struct TItem;

class WS_Item : public Component {
 public:
  // Returns true if the player has enough. isMaxLevel: there is nothing to buy, so the item shows "∞/∞".
  bool UpdateSelfWithItemStr(const CellItem& cost, bool isMaxLevel);
  void Init(const TItem& item, int count) { Init(item, OwnedCount(item), count); }
  void Init(const TItem& item, int owned, int count);
  static int OwnedCount(const TItem& item);  // a coin's balance; of all else, how many are in the warehouse
  Child<CButtonVok> Btn_Self{this, "Btn_Self"};

 private:
  void Show(const TItem& item, std::string number, bool isEnough);
  Child<Image> BgImage{this, "Btn_Self"}, Img_Icon{this, "Btn_Self/Img_Icon"};
  Child<Text> Txt_ItemName{this, "Btn_Self/Txt_ItemName"}, Txt_ItemNumber{this, "Btn_Self/Txt_ItemNumber"};
};
