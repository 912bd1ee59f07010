// The base of patterns that act at once, in Initialize(), and then rest: a blow and a rest, or a warning and the time
// to see it.
#pragma once

#include "battle/ai/engine/pattern.h"

class TimedMove : public AIBehavior_told {
 public:
  TimedMove(::Entity& entity, FP seconds) : AIBehavior_told(entity), fTimeMax(seconds) {}

 protected:
  Routine Run() override { co_await Pause(fTimeMax); }

 private:
  const FP fTimeMax;  // s
};
