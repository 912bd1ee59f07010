#include "platform/engine/routine.h"

#include "platform/engine/engine.h"
#include "platform/failure.h"

Wait NextFrame() {
  return Until([] { return true; });
}
Wait EndOfFrame() {
  return {.condition = [] { return true; }, .endOfFrame = true};
}
Wait Until(std::function<bool()> condition) { return {std::move(condition)}; }
Wait Ended(Ref<RunningRoutine> other) {
  const auto hasEnded = [other] { return !other->IsRunning(); };
  return Until(hasEnded);
}
Wait Seconds(double seconds) {
  return Until([end = Time::Now() + seconds] { return Time::Now() >= end; });
}

Routine After(double seconds, std::function<void()> action) {
  co_await Seconds(seconds);
  action();
}

Ref<RunningRoutine> Component::Run(Routine routine) {
  if (!node->IsActiveInScene()) throw Failure("a routine needs an active node: " + node->name);
  hasRoutines = true;
  const auto running = Make<RunningRoutine>(Weak<Component>(this), std::move(routine));
  Engine::routines.push_back(running);
  running->Step();
  return running;
}

void Component::StopRoutines() {
  if (!std::exchange(hasRoutines, false)) return;
  for (std::size_t i = 0; i < Engine::routines.size(); ++i) {  // by index: a destructor may start another routine
    const Ref<RunningRoutine> routine = Engine::routines[i];
    if (routine->owner.Get() == this) routine->Stop();
  }
}

void RunningRoutine::Stop() {
  running = false;
  if (!isStepping) routine.Free();  // or the routine itself has called this, and still uses its variables
}

void RunningRoutine::Step() {
  if (!owner) Stop();  // the component has ended, as when the routine was started in OnDestroy()
  if (!running) return;
  const Ref<RunningRoutine> hold(this);
  isStepping = true;
  try {
    if (routine.IsDue() && running) {  // the condition that IsDue() calls may have stopped the routine
      routine.Resume();
      waitStartFrame = Time::FrameCount();
    }
    running &= !routine.IsOver();
  } catch (...) {
    running = false;
    Engine::ReportUncaught("routine");
  }
  isStepping = false;
  if (!running) Stop();
}

void Engine::StepRoutines(RoutinePhase phase) {
  const bool isEndOfFrame = phase == RoutinePhase::EndOfFrame;
  for (const auto& routine : std::vector(routines)) {
    if (routine->WaitsForEndOfFrame() != isEndOfFrame) continue;
    const bool waitsSinceEarlierFrame = routine->waitStartFrame < Time::FrameCount();
    if (isEndOfFrame || waitsSinceEarlierFrame) routine->Step();
  }
  std::erase_if(routines, [](const auto& routine) { return !routine->running; });
}
