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

struct Screen {
  static inline int width = 1280, height = 720;  // pixels; 0 where the device tells none
  static constexpr int neverSleeps = -1, asTheDeviceIsSet = -2;
  static inline int sleepTimeout = asTheDeviceIsSet;  // seconds without a touch until it goes dark
};

// Where the application may write. The host may choose others before the start.
struct Folders {
  static std::string persistent;  // stays between two runs: $CLIENT_DATA, or with the user's other data
  static std::string cache;
};
