// What features and services were asked that this program does not have yet: kept for whoever wants to look. Each has a
// stand-in in its own folder, with the functions that its callers will go on using.
#pragma once

#include <string>
#include <vector>

struct Requests {                      // any thread: a crash is told from where it happens
  static void Make(std::string what);  // "Farm_Module.SendReqQueryFarmInfo"
  static std::vector<std::string> Take();
};
