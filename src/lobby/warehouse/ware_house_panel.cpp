/*
 * Draws the warehouse window, and registers it together with the price window and the item choice.
 * OnInitialize() connects the buttons and tabs once, OnOpen() hides the details and scrolls to the
 * top, and OnFill() redraws the grid, the capacity and the next level from the module's data.
 * Clicks don't change those data here: they show details, ask for another fill or send a request.
 * `level` remembers which price is on the screen, and the purchase button relies on it.
 */
#include "lobby/warehouse/ware_house_panel.h"

#include <algorithm>
#include <utility>

#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "lobby/warehouse/price_question.h"
#include "lobby/warehouse/use_item_panel.h"
#include "platform/engine/engine.h"
#include "ui/framework/app_panel.h"
#include "ui/widgets/ui_helpers.h"
#include "view/marl_game_view_mgr.h"

// The names of the categories by iWarehouseSort: crops, materials and tools. Items with 0 never come here.
static constexpr const char* categories[] = {"", "农作物", "材料", "工具"};
// The grid's layout and the padding in ResetItems() must use the same number, or the last row
// would be filled up to the wrong length.
static constexpr std::size_t cellsPerRow = 6;

// --- an item's details

void WareHouse_OpateItem::Init(const TItem& item) {
  const int sort = item.iWarehouseSort;
  Icon->sprite = MarlGameViewMgr::GetItemIcon(item.sIcon);
  // The array has four entries, so a sort of 4 or more, or a negative one, falls back to index 0
  // instead of reading outside it.
  Text_Title->text = categories[sort > 0 && sort < int(std::size(categories)) ? sort : 0];
  Text_Name->text = item.sName;
  Text_Origin->text = "来源：" + std::string(item.sOrigin);  // "comes from: …"
  Text_Des->text = item.sDec;
  MarlGameViewMgr::SetQualityBg(QualityBg.Get(), item.iQuality);
  MarlGameViewMgr::SetQualityFrame(QualityFrame.Get(), item.iQuality);
}

// --- the next level

void WareHouse_Expansion::Reset(int level) {
  const auto& table = CDTMgr::Instance().DT_Warehouse;
  const int next = level + 1;
  const bool hasNext = next <= table.MaxLevel;
  Btn_Expansion->GetNode().SetActive(hasNext);
  CostList->SetActive(hasNext);
  // If MaxLevel is 10 and the level is 10, `next` is 11: there is no price to look up, so the
  // method ends here with the button and the costs hidden.
  if (!hasNext) {
    Text_Capacity->text = "已达最大容量上限";  // "the highest capacity"
    return;
  }
  const auto row = table.GetItemByID(next);
  if (!row) return Diagnostic::Error("WareHouse_Expansion cfg error:{0}", next);
  // Add() appends, so the costs of the level shown before must go first.
  CostItem.Clear();
  for (const auto& [kind, id, need] : CellItems(row->sUpgradeCost)) {
    const auto item = CDTMgr::Instance().DT_Item.GetItemByID(id);
    if (!item) {
      Diagnostic::Error("WareHouse_Expansion item error:{0}", id);
      continue;
    }
    // With 800 owned and 500 needed this shows "500/500", with 300 owned "300/500". The cap
    // doesn't change the colour, because Init() takes equal counts as enough.
    CostItem.Add().Init(*item, std::min(need, WS_Item::OwnedCount(*item)), need);  // never more than needed: "500/500"
  }
  Text_Capacity->text = Format("扩展仓库容量到:{0}", row->iCapacity);  // "enlarges the warehouse to {0}"
}

// --- the window

