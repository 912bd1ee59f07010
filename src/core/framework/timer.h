// Calls back after a while, and does work late in the frame. Both count real time, whatever the game's time scale.
// Main thread.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "core/framework/event_args.h"
#include "platform/engine/node.h"
#include "platform/handler.h"

struct TimerOptions {
  bool repeat = false;    // calls back again and again, each time after the same interval
  bool realTime = false;  // counts while the timer is paused, too: what was due meanwhile comes when it goes on
};

class Timer : public Component {
 public:
  using EventHandler = Handler<Timer&, const TKEventArgs&>;
  static Node& GetTimerGameObj();  // the windows' timers sit there; it survives scene loads

  // The interval is in seconds. Null without a target.
  static Timer* StartTimer(Node* target, const EventHandler& handler, double interval, TimerOptions options = {});

  void StartTimer() { bTimerIsActive = bTimerIsRunning = true; }  // goes on after a pause
  void StopTimer() { bTimerIsActive = false; }                    // it is gone after the next frame
  void ResetTimer() { fCountDownTime = fTimeInterval, fDeltaTime = 0; }

  void AddEvent(const EventHandler& handler) { RemoveEvent(handler), EventRaise.Add(handler); }  // stands in it once
  void RemoveEvent(const EventHandler& handler) { EventRaise.Remove(handler); }
  HandlerList<Timer&, const TKEventArgs&> EventRaise;

  // --- nothing here calls these
  void PauseTimer() { bTimerIsRunning = false; }
  bool IsTimerActive() const { return bTimerIsActive; }
  bool IsTimerRunning() const { return bTimerIsRunning; }
  double GetCurrentTime() const { return fCountDownTime; }
  std::string GetCurrentTimeString() const;  // 05.00

 private:
  void Update() override;
  bool IsDue();

  bool bTimerIsActive = false, bTimerIsRunning = false, bRepeat = false, isRealTime = false;
  double fTimeInterval = 0, fCountDownTime = 0;  // seconds
  double fDeltaTime = 0, fLastTime = 0;          // since the last call; its moment in real time
};

// Its owner runs it once a frame, after the updates. Nothing here has one.
class TaskQueue {
 public:
  static constexpr int PRIORITY_HIGHEST = 0, PRIORITY_NORMAL = 100, PRIORITY_LOW = 200;
  void PostTask(Weak<Object> marlObj, std::string name, std::function<void()> action, int priority);
  void ExecuteOneTask();  // dropped when its object has ended
  void ExecuteTasks();    // those that are posted meanwhile, too

 private:
  struct Task {
    Weak<Object> marlObj;
    std::function<void()> action;
    std::string name;  // for debuggers
    int priority;
  };
  std::vector<Task> taskList;  // the next one is the last
};
