// Numbers that roll to their value like a mechanical counter. Each digit counts up, with 0 after 9, until it shows its
// target. The last digit of the number starts first.
#pragma once

#include <deque>

#include "platform/date_time.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

// One digit. Two texts take turns: the next one slides in from above while the current one slides out below.
class TextData {
 public:
  TextData(Node& parent, Text& model, const std::string& name, float x, float verticalGap, float minRollTime,
           float duration);
  void Reset();  // stops, and shows 0
  // isPurposelessRolling: first rolls for minRollTime, even past the target. format: "{0}:" adds a colon to the digit.
  void Start(int target, bool isPurposelessRolling, std::string format);
  void Update(double seconds);

 private:
  Text& Current() const { return isUpperCurrent ? *text_upper : *text_normal; }  // slides in, or is at rest
  Text& Other() const { return isUpperCurrent ? *text_normal : *text_upper; }    // slides out, or waits above
  void Change();                                                                 // the next digit starts to slide in
  void SetSlideProgress(double progress) const;  // 0: the digit starts to slide; 1: at rest

  Weak<Text> text_normal, text_upper;
  const float m_constPosX, m_verticalGap;  // places, in units of the layout
  const float m_minRollTime, m_duration;   // s; m_duration is that of one step
  std::string m_format;
  int curNum = 0, m_target = 0;
  bool isUpperCurrent = false;  // false: text_normal is the current text
  bool isMoving = false;        // a digit slides in
  double elapsed = 0;           // s since it began to slide
  double rollSecondsLeft = 0;   // s left in which the digit doesn't stop at its target
};

struct JumpingStyle {
  int textSize = 24;
  Color textColor;
  float textHorizontalGap = 20, textVerticalGap = 30;
  float minDuration = 0.05f;    // s from one digit to the next
  float interval = 0.1f;        // s between the starts of two neighbours
  float minRollingTime = 0.1f;  // s that a digit rolls at least, except the first one of the number
};

// The digits of one number, from right to left.
class JumpingDigits {
 public:
  // count: digits. slowerToTheLeft: each digit takes twice as long for a step as its right neighbour, and its minimal
  // time of rolling is shorter. A second call only resets the digits.
  void Init(Node& parent, Text& textPref, const JumpingStyle& style, int count, bool slowerToTheLeft);
  // A target below 0 counts as 0. If it has too many digits, only the last ones are shown.
  void StartAnimation(int target, const char* unitsFormat = "{0}");
  void OnClose();
  void Update(double seconds);
  std::size_t size() const { return cells.size(); }

 private:
  std::deque<TextData> cells;
  std::string digits;            // of the target, as it is written; empty before the first start
  const char* unitsFormat = "";  // of the last digit, which may have a colon behind it
  float interval = 0;            // s between two starts
  double sinceStart = 0;         // s
  std::size_t started = 0;       // digits, from the right
};

// A whole number with a fixed count of digits: "00407".
class JumpingNumberTextCtrl : public Component, public JumpingStyle {
 public:
  int FIGURES_COUNT = 5;  // digits
  void Init();            // before the first start
  void StartAnimation(int target) { m_numTextList.StartAnimation(target); }
  void OnClose() { m_numTextList.OnClose(); }

 private:
  void Update() override;
  void CopyFrom(const Component& original) override;
  Child<Rectangle> parent{this, "parent"};
  Child<Text> textPref{this, "textPref"};
  JumpingDigits m_numTextList;
};

// A time: "005:00:09". Nothing here uses it.
class JumpingDateTextCtrl : public Component, public JumpingStyle {
 public:
  void Init();
  void StartAnimation(DateTime time);
  void StartAnimation(int hour, int minute, int second);  // a part with too many digits doesn't change
  void OnClose();

 private:
  void Update() override;
  void CopyFrom(const Component& original) override;
  Child<Rectangle> parent_hour{this, "parent_hour"}, parent_minute{this, "parent_minute"},
      parent_second{this, "parent_second"};
  Child<Text> textPref{this, "textPref"};
  JumpingDigits hours, minutes, seconds;
};
