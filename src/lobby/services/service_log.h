// A log of the calls to outside services: ads, analytics, voice chat and the phone. Without a device, nothing else sees
// them. Tests read it.
#pragma once

#include <string>
#include <vector>

struct ServiceLog {                        // any thread: a crash is tracked on the thread where it happens
  static void Add(std::string what);       // adds a call, such as "track Dungeon run_type=1"
  static std::vector<std::string> Take();  // the calls since the last time; at most the first 1000
};
