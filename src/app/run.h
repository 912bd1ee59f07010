// A whole run without a screen: from the boot to the last map, or to the hero's end.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "boot/cores/cores.h"
#include "shell/events/player_input.h"

// What a player did in a run. Played again it gives the same run.
struct RunRecord {
  struct Answer {                              // to a window of the battle
    enum What { Live, Learn, Bargain, Free };  // the hero, a skill, with the demon, or who sits in a cage
    int frame = 0;
    What what = Live;
  };
  std::vector<PlayerInput> inputs;  // of each logic frame
  std::vector<Answer> answers;
};

struct RunOptions {
  std::string content;              // the folder of the packed game
  std::optional<std::string> map;   // played alone, in place of the run's levels
  bool fromTheFirstScreen = false;  // else in the middle of the battle, without a server
  uint64_t seed = 7;
  eDemoThreadMode threads = eDemoThreadMode::L_M_N;
  int frames = 0;                     // at most; 0: no limit
  bool fast = false;                  // as fast as the machine can, else as a player sees it
  int pictures = 1;                   // rendered for each logic frame: things glide from one to the next
  const RunRecord* replay = nullptr;  // in the player's place
};

std::string HashText(uint64_t hash);
struct RunResult {
  std::string result;  // "won", "lost", or "stopped" at the limit, or where nothing is left to do
  int maps = 0, frames = 0, kills = 0, gold = 0;
  uint64_t hash = 0;
  RunRecord record;
  std::string ToString() const;
};

void OpenGame(const RunOptions& options);  // throws a Failure when it cannot run
int64_t TodayAtNoon();                     // UTC ticks. A new day on a player's way would open a window before him

// Throws a Failure when the game cannot run. Lines are what a player would notice.
RunResult PlayRun(const RunOptions& options, std::function<void(const std::string& line)> tell);
