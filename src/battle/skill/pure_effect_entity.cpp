#include "battle/skill/pure_effect_entity.h"

#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"

void PureEffectEntity::PlayEffect(TSVector position, int dispearTime, Rotation rotation) {
  SetPosition(position);
  transform->SetRotation(rotation);
  if (dispearTime >= 1) AfterMs(dispearTime, &PureEffectEntity::HideForReuse);
  SetActive(true);
}

void PureEffectEntity::PlayOnce(TSVector position, int dispearTime) {
  PlayEffect(position, 0);  // 0: doesn't hide by itself
  AfterMs(dispearTime, &PureEffectEntity::DisposeAll);
}

void PureEffectEntity::AfterMs(int ms, void (PureEffectEntity::*action)()) {
  mTimerSys->AddDelayToTrrgger(
      [self = Ref(this), action](FP) {
        if (!self->IsDisposed()) (self.Get()->*action)();
      },
      FP(ms) / 1000);
}

void PureEffectEntity::HideForReuse() {
  SetActive(false);
  constexpr FP farAway = 1000;
  SetPosition({farAway, farAway, farAway});
}

void PureEffectEntity::PlayFollowTarget(Entity* target, TSVector offset, int duration) {
  if (!target) return;
  followTarget = Ref<Entity>(target);
  followOffset = offset;
  followDuration = duration;
  followStartTime = mWorldMgr->CurTime();
  isFollowing = true;
  SetActive(true);
}

void PureEffectEntity::SetTransformDelay(FP delay, TSVector position, Rotation rotation) {
  if (delay <= 0) return;
  mTimerSys->AddDelayToTrrgger(
      [self = Ref(this), position, rotation](FP) {
        if (self->IsDisposed()) return;
        self->SetPosition(position);
        self->transform->SetRotation(rotation);
      },
      delay);
}

void PureEffectEntity::FrameTick() {
  EffectEntity::FrameTick();
  if (!isFollowing || IsDisposed()) return;
  if (mWorldMgr->CurTime() > followStartTime + followDuration) {
    isFollowing = false;
    SetActive(false);
  } else {
    SetPosition(followTarget->Position() + followOffset);
  }
}

void PureEffectEntity::ReleaseRefs() {
  isFollowing = false;
  followTarget = nullptr;
  EffectEntity::ReleaseRefs();
}
