// The servers of each environment. The addresses are settings of whoever runs them: the host sets them before it starts
// the client.
#pragma once

#include <string>

struct ServerAddress {
  std::string address = "127.0.0.1";
  int port = 10800;
};

struct FrameGameConfig {
  static inline ServerAddress devSvr, testSvr, releaseSvr, prereleaseSvr{.port = 8085},
      verifySvr{.address = "localhost", .port = 9000};
};
