// The clock of the battle's rules. It counts logic frames, so it is the same on all devices of a team, and stands still
// while the game is paused. It calls functions in each frame, or once after a delay.
//   TimerSystem::Get()->AddDelayToTrrgger([hero = Ref(this)](FP) { hero->OnRevive(); }, 2);  // in 2 s
// The world may have changed by then: test what you captured, for example with IsDeadOrRemoved().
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
  using Action = std::function<void(FP delay)>;  // delay: the same as in AddDelayToTrrgger()

  static TimerSystem* Get();                               // of the running world. null: there is none
  FP AliveTime() const { return FP::FromRaw(aliveTime); }  // s since the world's first frame. Any thread

  // --- functions that are called in each frame, with its length in seconds
  // A function that was added twice is called twice, and has to be removed twice.
  void AddToUpdater(Handler<FP> func);
  void RemoveFromUpdater(const Handler<FP>& func);

  // --- actions that are called once, in the first frame in which their delay (s) has passed
  // This may be the present frame, unless another delayed action adds the new one. If several are due in a frame, the
  // last added is called first.
  uint64_t AddDelayToTrrgger(Action actionTrig, FP delay);  // returns a token for RemoveDelay()
  uint64_t AddDelayToTrrgger(Handler<FP> actionTrig, FP delay);
  void RemoveDelay(uint64_t token);
  void RemoveDelay(const Handler<FP>& actionTrig);  // only the one that was added first

  void FrameTick() override;
  void CallDestroy() override;

 private:
  struct DelayedAction {  // old name: DelayToTrigger
    uint64_t token;
    FP delay, passed;                    // s
    std::optional<Handler<FP>> handler;  // empty: `action` is called
    Action action;
  };
  void CallUpdaters();
  void CallDueActions();
  DelayedAction* NewestUpTo(uint64_t token);  // null: no delayed action has this token or a lower one

  std::atomic<int64_t> aliveTime = 0;         // FP::raw
  std::vector<Handler<FP>> updaters;          // see AddToUpdater()
  std::vector<DelayedAction> delayedActions;  // sorted by token
  uint64_t lastToken = 0;
};
