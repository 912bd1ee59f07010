#include "platform/engine/tween.h"

#include <cmath>
#include <utility>

#include "platform/engine/engine.h"
#include "platform/extract_if.h"

static float Eased(Ease ease, double share) {
  const double left = 1 - share;
  switch (ease) {
    case Ease::Linear: return float(share);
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
  if (!owner || steps.empty()) running = false;
  if (!running) return;
  try {
    const Step& step = steps[current];
    if (!move) move = step.begin();
    elapsed += seconds;
    if (elapsed < step.seconds) {
      move(Eased(step.ease, elapsed / step.seconds));
    } else {
      FinishStep();
    }
  } catch (...) {
    running = false;
    Engine::ReportUncaught("tween");
  }
}

// Goes on to the next step before it sets the last value of this one: if the callback calls Kill(), that has to hold.
void Tween::FinishStep() {
  const Move last = std::exchange(move, {});
  elapsed = 0;
  if (++current == steps.size()) {
    current = 0;
    if (loops > 0) --loops;
    running = loops != 0;
  }
  last(1);
}

void Tween::Kill() { running = false; }

void Engine::AdvanceTweens() {
  for (const auto& tween : std::vector(tweens)) {
    if (tween->startFrame < Time::FrameCount()) tween->Advance(tween->unscaled ? Time::UnscaledDelta() : Time::Delta());
  }
  ExtractIf(tweens, [](const auto& tween) { return !tween->running; });
}
