// The base of patterns that act in Initialize(), and then wait: a strike and a rest, or a warning and the time to see
// it.
#pragma once

#include "battle/ai/engine/pattern.h"

class ActAndWait : public MonsterRoutine {
 public:
  ActAndWait(::Entity& entity, FP seconds) : MonsterRoutine(entity), seconds(seconds) {}

 protected:
  Routine Run() override { co_await ForActingTime(seconds); }

 private:
  const FP seconds;
};