void WareHouse_Panel::OnInitialize() {
  Btn_Close->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_WareHouse); };
  OpateItem->Btn_OK->onClick = [this] { ShowDetails(nullptr); };
  Expansion->Btn_Expansion->onClick = [this] {
    auto& warehouse = WareHouse_Module::GetModule();
    const bool isPriceShown = level == warehouse.GetModuleData().StoreLevel;  // false: the level rose in this frame
    // Both conditions keep the player from paying a price he hasn't read: the level on the screen
    // must be the current one, and it must have been there for a moment if it has just changed.
    if (isPriceShown && Time::RealNow() >= nextPurchaseTime) warehouse.SendStoreUpReq();
  };
  UseGridLayout(Grid->GetNode(), int(cellsPerRow));
  list->horizontal = false;
  // Starts at 1 because index 0 has no tab. TabOf() needs a case for each further index, since its
  // result is used here without a null check; a new category has to be added in both places.
  for (int sort = 1; sort < int(std::size(categories)); ++sort) {
    Category* const category = TabOf(sort);
    category->label->text = categories[sort];
    categoryTabs->Add(*category->toggle);
    category->toggle->Set(false);  // the art may have switched it on
    const auto choose = [this, category](bool on) {
      constexpr Color chosen{66 / 255.f, 147 / 255.f, 222 / 255.f}, other{1, 1, 1};
      category->label->color = on ? chosen : other;
      if (!on) return;    // the items stay until the other category is chosen
      list->Set({0, 1});  // back to the top
      FillLater();
    };
    category->toggle->onValueChanged = choose;
    // The toggle was switched off before its callback was attached, so the label gets its colour
    // for the unchosen state by this direct call.
    choose(false);
  }
  // Comes after the loop, when the callbacks are attached and the labels are set, so that choosing
  // the first category can reach `choose`.
  Toggle_Crop->toggle->Set(true);
}

WareHouse_Panel::Category* WareHouse_Panel::TabOf(int warehouseSort) const {
  switch (warehouseSort) {
    case 1: return Toggle_Crop.Get();
    case 2: return Toggle_Material.Get();
    case 3: return Toggle_Func.Get();
    default: return nullptr;
  }
}

void WareHouse_Panel::OnOpen() {
  ShowDetails(nullptr);
  list->Set({0, 1});
  // If the last request for the list failed, opening the window is the occasion to try again.
  WareHouse_Module::GetModule().RefreshIfStale();
}

void WareHouse_Panel::OnFill() {
  ResetItems();
  ResetCapacity();
  // Stores the current level and yields the one whose price was on the screen until now.
  const int shownLevel = std::exchange(level, WareHouse_Module::GetModule().GetModuleData().StoreLevel);
  constexpr double readingTime = 1;  // s
  // Example: level 3 was shown and the level is now 4. At time 100 the button is blocked until
  // 101. On the first fill shownLevel is 0: the player has seen no earlier price, so there is no
  // wait.
  const bool hasPriceChanged = shownLevel != 0 && shownLevel != level;
  if (hasPriceChanged) nextPurchaseTime = Time::RealNow() + readingTime;
  Expansion->Reset(level);
}

void WareHouse_Panel::ResetItems() {
  const auto& data = WareHouse_Module::GetModule().GetModuleData();
  // Until the first list has come the contents are unknown, so the grid is left alone instead of
  // being filled as if the warehouse were empty.
  if (!data.msgRspStoreQuery) return;
  std::vector<WareHouse_Module::ModuleData::StoredItem> entries;  // the items of the chosen category
  // Filtering keeps the order of GetSortedItems(), so the entries need no sorting of their own.
  for (const auto& stored : data.GetSortedItems()) {
    const Category* const tab = TabOf(stored.item->iWarehouseSort);
    if (tab && tab->toggle->isOn) entries.push_back(stored);
  }
  // Rounds up: 13 items give (13 + 5) / 6 = 3 rows, so 18 cells, 5 of them empty. 12 items give
  // exactly 2 rows, and none give 0.
  const std::size_t rows = (entries.size() + cellsPerRow - 1) / cellsPerRow;
  entries.resize(rows * cellsPerRow);  // empty cells fill the last row
  // The padding entries have a null item and so no id to read; they share the key -1.
  const auto id = [](const auto& entry) { return entry.item ? entry.item->iID : -1; };
  BoxItem.Fill(entries, KeyedBy(id), [this](WareHouse_Item& cell, const auto& entry) {
    // Hides the node inside the cell and not the cell itself, so an empty cell still takes up its
    // place in the grid.
    cell.Btn->GetNode().SetActive(bool(entry.item));
    if (!entry.item) return;
    const TItem& item = *entry.item;
    cell.Text_Num->text = std::to_string(entry.count);
    cell.Text_Name->text = item.sName;
    cell.Icon->sprite = MarlGameViewMgr::GetItemIcon(item.sIcon);
    MarlGameViewMgr::SetQualityFrame(cell.QualityFrame.Get(), item.iQuality);
    // The handler refers to the table's row and not to `entries`, which is gone after the fill.
    // The row has to live as long as the cell can be clicked.
    cell.Btn->onClick = [this, &item] { ShowDetails(&item); };
  });
}

