// News from a feature for the windows that are open.
#pragma once

#include <string>

#include "battle/world/event_mgr.h"
#include "ui/framework/notify_strings.h"

struct Notification {
  std::string Name;  // one of NotifyStrings
  EventArg Body;     // reading it as another kind than it is throws
  std::string Type;
  int Index = 1;
};
