// The results of a run, for the window at its end.
#pragma once

#include <optional>

#include "shell/events/battle.h"

struct GameOver_Module {
  static inline std::optional<LMEvent_OnGameOver> gameoverEvt;  // the run's result; empty: it goes on
  static inline int Count = 0;                                  // ad tickets that the player got during the run
  // Counts the runs. An ad that ends in a later run adds no tickets to that run's Count.
  static inline int runNumber = 0;
};
