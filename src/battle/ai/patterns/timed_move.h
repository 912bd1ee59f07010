// What is done at once and then takes its time: a blow and a rest, a warning and a moment to see it.
#pragma once

#include "battle/ai/engine/pattern.h"

class TimedMove : public AIBehavior_told {
 public:
  TimedMove(::Entity& entity, FP seconds) : AIBehavior_told(entity), fTimeMax(seconds) {}

 protected:
  Routine Run() override { co_await Pause(fTimeMax); }

 private:
  const FP fTimeMax;
};
