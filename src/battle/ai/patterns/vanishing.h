// The base of patterns in which a boss vanishes and appears somewhere else.
#pragma once

#include "battle/ai/engine/pattern.h"

// Vanishes and comes back, each time in a flash. The subclass says when and where.
class AIBehavior_vanish : public AIBehavior_told {
 protected:
  AIBehavior_vanish(::Entity& entity, const Mark& flash)
      : AIBehavior_told(entity), vanishFlash(flash), returnFlash(flash) {}
  // The flash comes at once, and the monster is hidden or shown 0.28 s later, in the middle of the flash. It is also
  // shown if the run has ended by then.
  void Vanish();
  void ComeBack(TSVector position);

 private:
  void Flash(Mark& mark, bool isSeen);  // isSeen: whether the monster is seen after the flash
  Mark vanishFlash, returnFlash;
  bool isAway = false;
};
