#include "battle/bullet/homing_bullets.h"

#include <algorithm>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/entity.h"
#include "battle/world/math_utils.h"
#include "battle/world/world_mgr.h"

void BulletTracker::CallStart() {
  BulletBaseEntity::CallStart();
  launchTime = mWorldMgr->CurTime() - mChangeDirInterval();
  target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  ableToTrack = true;
}

void BulletTracker::Rotate(FP angle) { transform->SetRotation(Rotation::Euler(0, angle, 0)); }

// Headings in the same quarter of the circle, or at most 90 degrees apart, need a single turn. Otherwise it turns by 90
// degrees, the shorter way round.
FP BulletTracker::QuarterTurn(FP from, FP to) {
  const auto quadrant = [](FP angle) { return std::min(angle.Floor() / 90, 3); };
  if (quadrant(from) == quadrant(to)) return to;
  const bool ahead = to > from;
  const FP diff = Abs(to - from), other = 360 - diff;
  if (diff <= 90 || other <= 90) return to;
  const int sign = ahead ? -1 : 1;
  const FP angle = from + (other < diff ? sign : -sign) * 90;
  return angle > 360 ? angle % 360 : angle < 0 ? angle + 360 : angle;
}

void BulletTracker::OnTick() {
  if (!target || !ableToTrack) return;
  const TSVector d = target->Position() - Position();
  if (launchTime + mChangeDirInterval() < mWorldMgr->CurTime()) {
    targetAngle = QuarterTurn(transform->GetAngle(), MathUtils::getAngle(d));
    MoveMgr()._Angle = targetAngle;
    Rotate(targetAngle);
    launchTime += mChangeDirInterval();
  }
  if (d.Length() < mStopTrackDistance()) ableToTrack = false;
}
