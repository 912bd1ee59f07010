// How much of a step an entity can take before something stops it, and where it slides instead.
#pragma once

#include "battle/forward.h"

struct MoveUtil {
  // The part of the step originDelta that the entity can make from pos. An obstacle counts if mask has a bit for its
  // layer, and if CustomLayerCollisionMatrix says that it stops the entity's layer.
  // moveVertical: the step may go up and down. slipping: the entity slides along the obstacle.
  static TSVector GetMoveDelta(BaseEntity& ent, TSVector pos, TSVector originDelta, uint32_t mask,
                               bool moveVertical = false, bool slipping = false);
};
