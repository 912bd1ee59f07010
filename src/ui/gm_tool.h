// The switches of the debug tool that battles look at.
#pragma once

#include <atomic>

struct GMTool_Module {
  static inline std::atomic<bool> mHeroDamageReduct = false;  // heroes take no damage
  static inline std::atomic<bool> mMonsterDamageReduct = false;
  static inline std::atomic<bool> mHackAttack = false;  // each hit on others kills
  static inline std::atomic<bool> mAtkNotNeedMP = false;
};
