// Turns the experience of a run into levels. What a fight brings counts when its room is passed.
#pragma once

#include <map>

#include "battle/forward.h"

struct ExpData {
  int currentlevel = 0;
  FP currentvalue;                               // within the level
  const std::map<int, FP>* levellist = nullptr;  // what it takes to leave each level

  void Init(int level, FP value, const std::map<int, FP>& list) {
    currentlevel = level, currentvalue = value, levellist = &list;
  }
  FP getcurrentmax() const;  // below 0: there is no next level
  void Play(FP amount, Entity& entity);
};
