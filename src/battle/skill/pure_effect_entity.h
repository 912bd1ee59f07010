// An effect that is only seen.
#pragma once

#include "battle/skill/area_effects.h"
#include "battle/world/life_cycle.h"

class PureEffectEntity : public EffectEntity {
 public:
  // Times in ms; a delay below 0: at once.
  void PlayEffect(TSVector position, Rotation rotation, int dispearTime, int delay, bool isDestroyAfterTime,
                  bool isSync);
  void PlayFollowTarget(Entity* followTarget, TSVector offset, int duration);  // s
  void FrameTick() override;
  void LetGo() override;

  // --- nothing here calls these
  void SetTransformDelay(FP delay, TSVector position, Rotation rotation);

 protected:
  void OnBindPhysics(int) override {}  // nothing touches it

 private:
  Ref<Entity> followTarget;
  TSVector followOffset;
  FP followDuration, followStartTime;
  bool isFollowing = false;
};
