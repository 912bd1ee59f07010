// The base of all windows. A new window is a class such as this, and a line in its folder's list (windows.h):
//   class Mail_Panel : public CPanelBase {
//     Child<Text> txtTitle{this, "txtTitle"};
//     Child<CButtonVok> btnDelete{this, "btnDelete", "删除"};
//     void OnInitialize() override { btnDelete->onClick = [this] { Delete(); }; }
//     void OnFill() override { txtTitle->text = Mail_Module::GetModule().GetModuleData().title; }
//   };
// A closed window keeps its nodes for a while, so the next opening may use the same panel. What it has begun ends when
// it closes:
//   Run(After(0.15, [] { … }));              // a routine ends with the closing
//   Ask(question, WhileOpen([this] { … }));  // a callback that does nothing after it
// Events of the battle come through a BattleListener. A part that opens over the rest, such as a confirmation, has a
// RaycastImage, so that nothing behind it can be pressed:
//     Child<RaycastImage> confirm{this, "mail_delete_tip_panel"};
//     Child<CButtonVok> btnYes{this, "mail_delete_tip_panel/btnYes", "确定"};
#pragma once

#include <functional>

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "ui/framework/notification.h"

class CPanelBase : public Component {
 public:
  // --- for CControlBase
  void Initialize();
  void Open();
  void Close();
  void FillLater();  // calls OnFill() at the end of the frame. Panels call this, too
  bool bOpen = false;

  // --- nothing here calls these
  void SetParams(const EventArg& params) { OnSetParams(params); }

 protected:
  virtual void OnInitBefore() {}                // once, before the window gets its size: sets the flags below
  virtual void OnInitialize() {}                // once: sets what the buttons do
  virtual void OnSetParams(const EventArg&) {}  // only SetParams() calls this
  virtual void OnOpen() {}                      // each time, before OnFill()
  // Shows the data of the modules. Runs once at the end of a frame in which the window was opened, ShowWindow() was
  // called for the open window, or a notification came, also that of a new language. So an override must not change
  // what the player types, chooses or scrolls.
  virtual void OnFill() {}
  virtual void OnShowAgain() {}                         // ShowWindow() was called while the window is open
  virtual void OnClose() {}                             // the window is hidden already: no routine can start
  virtual void OnControlNotify(const Notification&) {}  // what OnFill() can't show
  virtual void SwitchLanguage() {}                      // after each opening, and when the language changes
  // Only CControlBase::GetEvent() calls this.
  virtual EventArg OnGetEvent(std::string_view /*eventName*/) { return {}; }
  bool CatchesPointer(Vector2) override { return !letsPointerThrough; }
  // Wraps a callback, so that it does nothing after the window was closed, even if it is open again.
  std::function<void()> WhileOpen(std::function<void()> action);

  bool bInitSize = true;            // the window gets the size of the screen
  bool letsPointerThrough = false;  // true: beside its buttons, the player can press what is behind the window
  bool staysInFront = false;        // true: also in front of windows that open later. For questions to the player

 private:
  friend class CControlBase;
  void OnEnable() final;  // panels use OnOpen() instead
  void FitToScreen();
  Routine Fill();
  bool isFilled = true;             // false: OnFill() is due
  int openCount = 0;                // so far; tells WhileOpen() one opening from the next
  Ref<RunningRoutine> fillRoutine;  // waits for the end of the frame
};
