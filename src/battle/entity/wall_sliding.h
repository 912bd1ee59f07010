// How much of a step an entity may take before it meets something, and where it slides to when it does.
#pragma once

#include "battle/forward.h"

struct MoveUtil {
  // The mask names the layers that are looked at; of these, those stop it whose layer stops its own
  // (world/layer_collisions.h).
  static TSVector GetMoveDelta(BaseEntity& ent, TSVector pos, TSVector originDelta, uint32_t mask,
                               bool moveVertical = false, bool slipping = false);
};
