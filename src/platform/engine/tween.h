// A tween changes a value smoothly over time. It may have several steps, one after the other:
//   Tween::Start(this)
//       .To<Vector3>([=] { return node->local.position; }, top, 0.3, [=](Vector3 p) { node->local.position = p; })
//       .Call([=] { Land(); });
// This moves a node to the top in 0.3 s, and then calls Land(). The first change comes in the frame after the start.
// Each step takes at least one frame, even if it lasts 0 s. The tween ends with its owner. Main thread.
#pragma once

#include <functional>
#include <vector>

#include "platform/object.h"

// How the speed changes during a step.
enum class Ease {
  OutQuad,  // slows down toward the end
  Linear,   // stays the same
  OutQuint  // slows down more than with OutQuad
};

class Tween : public Object {
 public:
  // To keep the tween, make a Ref or a Weak of the result: the object is deleted after its last step.
  static Tween& Start(Weak<Object> owner);

  // Adds a step that changes a value to `end`. `get` returns the value at the begin of the step, and `set` is called
  // with the new value in each frame.
  template <class T>
  Tween& To(std::function<T()> get, T end, double seconds, std::function<void(T)> set, Ease ease = {}) {
    return AddStep(seconds, ease, [=]() -> Change {
      const T begin = get();
      return [=](float share) { set(share < 1 ? begin + (end - begin) * share : end); };
    });
  }
  Tween& Wait(double seconds);                // adds a step that does nothing
  Tween& Call(std::function<void()> action);  // adds a step that calls the action once
  Tween& Loops(int count);                    // plays all steps `count` times; below 0: for ever
  Tween& Unscaled();                          // ignores Time::scale: goes on while the game stands still

  bool IsRunning() const { return running; }
  void Kill();  // the value stays as it is now

 private:
  friend class Engine;
  using Change = std::function<void(float share)>;  // sets the value; 0 is the begin of the step, and 1 its end
  struct Step {
    double seconds;
    Ease ease;
    std::function<Change()> begin;  // called when the step begins
  };
  Tween& AddStep(double seconds, Ease ease, std::function<Change()> begin);
  void Advance(double seconds);
  void FinishStep();

  Weak<Object> owner;
  std::vector<Step> steps;
  std::size_t currentStep = 0;  // an index
  Change change;                // of the current step; empty: the step has not begun
  double elapsed = 0;           // s of the current step
  int loopsLeft = 1;            // with the current one; below 0: for ever
  int startFrame = 0;
  bool unscaled = false, running = true;
};
