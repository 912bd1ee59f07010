// The time until an end that a module keeps. Both count by Time::Real, so it goes on while the game stands still and
// while no window shows it:
//   txtLeave->Until(team.leaveAt, [](int seconds) { return Format("{0}秒后自动离开", seconds); });
// What has to happen at the end is the module's work.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class TimeLeft : public Component {
 public:
  using Words = std::function<std::string(int seconds)>;  // begun ones count
  // Shows it on its node's text. Tells once that the end has come, in a later frame; the same end begins nothing anew.
  void Until(double end, Words words, std::function<void()> over = {});
  void Stop() { isOver = true, end = -1; }  // its text stays

 private:
  void Update() override;
  void Show();
  Child<Text> text{this, ""};
  double end = -1;
  int left = 0;        // seconds that it reads
  bool isOver = true;  // and it has told so
  Words words;
  std::function<void()> over;
};
