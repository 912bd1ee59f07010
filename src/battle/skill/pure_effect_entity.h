// An effect that is only seen.
#pragma once

#include "battle/skill/area_effects.h"
#include "battle/world/life_cycle.h"

class PureEffectEntity : public EffectEntity {
 public:
  // Shows it for so many ms; 0: until somebody hides it. It can be played again.
  void PlayEffect(TSVector position, int dispearTime, Rotation rotation = Rotation::identity);
  void PlayOnce(TSVector position, int dispearTime);                           // ms, and then it is disposed
  void PlayFollowTarget(Entity* followTarget, TSVector offset, int duration);  // s
  void FrameTick() override;
  void ReleaseRefs() override;

  // --- nothing here calls these
  void SetTransformDelay(FP delay, TSVector position, Rotation rotation);

 protected:
  void OnBindPhysics(int) override {}  // nothing touches it

 private:
  void AfterMs(int ms, void (PureEffectEntity::*action)());
  void HideForReuse();

  Ref<Entity> followTarget;
  TSVector followOffset;
  FP followDuration, followStartTime;
  bool isFollowing = false;
};
