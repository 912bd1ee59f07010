// Routines and timers on the lock-step time. Whoever owns the runner pumps it. Nothing here does: it is for work of the
// logic core that waits in seconds and has no part in a battle, whose rules count frames.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/engine/routine.h"
#include "platform/shared_handlers.h"

// For who asks by himself. After its end it starts anew.
class WaitForSecondsRealtime {
 public:
  explicit WaitForSecondsRealtime(double seconds) : waitTime(seconds) {}
  bool keepWaiting();
  double waitTime;

 private:
  double m_WaitUntilTime = -1;
};

class CoroutineRunner {
 public:
  void StartCoroutine(Routine routine);        // its first step runs at once
  void Update();                               // those that start meanwhile, too. One that fails is reported and ends
  static Wait WaitForSeconds(double seconds);  // more than that, on the lock-step time; windows wait with Seconds

 private:
  static void Step(Routine& routine);
  std::vector<std::unique_ptr<Routine>> lstRoutine;  // in the order of their start
};

// The runner that all share. Any thread may start a routine; it goes on with who pumps.
struct CoroutineHelper {
  static void StartCoroutine(Routine routine);
  static void DoUpdate();
};

class LTimer {
 public:
  using DoneHandler = std::function<void(bool inTime)>;
  static void DoStart();         // the ticker
  static Routine StartTicker();  // for who runs it himself. It never ends
  static inline SharedHandlers<int64_t> OnTickPerSeconds;
  static inline int64_t CurrentTick = 0;

  static void WaitUntil(std::function<bool()> condition, DoneHandler done, double timeOut);
  static void WaitWhile(std::function<bool()> condition, DoneHandler done, double timeOut);
  static void AfterSeconds(double seconds, std::function<void()> action);

  static void ExecuteOnMainThread(std::function<void()> action);  // any thread. Runs in the next DoUpdate
  static void DoUpdate();

 private:
  static inline std::mutex _mainThreadLock;
  static inline std::vector<std::function<void()>> _mainThreadActions;
};
