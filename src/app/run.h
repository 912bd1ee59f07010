// A whole run without a screen: from the boot to the last map, or to the hero's end.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "shell/nodes/cores.h"

struct RunOptions {
  std::string content;  // the folder of the packed game
  uint64_t seed = 17;
  eDemoThreadMode threads = eDemoThreadMode::L_M_N;
  int frames = 0;     // at most; 0: no limit
  bool fast = false;  // as fast as the machine can, else as a player sees it
};

struct RunResult {
  std::string result;  // "won", "lost", or "stopped" at the limit
  int maps = 0, frames = 0, kills = 0, gold = 0;
  uint64_t hash = 0;
  std::string ToString() const;
};

// Throws a Failure when the game cannot run. Lines are what a player would notice.
RunResult PlayRun(const RunOptions& options, std::function<void(const std::string& line)> tell);
