// The device: its hardware, its screen, and the folders that this program may write to.
#pragma once

#include <string>

struct DeviceInfo {
  std::string name, model, processor, system;
  int coreCount = 0;     // cores
  int processorMHz = 0;  // MHz
  int memoryMB = 0;      // MB

  // Of the graphics processor. They stay empty in this version, which draws nothing.
  std::string graphics;
  int graphicsMemoryMB = 0;  // MB
  int maxTextureSize = 0;    // pixels
  bool imageEffects = false;

  static DeviceInfo Read();
};

struct Screen {
  static inline int width = 1280, height = 720;  // pixels; 0: unknown
  static constexpr int neverSleeps = -1, systemSetting = -2;
  static inline int sleepTimeout = systemSetting;  // s without a touch until the screen goes dark
};

// The host may set other folders before the client starts.
struct Folders {
  static std::string persistent;  // for what the client needs at its next start; $CLIENT_DATA overrides it
  static std::string cache;       // for what can be made or downloaded again
};
