// An effect that is only seen.
#pragma once

#include <functional>

#include "battle/skill/area_effects.h"
#include "battle/world/life_cycle.h"

class PureEffectEntity : public EffectEntity {
 public:
  // Shows the effect for dispearTime ms, and then hides it, so that it can be played again. 0: it isn't hidden.
  void PlayEffect(TSVector position, int dispearTime, Rotation rotation = Rotation::identity);
  // Shows the effect for dispearTime ms, and then disposes it.
  void PlayOnce(TSVector position, int dispearTime);
  // Shows the effect on the entity for so many seconds, and then hides it.
  void PlayFollowTarget(Entity* followTarget, TSVector offset, int duration);
  void FrameTick() override;
  void ReleaseRefs() override;

  // --- nothing here calls these
  void SetTransformDelay(FP delay, TSVector position, Rotation rotation);

 protected:
  void OnBindPhysics(int) override {}  // nothing touches the effect

 private:
  void AfterMs(int ms, std::function<void()> action);  // unless the effect is disposed by then
  void HideForReuse();

  int playCount = 0;  // calls of PlayEffect()
  Ref<Entity> followTarget;
  TSVector followOffset;
  FP followDuration, followStartTime;  // s; by the world's time
  bool isFollowing = false;
};
