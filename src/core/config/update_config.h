// The updates that this client skips.
#pragma once

#include "core/config/build.h"

struct UpdateConfig {
  // The host sets it. The client then ignores a downloaded copy of the game's data, too, and reads the packed one.
  static inline bool skipDataTableUpdate = false;
  static bool skipResourceUpdate() { return Build::IsIOS(); }
  static bool skipAllUpdate() { return Build::govVersion; }
};
