// The base of patterns in which a boss vanishes, and appears somewhere else.
#pragma once

#include "battle/ai/engine/pattern.h"

// Vanishes and comes back, each time in a flash. The subclass decides when and where.
class VanishAndReturn : public MonsterRoutine {
 protected:
  VanishAndReturn(::Entity& entity, const ReusableEffect& flash)
      : MonsterRoutine(entity), vanishFlash(flash), returnFlash(flash) {}
  // Both begin with a flash. When the flash covers the monster, the monster is hidden or shown.
  static constexpr FP untilCovered = 0.28_fp;  // s
  void Vanish();
  void ComeBack(TSVector position);  // the run may end directly after this call

 private:
  static constexpr int flashMs = 1250;
  ReusableEffect vanishFlash, returnFlash;
  bool isAway = false;  // ComeBack() wasn't called yet
};
