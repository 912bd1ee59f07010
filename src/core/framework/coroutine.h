// Work in steps: a function that pauses with co_yield. It may also yield another sequence of steps, which then runs to
// its end first:
//   Steps Pack() {
//     for (const auto& file : files) {
//       Add(file);
//       co_yield nullptr;                   // the next frame
//     }
//     co_yield Coroutine::WaitForSeconds(1);
//   }
// The owner calls Run(), or gives the steps to a component (MarlCoroutine), which advances them once a frame. Main
// thread.
//
// Here, only ResourceMgr uses this file: it calls ProcessNextFrame. Everything else that takes several frames is a
// Routine (platform/engine/routine.h).
#pragma once

#include <coroutine>
#include <cstdint>
#include <exception>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "platform/engine/node.h"
#include "platform/handler.h"

class Coroutine;

// What a function with co_yield returns. It owns the function's state. Null: no steps.
class Steps {
 public:
  struct promise_type;

  Steps(std::nullptr_t = nullptr) {}
  Steps(Steps&& other) noexcept : handle(std::exchange(other.handle, nullptr)) {}
  Steps& operator=(Steps other) noexcept {
    std::swap(handle, other.handle);
    return *this;
  }
  ~Steps() {
    if (handle) handle.destroy();
  }
  explicit operator bool() const { return bool(handle); }

 private:
  friend Coroutine;
  explicit Steps(std::coroutine_handle<promise_type> handle) : handle(handle) {}
  bool Advance() const;  // to the next pause; false at the end

  std::coroutine_handle<promise_type> handle;
};

struct Steps::promise_type {
  struct Pause {
    std::optional<Wait> wait;  // for the engine; none: until the next frame. Coroutine::Run() doesn't wait for it
    bool forTime = false;      // a step of WaitForSeconds
  };
  Pause pause;   // that the last co_yield asked for
  Steps nested;  // that the last co_yield wants to run first

  Steps get_return_object() { return Steps(std::coroutine_handle<promise_type>::from_promise(*this)); }
  std::suspend_always initial_suspend() { return {}; }
  std::suspend_always final_suspend() noexcept { return {}; }
  std::suspend_always yield_value(std::nullptr_t) { return yield_value(Pause()); }
  std::suspend_always yield_value(Wait wait) { return yield_value(Pause{std::move(wait)}); }
  std::suspend_always yield_value(Pause next) {
    pause = std::move(next);
    return {};
  }
  std::suspend_always yield_value(Steps steps) {
    nested = std::move(steps);
    return {};
  }
  std::suspend_always yield_value(Ref<Coroutine> other);
  void return_void() {}
  void unhandled_exception() { throw; }  // out of Advance(). The steps have ended then
};

struct CoroutineExceptionEventArgs {
  std::exception_ptr Exception;
};

// Runs a sequence of steps, and the sequences that it yields.
class Coroutine : public Object {
 public:
  using ExceptionHandler = std::function<void(const CoroutineExceptionEventArgs&)>;
  static Ref<Coroutine> StartCoroutine(Steps steps, ExceptionHandler handler = {});  // null if there are no steps
  explicit Coroutine(Steps steps, ExceptionHandler handler = {});

  virtual void Run();             // to the next pause that isn't a Wait of the engine
  virtual Steps EnumerableRun();  // steps that advance this coroutine, and pause where it pauses

  bool IsFinished = false, IsSuspended = false;  // the owner may set IsSuspended, to stop it for a while
  std::exception_ptr LastException;              // that a step threw; the caller of Run() got it, too

  static Steps WaitForSeconds(float seconds);  // of game time, which pauses stop

  // --- nothing here calls these
  virtual void RunUntilIsFinished();  // or is suspended, or waits for game time during a pause
  static Steps WaitForNumberOfFrames(uint32_t frames);

 protected:
  Routine AsRoutine();  // runs this coroutine as a Routine of a component

 private:
  using Pause = Steps::promise_type::Pause;
  std::optional<Pause> NextPause();  // nullopt: finished or suspended
  bool Advance(const Steps& steps);

  std::vector<Steps> enumerators;  // a stack: each was yielded by the one before it, and the last one runs
  const ExceptionHandler exceptionHandler;
  bool waitsForTime = false;  // the last pause was one of WaitForSeconds
};

// A coroutine that a component advances once a frame. It ends with the component.
class MarlCoroutine : public ::Coroutine {
 public:
  using ::Coroutine::ExceptionHandler;
  explicit MarlCoroutine(Steps steps, ExceptionHandler handler = {})
      : ::Coroutine(std::move(steps), std::move(handler)) {}
  static Ref<MarlCoroutine> StartCoroutine(Component& behaviour, Steps steps, ExceptionHandler handler = {});

  // Calls the action after so many frames; 0: at once. Does nothing if the component has ended by then.
  static void ProcessNextFrame(Weak<Component> behaviour, std::function<void()> action, int frames);

  Ref<RunningRoutine> Coroutine;  // on the component

  // --- nothing here calls these
  static void ProcessDelay(Weak<Component> behaviour, float seconds, std::function<void()> action);
  // Calls the function once a frame until it returns true.
  static void ProcessUntil(Weak<Component> behaviour, std::function<bool()> function);
};
