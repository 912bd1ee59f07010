/*
 * Rolls the digits of a number to their target, frame by frame. Init() builds the digits,
 * StartAnimation() only notes the target, and Update() does the work: it hands the frame's time to
 * JumpingDigits, which first moves the digits and then starts those whose turn has come, from
 * right to left. From there, each TextData goes on step by step until its rolling time is over and
 * it shows its target. OnClose() puts back zeros and cancels the starts still due.
 */
#include "ui/texts/jumping_text.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/framework/game_common_funs.h"
#include "platform/engine/engine.h"
#include "platform/text.h"

// --- one digit

TextData::TextData(Node& parent, Text& model, const std::string& name, float x, float verticalGap, float minRollTime,
                   float duration)
    : m_constPosX(x), m_verticalGap(verticalGap), m_minRollTime(minRollTime), m_duration(duration) {
  // Clones take over the model's size, colour and alignment, so JumpingDigits::Init() sets these
  // before it creates the digits.
  const auto copy = [&](const std::string& copyName) {
    Node& node = model.GetNode().Clone(&parent);
    node.name = copyName;
    GameCommonFuns::SetParentNormal(node, parent);
    return Weak<Text>(&node.Require<Text>());
  };
  text_normal = copy(name);
  text_upper = copy(name + "_upper");
  Reset();
}

void TextData::Reset() {
  curNum = 0;
  isUpperCurrent = isMoving = false;
  rollSecondsLeft = 0;
  Current().text = "0";
  Other().text = "1";
  SetSlideProgress(1);
}

// Rolls on from the digit that is shown, not from 0; a slide under way is cut short. From 3 to 5
// takes two steps without purposeless rolling. With it, a digit that already shows its target
// still moves on, and so needs at least a full round of ten steps.
void TextData::Start(int target, bool isPurposelessRolling, std::string format) {
  m_target = target;
  m_format = std::move(format);
  rollSecondsLeft = isPurposelessRolling ? m_minRollTime : 0;
  isMoving = false;
  Current().text = Format(m_format, curNum);
  SetSlideProgress(1);
  if (isPurposelessRolling || curNum != target) Change();
}

void TextData::Change() {
  // The roles change first, so that the new digit is written into the text that waits above, while
  // the old one slides out unchanged.
  isUpperCurrent = !isUpperCurrent;
  curNum = (curNum + 1) % 10;
  Current().text = Format(m_format, curNum);
  isMoving = true;
  // Time left over from the last step is dropped. One Update() thus ends at most one step, and at
  // a low frame rate the digit rolls more slowly.
  elapsed = 0;
  SetSlideProgress(0);
}

void TextData::SetSlideProgress(double progress) const {
  // y: 1 is above the place of the digit, 0 the place itself, and -1 below.
  const auto moveTo = [&](const Text& text, double y) {
    text.GetNode().Require<Rectangle>().SetAnchoredPosition({m_constPosX, float(y * m_verticalGap)});
  };
  // With a gap of 30 and a progress of 0.5, the new digit is at 15 and the old one already at
  // about -21.
  moveTo(Current(), 1 - progress);
  if (progress < 1)
    moveTo(Other(), -std::sin(progress * std::numbers::pi / 2));  // fast first, then slower
  else
    moveTo(Other(), 1);  // waits above for the next step
}

void TextData::Update(double seconds) {
  rollSecondsLeft -= seconds;
  if (!isMoving) return;
  elapsed += seconds;
  // With a duration of 0 this is false at once, so the division below isn't reached.
  isMoving = elapsed < m_duration;
  SetSlideProgress(isMoving ? elapsed / m_duration : 1);
  if (!isMoving && (rollSecondsLeft > 0 || curNum != m_target)) Change();
}

// --- the digits of a number

void JumpingDigits::Init(Node& parent, Text& textPref, const JumpingStyle& style, int count, bool slowerToTheLeft) {
  if (!cells.empty()) return OnClose();  // the digits exist already
  if (Rectangle* const place = parent.Get<Rectangle>()) place->pivot = {0.5f, 0.5f};
  textPref.fontSize = style.textSize;
  textPref.color = style.textColor;
  textPref.alignment = TextAnchor::MiddleCenter;
  interval = style.interval;
  for (int i = 0; i < count; ++i) {  // i: from the right, beginning with 0
    const int fromLeft = count - i;  // beginning with 1
    // Example with 5 digits, the default style and slowerToTheLeft: the units stand at 100, roll
    // for at least 0.5 s and need 0.05 s for a step; the leftmost digit stands at 20, with 0.1 s
    // and 0.8 s.
    const float x = style.textHorizontalGap * float(fromLeft);
    const float minRollTime = style.minRollingTime * float(slowerToTheLeft ? fromLeft : 1);
    const float duration = std::ldexp(style.minDuration, slowerToTheLeft ? i : 0);  // doubles with each digit
    cells.emplace_back(parent, textPref, Format("Text{0}", i), x, style.textVerticalGap, minRollTime, duration);
  }
}

