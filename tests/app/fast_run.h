// Options for clients that play the sample game without a screen.
#pragma once

#include "app/run.h"
#include "support/config.h"

// Plays as fast as the machine can, with all cores of the client on one thread (LMN):
//   PlayRun(FastRun({.map = "Fair"}), reportLine);
inline RunOptions FastRun(RunOptions options = {}) {
  options.content = SampleGameFolder();
  options.threads = eDemoThreadMode::LMN;
  options.fast = true;
  return options;
}
