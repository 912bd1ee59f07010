// The axes of keyboard and game pad, as they are in this frame. Without a device the host sets them.
#pragma once

#include <map>
#include <string>

struct Input {
  static float RawAxis(const std::string& name) { return axes[name]; }   // -1 to 1
  static inline std::map<std::string, float> axes;
};
