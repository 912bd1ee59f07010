/*
 * Answers questions about windows from one table, which is built at compile time from an include
 * file with two macros that differ only in isPop. Row() searches it by id and throws if nothing
 * matches, while the queries by class name share FindByClassName() and have an answer for unknown
 * names, too. The other static queries compare the id with fixed lists and don't read the table.
 */
#include "ui/framework/window_table.h"

#include <algorithm>
#include <string>

#include "platform/failure.h"

std::span<const GamePanelList::WindowData> GamePanelList::windowClass() {
  using enum LayerType;
  // The last field is isPop.
  static constexpr WindowData rows[] = {
#define WINDOW(id, name, control, range, layer) {PanelType::WindowID_##name, control, range, layer, false},
#define POPUP(id, name, control, range, layer) {PanelType::WindowID_##name, control, range, layer, true},
#include "shell/events/window_table.inc"
#undef POPUP
#undef WINDOW
  };
  // Counts the rows that have the id of this row, itself included, so 1 means that the id is
  // unique. A duplicate stops the build, since Row() would only ever find the first of the two.
  constexpr auto hasOwnId = [](const WindowData& row) {
    return std::ranges::count(rows, row.id, &WindowData::id) == 1;
  };
  static_assert(std::ranges::all_of(rows, hasOwnId), "window_table.inc has a number twice");
  // The span only points at the rows. They are static, so it stays valid after the return.
  return rows;
}

const GamePanelList::WindowData& GamePanelList::Row(PanelType id) {
  const auto rows = windowClass();
  const auto found = std::ranges::find(rows, id, &WindowData::id);
  if (found == rows.end()) throw Failure("no window " + std::to_string(int(id)));
  return *found;
}

// The item tip lies in the same layer, but it belongs to its scene and is the one exception.
bool GamePanelList::WindowData::OutlivesScene() const {
  return layer == LayerType::eFrontTopMost && id != PanelType::WindowID_ItemTip;
}

// Compares the characters, not the pointers. Rows without a class name are passed over first,
// since a null pointer can't be compared as text.
static const GamePanelList::WindowData* FindByClassName(std::string_view className) {
  for (const auto& row : GamePanelList::windowClass()) {
    if (row.ClassName && row.ClassName == className) return &row;
  }
  return nullptr;
}

bool GamePanelList::HasControl(std::string_view className) { return FindByClassName(className); }

LayerType GamePanelList::GetWindowLayerType(std::string_view className) {
  const WindowData* const row = FindByClassName(className);
  return row ? row->layer : LayerType::eRoot;
}

bool GamePanelList::GetWindowPop(std::string_view className) {
  const WindowData* const row = FindByClassName(className);
  return row && row->isPop;
}

// Nothing here calls this, nor GetWindowPop() and GetReOpenMainClose().
bool GamePanelList::IsPauseUI(PanelType id) {
  using enum PanelType;
  static constexpr PanelType ids[] = {WindowID_ChooseSkill, WindowID_GameTurnTable,   WindowID_EventFire,
                                      WindowID_EventNpc,    WindowID_Pause,           WindowID_BossDialog,
                                      WindowID_EventTask,   WindowID_EventTaskFinish, WindowID_EventBody};
  return std::ranges::find(ids, id) != std::end(ids);
}

bool GamePanelList::NeedCache(PanelType id) {
  return id == PanelType::WindowID_NpcAwardPanel || id == PanelType::WindowID_NpcKnowPanel ||
         id == PanelType::WindowID_NpcFavorUpPanel;
}

// Builds on NeedCache(), so an id that is added there counts as a reward of the town as well.
bool GamePanelList::IsTownReward(PanelType id) {
  return NeedCache(id) || id == PanelType::WindowID_CommonReward_Panel || id == PanelType::WindowID_ShopSuccess ||
         id == PanelType::WindowID_ActivateAchieve;
}

bool GamePanelList::GetReOpenMainClose(PanelType id) {
  return id != PanelType::WindowID_BattleLoad && id != PanelType::WindowID_Mask;
}
