// Work in steps. A sequence of steps may yield further sequences, which run first:
//   Steps Pack() {
//     for (const auto& file : files) {
//       Add(file);
//       co_yield nullptr;                   // the next frame
//     }
//     co_yield Coroutine::WaitForSeconds(1);
//   }
// Its owner advances it by hand, or hands it to a component, which advances it once a frame. Main thread.
//
// Only ResourceMgr uses it here, to wait for a frame. Work over many frames is a routine of platform/engine/routine.h.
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
  // Until the next frame, unless there is a wait for the engine. Who advances by hand does not observe that.
  struct Pause {
    std::optional<Wait> wait;
    bool forTime = false;  // until enough time has passed
  };
  Pause pause;   // of the last step
  Steps nested;  // or what it wants to run first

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
  void unhandled_exception() { throw; }  // to who advanced it; it is over then
};

struct CoroutineExceptionEventArgs {
  std::exception_ptr Exception;
};

class Coroutine : public Object {
 public:
  using ExceptionHandler = std::function<void(const CoroutineExceptionEventArgs&)>;
  static Ref<Coroutine> StartCoroutine(Steps steps, ExceptionHandler handler = {});  // none for no steps
  explicit Coroutine(Steps steps, ExceptionHandler handler = {});

  virtual void Run();             // to the next pause
  virtual Steps EnumerableRun();  // advances this one, and pauses where it does

  bool IsFinished = false, IsSuspended = false;
  std::exception_ptr LastException;  // which a step threw; the caller got it too

  static Steps WaitForSeconds(float seconds);  // scaled

  // --- nothing here calls these
  virtual void RunUntilIsFinished();  // or until it is suspended, or waits for time while none passes
  static Steps WaitForNumberOfFrames(uint32_t frames);

 protected:
  Routine OnEngine();  // EnumerableRun, with the engine's waits

 private:
  using Pause = Steps::promise_type::Pause;
  std::optional<Pause> NextPause();  // none: finished or suspended
  bool Advance(const Steps& steps);

  std::vector<Steps> enumerators;  // the last one is being advanced, for the one before it
  const ExceptionHandler exceptionHandler;
  bool waitsForTime = false;
};

// Runs on a component, and ends with it.
class MarlCoroutine : public ::Coroutine {
 public:
  using ::Coroutine::ExceptionHandler;
  explicit MarlCoroutine(Steps steps, ExceptionHandler handler = {})
      : ::Coroutine(std::move(steps), std::move(handler)) {}
  static Ref<MarlCoroutine> StartCoroutine(Component& behaviour, Steps steps, ExceptionHandler handler = {});

  // They do nothing once the component has ended, or without an action.
  static void ProcessNextFrame(Weak<Component> behaviour, std::function<void()> action, int frames);  // 0: at once

  Ref<RunningRoutine> Coroutine;  // others may wait for its end

  // --- nothing here calls these
  static void ProcessDelay(Weak<Component> behaviour, float seconds, std::function<void()> action);
  static void ProcessUntil(Weak<Component> behaviour, std::function<bool()> function);  // once a frame until it is true
};
