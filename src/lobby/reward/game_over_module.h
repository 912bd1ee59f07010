// The results of a run, for the window at its end.
#pragma once

#include <optional>

#include "shell/events/battle.h"

struct GameOver_Module {
  static inline std::optional<LMEvent_OnGameOver> gameoverEvt;  // of the last run
  static inline int Count = 0;                                  // ad tickets that the player got during the run
  static inline int runNumber = 0;  // the run's number: an ad that ends in the next run doesn't count there
};
