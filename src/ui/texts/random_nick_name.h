// Random names. A new player gets one as a proposal if the server has proposed none.
#pragma once

#include <string>

struct RandomNickNameMgr {
  static std::string GetRandomName(int length);  // length: letters from A to Y, in upper and lower case
};
