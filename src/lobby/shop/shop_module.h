#pragma once

#include "lobby/requests.h"

struct Shop_Module {
  static void SendBuyAdTicketByWatchAdReq(bool showReward) {
    Requests::Make(showReward ? "Shop_Module.SendBuyAdTicketByWatchAdReq 1"
                              : "Shop_Module.SendBuyAdTicketByWatchAdReq 0");
  }
};
