// The classes of the windows. Each folder lists its own in one function, which boot/client_windows.cpp calls:
//   void ListMail(Windows& windows) {
//     windows.Add<Mail_Panel>("Mail_Control", "Mail/Mail_Panel", {N::Mail::mail_List, N::Mail::delMail});
//   }
#pragma once

#include <initializer_list>
#include <string_view>

#include "platform/engine/assets.h"
#include "ui/framework/control.h"

class Windows {
 public:
  // The control's name stands in the window table. A control with a will of its own has a class.
  template <class Panel, class Control = CControlBase>
  void Add(const char* control, const char* path, std::initializer_list<const char*> notifies = {}) {
    const auto build = [](Node& root) { MakeOffset(root).Add<Panel>(); };
    const auto make = [](const WindowClass& window) { return Ref<CControlBase>(Make<Control>(window)); };
    Add({control, path, {notifies.begin(), notifies.end()}, make}, build);
  }
  static const WindowClass* Find(std::string_view control);  // null: no such class

 private:
  static void Add(WindowClass window, void (*build)(Node& root));
  static Node& MakeOffset(Node& root);
};
