// Lightning between two places, for a moment.
#pragma once

#include "battle/forward.h"
#include "platform/fixed.h"

struct BulletLinkData {
  TSVector SrcPos, DstPos;
};

// None where the game's data have no such effect.
Ref<EffectEntity> DrawThunderLink(Entity& caller, const BulletLinkData& link);
