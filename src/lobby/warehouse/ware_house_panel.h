// The window of the warehouse: the items of the chosen category, an item's details, and the next level with its price.
#pragma once

#include "lobby/warehouse/ware_house_module.h"
#include "lobby/warehouse/ws_item.h"
#include "ui/framework/windows.h"

struct TItem;

struct WareHouse_Item : Component {  // a cell of the grid. The last cells may be empty
  Child<CButtonVok> Btn{this, "item"};
  Child<Image> Icon{this, "item/Icon"}, QualityFrame{this, "item/QualityFrame"};
  Child<Text> Text_Num{this, "item/Text_Num"}, Text_Name{this, "item/Text_Name"};
};

struct WareHouse_OpateItem : Component {  // the card with an item's details
  void Init(const TItem& item);
  Child<Text> Text_Title{this, "Text_Title"}, Text_Name{this, "Text_Name"}, Text_Origin{this, "Text_Origin"},
      Text_Des{this, "Text_Des"};
  Child<Image> Icon{this, "Icon"}, QualityBg{this, "QualityBg"}, QualityFrame{this, "QualityFrame"};
  Child<CButtonVok> Btn_OK{this, "Btn_OK", "确定"};
};

class WareHouse_Expansion : public Component {  // the next level, with its price and capacity
 public:
  void Reset(int level);
  Child<CButtonVok> Btn_Expansion{this, "Btn_Expansion", "扩建"};

 private:
  Child<Text> Text_Capacity{this, "Text_Capacity"};
  Child<Node> CostList{this, "CostList"};
  ChildList<WS_Item> CostItem{this, "CostList/Content/CostItem"};
};

class WareHouse_Panel : public CPanelBase {
  void OnInitialize() override;
  void OnOpen() override;
  void OnFill() override;
  void ResetItems();
  void ResetCapacity();
  void ShowDetails(const TItem* item);  // null: hides them
  int level = 0;                        // the warehouse's level, as the window shows it; 0: not shown yet
  // By Time::RealNow(). Until then, the button for the next level does nothing. Its price has just changed, and the
  // player may have meant the price before.
  double nextPurchaseTime = 0;

  struct Category : Component {  // the tab of a category
    Child<Toggle> toggle{this};
    Child<Text> label{this, "label"};
  };
  Category* TabOf(int warehouseSort) const;  // for an item's iWarehouseSort. Null: the window has no such category
  Child<ToggleGroup> categoryTabs{this};     // one category is chosen at a time
  Child<Category> Toggle_Crop{this, "Toggle_Crop"}, Toggle_Material{this, "Toggle_Material"},
      Toggle_Func{this, "Toggle_Func"};
  Child<CButtonVok> Btn_Close{this, "Btn_Close", "关闭"};
  Child<Image> Bg{this, "Bg"}, CapacityBar{this, "CapacityBar"};
  Child<Text> Text_Capacity{this, "Text_Capacity"};
  Child<ScrollRect> list{this, "list"};
  Child<LayoutGroup> Grid{this, "list/Grid"};
  ChildList<WareHouse_Item> BoxItem{this, "list/Grid/BoxItem"};
  Child<WareHouse_Expansion> Expansion{this, "Expansion"};
  Child<WareHouse_OpateItem> OpateItem{this, "OpateItem"};
};
