/*
 * Shows one page of the bag's slots and the details of the selected item. A press on a box or a
 * page button only sends a notification with a number, which OnControlNotify() turns into
 * `selected` or `paginat`. OnFill() draws from these two and from the module's current bag. It
 * first corrects both, since the bag may have changed in the meantime, and only then fills the
 * details, the boxes and the page buttons.
 */
#include "lobby/bag/backpack_panel.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "lobby/bag/backpack_module.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/widgets/ui_helpers.h"
#include "view/marl_game_view_mgr.h"

static constexpr int maxPages = 5;  // there is room for so many buttons

// A missing row, or a number below 1, gives 24 boxes, so the division in OnFill() never has a zero
// divisor.
static int BoxesPerPage() {
  constexpr int boxesPerPageRow = 2002, usualBoxes = 24;
  const int boxes = CDTMgr::Instance().DT_Global.Number(boxesPerPageRow).value_or(0);
  return boxes > 0 ? boxes : usualBoxes;
}

void BackPack_Panel::OnInitialize() {
  UseGridLayout(*BackPack_Box, BackPack_Module::shortcutCount);  // the first row is the shortcut bar
  shubtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_BackPack); };
  discardbutton->onClick = [this] { DiscardSelected(); };
  clearupbtn->onClick = [] { BackPack_Module::GetModule().SendPropTidyReq(); };
}

void BackPack_Panel::OnOpen() {
  selected = std::nullopt;
  BackPack_Module::GetModule().RefreshIfStale();
}

void BackPack_Panel::OnControlNotify(const Notification& notification) {
  if (notification.Name == N::Mode_BagItem::UpdateDataRefesh) selected = std::nullopt;  // nothing sends this one
  // Both notifications below carry an int, a page or a slot. A body of another type ends here,
  // before As<int>() reads it.
  if (!notification.Body.Is<int>()) return;
  if (notification.Name == N::Mode_BagItem::UpdateBackPage) {  // the player has chosen a page
    const int page = notification.Body.As<int>();
    // Only the lower limit is applied here. The upper one depends on the bag, so OnFill() applies
    // it.
    paginat = std::max(page, 1);
  }
  if (notification.Name == N::Mode_BagItem::UpdateData) {  // he has pressed an item
    const int slot = notification.Body.As<int>();
    const PropData* const item = BackPack_Module::GetModule().GetModuleData().At(slot);
    // Keeps a copy, since a pointer into the bag's vector could dangle after the next change. An
    // empty slot ends the selection.
    selected = item ? std::optional(*item) : std::nullopt;
  }
}

void BackPack_Panel::OnFill() {
  const auto& bag = BackPack_Module::GetModule().GetModuleData();
  const int capacity = BackPack_Module::Capacity().value_or(0), boxesPerPage = BoxesPerPage();
  // What an ad brings into a full bag lies behind its last slot. The player has to see these items, too.
  int slotCount = capacity;
  // With 48 slots, 24 boxes a page and a stack in slot 50, slotCount becomes 51 and pageCount (51
  // + 23) / 24 = 3. A stack can raise slotCount to 120 at most, which fills five such pages.
  for (const PropData& stack : bag._Item)
    slotCount = std::max(slotCount, std::min(stack.Locaposint, maxPages * boxesPerPage - 1) + 1);
  // Without a valid capacity, the buttons lead up to the current page.
  const int pageCount = capacity < 1 ? paginat : (slotCount + boxesPerPage - 1) / boxesPerPage;
  paginat = std::min(paginat, pageCount);  // the items of the last page may be gone

  const PropData* const item = selected ? bag.At(selected->Locaposint) : nullptr;
  // The count isn't compared, so a stack that has grown or shrunk stays selected.
  const bool isStillThere = item && item->IiD == selected->IiD && item->UID == selected->UID;
  if (!isStillThere) selected = std::nullopt;
  ShowDetails(isStillThere ? item : nullptr);
  FillSlots(slotCount, boxesPerPage);
  FillPageButtons(pageCount);
}

void BackPack_Panel::FillSlots(int slotCount, int boxesPerPage) {
  std::vector<int> slots;
  // Pages count from 1 and slots from 0: page 2 of 24 boxes begins at slot 24. If slotCount is 40,
  // it ends at slot 39.
  const int firstSlot = boxesPerPage * (paginat - 1);
  for (int slot = firstSlot; slot < std::min(firstSlot + boxesPerPage, slotCount); ++slot) slots.push_back(slot);
  BoxItem.Fill(slots, [this](BackPack_Item& box, int slot) {
    const PropData* const item = BackPack_Module::GetModule().GetModuleData().At(slot);
    box.isShortcutOrBox = true;  // the box is in the bag's window
    box.Show(slot, item && item->Numebr > 0 ? item : nullptr);
    box.SetSelect(selected && selected->Locaposint == slot);
    box.onTap = [slot] { CUIFrame::SendNotification(N::Mode_BagItem::UpdateData, slot); };
  });
}

void BackPack_Panel::FillPageButtons(int pageCount) {
  std::vector<int> pages;
  for (int page = 1; page <= std::min(pageCount, maxPages); ++page) pages.push_back(page);
  PaginatItem.Fill(pages, [](BackPackPage& button, int page) {
    button.PageText->text = std::to_string(page);
    button.Masking->GetNode().SetActive(page == paginat);
    button.PageBtn->onClick = [page] { CUIFrame::SendNotification(N::Mode_BagItem::UpdateBackPage, page); };
  });
}

void BackPack_Panel::ShowDetails(const PropData* item) {
  MaskingImage->GetNode().SetActive(!item);
  discardbutton->GetNode().SetActive(item);
  const auto row = item ? CDTMgr::Instance().DT_Item.GetItemByID(item->IiD) : Row<TItem>();
  NameText->text = row ? row->sName : "";
  SourceText->text = row ? "来源：" + std::string(row->sOrigin) : "";  // "comes from: …"
  DesText->text = row ? row->sDec : "";
  Icon->sprite = row ? MarlGameViewMgr::GetItemIcon(row->sIcon) : nullptr;
  if (row) MarlGameViewMgr::SetQualityFrame(Icon_Quality.Get(), row->iQuality);
}

void BackPack_Panel::DiscardSelected() {
  // If Discard() returns false, the window stays open and the selection remains.
  if (!selected || !BackPack_Module::GetModule().Discard(*selected)) return;
  App_Panel::Instance().CloseWindow(PanelType::WindowID_BackPack);
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);
}

void RegisterBag(Windows& windows) {
  using M = N::Mode_BagItem;  // nothing sends the last three of these notifications
  windows.Add<BackPack_Panel>("BackPack_Control", "BackPack/BackPack_Panel",
                              {M::UpdateData, M::UpdateBackProp, M::UpdateBackPage, M::UpdateDataRefesh,
                               M::UpdatePlantation, M::Chemical_Fertilizer});
}
