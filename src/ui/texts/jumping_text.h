// Numbers that roll up to their value like a mechanical counter: each digit passes from 9 to 0 again and again, and the
// units begin.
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
  void Reset();  // shows 0, and rests
  void Start(int target, bool isPurposelessRolling, std::string format);
  void Update(double seconds);

 private:
  Text& Current() const { return flag ? *text_upper : *text_normal; }
  Text& Other() const { return flag ? *text_normal : *text_upper; }
  void Change();
  void Place(double share) const;  // of the way

  Weak<Text> text_normal, text_upper;
  const float m_constPosX, m_verticalGap, m_minRollTime, m_duration;  // s
  std::string m_format;
  int curNum = 0, m_target = 0;
  bool flag = false, isMoving = false;
  double elapsed = 0, rollsFor = 0;  // s; until then it passes its target
};

struct JumpingStyle {
  int textSize = 24;
  Color textColor;
  float textHorizontalGap = 20, textVerticalGap = 30;
  float minDuration = 0.05f, interval = 0.1f, minRollingTime = 0.1f;  // s; of a step, between two starts
};

// The digits of one number, the units first.
class JumpingDigits {
 public:
  // Those further left may roll more slowly, and not as long.
  void Init(Node& parent, Text& textPref, const JumpingStyle& style, int count, bool slowerToTheLeft);
  void StartAnimation(int target, const char* unitsFormat = "{0}");  // a negative one counts as 0
  void OnClose();
  void Update(double seconds);
  std::size_t size() const { return cells.size(); }

 private:
  std::deque<TextData> cells;
  std::string digits;  // of the target
  const char* unitsFormat = "";
  float interval = 0;
  double sinceStart = 0;
  std::size_t started = 0;
};

class JumpingNumberTextCtrl : public Component, public JumpingStyle {
 public:
  int FIGURES_COUNT = 5;
  void Init();  // before the first start
  void StartAnimation(int target) { m_numTextList.StartAnimation(target); }
  void OnClose() { m_numTextList.OnClose(); }

 private:
  void Update() override;
  void CopyFrom(const Component& original) override;
  Child<Rectangle> parent{this, "parent"};
  Child<Text> textPref{this, "textPref"};
  JumpingDigits m_numTextList;
};

class JumpingDateTextCtrl : public Component, public JumpingStyle {
 public:
  void Init();
  void StartAnimation(DateTime time);
  void StartAnimation(int hour, int minute, int second);  // what is too long for its place stays as it is
  void OnClose();

 private:
  void Update() override;
  void CopyFrom(const Component& original) override;
  Child<Rectangle> parent_hour{this, "parent_hour"}, parent_minute{this, "parent_minute"},
      parent_second{this, "parent_second"};
  Child<Text> textPref{this, "textPref"};
  JumpingDigits hours, minutes, seconds;
};
