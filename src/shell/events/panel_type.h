// The ids of the windows. Events name a window by its id.
#pragma once

enum class PanelType {
  // There are no such windows, but events may name them.
  WindowID_Invaild = 0,
  WindowID_EquipInfo = 25,
  WindowID_CardLevelUp = 32,
  WindowID_GoldBuyActive = 39,
  WindowID_VideoPlay = 41,
  WindowID_OfflineAward = 44,
  WindowID_Explored = 54,
  WindowID_AdTurnTable = 68,
#define WINDOW(id, name, control, range, layer) WindowID_##name = id,
#define POPUP WINDOW
#include "shell/events/window_table.inc"
#undef POPUP
#undef WINDOW
};
