// The battle's time, for what the screen counts: it stands still whenever the battle does, however long a pause, an ad
// or a call takes.
#pragma once

#include <algorithm>
#include <utility>

#include "battle/world/game_mgr.h"

class BattleWatch {
 public:
  float Lap() {  // s since the last one; none of a battle that has begun since
    const int64_t now = gameClockState.aliveTime;
    return FP::FromRaw(std::max<int64_t>(now - std::exchange(last, now), 0)).ToFloat();
  }

 private:
  int64_t last = gameClockState.aliveTime;
};
