/*
 * Runs steps that can yield other coroutines, by hand or as a Routine on a component. A Coroutine
 * keeps a stack of Steps; NextPause advances the top one until a pause comes up or the stack is
 * empty. Run and EnumerableRun take their pauses from it, and AsRoutine turns those into waits.
 */
#include "core/framework/coroutine.h"

#include "core/log/diagnostic.h"
#include "platform/engine/engine.h"

// --- steps

bool Steps::Advance() const {
  if (handle.done()) return false;
  handle.resume();
  return !handle.done();
}

// Only stores the other's steps; NextPause puts them on the stack and finishes them before this
// one goes on.
std::suspend_always Steps::promise_type::yield_value(Ref<Coroutine> other) {
  nested = other->EnumerableRun();
  return {};
}

// --- by hand

Ref<Coroutine> Coroutine::StartCoroutine(Steps steps, ExceptionHandler handler) {
  if (!steps) return nullptr;
  return Make<Coroutine>(std::move(steps), std::move(handler));
}

Coroutine::Coroutine(Steps steps, ExceptionHandler handler) : exceptionHandler(std::move(handler)) {
  enumerators.push_back(std::move(steps));
}

bool Coroutine::Advance(const Steps& steps) {
  try {
    return steps.Advance();
  } catch (...) {
    // Recorded before the handler runs. The exception then still reaches whoever advances the
    // coroutine.
    LastException = std::current_exception();
    if (exceptionHandler) exceptionHandler({LastException});
    throw;
  }
}

// Advances the innermost steps. When they end, the steps that yielded them go on in the same call.
std::optional<Coroutine::Pause> Coroutine::NextPause() {
  const Ref<Coroutine> keepAlive(this);  // a step may drop the last reference
  while (!IsFinished && !IsSuspended) {
    if (enumerators.empty() || !enumerators.back()) {
      IsFinished = true;
    } else if (!Advance(enumerators.back())) {
      enumerators.pop_back();
      IsFinished = enumerators.empty();
    } else {
      Steps::promise_type& step = enumerators.back().handle.promise();
      if (!step.nested) {
        waitsForTime = step.pause.forTime;
        return std::move(step.pause);
      }
      // The exchange clears `nested`; otherwise the same steps would be pushed again at the next
      // pause.
      enumerators.push_back(std::exchange(step.nested, nullptr));
    }
  }
  return {};
}

void Coroutine::Run() {
  // Passes over pauses that name a wait, without waiting, and stops at the first one that has
  // none.
  for (auto pause = NextPause(); pause && pause->wait; pause = NextPause()) {}
}

void Coroutine::RunUntilIsFinished() {
  while (!IsFinished && !IsSuspended) {
    Run();
    // WaitForSeconds counts down by Time::Delta, so at 0 this loop would never end.
    if (!IsFinished && waitsForTime && Time::Delta() <= 0) {
      Diagnostic::Error("Coroutine.RunUntilIsFinished: no time passes");
      return;
    }
  }
}

Steps Coroutine::EnumerableRun() {
  // Lives in the suspended steps, and so keeps the object while somebody holds them.
  const Ref<Coroutine> keepAlive(this);
  while (auto pause = NextPause()) co_yield *std::move(pause);
}

Steps Coroutine::WaitForNumberOfFrames(uint32_t frames) {
  for (; frames > 0; --frames) co_yield nullptr;
}

Steps Coroutine::WaitForSeconds(float seconds) {
  // 1 second at 0.4 a frame takes three pauses: 1, 0.6 and 0.2 are left before them. 0 or less
  // doesn't pause.
  for (double left = seconds; left > 0; left -= Time::Delta()) {
    Pause pause;
    pause.forTime = true;
    co_yield std::move(pause);
  }
}

// --- on a component

Routine Coroutine::AsRoutine() {
  const Ref<Coroutine> keepAlive(this);
  const Steps steps = EnumerableRun();
  while (steps.Advance()) {
    // A pause without a wait of its own lasts one frame.
    const Wait wait = steps.handle.promise().pause.wait.value_or(NextFrame());
    co_await wait;
  }
}

Ref<MarlCoroutine> MarlCoroutine::StartCoroutine(Component& behaviour, Steps steps, ExceptionHandler handler) {
  const auto started = Make<MarlCoroutine>(std::move(steps), std::move(handler));
  started->Coroutine = behaviour.Run(started->AsRoutine());
  return started;
}

static Routine AfterFrames(std::function<void()> action, int frames) {
  // With 0 frames or fewer, the action runs without a wait.
  for (; frames > 0; --frames) co_await NextFrame();
  if (action) action();
}

void MarlCoroutine::ProcessNextFrame(Weak<Component> behaviour, std::function<void()> action, int frames) {
  if (behaviour) behaviour->Run(AfterFrames(std::move(action), frames));
}

void MarlCoroutine::ProcessDelay(Weak<Component> behaviour, float seconds, std::function<void()> action) {
  if (action && behaviour) behaviour->Run(After(seconds, std::move(action)));
}

static Routine Poll(std::function<bool()> function) {
  while (!function()) co_await NextFrame();
}

// The function is asked before the first wait, then once a frame until it returns true.
void MarlCoroutine::ProcessUntil(Weak<Component> behaviour, std::function<bool()> function) {
  if (function && behaviour) behaviour->Run(Poll(std::move(function)));
}
