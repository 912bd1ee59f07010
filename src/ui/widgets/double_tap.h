// For lists whose lines disappear when the player presses their buttons, such as invitations. The next line moves below
// the finger, and the second tap of a double tap isn't meant for it:
//   if (taps.IsSecond()) return;
#pragma once

#include "platform/engine/engine.h"

class DoubleTap {
 public:
  // Call this once for each tap.
  bool IsSecond() {
    constexpr double duration = 0.4;  // s
    if (Time::RealNow() < end) return true;
    end = Time::RealNow() + duration;
    return false;
  }

 private:
  double end = 0;  // by Time::RealNow()
};
