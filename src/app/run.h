// Plays the game without a screen: a single run until the hero has won or lost, or the whole tour from the first screen
// to the log-out.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "boot/cores/cores.h"
#include "shell/events/player_input.h"

// All that a player did in a run. A replay of it gives the same run.
struct RunRecord {
  struct Answer {  // to a window of the battle
    enum Kind {
      Revive,       // revives the hero
      LearnSkill,   // chooses a new skill
      AcceptOffer,  // accepts an offer of the demon
      FreeCaptive   // frees the captive of a cage
    };
    int frame = 0;
    Kind kind = Revive;
  };
  std::vector<PlayerInput> inputs;  // of each logic frame
  std::vector<Answer> answers;
};

struct RunOptions {
  std::string content;              // the folder of the packed game
  std::optional<std::string> map;   // the only map of the run; empty: the usual levels
  bool fromTheFirstScreen = false;  // true: the whole tour with a lobby server. false: only a battle, without a server
  uint64_t seed = 7;                // of the battle's random numbers
  eDemoThreadMode threads = eDemoThreadMode::L_M_N;
  int frames = 0;                     // the run stops after so many logic frames; 0: no limit
  bool fast = false;                  // as fast as the machine can; false: in real time
  int rendersPerFrame = 1;            // rendered frames in a logic frame
  const RunRecord* replay = nullptr;  // plays this record; null: the Pilot plays
};

std::string HashText(uint64_t hash);  // 16 hexadecimal digits
struct RunResult {
  std::string result;  // "won", "lost", or "stopped": by the limit of frames, or because the pilot found no way on
  int maps = 0, frames = 0, kills = 0, gold = 0;  // frames: logic frames. gold: what was left at the end
  uint64_t hash = 0;                              // see Pilot::hash
  RunRecord record;
  std::string ToString() const;
};

void OpenGame(const RunOptions& options);  // loads the packed game. Throws a Failure if files are missing or damaged

// UTC ticks. Scripted players start at noon: at midnight, the window of the new day would open and cover others.
int64_t TodayAtNoon();

// Throws a Failure if the game can't run. reportLine: receives a line for each event that a player would notice.
RunResult PlayRun(const RunOptions& options, std::function<void(const std::string& line)> reportLine);
