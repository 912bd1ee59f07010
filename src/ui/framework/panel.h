// A window. What differs from others stands in one class and in one line of its folder's list (windows.h):
//   class Mail_Panel : public CPanelBase {
//     Child<Text> txtTitle{this, "txtTitle"};
//     Child<CButtonVok> btnDelete{this, "btnDelete", "删除"};
//     void OnInitialize() override { btnDelete->onClick = [this] { Delete(); }; }
//     void OnFill() override { txtTitle->text = Mail_Module::GetModule().GetModuleData().title; }
//   };
// Its objects stay for a while when it is closed, and are used again. What it does later ends with its closing:
//   Run(After(0.15, [] { … }));                  // battle_listener.h: what it hears of the battle
//   Ask(question, WhileOpen([this] { … }));      // what others call, however late
// A part that opens over the rest, such as a confirmation, has a RaycastImage: what lies behind it cannot be pressed.
//     Child<RaycastImage> confirm{this, "mail_delete_tip_panel"};
//     Child<CButtonVok> btnYes{this, "mail_delete_tip_panel/btnYes", "确定"};
#pragma once

#include <functional>

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "ui/framework/notification.h"

class CPanelBase : public Component {
 public:
  // For the window's control.
  void Initialize();
  void Open();
  void Close();
  void FillLater();
  bool bOpen = false;

  // --- nothing here calls these
  void SetParams(const EventArg& params) { OnSetParams(params); }

 protected:
  virtual void OnInitBefore() {}
  virtual void OnInitialize() {}  // once: what the buttons do
  virtual void OnSetParams(const EventArg&) {}
  virtual void OnOpen() {}  // each time; its lists are not filled yet
  // Shows what the modules know, once at the end of a frame in which it was opened or asked for again, heard news, or
  // the language changed. What the player types, chooses or scrolls is left alone.
  virtual void OnFill() {}
  virtual void OnAskedAgain() {}                        // somebody wants to open it while it is open
  virtual void OnClose() {}                             // it is hidden already: no routine can start
  virtual void OnControlNotify(const Notification&) {}  // what a filling does not tell
  virtual EventArg OnGetEvent(std::string_view /*eventName*/) { return {}; }
  virtual void SwitchLanguage() {}  // when it opens, and when the player chooses another one
  bool CatchesPointer(Vector2) override { return !letsPointerThrough; }
  std::function<void()> WhileOpen(std::function<void()> action);  // it does nothing once the window was closed

  bool bInitSize = true;            // it is made as large as the screen
  bool letsPointerThrough = false;  // to what lies behind it, beside its own buttons
  bool staysInFront = false;        // of windows that open later, for it asks him something

 private:
  friend class CControlBase;
  void OnEnable() final;  // OnOpen is for windows
  Routine Fill();
  bool isFilled = true;
  int openings = 0;
  Ref<RunningRoutine> filling;
};
