// What the player does with keyboard, game pad and pointer. Without devices the host tells it.
#pragma once

#include <map>
#include <set>
#include <string>

#include "platform/engine/node.h"

struct PointerEvent {
  Vector2 position;  // on the screen, in pixels
  Weak<Node> target;
};

struct Input {
  static float RawAxis(const std::string& name) { return axes[name]; }  // -1 to 1, in this frame
  static inline std::map<std::string, float> axes;
  static inline std::set<std::string> keys;  // that are held down

  static void PointerDown(Node& target, Vector2 position = {});  // the next frame tells the components there
};
