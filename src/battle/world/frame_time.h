// The lengths of frames.
#pragma once

#include "platform/fixed.h"

inline constexpr int TargetRenderFPS = 60;
inline constexpr int LogicFrameDelta = 66;          // ms
inline constexpr FP LogicFrameDeltaFP = 0.066_fp;   // s. Not the same number as 66 / 1000
inline constexpr FP RenderFpsDelta = 16.666666_fp;  // ms
inline constexpr FP LogicFPS = 15.151515_fp;
