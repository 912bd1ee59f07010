// The lobby server of each environment. The host sets the addresses before it starts the client.
#pragma once

#include <string>

#include "core/config/build.h"

struct ServerAddress {
  std::string address = "127.0.0.1";
  int port = 10800;
};

struct FrameGameConfig {
  static inline ServerAddress devSvr, testSvr, releaseSvr, prereleaseSvr{.port = 8085},
      verifySvr{.address = "localhost", .port = 9000};
  static inline std::string uploadLogAddress;  // for log files; a URL with its query
  // Empty in development and test builds: there, logs stay on the device.
  static std::string uploadLogUrl() {
    return Build::mode == Build::BuildMode::Release || Build::mode == Build::BuildMode::Preview ? uploadLogAddress : "";
  }
};
