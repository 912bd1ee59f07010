// What the window at the end of a run shows.
#pragma once

#include <optional>

#include "shell/events/battle.h"

struct GameOver_Module {
  static inline std::optional<LMEvent_OnGameOver> gameoverEvt;  // of the last run
  static inline int Count = 0;                                  // tickets for ads that were watched during the run
  static inline int run = 0;                                    // its number: an ad may end in the next one
};
