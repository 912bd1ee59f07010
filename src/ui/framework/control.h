// A control stands for one window from its opening to its closing. The nodes of the window, with its panel, outlive the
// control: mCacheUIPanel keeps them for the next opening. Most windows use CControlBase itself, with a row that
// windows.h describes.
#pragma once

#include <map>

#include "ui/framework/panel.h"

class CControlBase;

struct WindowClass {
  std::string ClassName;                       // of the control
  std::string UI_Prefab_Path;                  // of the template, below "Prefab/UI/"
  std::vector<std::string> notificationNames;  // names of the notifications that the window receives
  Ref<CControlBase> (*make)(const WindowClass& window) = nullptr;
};

struct WindowCacheData {
  Weak<Node> obj;          // the window's topmost node
  Weak<CPanelBase> panel;  // null until it has been initialised
  double lasttime = 0;     // s, by Time::RealNow(): when the window was last opened
};

class CControlBase : public Object {
 public:
  explicit CControlBase(const WindowClass& window) : ControlerName(window.ClassName), window(window) {}
  const std::string ControlerName;
  Weak<Node> ViewObj;  // the window's topmost object

  virtual std::vector<std::string> GetNotifyStr() const;
  void Notify(const Notification& notification);  // passes the notification on to the panel
  void OnInit();                                  // builds the window, or shows it again
  void OnDispose();                               // hides the window
  void OnShowAgain();                             // ShowWindow() was called for the open window
  // The window's panel, in spite of the name. The first call initialises it. Null: the template is missing.
  CPanelBase* ctrl();

  static Node* GetParent(std::string_view controlName);   // the node that a new window is put on
  static void RemoveCache(std::string_view controlName);  // destroys the window's nodes
  // The windows that exist, open or closed, by the names of their controls.
  static inline std::map<std::string, WindowCacheData, std::less<>> mCacheUIPanel;

  // --- nothing here calls these
  static void Remove(std::string_view controlName);  // only forgets the panel, which ctrl() then initialises again
  EventArg GetEvent(std::string_view eventName) { return ctrl() ? ctrl()->OnGetEvent(eventName) : EventArg(); }

 protected:
  // --- the steps of OnInit()
  virtual void OnRegisterBefore() {}  // before all others
  virtual void OnCreateOnce() {}      // only if the nodes had to be built
  virtual void OnCreateEvery();       // at each opening: opens the panel
  // --- others
  virtual void OnDeleteAfter();  // at the closing: closes the panel
  virtual void OnControlNotify(const Notification& notification);
  virtual void SwitchLanguage();

 private:
  const WindowClass& window;
};
