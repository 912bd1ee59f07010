#pragma once

#include "lobby/requests.h"
#include "platform/text.h"

struct Achievement_Module {
  static void SendAchiValuereq(int type, int value) {
    Requests::Make(Format("Achievement_Module.SendAchiValuereq {0} {1}", type, value));
  }
};
