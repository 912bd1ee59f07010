#include "platform/engine/tween.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "platform/engine/engine.h"
#include "platform/take_out.h"

static float Eased(Ease ease, double share) {
  const double left = 1 - share;
  switch (ease) {
    case Ease::Linear: return float(share);
    case Ease::OutSine: return float(std::sin(share * std::numbers::pi / 2));
    case Ease::InQuint: return float(std::pow(share, 5));
    case Ease::OutQuint: return float(1 - std::pow(left, 5));
    case Ease::OutQuad: break;
  }
  return float(1 - left * left);
}

Tween& Tween::Start(Weak<Object> owner) {
  const auto tween = Make<Tween>();
  tween->owner = owner;
  tween->startFrame = Time::FrameCount();
  Engine::tweens.push_back(tween);
  return *tween;
}

Tween& Tween::Add(double seconds, Ease ease, std::function<Move()> begin) {
  steps.push_back({seconds, ease, std::move(begin)});
  return *this;
}

Tween& Tween::Wait(double seconds) {
  return Add(seconds, Ease::Linear, [] { return [](float) {}; });
}

Tween& Tween::Call(std::function<void()> action) {
  return Add(0, Ease::Linear, [action = std::move(action)] { return [action](float) { action(); }; });
}

Tween& Tween::Loops(int count) {
  loops = count;
  return *this;
}

Tween& Tween::Unscaled() {
  unscaled = true;
  return *this;
}

void Tween::Advance(double seconds) {
  if (!owner || current >= steps.size()) running = false;
  if (!running) return;
  try {
    const Step& step = steps[current];
    if (!move) move = step.begin();
    elapsed += seconds;
    if (elapsed < step.seconds) {
      const Move now = move;  // it may end or complete this very tween
      now(Eased(step.ease, elapsed / step.seconds));
    } else {
      Finish();
    }
  } catch (...) {
    running = false;
    Engine::Report("tween");
  }
}

// What a step calls at its end may start, kill or complete this very tween: it has left the step before.
void Tween::Finish() {
  const Move last = move ? std::exchange(move, {}) : steps[current].begin();
  elapsed = 0;
  if (++current == steps.size()) {
    current = 0;
    if (loops > 0) --loops;
    running = loops != 0;
  }
  last(1);
}

void Tween::Kill(bool complete) {
  if (complete && owner) {
    loops = 1;  // this round is the last
    while (running && !steps.empty()) Finish();
  }
  running = false;
}

void Engine::AdvanceTweens() {
  for (const auto& tween : std::vector(tweens)) {
    if (tween->startFrame < Time::FrameCount()) tween->Advance(tween->unscaled ? Time::UnscaledDelta() : Time::Delta());
  }
  TakeOut(tweens, [](const auto& tween) { return !tween->running; });
}
