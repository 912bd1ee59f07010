/*
 * Places an effect, shows it and ends it after a time. Plays with a time limit end by a timer that
 * holds a reference to the effect, while following is done frame by frame in FrameTick().
 */
#include "battle/skill/pure_effect_entity.h"

#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"

void PureEffectEntity::PlayEffect(TSVector position, int dispearTime, Rotation rotation) {
  SetPosition(position);
  transform->SetRotation(rotation);
  ++playCount;
  if (dispearTime >= 1) {
    // The timer remembers the number of its own play. If play 1 lasts 2000 ms and play 2 comes
    // after 1500 ms, the first timer finds 1 != 2 and leaves the effect visible.
    AfterMs(dispearTime, [this, play = playCount] {
      const bool wasPlayedAgain = play != playCount;  // then the time of the newer play counts
      if (!wasPlayedAgain) HideForReuse();
    });
  }
  SetActive(true);
}

void PureEffectEntity::PlayOnce(TSVector position, int dispearTime) {
  PlayEffect(position, 0);  // 0: doesn't hide by itself
  AfterMs(dispearTime, [this] { DisposeAll(); });
}

void PureEffectEntity::AfterMs(int ms, std::function<void()> action) {
  // self keeps the object in memory until the timer fires, so action may hold a plain this. 1500
  // ms become 1.5 s.
  mTimerSys->AddDelayToTrrgger(
      [self = Ref(this), action = std::move(action)](FP) {
        if (!self->IsDisposed()) action();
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
  // FrameTick() uses followTarget without a null check, so following must end before the reference
  // goes.
  isFollowing = false;
  followTarget = nullptr;
  EffectEntity::ReleaseRefs();
}
