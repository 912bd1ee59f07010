// All windows by their ids, and where each belongs.
#pragma once

#include <span>
#include <string_view>

#include "shell/events/panel_type.h"

// Only the topmost one matters: its windows lie in front of all others.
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
  enum EPanelUseRange { eLobby, eBattle, eBoth, eOther };  // who enters a battle closes the lobby's windows
  struct WindowData {
    PanelType id;
    const char* ClassName;  // of its control; null: there is no such window
    EPanelUseRange UseRange;
    LayerType layer;
    bool isPop;
    bool IsOfClient() const;  // and not of the scene in which it was opened
  };
  static std::span<const WindowData> windowClass();
  static const WindowData& Row(PanelType id);  // a Failure for an id without one

  static bool Knows(std::string_view className);
  // Of the first row that names the control.
  static LayerType GetWindowLayerType(std::string_view className);

  static bool NeedCache(PanelType id);  // the rewards of the town's people, which are shown one at a time
  static bool IsGift(PanelType id);     // what the town gives: nobody wants to see it in the middle of a fight

  // --- nothing here calls these
  static bool GetWindowPop(std::string_view className);
  static bool IsPauseUI(PanelType id);
  static bool GetReOpenMainClose(PanelType id);
};
