// The only clock of the battle's logic: what is to happen each logic frame, and what is to happen later.
#pragma once

#include <atomic>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "battle/world/life_cycle.h"
#include "platform/fixed.h"
#include "platform/handler.h"

class TimerSystem : public ISystem {
 public:
  using Action = std::function<void(FP delay)>;

  static TimerSystem* Get();  // of the running world, or none
  FP AliveTime() const { return FP::FromRaw(_AliveTime); }

  // Called each frame with its length. Twice added is called twice; the last one is removed first.
  void AddToUpdater(Handler<FP> func);
  void RemoveFromUpdater(const Handler<FP>& func);

  // In the first frame in which the delay has passed, this one counting when its timers are still to come. What is due
  // in one frame runs in reverse order. The answer takes it back.
  uint64_t AddDelayToTrrgger(Action actionTrig, FP delay);
  uint64_t AddDelayToTrrgger(Handler<FP> actionTrig, FP delay);
  void RemoveDelay(uint64_t token);
  void RemoveDelay(const Handler<FP>& actionTrig);  // the earliest of several

  void FrameTick() override;
  void CallDestroy() override;

 private:
  struct DelayToTrigger {
    uint64_t token;
    FP dalayTime, passedTime;
    std::optional<Handler<FP>> handler;  // or an action
    Action action;
  };
  std::atomic<int64_t> _AliveTime = 0;  // windows read it too
  std::vector<Handler<FP>> OnFrameTick;
  std::vector<DelayToTrigger> delayToTriggers;
  uint64_t lastToken = 0;
};
