// What is done at once and then takes its time: a blow and a rest, a warning and a moment to see it.
#pragma once

#include "battle/ai/engine/pattern.h"
#include "battle/world/frame_time.h"

class TimedMove : public AIBehavior_move {
 public:
  TimedMove(::Entity& entity, FP seconds) : AIBehavior_move(entity), fTimeMax(seconds) {}

 protected:
  void Initialize() override {
    AIBehavior_move::Initialize();
    fTimePassed = 0;
  }
  EAIBehaviorState FrameTick(FP) override {
    fTimePassed += LogicFrameDeltaFP;
    return fTimePassed > fTimeMax ? EAIBehaviorState::SUCCESS : EAIBehaviorState::RUNNING;
  }

 private:
  const FP fTimeMax;
  FP fTimePassed;
};