void JumpingDigits::StartAnimation(int target, const char* newUnitsFormat) {
  digits = std::to_string(std::max(target, 0));
  // Only the pointer is kept, so the format must outlive the animation. The callers here pass
  // literals.
  unitsFormat = newUnitsFormat;
  sinceStart = 0;
  started = 0;
}

void JumpingDigits::OnClose() {
  started = cells.size();
  for (TextData& cell : cells) cell.Reset();
}

// Starts the digits one after the other. All except the first one of the number roll for a while before they may stop.
void JumpingDigits::Update(double seconds) {
  for (TextData& cell : cells) cell.Update(seconds);
  if (digits.empty()) return;
  // For 407 in five cells, the first three get 7, 0 and 4, and the other two are reset: 00407. The
  // 7 and the 0 roll first, while the 4 goes straight to its target. A long frame may start
  // several digits at once.
  for (; started < cells.size() && sinceStart >= double(started) * interval; ++started) {
    TextData& cell = cells[started];
    if (started >= digits.size()) {  // the number has no such digit
      cell.Reset();
      continue;
    }
    const int digit = digits[digits.size() - 1 - started] - '0';
    const bool isFirstOfNumber = started + 1 == digits.size(), isUnits = started == 0;
    cell.Start(digit, !isFirstOfNumber, isUnits ? unitsFormat : "{0}");
  }
  sinceStart += seconds;
}

// --- a number

void JumpingNumberTextCtrl::Init() {
  constexpr bool slowerToTheLeft = true;
  // The style and FIGURES_COUNT take effect only when the digits are created; later calls just
  // reset them.
  m_numTextList.Init(parent->GetNode(), *textPref, *this, FIGURES_COUNT, slowerToTheLeft);
}
void JumpingNumberTextCtrl::Update() { m_numTextList.Update(Time::Delta()); }

void JumpingNumberTextCtrl::CopyFrom(const Component& original) {
  const auto& number = dynamic_cast<const JumpingNumberTextCtrl&>(original);
  // Copies settings only. The digits belong to the original's nodes, so the copy needs its own
  // Init().
  static_cast<JumpingStyle&>(*this) = number;
  FIGURES_COUNT = number.FIGURES_COUNT;
}

// --- hours, minutes and seconds

void JumpingDateTextCtrl::Init() {
  constexpr bool slowerToTheLeft = false;
  hours.Init(parent_hour->GetNode(), *textPref, *this, 3, slowerToTheLeft);
  minutes.Init(parent_minute->GetNode(), *textPref, *this, 2, slowerToTheLeft);
  seconds.Init(parent_second->GetNode(), *textPref, *this, 2, slowerToTheLeft);
}

void JumpingDateTextCtrl::StartAnimation(DateTime time) {
  const DateTime::Parts parts = time.GetParts();
  StartAnimation(parts.hour, parts.minute, parts.second);
}

// Ignores a number that has too many digits.
void JumpingDateTextCtrl::StartAnimation(int hour, int minute, int second) {
  // The limits match the counts of digits in Init(). With 1000 hours, the hours keep their last
  // target while the minutes and seconds start.
  if (hour < 1000) hours.StartAnimation(hour, "{0}:");
  if (minute < 100) minutes.StartAnimation(minute, "{0}:");
  if (second < 100) seconds.StartAnimation(second);
}

void JumpingDateTextCtrl::OnClose() {
  for (JumpingDigits* const digits : {&hours, &minutes, &seconds}) digits->OnClose();
}

void JumpingDateTextCtrl::Update() {
  for (JumpingDigits* const digits : {&hours, &minutes, &seconds}) digits->Update(Time::Delta());
}

void JumpingDateTextCtrl::CopyFrom(const Component& original) {
  static_cast<JumpingStyle&>(*this) = dynamic_cast<const JumpingDateTextCtrl&>(original);
}
