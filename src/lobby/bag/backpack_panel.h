// The window of the bag, with its pages. The player selects an item to read about it or to discard it.
#pragma once

#include "lobby/bag/backpack_item.h"
#include "ui/framework/windows.h"

struct BackPackPage : Component {
  Child<CButtonVok> PageBtn{this};
  Child<Text> PageText{this, "PageText"};
  Child<Image> Masking{this, "Masking"};  // marks the button of the current page
};

class BackPack_Panel : public CPanelBase {
 public:
  static inline int paginat = 1;  // the current page, from 1. It stays when the window closes

 private:
  void OnInitialize() override;
  void OnOpen() override;
  void OnControlNotify(const Notification& notification) override;
  void OnFill() override;
  void ShowDetails(const PropData* item);  // null: nothing is selected
  void FillSlots(int slotCount, int boxesPerPage);
  void FillPageButtons(int pageCount);
  void DiscardSelected();

  Child<Node> BackPack_Box{this, "BackPack_Box"};
  ChildList<BackPack_Item> BoxItem{this, "BackPack_Box/BoxItem"};
  ChildList<BackPackPage> PaginatItem{this, "PaginatNumber/PaginationItem"};
  Child<Text> NameText{this, "NameText"}, SourceText{this, "SourceText"}, DesText{this, "DesText"};
  Child<Image> Icon{this, "Icon"}, Icon_Quality{this, "Icon_Quality"};
  Child<Image> MaskingImage{this, "MaskingImage"};                 // covers the details while nothing is selected
  Child<CButtonVok> shubtn{this, "shubtn", "关闭"};                // "close"
  Child<CButtonVok> discardbutton{this, "discardbutton", "丢弃"};  // "discard"
  Child<CButtonVok> clearupbtn{this, "clearupbtn", "整理"};        // "tidy up"
  std::optional<PropData> selected;                                // ends when the item's slot gets another item
};
