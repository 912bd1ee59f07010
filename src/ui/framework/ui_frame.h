#pragma once

#include "lobby/requests.h"

struct CUIFrame {
  static void SendNotification(const std::string& name) {  // to the open windows
    Requests::Make("CUIFrame.SendNotification " + name);
  }
};
