// What outside services were asked or told where none is connected: kept for whoever wants to look.
#pragma once

#include <string>
#include <vector>

struct Requests {                      // any thread: a crash is told from where it happens
  static void Make(std::string what);  // "track Dungeon run_type=1"
  static std::vector<std::string> Take();
};
