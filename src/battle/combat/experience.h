// Turns experience into levels. The experience of a fight counts when its room is passed.
#pragma once

#include <map>

#include "battle/forward.h"

struct ExpData {
  int currentlevel = 0;
  FP currentvalue;                               // within the level
  const std::map<int, FP>* levellist = nullptr;  // for each level, the experience from there to the next one

  void Init(int level, FP value, const std::map<int, FP>& list) {
    currentlevel = level, currentvalue = value, levellist = &list;
  }
  FP getcurrentmax() const;              // the experience from this level to the next one; below 0: there is none
  void Play(FP amount, Entity& entity);  // adds experience, and shows how the bar fills
};
