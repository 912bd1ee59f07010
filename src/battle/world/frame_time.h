// How long frames last.
#pragma once

#include "platform/fixed.h"

inline constexpr int TargetRenderFPS = 60;
inline constexpr int LogicFrameDelta = 66;          // ms
inline constexpr FP LogicFrameDeltaFP = 0.066_fp;   // s. A tiny bit less than FP(66) / 1000, so keep the two apart
inline constexpr FP RenderFpsDelta = 16.666666_fp;  // ms
inline constexpr FP LogicFPS = 15.151515_fp;        // logic frames per second
