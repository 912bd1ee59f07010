// The window of the bag, with its pages. The player chooses an item to read about it or to discard it.
#pragma once

#include "lobby/bag/backpack_item.h"
#include "ui/framework/windows.h"

struct BackPackPage : Component {
  Child<CButtonVok> PageBtn{this, ""};
  Child<Text> PageText{this, "PageText"};
  Child<Image> Masking{this, "Masking"};  // marks the button of the current page
};

class BackPack_Panel : public CPanelBase {
 public:
  static inline int paginat = 1;  // the current page, from 1. It stays when the window closes

 private:
  void OnInitialize() override;
  void OnOpen() override;
  void OnControlNotify(const Notification& news) override;
  void OnFill() override;
  void OnPropDes(const PropData* item);  // shows its details. Null: nothing is chosen
  void Ondiscard();

  Child<Node> BackPack_Box{this, "BackPack_Box"};
  ChildList<BackPack_Item> BoxItem{this, "BackPack_Box/BoxItem"};
  ChildList<BackPackPage> PaginatItem{this, "PaginatNumber/PaginationItem"};
  Child<Text> NameText{this, "NameText"}, SourceText{this, "SourceText"}, DesText{this, "DesText"};
  Child<Image> Icon{this, "Icon"}, Icon_Quality{this, "Icon_Quality"}, MaskingImage{this, "MaskingImage"};
  Child<CButtonVok> shubtn{this, "shubtn", "关闭"}, discardbutton{this, "discardbutton", "丢弃"},
      clearupbtn{this, "clearupbtn", "整理"};
  std::optional<PropData> chosen;  // with its slot. Ends when this slot gets another item
};
