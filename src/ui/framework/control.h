// A window from its opening to its closing. Most differ only in their template and in what they want to hear, so they
// are rows (windows.h); one with a will of its own derives from this.
#pragma once

#include <map>

#include "ui/framework/panel.h"

class CControlBase;

struct WindowClass {
  std::string ClassName;              // of the control
  std::string UI_Prefab_Path;         // of the template, below "Prefab/UI/"
  std::vector<std::string> notifies;  // what it wants to hear
  Ref<CControlBase> (*make)(const WindowClass& window) = nullptr;
};

struct WindowCacheData {
  Weak<Node> obj;
  Weak<CPanelBase> panel;  // initialised
  double lasttime = 0;     // when it was last opened, in real seconds
};

class CControlBase : public Object {
 public:
  explicit CControlBase(const WindowClass& window) : ControlerName(window.ClassName), window(window) {}
  const std::string ControlerName;
  Weak<Node> ViewObj;  // the window's topmost object

  virtual std::vector<std::string> GetNotifyStr() const;
  void Notify(const Notification& news);
  void OnInit();     // builds or shows the window
  void OnDispose();  // hides it
  void OnAskedAgain();
  CPanelBase* ctrl();  // its panel; none when the template is missing

  static Node* GetParent(std::string_view controlName);                             // of a new window
  static void Remove(std::string_view controlName);                                 // forgets its panel
  static void RemoveCache(std::string_view controlName);                            // and destroys its objects
  static inline std::map<std::string, WindowCacheData, std::less<>> mCacheUIPanel;  // of all windows built so far

  // --- nothing here calls these
  EventArg GetEvent(std::string_view eventName) { return ctrl() ? ctrl()->OnGetEvent(eventName) : EventArg(); }

 protected:
  virtual void OnRegisterBefore() {}
  virtual void OnCreateOnce() {}
  virtual void OnCreateEvery();
  virtual void OnDeleteAfter();
  virtual void OnControlNotify(const Notification& news);
  virtual void SwitchLanguage();

 private:
  const WindowClass& window;
};
