#pragma once

#include "lobby/requests.h"
#include "platform/text.h"

struct BackPack_Module {
  static void SendChangeItemReq(int propID, int count, int localPosInt, bool discard, int wear, int64_t uid) {
    Requests::Make(Format("BackPack_Module.SendChangeItemReq {0} {1} {2} {3} {4} {5}", propID, count, localPosInt,
                          discard, wear, uid));
  }
};
