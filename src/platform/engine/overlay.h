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

struct DebugLines {
  struct Line {
    Vector3 start, end;  // in the world
    Color color;
    double endTime;  // Time::Now() when the line disappears
  };
  static inline std::vector<Line> all;  // may have lines whose time is over, until the next Draw()
  static void Draw(Vector3 start, Vector3 end, Color color, float seconds);
};
