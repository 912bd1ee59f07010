/*
 * Lets the player pick one item from a list and passes its id to the action of the current use.
 * OnOpen() drops the old choice and sets the texts, and OnFill() builds the list and marks the
 * chosen line. A click on a line just stores the id and asks for another fill; OnConfirm() then
 * closes the window and runs the action.
 */
#include "lobby/warehouse/use_item_panel.h"

#include <algorithm>

#include "config/tables/items.h"
#include "lobby/warehouse/use_item_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "ui/framework/app_panel.h"
#include "view/marl_game_view_mgr.h"

static UseItem_Module& Choice() { return UseItem_Module::GetModule(); }

void UseItem_Panel::OnInitialize() {
  Btn_Close->onClick = Btn_Bg->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_UseItem); };
  Btn_OK->onClick = [this] { OnConfirm(); };
}

void UseItem_Panel::OnOpen() {
  CurUseItem = 0;
  Parent->Set({0, 1});
  WareHouse_Module::GetModule().RefreshIfStale();
  const auto* const use = Choice().CurrentUse();
  if (!use) return;
  Text_Title->text = use->title;
  SetLabel(Btn_OK->GetNode(), use->buttonText);
}

void UseItem_Panel::OnFill() {
  const auto offers = Choice().UsableItems();
  // The chosen item may have been used up since the last fill. Its id is dropped then, so that OK
  // can't act on an item that is no longer offered.
  if (std::ranges::find(offers, CurUseItem, &UseItem_Module::UsableItem::id) == offers.end()) CurUseItem = 0;
  // UsableItems() has merged entries with the same id, so an id can serve as the key of one line.
  UseItem.Fill(offers, KeyedBy(&UseItem_Module::UsableItem::id),
               [this](UseItemLine& line, const UseItem_Module::UsableItem& offer) {
                 line.Masking->GetNode().SetActive(offer.id == CurUseItem);
                 if (!offer.item) return;
                 line.Image_Icon->sprite = MarlGameViewMgr::GetItemIcon(offer.item->sIcon);
                 line.Text_Name->text = offer.item->sName;
                 line.Text_Num->text = std::to_string(offer.count);
                 MarlGameViewMgr::SetQualityFrame(line.QualityFrame.Get(), offer.item->iQuality);
                 // The id is copied into the click handler because `offers` is gone once OnFill()
                 // has returned.
                 line.Btn->onClick = [this, id = offer.id] {
                   CurUseItem = id;
                   FillLater();
                 };
               });
  Btn_OK->SetEnabledLook(CurUseItem != 0);  // looks grey until an item is chosen
}

void UseItem_Panel::OnConfirm() {
  const auto* const use = Choice().CurrentUse();
  // The choice is copied before the window closes, so the action doesn't depend on what closing
  // does to the panel.
  const int item = CurUseItem;
  if (item == 0 || !use) return;
  App_Panel::Instance().CloseWindow(PanelType::WindowID_UseItem);
  use->onChosen(item);
}
