/*
 * Initialize() passes one fixed name to Requests::Make() and returns nothing.
 */
#pragma once

#include "lobby/requests.h"

struct AssetService {
  static void Initialize() { Requests::Make("AssetService.Initialize"); }
};
