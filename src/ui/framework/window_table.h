// The table of all windows (shell/events/window_table.inc): the scenes and the layer of each.
#pragma once

#include <span>
#include <string_view>

#include "shell/events/panel_type.h"

// Only eFrontTopMost has an effect: its windows are in front of all others, and most of them outlive their scene.
enum class LayerType {
  eRoot,
  eInGame,
  eFront,
  eFrontEvent,
  eFront2,
  eFront3,
  ePanelTips,
  eFrontMask,
  eFrontNet,
  eFrontTopMost
};

struct GamePanelList {
  // The scenes in which a window is used. App_Panel keeps no list of eOther: these are tools and hints, which open and
  // close beside the windows of the scene.
  enum EPanelUseRange { eLobby, eBattle, eBoth, eOther };
  struct WindowData {
    PanelType id;
    const char* ClassName;  // of its control; null: events may name the id, but it has no window
    EPanelUseRange UseRange;
    LayerType layer;
    bool isPop;                  // a POPUP in the table. Only GetWindowPop() reads this
    bool OutlivesScene() const;  // true: stays open when the scene ends
  };
  static std::span<const WindowData> windowClass();
  static const WindowData& Row(PanelType id);  // throws a Failure if the id has no row

  static bool HasControl(std::string_view className);  // a row names this control
  // From the first row that names the control; eRoot: there is none.
  static LayerType GetWindowLayerType(std::string_view className);

  // Rewards from the town's people. The player sees one at a time, and the others wait in App_Panel::mCacheQueue.
  static bool NeedCache(PanelType id);
  // All rewards of the town, also those above. If one comes during a battle, the player sees it later, in the town.
  static bool IsTownReward(PanelType id);

  // --- nothing here calls these
  static bool GetWindowPop(std::string_view className);
  static bool IsPauseUI(PanelType id);
  static bool GetReOpenMainClose(PanelType id);
};
