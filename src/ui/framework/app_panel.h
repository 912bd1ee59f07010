// The window manager. So far it knows which windows are open, and nobody looks into them.
#pragma once

#include <functional>
#include <set>
#include <string>

enum class PanelType {
  WindowID_Lobby = 2,
  WindowID_GameOver = 3,
  WindowID_Battle = 4,
  WindowID_Loading = 5,
  WindowID_CommonPopPanel = 21,
  WindowID_Pause = 22,
  WindowID_ItemTip = 65,
  WindowID_DataTableUpdate = 74,
  WindowID_Friend_Invite = 122,
  WindowID_TeamUp = 125,
  WindowID_StageTitle = 149,
  WindowID_AloneRevive = 151,
  WindowID_DPS = 153
};

class App_Panel {
 public:
  static App_Panel& Instance();
  void Init() {}
  void ShowWindow(PanelType window) { open.insert(window); }
  void CloseWindow(PanelType window) { open.erase(window); }
  void CloseLoading() { CloseWindow(PanelType::WindowID_Loading); }
  bool IsWindowOpened(PanelType window) const { return open.contains(window); }

  void ShowCommonPopPanel(std::string title, std::string content, std::function<void()> confirm,
                          std::function<void()> cancel);
  void Answer(bool confirmed);  // as a player who presses one of the two buttons

 private:
  std::set<PanelType> open;
  std::string title, content;
  std::function<void()> confirm, cancel;
};
