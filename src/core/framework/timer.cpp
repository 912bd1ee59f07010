/*
 * Timer measures real time frame by frame, raises its event when the interval is over, and then
 * begins again or removes itself. TaskQueue keeps its list sorted on insertion, so running a task
 * just takes the last element.
 */
#include "core/framework/timer.h"

#include <algorithm>

#include "core/log/diagnostic.h"
#include "platform/engine/engine.h"
#include "platform/text.h"

Node& Timer::GetTimerGameObj() {
  if (Node* const existing = Node::Find("TimerObj")) return *existing;
  Node& timerObj = Node::Create("TimerObj");
  timerObj.KeepAcrossScenes();
  return timerObj;
}

Timer* Timer::StartTimer(Node* target, const EventHandler& handler, double interval, TimerOptions options) {
  if (!target) {
    Diagnostic::Error("timer target cannot be null!!!!!!!!!!!!!!!!!");
    return nullptr;
  }
  Timer& timer = target->Add<Timer>();
  timer.fTimeInterval = timer.fCountDownTime = interval;
  timer.bRepeat = options.repeat;
  timer.isRealTime = options.countsWhilePaused;
  timer.fLastTime = Time::RealNow();
  timer.EventRaise.Add(handler);
  timer.StartTimer();
  return &timer;
}

std::string Timer::GetCurrentTimeString() const { return TextArg(fCountDownTime).Format("00.00"); }

// Call this once per frame, since each call may add the frame's time to fDeltaTime.
bool Timer::IsDue() {
  if (!bTimerIsActive || !bTimerIsRunning) return false;
  if (isRealTime) return Time::RealNow() - fLastTime > fCountDownTime;
  fDeltaTime += Time::UnscaledDelta();  // not reached while the timer is paused, so that time doesn't count
  return fDeltaTime >= fCountDownTime;
}

void Timer::Update() {
  if (IsDue()) {
    fLastTime = Time::RealNow();
    EventRaise(*this, {});
    // The excess isn't carried over: with an interval of 1 s and frames of 0.3 s, callbacks come
    // every 1.2 s.
    if (bRepeat)
      ResetTimer();
    else
      StopTimer();
  }
  // A handler can end a repeating timer with StopTimer(), since ResetTimer() doesn't make it
  // active again.
  if (!bTimerIsActive) Destroy();
}

// The task with the lowest number `priority` runs first. So it is at the end of the list, from where ExecuteOneTask()
// takes it.
void TaskQueue::PostTask(Weak<Object> marlObj, std::string name, std::function<void()> action, int priority) {
  // Goes before tasks of equal priority, so those posted earlier run first: 100 into 200, 100, 0
  // lands right after the 200.
  const auto next = std::ranges::find_if(taskList, [&](const Task& task) { return task.priority <= priority; });
  taskList.insert(next, {marlObj, std::move(action), std::move(name), priority});
}

void TaskQueue::ExecuteOneTask() {
  if (taskList.empty()) return;
  // Taken out before it runs, since the action may post tasks and so move the elements.
  const Task task = std::move(taskList.back());
  taskList.pop_back();
  if (task.marlObj) task.action();
}

void TaskQueue::ExecuteTasks() {
  while (!taskList.empty()) ExecuteOneTask();
}
