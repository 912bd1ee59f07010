// What is drawn in front of everything for developers.
#pragma once

#include <string>
#include <vector>

#include "platform/engine/assets.h"
#include "platform/engine/space.h"

struct Overlay {  // plain labels. Who wants one draws it anew in each frame
  struct Label {
    std::string text;
    Vector2 position;  // of its upper left corner, from that of the screen, in pixels
    int fontSize;
    Color color;
  };
  static inline std::vector<Label> labels;  // of this frame
};

struct DebugLines {  // in the scene, each as long as it was drawn for
  struct Line {
    Vector3 start, end;
    Color color;
    double until;  // s of Time::Now
  };
  static inline std::vector<Line> all;
  static void Draw(Vector3 start, Vector3 end, Color color, float duration);
};
