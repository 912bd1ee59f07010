// What the player does with keyboard, game pad and pointer. Without devices the host tells it.
#pragma once

#include <map>
#include <string>

#include "platform/engine/node.h"

struct PointerEvent {
  Vector2 position;  // on the screen, in pixels
  Weak<Node> target;
};

struct Input {
  static float RawAxis(const std::string& name) { return axes[name]; }  // -1 to 1, in this frame
  static inline std::map<std::string, float> axes;

  static void PointerDown(Node& target, Vector2 position = {});  // the next frame tells the components there
};
