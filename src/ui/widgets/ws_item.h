// A material that something costs: how many the player has, and how many it takes.
#pragma once

#include "platform/engine/children.h"
#include "ui/widgets/button_vok.h"

struct TItem;

class WS_Item : public Component {
 public:
  void Init(const TItem& item, int count);
  Child<CButtonVok> Btn_Self{this, "Btn_Self"};

 private:
  Child<Image> BgImage{this, "Btn_Self"}, Img_Icon{this, "Btn_Self/Img_Icon"};
  Child<Text> Txt_ItemName{this, "Btn_Self/Txt_ItemName"}, Txt_ItemNumber{this, "Btn_Self/Txt_ItemNumber"};
};
