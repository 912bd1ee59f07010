// Turns experience into levels. The experience of a fight counts when its room is passed.
#pragma once

#include <map>

#include "battle/forward.h"

struct ExpData {
  int currentlevel = 0;
  FP currentvalue;                               // within the level
  const std::map<int, FP>* levellist = nullptr;  // by level: the experience that it takes to leave it

  void Init(int level, FP value, const std::map<int, FP>& list) {
    currentlevel = level, currentvalue = value, levellist = &list;
  }
  FP getcurrentmax() const;              // below 0: there is no next level
  void Play(FP amount, Entity& entity);  // adds experience, and shows how the bar fills
};
