// The base of patterns in which a boss vanishes and appears somewhere else.
#pragma once

#include "battle/ai/engine/pattern.h"

// Vanishes and comes back, each time in a flash. The subclass says when and where.
class AIBehavior_vanish : public AIBehavior_routine {
 protected:
  AIBehavior_vanish(::Entity& entity, const ReusableEffect& flash)
      : AIBehavior_routine(entity), vanishFlash(flash), returnFlash(flash) {}
  // Both begin with the flash. 0.28 s later, the flash covers the monster, and Vanish() hides it or ComeBack() shows
  // it. The run may end directly after ComeBack().
  void Vanish();
  void ComeBack(TSVector position);

 private:
  void Flash(ReusableEffect& mark, bool isSeen);  // isSeen: whether the monster is seen after the flash
  ReusableEffect vanishFlash, returnFlash;
  bool isAway = false;
};
