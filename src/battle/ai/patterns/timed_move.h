// The base of patterns that act in Initialize(), and then wait: a strike and a rest, or a warning and the time to see
// it.
#pragma once

#include "battle/ai/engine/pattern.h"

class TimedMove : public AIBehavior_routine {
 public:
  TimedMove(::Entity& entity, FP seconds) : AIBehavior_routine(entity), fTimeMax(seconds) {}

 protected:
  Routine Run() override { co_await ForActingTime(fTimeMax); }

 private:
  const FP fTimeMax;  // s
};
