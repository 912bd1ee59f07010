// For tests of the engine: an empty scene, and a log of what the test's components and callbacks do.
#pragma once

#include <string>
#include <utility>

#include "support/engine.h"

inline std::string callLog;  // each test begins with an empty one

class LoggedEngineTest : public EngineTest {
 protected:
  LoggedEngineTest() { callLog.clear(); }
  static std::string TakeCallLog() { return std::exchange(callLog, ""); }  // since the last call
  // The same, after a frame that comes so many seconds after the last one.
  std::string RunAndTakeLog(double seconds = 0) {
    RunFrame(seconds);
    return TakeCallLog();
  }
};
