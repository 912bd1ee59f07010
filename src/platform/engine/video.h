// A film. Nobody sees it here: it runs for its length, and tells when it is over.
#pragma once

#include <functional>
#include <utility>

#include "platform/engine/engine.h"
#include "platform/engine/node.h"

class VideoPlayer : public Component {
 public:
  double length = 10;           // s
  std::function<void()> onEnd;  // once for each time it has run to its end, and never in the frame of its start
  void Play() { playing = true, time = 0, start = Time::FrameCount(); }
  void Stop() { playing = false; }
  bool IsPlaying() const { return playing; }

 private:
  void Update() override {
    if (!playing || Time::FrameCount() == start || (time += Time::UnscaledDelta()) < length) return;
    playing = false;
    if (onEnd) onEnd();
  }
  bool playing = false;
  double time = 0;
  int start = 0;  // its frame
};
