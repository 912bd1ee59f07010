/*
 * Steps routines once per pass, on an owner's runner or on the shared one behind CoroutineHelper.
 * LTimer builds its ticker, timeouts and delays as routines for such a runner; actions for the
 * main thread wait in a separate list that LTimer::DoUpdate() empties. LTime::DoUpdate() must run
 * in each pass too, because LTimer's waits read values that change only there.
 */
#include "core/lockstep/routines.h"

#include "core/lockstep/time.h"
#include "platform/extract_if.h"
#include "platform/failure.h"

Wait CoroutineRunner::WaitForSeconds(double seconds) {
  return Until([begin = LTime::timeSinceLevelLoad, seconds] { return LTime::timeSinceLevelLoad - begin > seconds; });
}

bool WaitForSecondsRealtime::keepWaiting() {
  const double now = LTime::realtimeSinceStartup();
  // With waitTime 2, a first call at 10.0 sets 12.0. Calls before 12.0 return true; the first one
  // from then on returns false and resets it to -1.
  if (m_WaitUntilTime < 0) m_WaitUntilTime = now + waitTime;
  if (now < m_WaitUntilTime) return true;
  m_WaitUntilTime = -1;
  return false;
}

// --- runners

void CoroutineRunner::Step(Routine& routine) {
  try {
    if (routine.IsDue()) routine.Resume();
  } catch (...) { ReportFailure("lock-step routine"); }
}

void CoroutineRunner::StartCoroutine(Routine routine) {
  auto started = std::make_unique<Routine>(std::move(routine));
  Step(*started);
  lstRoutine.push_back(std::move(started));
}

void CoroutineRunner::Update() {
  // By index, since a step may append a routine and so move the vector's storage. Finished ones
  // are removed after the loop, so no index shifts.
  for (std::size_t i = 0; i < lstRoutine.size(); ++i) Step(*lstRoutine[i]);
  ExtractIf(lstRoutine, [](const auto& routine) { return routine->IsOver(); });
}

static std::recursive_mutex runnerLock;                 // a step may start another routine
static CoroutineRunner& runner = *new CoroutineRunner;  // never destroyed: other static objects may use it

void CoroutineHelper::StartCoroutine(Routine routine) {
  const std::lock_guard hold(runnerLock);
  runner.StartCoroutine(std::move(routine));
}

void CoroutineHelper::DoUpdate() {
  const std::lock_guard hold(runnerLock);
  runner.Update();
}

// --- timers

Routine LTimer::StartTicker() {
  for (CurrentTick = 0;;) {
    co_await CoroutineRunner::WaitForSeconds(1);
    OnTickPerSeconds(++CurrentTick);
  }
}

void LTimer::DoStart() { CoroutineHelper::StartCoroutine(StartTicker()); }

static Routine WaitForResult(bool expected, std::function<bool()> condition, LTimer::DoneHandler done, double timeOut) {
  // With a timeOut of 0.1 s and passes of 0.04 s, 0.06, 0.02 and -0.02 are left, so done(false)
  // comes in the third pass.
  for (; timeOut > 0 && condition() != expected; timeOut -= LTime::deltaTime) co_await NextFrame();
  done(timeOut > 0);
}

void LTimer::WaitUntil(std::function<bool()> condition, DoneHandler done, double timeOut) {
  CoroutineHelper::StartCoroutine(WaitForResult(true, std::move(condition), std::move(done), timeOut));
}
void LTimer::WaitWhile(std::function<bool()> condition, DoneHandler done, double timeOut) {
  CoroutineHelper::StartCoroutine(WaitForResult(false, std::move(condition), std::move(done), timeOut));
}

static Routine CallAfter(double seconds, std::function<void()> action) {
  co_await CoroutineRunner::WaitForSeconds(seconds);
  action();
}
void LTimer::AfterSeconds(double seconds, std::function<void()> action) {
  CoroutineHelper::StartCoroutine(CallAfter(seconds, std::move(action)));
}

void LTimer::ExecuteOnMainThread(std::function<void()> action) {
  const std::lock_guard hold(_mainThreadLock);
  _mainThreadActions.push_back(std::move(action));
}

void LTimer::DoUpdate() {
  std::vector<std::function<void()>> actions;
  {
    const std::lock_guard hold(_mainThreadLock);
    // The actions run without the lock, so one may call ExecuteOnMainThread(); its new action
    // waits for the next DoUpdate().
    actions.swap(_mainThreadActions);
  }
  for (const auto& action : actions) {
    try {
      action();
    } catch (...) { ReportFailure("LTimer.DoUpdate"); }
  }
}
