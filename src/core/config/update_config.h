// Which updates this client does without.
#pragma once

#include "core/config/build.h"

struct UpdateConfig {
  static inline bool skipDataTableUpdate = false;  // and what was downloaded before stays unread: the host's choice
  static bool skipResourceUpdate() { return Build::IsIOS(); }
  static bool skipAllUpdate() { return Build::govVersion; }
};