void WareHouse_Panel::ShowDetails(const TItem* item) {
  // With null the card keeps its old contents, which aren't seen because the next line hides it.
  if (item) OpateItem->Init(*item);
  OpateItem->GetNode().SetActive(item);
  Bg->SetEnabled(!item);
}

// Blends each channel in a straight line: from 0.22 to 0.96 with a share of 0.25 gives 0.405. The
// share is clamped, so a warehouse above its capacity gets the plain end colour.
static Color Mix(Color from, Color to, float share) {
  const auto mix = [share](float one, float other) { return one + (other - one) * std::clamp(share, 0.f, 1.f); };
  return {mix(from.r, to.r), mix(from.g, to.g), mix(from.b, to.b)};
}

void WareHouse_Panel::ResetCapacity() {
  const auto& data = WareHouse_Module::GetModule().GetModuleData();
  // Reads StoreLevel and not `level`, because OnFill() calls this before it brings `level` up to
  // date.
  const auto row = CDTMgr::Instance().DT_Warehouse.GetItemByID(data.StoreLevel);
  if (!row) return Diagnostic::Error("ResetCapacity warehouse error :{0}", data.StoreLevel);
  Text_Capacity->text = Format("{0}/{1}", data.UsedCapacity, row->iCapacity);
  // The casts keep the fraction: 150 of 200 is 0.75, where whole numbers would give 0. A capacity
  // of 0 or less gives an empty bar instead of a division by zero.
  const float share = row->iCapacity > 0 ? float(data.UsedCapacity) / float(row->iCapacity) : 0;
  CapacityBar->SetFill(share);
  constexpr Color roomy{0.22f, 0.86f, 0.5f}, half{0.96f, 0.84f, 0.35f}, full{0.96f, 0.38f, 0.38f};
  // `share` is not scaled to each half, so the colour jumps when the warehouse is half full.
  CapacityBar->color = share < 0.5f ? Mix(roomy, half, share) : Mix(half, full, share);
}

void RegisterWareHouse(Windows& windows) {
  using M = N::Mode_WareHouse;
  // The coin notification belongs here because the price of the next level can show a coin's
  // balance through WS_Item::OwnedCount().
  windows.Add<WareHouse_Panel>("WareHouse_Control", "WareHouse/WareHouse_Panel",
                               {M::WareHouse_ChangeItem, M::WareHouse_DeleteItem, M::WareHouse_QueryAll,
                                M::WareHouse_StoreUP, N::Mode_BagItem::UpdateBackProp, N::Player_Data::LumoCoinChange});
  // No notifications are given for this window: it takes its contents from the current question
  // when it opens.
  windows.Add<PopPanelCost_Panel>("PopPanelCost_Control", "CommonPop/PopPanelCost_Panel");
  windows.Add<UseItem_Panel>("UseItem_Control", "WareHouse/UseItem_Panel",
                             {M::WareHouse_QueryAll, M::WareHouse_ChangeItem});
}
