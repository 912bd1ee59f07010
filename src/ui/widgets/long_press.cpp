/*
 * Both listeners add up the time of a press in Update() and forget it when the finger is lifted.
 * The first passes the stages of the press to its handlers. The second leaves the press itself to
 * CButtonVok, whose _bEnable and _bPressDown decide whether its timer runs, and it judges the lift
 * by the clock instead of by that timer.
 */
#include "ui/widgets/long_press.h"

#include "platform/engine/engine.h"
#include "platform/engine/input.h"

// --- LongPressListener

void LongPressListener::ResetAcceptor() {
  m_Timer = 0;
  isPress = false;
}

bool LongPressListener::OnPointerDown(const PointerEvent&) {
  isPress = true;
  OnLongPress(InputUIEventType::PressDown);
  return eventConsumed;
}

void LongPressListener::OnPointerUp(const PointerEvent&) {
  // Comes first, so the handlers of PressUp already find the press forgotten.
  ResetAcceptor();
  OnLongPress(InputUIEventType::PressUp);
}

void LongPressListener::Update() {
  if (!isPress) return;
  m_Timer += Time::Delta();
  if (m_Timer >= LongPressTime) OnLongPress(InputUIEventType::LongPress);
}

void LongPressListener::CopyFrom(const Component& original) {
  LongPressTime = dynamic_cast<const LongPressListener&>(original).LongPressTime;
}

// --- CLongPressBtn

void CLongPressBtn::ResetPress() {
  isDispatch = false;
  pressDownTime = timer = 0;
}

void CLongPressBtn::EnableReset() {
  CButtonVok::EnableReset();
  isDispatch = false;
}

bool CLongPressBtn::OnPointerDown(const PointerEvent& event) {
  pressDownTime = Time::Now();
  return CButtonVok::OnPointerDown(event);
}

void CLongPressBtn::OnPointerUp(const PointerEvent& event) {
  CButtonVok::OnPointerUp(event);
  // Has to be worked out before ResetPress() sets pressDownTime to 0, or the whole of Time::Now()
  // would count as the length of the press.
  const bool wasLong = Time::Now() - pressDownTime > longPressTime;
  const auto callback = onLongPressUp;  // a copy, since the callback may replace itself
  ResetPress();
  if (wasLong && !event.isDragging && callback) callback();
}

void CLongPressBtn::Update() {
  if (!_bEnable || !_bPressDown || isDispatch) return;
  timer += Time::Delta();
  if (timer <= longPressTime || !onLongPressing) return;
  // Set before the call, so a callback that calls ResetPress() really starts the count again.
  isDispatch = true;
  const auto callback = onLongPressing;
  callback();
}

void CLongPressBtn::CopyFrom(const Component& original) {
  CButtonVok::CopyFrom(original);
  longPressTime = dynamic_cast<const CLongPressBtn&>(original).longPressTime;
}
