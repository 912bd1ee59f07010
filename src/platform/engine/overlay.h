// Labels and lines for developers, in front of everything else.
#pragma once

#include <string>
#include <vector>

#include "platform/engine/assets.h"
#include "platform/engine/space.h"

struct Overlay {
  struct Label {
    std::string text;
    Vector2 position;  // pixels, from the upper left corner of the screen
    int fontSize;
    Color color;
  };
  static inline std::vector<Label> labels;  // emptied at the start of each frame
};

struct DebugLines {  // between places in the scene
  struct Line {
    Vector3 start, end;
    Color color;
    double until;  // Time::Now when it disappears
  };
  static inline std::vector<Line> all;  // those that are over go with the next Draw()
  static void Draw(Vector3 start, Vector3 end, Color color, float duration);  // s
};
