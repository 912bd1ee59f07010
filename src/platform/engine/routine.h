// Work that goes on over many frames. A routine belongs to a component and ends with it:
//   Routine Lamp::Blink() {
//     for (;;) {
//       Toggle();
//       co_await Seconds(0.5);
//     }
//   }
//   lamp->Run(lamp->Blink());
// A condition that owns something gets a name first:
//   const auto loaded = [request] { return request->done; };
//   co_await Until(loaded);
#pragma once

#include <coroutine>
#include <functional>
#include <type_traits>
#include <utility>

#include "platform/object.h"

class Component;
class RunningRoutine;

// What a routine waits for; looked at once a frame, and never in the frame in which it began to wait.
struct Wait {
  std::function<bool()> over;
  bool endOfFrame = false;  // looked at when everything else in the frame is done, this frame already
};
Wait NextFrame();
Wait EndOfFrame();
Wait Seconds(double seconds);  // of scaled time
Wait Until(std::function<bool()> condition);
template <class Closure>
concept OwnsSomething = !std::is_trivially_copyable_v<Closure> && !std::is_same_v<Closure, std::function<bool()>>;
template <OwnsSomething Closure>
Wait Until(const Closure&& condition) = delete;  // g++ 12 frees twice what a nameless one inside a co_await owns
Wait Ended(Ref<RunningRoutine> other);

class Routine {
 public:
  struct promise_type {
    Wait wait;
    Routine get_return_object() { return Routine(Handle::from_promise(*this)); }
    std::suspend_always initial_suspend() { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    std::suspend_always await_transform(Wait next) {
      wait = std::move(next);
      return {};
    }
    void return_void() {}
    void unhandled_exception() { throw; }  // to who resumed it; it is done then
  };

  Routine(Routine&& other) noexcept : handle(std::exchange(other.handle, nullptr)) {}
  ~Routine() { Free(); }

  // For who runs it.
  bool IsDue() const { return !IsOver() && (!handle.promise().wait.over || handle.promise().wait.over()); }
  void Resume() { handle.resume(); }  // when it is due
  bool IsOver() const { return !handle || handle.done(); }

 private:
  friend RunningRoutine;
  using Handle = std::coroutine_handle<promise_type>;
  explicit Routine(Handle handle) : handle(handle) {}
  void Free() {
    if (const Handle old = std::exchange(handle, nullptr)) old.destroy();
  }
  Handle handle;
};

Routine After(double seconds, std::function<void()> action);  // a call to be made later

// The handle of a routine that was started.
class RunningRoutine : public Object {
 public:
  RunningRoutine(Weak<Component> owner, Routine routine) : owner(owner), routine(std::move(routine)) {}
  bool Running() const { return running; }
  void Stop();

 private:
  friend class Engine;
  friend Component;
  bool WaitsForEndOfFrame() const { return running && routine.handle.promise().wait.endOfFrame; }
  void Step();  // goes on when its wait is over

  Weak<Component> owner;
  Routine routine;
  bool running = true, stepping = false;
  int waitsSince = -1;  // frame
};
