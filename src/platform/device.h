// What the machine tells about itself.
#pragma once

#include <string>

struct DeviceInfo {
  std::string name, model, processor, graphics, system;
  int processors = 0, frequency = 0;   // MHz
  int memory = 0, graphicsMemory = 0;  // MB
  int maxTextureSize = 0;
  bool imageEffects = false;

  static DeviceInfo Read();
};
