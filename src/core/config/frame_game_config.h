// The servers of each environment. The addresses are settings of whoever runs them: the host sets them before it starts
// the client.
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
  static inline std::string uploadLogAddress;  // with its query
  static std::string uploadLogUrl() {          // empty: logs stay here
    return Build::mode == Build::BuildMode::Release || Build::mode == Build::BuildMode::Preview ? uploadLogAddress : "";
  }
};
