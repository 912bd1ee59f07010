// Plain labels in front of everything, for developers. Who wants one draws it anew in each frame.
#pragma once

#include <string>
#include <vector>

#include "platform/engine/assets.h"

struct Overlay {
  struct Label {
    std::string text;
    Vector2 position;  // of its upper left corner, from that of the screen, in pixels
    int fontSize;
    Color color;
  };
  static inline std::vector<Label> labels;  // of this frame
};
