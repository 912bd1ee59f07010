// The device: its hardware, its screen, and the folders that this program may write to.
#pragma once

#include <string>

struct DeviceInfo {
  std::string name, model, processor, system;
  int coreCount = 0, processorMHz = 0, memoryMB = 0;

  // The graphics processor. These stay empty in this version, which draws nothing.
  std::string graphics;
  int graphicsMemoryMB = 0;
  int maxTextureSize = 0;     // pixels, of width and height
  bool imageEffects = false;  // true: it can change finished pictures, for example blur them

  static DeviceInfo Read();
};

struct Screen {
  static inline int width = 1280, height = 720;  // pixels; 0: unknown
  static constexpr int neverSleeps = -1, systemSetting = -2;
  static inline int sleepTimeout = systemSetting;  // s without a touch until the screen goes dark, or one of the above
};

// The host may set other folders before the client starts.
struct Folders {
  static std::string persistent;  // for files that may not get lost, such as settings. $CLIENT_DATA replaces it
  static std::string cache;       // for files that the client can create or download again
};
