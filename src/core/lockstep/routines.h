// Routines and timers that wait in seconds of LTime (lockstep/time.h). Nothing here uses them. They are for work of the
// logic core beside the battle; the battle itself counts frames.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/concurrent_handlers.h"
#include "platform/engine/routine.h"

// True until the time has passed; the first call of keepWaiting() starts it. After its end, the next call starts it
// again.
class WaitForSecondsRealtime {
 public:
  explicit WaitForSecondsRealtime(double seconds) : waitTime(seconds) {}
  bool keepWaiting();
  double waitTime;  // s

 private:
  double m_WaitUntilTime = -1;  // s of LTime; -1: not started
};

// Runs routines. Its owner calls Update() once in each pass.
class CoroutineRunner {
 public:
  void StartCoroutine(Routine routine);        // its first step runs at once
  void Update();                               // also runs routines that start meanwhile. Reports those that throw
  static Wait WaitForSeconds(double seconds);  // of LTime. Seconds() waits for the time of the windows

 private:
  static void Step(Routine& routine);
  std::vector<std::unique_ptr<Routine>> lstRoutine;  // in the order of their start
};

// A runner that all share. Any thread may start a routine; the thread that calls DoUpdate() continues it.
struct CoroutineHelper {
  static void StartCoroutine(Routine routine);
  static void DoUpdate();
};

class LTimer {
 public:
  using DoneHandler = std::function<void(bool inTime)>;
  // --- the ticker raises OnTickPerSeconds once a second
  static void DoStart();         // starts it on the shared runner
  static Routine StartTicker();  // for another runner. It never ends
  static inline ConcurrentHandlers<int64_t> OnTickPerSeconds;
  static inline int64_t CurrentTick = 0;  // s since the ticker has started

  // --- callbacks on the shared runner, with times in seconds. inTime is false after a timeout.
  static void WaitUntil(std::function<bool()> condition, DoneHandler done, double timeOut);
  static void WaitWhile(std::function<bool()> condition, DoneHandler done, double timeOut);
  static void AfterSeconds(double seconds, std::function<void()> action);

  // --- DoUpdate(), on the main thread, runs the actions that other threads have added
  static void ExecuteOnMainThread(std::function<void()> action);
  static void DoUpdate();

 private:
  static inline std::mutex _mainThreadLock;
  static inline std::vector<std::function<void()>> _mainThreadActions;
};
