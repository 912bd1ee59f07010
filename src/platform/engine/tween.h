// Moves a value over time, or several one after the other:
//   Tween::Start(this).To<Vector3>([=] { return node->local.position; }, up, 0.3,
//                                  [=](Vector3 now) { node->local.position = now; }).Call([=] { Land(); });
// It moves for the first time in the frame after its start, each step takes at least a frame, and it ends with its
// owner. Main thread.
#pragma once

#include <functional>
#include <vector>

#include "platform/object.h"

enum class Ease { OutQuad, Linear, OutSine, InQuint, OutQuint };

class Tween : public Object {
 public:
  static Tween& Start(Weak<Object> owner);  // who keeps the answer keeps a Ref or a Weak

  template <class T>
  Tween& To(std::function<T()> get, T end, double seconds, std::function<void(T)> set, Ease ease = {}) {
    return Add(seconds, ease, [=]() -> Move {
      const T begin = get();
      return [=](float share) { set(share < 1 ? begin + (end - begin) * share : end); };
    });
  }
  Tween& Wait(double seconds);
  Tween& Call(std::function<void()> action);
  Tween& Loops(int count);  // of the whole; below 0: without an end
  Tween& Unscaled();        // runs on while the game stands still

  bool Running() const { return running; }
  void Kill(bool complete = false);  // where it stands, or where it would have come to

 private:
  friend class Engine;
  using Move = std::function<void(float share)>;
  struct Step {
    double seconds;
    Ease ease;
    std::function<Move()> begin;  // when its turn comes
  };
  Tween& Add(double seconds, Ease ease, std::function<Move()> begin);
  void Advance(double seconds);
  void Finish();  // the current step

  Weak<Object> owner;
  std::vector<Step> steps;
  std::size_t current = 0;
  Move move;
  double elapsed = 0;
  int loops = 1, startFrame = 0;
  bool unscaled = false, running = true;
};
