// Asks the player whether he pays a price, and shows how much of it he has.
#pragma once

#include "lobby/warehouse/ws_item.h"
#include "ui/windows/questions.h"

class PopPanelCost_Panel : public QuestionPanel {
  void OnInitBefore() override { staysInFront = true; }
  Child<Text> Text_Title{this, "Text_Title"};
  Rows<WS_Item> WorkShop_Item{this, "Parent/WorkShop_Item"};
  Questions& Asked() override { return PopPanelCost_Module::GetModule().GetModuleData(); }
  void OnOpen() override;
};
