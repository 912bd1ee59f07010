// Random names, for players who don't think of one.
#pragma once

#include <string>

struct RandomNickNameMgr {
  static std::string GetRandomName(int length);  // length: letters from A to Y, in upper and lower case
};
