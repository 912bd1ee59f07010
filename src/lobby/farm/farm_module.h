#pragma once

#include "lobby/requests.h"
#include "platform/text.h"

struct Farm_Module {
  static void SendReqQueryFarmInfo() { Requests::Make("Farm_Module.SendReqQueryFarmInfo"); }
  static void SendReqFarming(int seed) { Requests::Make(Format("Farm_Module.SendReqFarming {0}", seed)); }
  static void SendReqFarmSF(int item, int slot) {  // fertilises the plot at the hero
    Requests::Make(Format("Farm_Module.SendReqFarmSF {0} {1}", item, slot));
  }
};
