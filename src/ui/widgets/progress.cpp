#include "ui/widgets/progress.h"

#include <algorithm>
#include <cmath>

#include "platform/text.h"

// --- ProgressEvent

void ProgressEvent::Awake() {
  InitFill();
  OnAwake();
}

// Measures the full bar, once. SetValue() may be called before Awake(), so both call this.
void ProgressEvent::InitFill() {
  if (std::exchange(isMeasured, true)) return;
  const Vector2 size = fill->Size();
  width = size.x;
  height = size.y;
}

// A template may give the fill no width. Then the full bar is as large as the node around it.
void ProgressEvent::RefreshSize() {
  const Node* const parent = fill->GetNode().Parent();
  const Rectangle* const parentPlace = parent ? parent->Get<Rectangle>() : nullptr;
  if (width != 0 || !parentPlace) return;
  width = parentPlace->Size().x;
  height = parentPlace->Size().y;
}

void ProgressEvent::UpdateFill() {
  InitFill();
  RefreshSize();
  fill->SetSize({value * width, height});
}

void ProgressEvent::SetValue(float share) {
  value = share > 0 ? std::min(share, 1.f) : 0;  // 0 also if the share isn't a number
  UpdateFill();
  if (slider) slider->Set(value);
}

// --- ProgressLabelEvent

void ProgressLabelEvent::SetCurrent(int count) {
  current = count;
  UpdateValue();
  if (const auto callback = OnValueChanged) callback(current, max);
}

void ProgressLabelEvent::SetCurrentCount(int count) {
  if (count < 0) return;
  current = count;
  text->text = Format("{0}/{1}", current, max);
}

void ProgressLabelEvent::SetMax(int count) {
  if (count < 1) return;
  max = count;
  UpdateValue();
}

void ProgressLabelEvent::UpdateValue() {
  SetValue(float(std::max(current, 0)) / float(max));
  text->text = Format("{0}/{1}", current, max);
}

void ProgressLabelEvent::PlayTextScale(float scale, float time) {
  Node& node = text->GetNode();
  const auto get = [&node] { return node.local.scale; };
  const auto set = [&node](Vector3 value) { node.local.scale = value; };
  Tween::Start(text.Get()).Unscaled().To<Vector3>(get, Vector3{1, 1, 1} * scale, time, set);
}

Weak<Tween> ProgressLabelEvent::PlayCount(int after, float alltime) {
  const float steps = float(std::abs(int64_t(after) - current));
  constexpr float longestStep = 0.15f;  // s
  const float secondsPerStep = std::clamp(steps > 0 ? alltime / steps : alltime, 0.f, longestStep);

  // The text is larger while it counts. It shrinks with the last step.
  constexpr float largerText = 1.4f, normalText = 1, scaleTime = 0.15f;
  PlayTextScale(largerText, scaleTime);
  const auto get = [this] { return float(current); };
  const auto set = [this](float count) { SetCurrent(int(std::lround(count))); };
  if (running) running->Kill();
  running = &Tween::Start(this).Unscaled().To<float>(get, float(after), secondsPerStep * steps, set);
  return &Tween::Start(this)
              .Unscaled()
              .Wait(std::max(secondsPerStep * (steps - 1), 0.f))
              .Call([this] { PlayTextScale(normalText, scaleTime); })
              .Wait(scaleTime + secondsPerStep);
}

void ProgressLabelEvent::PlayPercent(float after, float time) {
  if (running) running->Kill();
  const auto get = [this] { return Value(); };
  const auto set = [this](float share) { SetValue(share); };
  running = &Tween::Start(this).Unscaled().To<float>(get, after, time, set);
}

// --- ProgressTransfer

using Control = ProgressAnimationControl;

void Control::ProgressTransfer::SetValue(float value) {
  if (value != 0) changevalue += value - currentvalue;  // 0 is the start of the next level
  currentvalue = value;
}

float Control::ProgressTransfer::percent() const {
  const float max = getcurrentmax();
  return max > 0 ? currentvalue / max : 1;
}

void Control::ProgressTransfer::init(int level, float value) {
  currentlevel = level;
  SetValue(value);
  init();
}

void Control::ProgressTransfer::init() {
  changevalue = 0;
  islevelup = false;
  isend = true;
}

std::string Control::ProgressTransfer::ToString() const {
  return Format("level:{0} value:{1} percent:{2} islevelup:{3}", currentlevel, currentvalue, percent(), islevelup);
}

// --- ProgressAnimationControl

// What the level needs, in hundredths like all values of this control. -1: there is no such level.
float Control::MaxOf(const Levels& levels, int level) {
  const auto found = levels.find(level);
  return found == levels.end() ? -1 : found->second * 100;
}

void Control::Init(int level, float value, Levels levels) {
  KillSequence();
  currentaddvalue = 0;
  mTransfer.levellist = std::move(levels);
  mTransfer.init(level, value);
}

void Control::KillSequence() {
  if (seq) seq->Kill();
  seq = {};
}

void Control::NotifyStep(Step step) {
  mTransfer.islevelup = step == Step::LevelUp;
  mTransfer.isend = step == Step::End;
  if (const auto callback = updatecallback) callback(mTransfer);
}

// Prepares the whole animation: for each level that becomes full, a sweep to its end and a step to the next level; then
// a sweep to the final value. What goes beyond the last level is lost.
Weak<Tween> Control::Play(float add) {
  const float notShownYet = currentaddvalue - mTransfer.changevalue;  // by the last Play()
  currentaddvalue = add * 100 + notShownYet;                          // in hundredths, like currentvalue
  mTransfer.clear();
  KillSequence();
  Tween& sequence = Tween::Start(this);
  seq = &sequence;

  float value = mTransfer.currentvalue;  // where the next sweep begins
  float rest = currentaddvalue;          // what the next sweeps still have to add
  const auto sweepTo = [&](float end, float max) {
    const auto get = [this] { return mTransfer.currentvalue; };
    const auto set = [this](float shown) {
      mTransfer.SetValue(shown);
      NotifyStep(Step::Filling);
    };
    sequence.To<float>(get, end, max > 0 ? (end - value) / max * progresstime : 0, set);
  };
  for (int level = mTransfer.currentlevel;; ++level) {
    const float max = MaxOf(mTransfer.levellist, level);
    const bool isTop = level >= topLevel, isFull = isTop || value + rest >= max;
    const bool hasNextLevel = !isTop && max > 0 && MaxOf(mTransfer.levellist, level + 1) > 0;
    if (!isFull || !hasNextLevel) {  // the animation ends in this level
      const float end = !isFull ? value + rest : max > 0 ? max : value;
      currentaddvalue -= rest - (end - value);
      sweepTo(end, max);
      sequence.Call([this] { NotifyStep(Step::End); });
      return seq;
    }
    sweepTo(max, max);
    sequence.Call([this] {
      mTransfer.levelup();
      NotifyStep(Step::LevelUp);
    });
    sequence.Call([this] {
      mTransfer.currentvalue = 0;
      NotifyStep(Step::Filling);
    });
    rest -= max - value;
    value = 0;
  }
}
