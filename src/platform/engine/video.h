// Plays a video. This version shows nothing, but waits for as long as the video would last.
#pragma once

#include <functional>
#include <utility>

#include "platform/engine/engine.h"
#include "platform/engine/node.h"

class VideoPlayer : public Component {
 public:
  double length = 10;           // s
  std::function<void()> onEnd;  // at its end, and in a later frame than Play()
  void Play() { playing = true, played = 0, startFrame = Time::FrameCount(); }
  void Stop() { playing = false; }
  bool IsPlaying() const { return playing; }

 private:
  void Update() override {
    if (!playing || Time::FrameCount() == startFrame) return;
    played += Time::UnscaledDelta();
    if (played < length) return;
    playing = false;
    if (onEnd) onEnd();
  }
  bool playing = false;
  double played = 0;  // s
  int startFrame = 0;
};
