// The classes of the windows. Each folder lists its own in one function, which boot/client_windows.cpp calls:
//   void RegisterMail(Windows& windows) {
//     windows.Add<Mail_Panel>("Mail_Control", "Mail/Mail_Panel", {N::Mail::mail_List, N::Mail::delMail});
//   }
#pragma once

#include <initializer_list>
#include <string_view>

#include "platform/engine/assets.h"
#include "ui/framework/control.h"

class Windows {
 public:
  // control: the name in the window table. path: the window's template, below "Prefab/UI/". notifications: the names of
  // those that the window receives. Control: a class derived from CControlBase, for a window with special steps.
  template <class Panel, class Control = CControlBase>
  void Add(const char* control, const char* path, std::initializer_list<const char*> notifications = {}) {
    const auto build = [](Node& root) { MakeOffset(root).Add<Panel>(); };
    const auto make = [](const WindowClass& window) { return Ref<CControlBase>(Make<Control>(window)); };
    Add({control, path, {notifications.begin(), notifications.end()}, make}, build);
  }
  static const WindowClass* Find(std::string_view control);  // null: no such window

 private:
  static void Add(WindowClass window, void (*build)(Node& root));
  static Node& MakeOffset(Node& root);  // the child that gets the panel
};
