#include "platform/engine/routine.h"

#include "platform/engine/engine.h"
#include "platform/failure.h"

Wait NextFrame() {
  return Until([] { return true; });
}
Wait EndOfFrame() {
  return {[] { return true; }, true};
}
Wait Until(std::function<bool()> condition) { return {std::move(condition)}; }
Wait Ended(Ref<RunningRoutine> other) {
  const auto over = [other] { return !other->IsRunning(); };
  return Until(over);
}
Wait Seconds(double seconds) {
  return Until([due = Time::Now() + seconds] { return Time::Now() >= due; });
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

// Destroys the variables of the routine. If the routine itself calls this, Step() does that after it.
void RunningRoutine::Stop() {
  running = false;
  if (!stepping) routine.Free();
}

void RunningRoutine::Step() {
  if (!owner) Stop();  // it was started in OnDestroy
  if (!running) return;
  const Ref<RunningRoutine> hold(this);
  stepping = true;
  try {
    if (routine.IsDue() && running) {  // the condition that IsDue() calls may have stopped it
      routine.Resume();
      waitStartFrame = Time::FrameCount();
    }
    running &= !routine.IsOver();
  } catch (...) {
    running = false;
    Engine::ReportUncaught("routine");
  }
  stepping = false;
  if (!running) Stop();
}

void Engine::StepRoutines(bool endOfFrame) {
  for (const auto& routine : std::vector(routines)) {
    if (routine->WaitsForEndOfFrame() != endOfFrame) continue;
    if (endOfFrame || routine->waitStartFrame < Time::FrameCount()) routine->Step();
  }
  std::erase_if(routines, [](const auto& routine) { return !routine->running; });
}
