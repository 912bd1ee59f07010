// Functions that make the most common patterns. The numbers in their names are those of the pattern classes.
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
    return Make<AIBehavior_move100101>(entity, findRange);
  }
  static BehaviorNode GetMove100102(Entity& entity, int min, int max) {  // ms: wanders in one direction
    return Make<AIBehavior_move100102>(entity, min, max);
  }
  static BehaviorNode GetMove100106(Entity& entity, int min, int max) {  // ms: runs straight at its target
    return Race({PauseMs(min, max), Make<AIBehavior_move100106>(entity)});
  }
  // Leaps to a free place nearby.
  static BehaviorNode GetMove101103(Entity& entity) { return Make<AIBehavior_move101103>(entity); }
  // Chases its target. ms; min 0: for ever.
  static BehaviorNode GetMove1011(Entity& entity, int min = 0, int max = 0) {
    return Make<AIBehavior_move1011>(entity, min, max);
  }
  // Chases its target faster and faster, and then stands there.
  static BehaviorNode GetMove1022(Entity& entity, FastChase chase) { return Make<AIBehavior_move1022>(entity, chase); }
  static BehaviorNode GetMove105105(Entity& entity, FP findrange) {  // leaps onto its target, slower
    return Make<AIBehavior_move105105>(entity, findrange);
  }
  // Both walk towards the target and then sprint.
  static BehaviorNode GetMove5049(Entity& entity) { return Make<AIBehavior_move5049>(entity); }
  static BehaviorNode GetMove10510501(Entity& entity) { return Make<AIBehavior_move10510501>(entity); }

  static BehaviorNode GetAim(Entity& entity, FP timeAim) { return Make<AIBehavior_aim>(entity, timeAim); }
  static BehaviorNode GetImpact(Entity& entity, int speedPercent) {  // rushes straight ahead
    return Make<AIBehavior_impact>(entity, speedPercent);
  }
  static BehaviorNode GetNearTarget(Entity& entity, FP nearDistance) {  // walks up to its target
    return Make<AIBehavior_nearTarget>(entity, nearDistance);
  }

  // --- nothing here calls these
  static BehaviorNode GetMove1018(Entity& entity, int min, int max) {  // ms: chases its target until it is there
    return Race({PauseMs(min, max), Make<AIBehavior_move1018>(entity, min, max)});
  }
  static BehaviorNode GetMove1052(Entity& entity) { return Make<AIBehavior_move1052>(entity); }
  static BehaviorNode GetApproach(Entity& entity) { return Make<AIBehavior_approach>(entity); }
  static BehaviorNode GetRoundLaser(Entity& entity) { return Make<AIBehavior_RoundLaser>(entity); }
};
