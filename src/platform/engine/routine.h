// A routine is a function that goes on over many frames (a coroutine). It belongs to a component, and ends with it:
//   Routine Lamp::Blink() {
//     for (;;) {
//       Toggle();
//       co_await Seconds(0.5);
//     }
//   }
//   lamp->Run(lamp->Blink());
// A routine may also wait for a condition. If the lambda owns something, such as a Ref, it has to be in a variable.
// Without that, it doesn't compile (see Until):
//   const auto isLoaded = [request] { return request->done; };
//   co_await Until(isLoaded);
#pragma once

#include <coroutine>
#include <functional>
#include <type_traits>
#include <utility>

#include "platform/object.h"

class Component;
class RunningRoutine;

// What a routine waits for. The condition is called in each frame, after Update(), and the routine goes on when it
// returns true. The first call is in the next frame.
struct Wait {
  std::function<bool()> condition;
  // True: the condition is called after LateUpdate() instead, and the first call is in this frame.
  bool endOfFrame = false;
};
Wait NextFrame();
Wait EndOfFrame();
Wait Seconds(double seconds);  // of Time::Now()
Wait Until(std::function<bool()> condition);
Wait Ended(Ref<RunningRoutine> other);  // until the other routine has ended, or was stopped

// Refuses a temporary lambda that owns something, since g++ 12 destroys such a lambda twice in a co_await.
template <class Closure>
concept OwnsSomething = !std::is_trivially_copyable_v<Closure> && !std::is_same_v<Closure, std::function<bool()>>;
template <OwnsSomething Closure>
Wait Until(const Closure&& condition) = delete;

class Routine {
 public:
  struct promise_type {  // the compiler calls these functions
    Wait wait;           // what the routine waits for; without a condition: it has not begun
    Routine get_return_object() { return Routine(Handle::from_promise(*this)); }
    std::suspend_always initial_suspend() { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    std::suspend_always await_transform(Wait next) {
      wait = std::move(next);
      return {};
    }
    void return_void() {}
    void unhandled_exception() { throw; }  // Resume() throws it, and the routine has ended
  };

  Routine(Routine&& other) noexcept : handle(std::exchange(other.handle, nullptr)) {}
  ~Routine() { Free(); }

  // --- for the code that runs routines: RunningRoutine, and CoroutineRunner in core/lockstep

  bool IsDue() const { return !IsOver() && (!handle.promise().wait.condition || handle.promise().wait.condition()); }
  void Resume() { handle.resume(); }  // call this only if IsDue() is true
  bool IsOver() const { return !handle || handle.done(); }

 private:
  friend RunningRoutine;
  using Handle = std::coroutine_handle<promise_type>;
  explicit Routine(Handle handle) : handle(handle) {}
  void Free() {  // destroys the variables of the routine
    if (const Handle old = std::exchange(handle, nullptr)) old.destroy();
  }
  Handle handle;
};

Routine After(double seconds, std::function<void()> action);  // waits, and then calls the action

// A routine that was started with Component::Run().
class RunningRoutine : public Object {
 public:
  RunningRoutine(Weak<Component> owner, Routine routine) : owner(owner), routine(std::move(routine)) {}
  bool IsRunning() const { return running; }
  void Stop();

 private:
  friend class Engine;
  friend Component;
  bool WaitsForEndOfFrame() const { return running && routine.handle.promise().wait.endOfFrame; }
  void Step();  // resumes the routine if its wait is over

  Weak<Component> owner;
  Routine routine;
  bool running = true;
  bool isStepping = false;  // true during Step()
  int waitStartFrame = -1;  // the frame in which the routine began to wait; -1: it has not begun
};
