// The window that shows the bag, page by page. What is chosen is a slot with its item: once that has gone, nothing is.
#pragma once

#include "lobby/bag/backpack_item.h"
#include "ui/framework/windows.h"

struct BackPackPage : Component {
  Child<CButtonVok> PageBtn{this, ""};
  Child<Text> PageText{this, "PageText"};
  Child<Image> Masking{this, "Masking"};  // it is the one that is shown
};

class BackPack_Panel : public CPanelBase {
 public:
  static inline int paginat = 1;  // the page, which the next window shows, too

 private:
  void OnInitialize() override;
  void OnOpen() override;
  void OnControlNotify(const Notification& news) override;
  void OnFill() override;
  void OnPropDes(const PropData* item);  // null: nothing is chosen
  void Ondiscard();

  Child<Node> BackPack_Box{this, "BackPack_Box"};
  Rows<BackPack_Item> BoxItem{this, "BackPack_Box/BoxItem"};
  Rows<BackPackPage> PaginatItem{this, "PaginatNumber/PaginationItem"};
  Child<Text> NameText{this, "NameText"}, SourceText{this, "SourceText"}, DesText{this, "DesText"};
  Child<Image> Icon{this, "Icon"}, Icon_Quality{this, "Icon_Quality"}, MaskingImage{this, "MaskingImage"};
  Child<CButtonVok> shubtn{this, "shubtn", "关闭"}, discardbutton{this, "discardbutton", "丢弃"},
      clearupbtn{this, "clearupbtn", "整理"};
  std::optional<PropData> chosen;
};
