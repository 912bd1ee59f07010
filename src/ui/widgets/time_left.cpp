/*
 * Shows the seconds left until a moment, builds the text anew only when that number changes, and
 * calls a function once at the end.
 */
#include "ui/widgets/time_left.h"

#include <algorithm>
#include <cmath>

#include "platform/engine/engine.h"

void CountdownText::CountDownTo(double newEnd, MakeText newMakeText, std::function<void()> newOnEnd) {
  if (std::exchange(end, newEnd) != newEnd) isOver = false;
  makeText = std::move(newMakeText);
  onEnd = std::move(newOnEnd);
  Show();
}

void CountdownText::Show() {
  constexpr double longest = 1e9;  // s; more wouldn't fit into an int
  shownSeconds = int(std::ceil(std::clamp(end - Time::RealNow(), 0.0, longest)));
  text->text = makeText(shownSeconds);
}

void CountdownText::Update() {
  if (isOver) return;
  // With 2.4 s left the text says 3; it is built again when 2 s are left.
  if (end - Time::RealNow() <= shownSeconds - 1) Show();
  if (end > Time::RealNow()) return;
  // Set before the call, so onEnd may start the next countdown.
  isOver = true;
  if (const auto callback = onEnd) callback();
}
