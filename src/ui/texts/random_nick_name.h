// A name for who does not think of one himself.
#pragma once

#include <string>

struct RandomNickNameMgr {
  static std::string GetRandomName(int length);  // letters; how the next one is written depends on the last
};
