/*
 * Fills the price window from the queue's current question, with one line for each item that the
 * table knows.
 */
#include "lobby/warehouse/price_question.h"

#include "config/tables.h"
#include "config/tables/items.h"

void PopPanelCost_Panel::OnOpen() {
  // Add() appends, so the lines of an earlier question must go first.
  WorkShop_Item.Clear();
  const Question& question = GetQueue().Current();
  Text_Title->text = question.title;
  for (const PropData& prop : question.props) {
    if (const auto item = CDTMgr::Instance().DT_Item.GetItemByID(prop.IiD))
      WorkShop_Item.Add().Init(*item, prop.Numebr);
  }
}
