#include "lobby/bag/backpack_panel.h"

#include "config/tables.h"
#include "config/tables/constants.h"
#include "config/tables/items.h"
#include "lobby/bag/backpack_module.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/widgets/ui_helpers.h"
#include "view/marl_game_view_mgr.h"

// Page 2 always begins with slot 24, also if the table says that a page shows more boxes or fewer.
static constexpr int slotsPerPage = 24;

static int BoxesPerPage() {
  const int boxes = CDTMgr::Instance().DT_Global.Number(2002).value_or(0);
  return boxes > 0 ? boxes : slotsPerPage;
}

void BackPack_Panel::OnInitialize() {
  UseGridLayout(*BackPack_Box, BackPack_Module::shortcutCount);  // the first row is the shortcut bar
  shubtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_BackPack); };
  discardbutton->onClick = [this] { Ondiscard(); };
  clearupbtn->onClick = [] { BackPack_Module::GetModule().SendPropTidyReq(); };
}

void BackPack_Panel::OnOpen() {
  chosen = std::nullopt;
  BackPack_Module::GetModule().RefreshIfStale();
}

void BackPack_Panel::OnControlNotify(const Notification& news) {
  if (news.Name == N::Mode_BagItem::UpdateDataRefesh) chosen = std::nullopt;
  if (!news.Body.Is<int>()) return;
  const int number = news.Body.As<int>();  // of a page or of a slot
  if (news.Name == N::Mode_BagItem::UpdateBackPage) paginat = std::max(number, 1);
  if (news.Name == N::Mode_BagItem::UpdateData) {
    const PropData* const item = BackPack_Module::GetModule().GetModuleData().At(number);
    chosen = item ? std::optional(*item) : std::nullopt;
  }
}

void BackPack_Panel::OnFill() {
  const auto& bag = BackPack_Module::GetModule().GetModuleData();
  const int capacity = BackPack_Module::Capacity().value_or(0), perPage = BoxesPerPage();
  // Without a valid capacity, the buttons lead up to the current page.
  const int pages = capacity < 1 ? paginat : (capacity + perPage - 1) / perPage;

  const PropData* const now = chosen ? bag.At(chosen->Locaposint) : nullptr;
  const bool isThere = now && now->IiD == chosen->IiD && now->UID == chosen->UID;
  if (!isThere) chosen = std::nullopt;
  OnPropDes(isThere ? now : nullptr);

  std::vector<int> slots;
  for (int i = 0; i < std::min(capacity - perPage * (paginat - 1), perPage); ++i) {
    slots.push_back(slotsPerPage * (paginat - 1) + i);
  }
  BoxItem.Fill(slots, std::identity(), [&](BackPack_Item& box, int slot) {
    const PropData* const item = bag.At(slot);
    box.isShortcutOrBox = true;
    box.Show(slot, item && item->Numebr > 0 ? item : nullptr);
    box.SetSelect(chosen && chosen->Locaposint == slot);
    box.onTap = [slot] { CUIFrame::SendNotification(N::Mode_BagItem::UpdateData, slot); };
  });

  std::vector<int> numbers;
  for (int page = 1; page <= std::min(pages, 5); ++page) numbers.push_back(page);
  PaginatItem.Fill(numbers, std::identity(), [](BackPackPage& button, int page) {
    button.PageText->text = std::to_string(page);
    button.Masking->GetNode().SetActive(page == paginat);
    button.PageBtn->onClick = [page] { CUIFrame::SendNotification(N::Mode_BagItem::UpdateBackPage, page); };
  });
}

void BackPack_Panel::OnPropDes(const PropData* item) {
  MaskingImage->GetNode().SetActive(!item);
  discardbutton->GetNode().SetActive(item);
  const auto row = item ? CDTMgr::Instance().DT_Item.GetItemByID(item->IiD) : Row<TItem>();
  NameText->text = row ? row->sName : "";
  SourceText->text = row ? "来源：" + std::string(row->sOrigin) : "";
  DesText->text = row ? row->sDec : "";
  Icon->sprite = row ? MarlGameViewMgr::GetItemIcon(row->sIcon) : nullptr;
  if (row) MarlGameViewMgr::SetQualityFrame(Icon_Quality.Get(), row->iQuality);
}

void BackPack_Panel::Ondiscard() {
  if (!chosen || !BackPack_Module::GetModule().Discard(*chosen)) return;
  App_Panel::Instance().CloseWindow(PanelType::WindowID_BackPack);
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);
}

void RegisterBag(Windows& windows) {
  using M = N::Mode_BagItem;
  windows.Add<BackPack_Panel>("BackPack_Control", "BackPack/BackPack_Panel",
                              {M::UpdateData, M::UpdateBackProp, M::UpdateBackPage, M::UpdateDataRefesh,
                               M::UpdatePlantation, M::Chemical_Fertilizer});
}
