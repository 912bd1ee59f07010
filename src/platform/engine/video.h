// Plays a video. This version shows nothing, but waits for as long as the video would last.
#pragma once

#include <functional>
#include <utility>

#include "platform/engine/engine.h"
#include "platform/engine/node.h"

class VideoPlayer : public Component {
 public:
  double length = 10;           // s
  std::function<void()> onEnd;  // called at the end of the video, and not in the frame in which Play() was called
  void Play() { playing = true, elapsed = 0, startFrame = Time::FrameCount(); }
  void Stop() { playing = false; }
  bool IsPlaying() const { return playing; }

 private:
  void Update() override {
    if (!playing || Time::FrameCount() == startFrame) return;
    elapsed += Time::UnscaledDelta();
    if (elapsed < length) return;
    playing = false;
    if (onEnd) onEnd();
  }
  bool playing = false;
  double elapsed = 0;  // s
  int startFrame = 0;
};
