// Functions that make the most common patterns. The numbers in their names are those of the pattern classes. Trees call
// them by the plain names that MonsterTree has for them.
#pragma once

#include "battle/ai/engine/grid_walk.h"
#include "battle/ai/engine/turning.h"
#include "battle/ai/patterns/chases.h"
#include "battle/ai/patterns/dashes.h"
#include "battle/ai/patterns/leaps.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/patterns/wandering.h"

struct AIBehaviorUtility {
  static BehaviorNode GetMove100101(Entity& entity, FP findRange) {  // leaps onto its target
    return Make<LeapAndStrike>(entity, findRange);
  }
  static BehaviorNode GetMove100102(Entity& entity, int minMs, int maxMs) {  // walks in one random direction
    return Make<WalkInRandomDirection>(entity, minMs, maxMs);
  }
  static BehaviorNode GetMove100106(Entity& entity, int minMs, int maxMs) {  // runs straight at its target
    return Race({PauseMs(minMs, maxMs), Make<RunStraightAtTarget>(entity)});
  }
  // Leaps to a free place nearby.
  static BehaviorNode GetMove101103(Entity& entity) { return Make<LeapToFreeCell>(entity); }
  // Chases its target. minMs 0: for ever. maxMs 0: exactly minMs.
  static BehaviorNode GetMove1011(Entity& entity, int minMs = 0, int maxMs = 0) {
    return Make<ChaseForTime>(entity, minMs, maxMs);
  }
  // Chases its target faster and faster, and then stands there.
  static BehaviorNode GetMove1022(Entity& entity, FastChase chase) { return Make<ChaseEverFaster>(entity, chase); }
  static BehaviorNode GetMove105105(Entity& entity, FP findRange) {  // leaps onto its target, slower
    return Make<LeapSlowlyAndStrike>(entity, findRange);
  }
  // Both walk towards the target, and then sprint.
  static BehaviorNode GetMove5049(Entity& entity) { return Make<LongWalkThenSprint>(entity); }
  static BehaviorNode GetMove10510501(Entity& entity) { return Make<ShortWalkThenSprint>(entity); }

  // Keeps turned to its target.
  static BehaviorNode GetAim(Entity& entity, FP seconds) { return Make<AimAtTarget>(entity, seconds); }
  static BehaviorNode GetImpact(Entity& entity, int speedPercent) {  // rushes straight ahead
    return Make<RushAhead>(entity, speedPercent);
  }

  // --- nothing here calls these
  static BehaviorNode GetNearTarget(Entity& entity, FP nearDistance) {  // walks up to its target
    return Make<WalkUpToTarget>(entity, nearDistance);
  }
  static BehaviorNode GetMove1018(Entity& entity, int minMs, int maxMs) {  // chases its target until it is there
    return Race({PauseMs(minMs, maxMs), Make<ChaseUntilBesideTarget>(entity, minMs, maxMs)});
  }
  static BehaviorNode GetMove1052(Entity& entity) { return Make<WalkForEver>(entity); }
  static BehaviorNode GetApproach(Entity& entity) { return Make<ArriveAtOnce>(entity); }
  static BehaviorNode GetRoundLaser(Entity& entity) { return Make<TurnWithBeam>(entity); }
};
