// The three workshops.
#pragma once

#include "lobby/requests.h"
#include "proto/enums.h"

struct WorkShop_Module {
  static void OpenWorkShopPanel(E_WORKSHOP_TYPE shop) {
    Requests::Make("WorkShop_Module.OpenWorkShopPanel " + std::to_string(shop));
  }
};
