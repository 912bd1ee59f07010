// The window in which the player chooses a seed or an egg (use_item_module.h).
#pragma once

#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"

struct UseItemLine : Component {  // an item in the list
  Child<CButtonVok> Btn{this};
  Child<Image> Image_Icon{this, "Image_Icon"}, QualityFrame{this, "QualityFrame"}, Masking{this, "Masking"};
  Child<Text> Text_Name{this, "Text_Name"}, Text_Num{this, "Text_Num"};
};
using UseItem = UseItemLine;  // old name

class UseItem_Panel : public CPanelBase {
  void OnInitialize() override;
  void OnOpen() override;
  void OnFill() override;
  void OnConfirm();
  Child<Text> Text_Title{this, "Text_Title"};
  Child<ScrollRect> Parent{this, "Parent"};
  Child<LayoutGroup> Content{this, "Parent/Content"};
  ChildList<UseItemLine> UseItem{this, "Parent/Content/UseItem"};
  Child<CButtonVok> Btn_Close{this, "Btn_Close", "关闭"}, Btn_Bg{this, "Btn_Bg"}, Btn_OK{this, "Btn_OK", "种植"};
  int CurUseItem = 0;  // the chosen item, for Btn_OK ("plant"); 0: none
};
