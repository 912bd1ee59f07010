// Timer calls back after some real time: pauses and slow motion don't matter. TaskQueue runs tasks by their priority.
// Main thread.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "core/framework/event_args.h"
#include "platform/engine/node.h"
#include "platform/handler.h"

struct TimerOptions {
  bool repeat = false;  // calls back again after each interval
  // Counts on while the timer is paused. A callback that was due then comes when it goes on. Nothing here uses this.
  bool countsWhilePaused = false;
};

class Timer : public Component {
 public:
  using EventHandler = Handler<Timer&, const TKEventArgs&>;
  // Adds a timer to the target, and starts it. interval: s. Returns null if there is no target.
  static Timer* StartTimer(Node* target, const EventHandler& handler, double interval, TimerOptions options = {});

  void StartTimer() { bTimerIsActive = bTimerIsRunning = true; }  // goes on after a pause
  void StopTimer() { bTimerIsActive = false; }                    // removed in the next frame
  void ResetTimer() { fCountDownTime = fTimeInterval, fDeltaTime = 0; }

  void AddEvent(const EventHandler& handler) { RemoveEvent(handler), EventRaise.Add(handler); }  // at most once
  void RemoveEvent(const EventHandler& handler) { EventRaise.Remove(handler); }
  HandlerList<Timer&, const TKEventArgs&> EventRaise;

  // --- nothing here calls these
  static Node& GetTimerGameObj();  // a node for timers that outlast the scene
  void PauseTimer() { bTimerIsRunning = false; }
  bool IsTimerActive() const { return bTimerIsActive; }
  bool IsTimerRunning() const { return bTimerIsRunning; }
  double GetCurrentTime() const { return fCountDownTime; }
  std::string GetCurrentTimeString() const;  // 05.00

 private:
  void Update() override;
  bool IsDue();

  bool bTimerIsActive = false, bTimerIsRunning = false, bRepeat = false, isRealTime = false;
  double fTimeInterval = 0, fCountDownTime = 0;  // s, between two callbacks
  double fDeltaTime = 0;                         // s since the last callback, without pauses
  double fLastTime = 0;                          // Time::RealNow() of the last callback
};

// Tasks that the owner runs late in a frame. Nothing here uses it.
class TaskQueue {
 public:
  static constexpr int PRIORITY_HIGHEST = 0, PRIORITY_NORMAL = 100, PRIORITY_LOW = 200;
  // The lower the number, the earlier. The task is dropped if marlObj has ended by then.
  void PostTask(Weak<Object> marlObj, std::string name, std::function<void()> action, int priority);
  void ExecuteOneTask();
  void ExecuteTasks();  // also those that these tasks post

 private:
  struct Task {
    Weak<Object> marlObj;
    std::function<void()> action;
    std::string name;  // for debuggers
    int priority;
  };
  std::vector<Task> taskList;  // the last one is the next to run
};
