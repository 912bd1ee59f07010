/*
 * Links the bag's first slots to boxes that the player can press. Awake() gives each box two
 * handlers: one for the item, one for its use button. Fill() shows the bag's current items and
 * restarts the press sequence where another item has moved in. OnTap() moves that sequence on
 * through nextTapShowsUse.
 */
#include "lobby/bag/shortcut_bar.h"

#include "config/tables.h"
#include "config/tables/items.h"
#include "lobby/bag/shortcut_use.h"
#include "ui/framework/ui_frame.h"

void ShortcutBar::Awake() {
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    BackPack_Item& box = boxes[i];
    box.onTap = [this, &box] { OnTap(box); };
    box.UseBtn->onClick = [&box] {
      box.UseBtn->GetNode().SetActive(false);
      if (const auto item = box.Item()) UseShortcut(*item);
    };
  }
}

void ShortcutBar::Fill() {
  const auto& bag = BackPack_Module::GetModule().GetModuleData();
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    BackPack_Item& box = boxes[i];
    // Must be read before Show() puts the slot's current item into the box, or there would be
    // nothing to compare.
    const auto oldItem = box.Item();
    const PropData* const item = bag.At(int(i));
    box.Show(int(i), item && item->Numebr > 0 ? item : nullptr);
    const auto& newItem = box.Item();
    const bool isSame = oldItem && newItem && oldItem->IiD == newItem->IiD && oldItem->UID == newItem->UID;
    if (!isSame) box.nextTapShowsUse = false;
    // isSame is true only if both items exist, so *newItem is read only when there is one.
    if (!isSame || !GetUseText(*newItem)) box.UseBtn->GetNode().SetActive(false);
  }
}

// The first press of an item with a use shows no button. Then every second press shows it, and the others hide it.
void ShortcutBar::OnTap(BackPack_Item& tapped) {
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(tapped.Item()->IiD);
  constexpr int noUse = 0;
  if (!row || row->iUseType == noUse) return;
  for (std::size_t i = 0; i < boxes.size(); ++i) boxes[i].UseBtn->GetNode().SetActive(false);
  if (const char* const useText = GetUseText(*tapped.Item())) {
    tapped.UseBtn->GetNode().SetActive(tapped.nextTapShowsUse);
    SetLabel(tapped.UseBtn->GetNode(), useText);
    tapped.nextTapShowsUse = !tapped.nextTapShowsUse;
  }
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateShortcutBar, tapped.backboxId);
}
