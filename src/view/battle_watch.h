// A stopwatch that runs with the battle's time: it stands still during a pause, an ad or a phone call.
#pragma once

#include <algorithm>
#include <utility>

#include "battle/world/game_mgr.h"

class BattleStopwatch {
 public:
  void Restart() { last = battleStatus.aliveTime; }
  float LapSeconds() {  // s since the last call, or since Restart(). 0: a new battle has begun since
    const int64_t now = battleStatus.aliveTime;
    return FP::FromRaw(std::max<int64_t>(now - std::exchange(last, now), 0)).ToFloat();
  }

 private:
  int64_t last = battleStatus.aliveTime;
};
