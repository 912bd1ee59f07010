// A tween changes a value smoothly over time. It may have several steps, one after the other:
//   Tween::Start(this).To<Vector3>([=] { return node->local.position; }, up, 0.3,
//                                  [=](Vector3 now) { node->local.position = now; }).Call([=] { Land(); });
// The first change comes in the frame after the start. Each step takes at least one frame, even if it has no length.
// The tween ends with its owner. Main thread.
#pragma once

#include <functional>
#include <vector>

#include "platform/object.h"

// How the speed changes on the way: it slows down toward the end (Out), and more so with Quint than with Quad.
enum class Ease { OutQuad, Linear, OutQuint };

class Tween : public Object {
 public:
  static Tween& Start(Weak<Object> owner);  // keep a Ref or a Weak to it, never the reference itself

  // `get` returns the value when the step begins, and `set` takes the new one in each frame.
  template <class T>
  Tween& To(std::function<T()> get, T end, double seconds, std::function<void(T)> set, Ease ease = {}) {
    return Add(seconds, ease, [=]() -> Move {
      const T begin = get();
      return [=](float share) { set(share < 1 ? begin + (end - begin) * share : end); };
    });
  }
  Tween& Wait(double seconds);
  Tween& Call(std::function<void()> action);
  Tween& Loops(int count);  // plays all steps so often; below 0: for ever
  Tween& Unscaled();        // ignores Time::scale: it never stands still

  bool IsRunning() const { return running; }
  void Kill();  // the value stays where it is

 private:
  friend class Engine;
  using Move = std::function<void(float share)>;  // sets the value; 0 is the begin of the step, and 1 its end
  struct Step {
    double seconds;
    Ease ease;
    std::function<Move()> begin;  // called when the step begins
  };
  Tween& Add(double seconds, Ease ease, std::function<Move()> begin);
  void Advance(double seconds);
  void FinishStep();

  Weak<Object> owner;
  std::vector<Step> steps;
  std::size_t current = 0;  // step
  Move move;                // of the current step; empty: it has not begun
  double elapsed = 0;       // s of the current step
  int loops = 1;            // left, with this one; below 0: no end
  int startFrame = 0;
  bool unscaled = false, running = true;
};
