#pragma once

#include "lobby/requests.h"

struct Farm_Module {
  static void SendReqQueryFarmInfo() { Requests::Make("Farm_Module.SendReqQueryFarmInfo"); }
};
