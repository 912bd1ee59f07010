// Turns experience into levels. The experience of a fight counts when its room is passed.
#pragma once

#include <map>

#include "battle/forward.h"

struct ExpData {
  int currentlevel = 0;
  FP currentvalue;              // within the level
  std::map<int, FP> levellist;  // for each level, the experience from there to the next one

  FP ExpToNextLevel() const;             // from the beginning of this level; below 0: there is no next level
  void Play(FP amount, Entity& entity);  // adds experience, and shows how the bar fills
};
