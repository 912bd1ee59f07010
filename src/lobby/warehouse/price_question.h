// The window that asks whether the player wants to pay a price. It shows how many he has of each item.
#pragma once

#include "lobby/warehouse/ws_item.h"
#include "ui/windows/questions.h"

class PopPanelCost_Panel : public QuestionPanel {
  void OnInitBefore() override { staysInFront = true; }
  Child<Text> Text_Title{this, "Text_Title"};
  ChildList<WS_Item> WorkShop_Item{this, "Parent/WorkShop_Item"};
  QuestionQueue& GetQueue() override { return PopPanelCost_Module::GetModule().GetModuleData(); }
  void OnOpen() override;
};
