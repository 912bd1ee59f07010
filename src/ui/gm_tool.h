// The switches of the debug tool that battles look at.
#pragma once

#include <atomic>

#include "platform/fixed.h"
#include "platform/shared_ref.h"

struct GMTool_Module {
  static inline std::atomic<bool> mHeroDamageReduct = false;  // heroes take no damage
  static inline std::atomic<bool> mMonsterDamageReduct = false;
  static inline std::atomic<bool> mHackAttack = false;  // each hit on others kills
  static inline std::atomic<bool> mAtkNotNeedMP = false;
};

struct GMToolUICtrl {
  struct FireOffset : Object {
    explicit FireOffset(TSVector offset) : offset(offset) {}
    const TSVector offset;
  };
  static inline SharedRef<FireOffset> TestFireOffset;  // the muzzle of everybody, when there is one
};
