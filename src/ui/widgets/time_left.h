// A text that counts down to a moment by Time::RealNow(). So the time also passes while the game is paused, and while
// no window shows the text:
//   txtLeave->CountDownTo(team.leaveAt, [](int seconds) { return Format("{0}秒后自动离开", seconds); });
// While the window is closed, nothing is called at the end. What has to happen then in any case is the module's work.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class CountdownText : public Component {
 public:
  using MakeText = std::function<std::string(int seconds)>;  // gets the seconds that are left, rounded up
  // end: s, by Time::RealNow(). onEnd: called once after the end, in a later frame. A second call with the same end
  // only replaces the functions.
  void CountDownTo(double end, MakeText makeText, std::function<void()> onEnd = {});
  void Stop() { isOver = true, end = -1; }  // the text stays

 private:
  void Update() override;
  void Show();
  Child<Text> text{this};
  double end = -1;
  int shownSeconds = 0;
  bool isOver = true;  // nothing to count, or onEnd was called
  MakeText makeText;
  std::function<void()> onEnd;
};
