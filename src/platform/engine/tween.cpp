#include "platform/engine/tween.h"

#include <cmath>
#include <utility>

#include "platform/engine/engine.h"
#include "platform/extract_if.h"

// From a share of the time, returns the share of the change.
static float ApplyEase(Ease ease, double timeShare) {
  const double rest = 1 - timeShare;
  switch (ease) {
    case Ease::Linear: return float(timeShare);
    case Ease::OutQuint: return float(1 - std::pow(rest, 5));
    case Ease::OutQuad: break;
  }
  return float(1 - rest * rest);
}

Tween& Tween::Start(Weak<Object> owner) {
  const auto tween = Make<Tween>();
  tween->owner = owner;
  tween->startFrame = Time::FrameCount();
  Engine::tweens.push_back(tween);
  return *tween;
}

Tween& Tween::AddStep(double seconds, Ease ease, std::function<Change()> begin) {
  steps.push_back({seconds, ease, std::move(begin)});
  return *this;
}

Tween& Tween::Wait(double seconds) {
  return AddStep(seconds, Ease::Linear, [] { return [](float) {}; });
}

Tween& Tween::Call(std::function<void()> action) {
  return AddStep(0, Ease::Linear, [action = std::move(action)] { return [action](float) { action(); }; });
}

Tween& Tween::Loops(int count) {
  loopsLeft = count;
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
    const Step& step = steps[currentStep];
    if (!change) change = step.begin();
    elapsed += seconds;
    if (elapsed < step.seconds) {
      change(ApplyEase(step.ease, elapsed / step.seconds));
    } else {
      FinishStep();
    }
  } catch (...) {
    running = false;
    Engine::ReportUncaught("tween");
  }
}

void Tween::FinishStep() {
  const Change finishedChange = std::exchange(change, {});
  elapsed = 0;
  if (++currentStep == steps.size()) {
    currentStep = 0;
    if (loopsLeft > 0) --loopsLeft;
    running = loopsLeft != 0;
  }
  finishedChange(1);  // at the end of this function, since the callback may call Kill(), which sets `running`
}

void Tween::Kill() { running = false; }

void Engine::AdvanceTweens() {
  for (const auto& tween : std::vector(tweens)) {
    const bool startedInEarlierFrame = tween->startFrame < Time::FrameCount();
    if (startedInEarlierFrame) tween->Advance(tween->unscaled ? Time::UnscaledDelta() : Time::Delta());
  }
  // Not std::erase_if(): a tween may own an object whose destructor starts another tween.
  ExtractIf(tweens, [](const auto& tween) { return !tween->running; });
}
