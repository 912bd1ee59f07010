// The ads that a player may watch, and how often.
#pragma once

#include "lobby/requests.h"
#include "platform/text.h"
#include "shell/events/windows.h"

struct AdPopMoudle {
  static void SendReqCostCnt(ShowTypeEnum what) {  // one more was watched
    Requests::Make(Format("AdPopMoudle.SendReqCostCnt {0}", int(what)));
  }
};
