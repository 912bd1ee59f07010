// Small services that many subsystems call.
#pragma once

#include "platform/fixed.h"

struct CommonFunction {
  static bool IsActiveSkill(int skillId);
  static void PlayEffectByID(int fxID, TSVector pos, Rotation rot = Rotation::identity, FP scale = 0);  // 0: its own
};

// The logic's way to the sound manager of the main core. Sound 0 is none.
struct CSoundMgr {
  static void LPlaySound(int soundId, TSVector position = {});
  static void LStopSound(int soundId);
};
