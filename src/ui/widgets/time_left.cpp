#include "ui/widgets/time_left.h"

#include <algorithm>
#include <cmath>

#include "platform/engine/engine.h"

void CountdownText::CountDownTo(double newEnd, Words newWords, std::function<void()> newOver) {
  if (std::exchange(end, newEnd) != newEnd) isOver = false;
  words = std::move(newWords);
  over = std::move(newOver);
  Show();
}

void CountdownText::Show() {
  left = int(std::ceil(std::clamp(end - Time::RealNow(), 0.0, 1e9)));
  text->text = words(left);
}

void CountdownText::Update() {
  if (isOver) return;
  if (end - Time::RealNow() <= left - 1) Show();
  if (end > Time::RealNow()) return;
  isOver = true;
  if (const auto tell = over) tell();
}
