// Gives each test an empty scene, and a clock that only moves with RunFrame().
#pragma once

#include <gtest/gtest.h>

#include "platform/clock.h"
#include "platform/engine/engine.h"

class EngineRun {
 protected:
  EngineRun() { Clock::Set(&clock); }
  ~EngineRun() {
    Engine::Quit();  // also resets the time
    Clock::Set(nullptr);
  }
  // Runs a frame that comes so many seconds after the last one. The first frame begins the time, so it always is at 0
  // s.
  void RunFrame(double seconds) {
    clock.AdvanceNs(int64_t(seconds * 1e9));
    Engine::RunFrame();
  }
  ManualClock clock{0};
};
class EngineTest : public testing::Test, protected EngineRun {};
