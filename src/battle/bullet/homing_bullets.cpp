#include "battle/bullet/homing_bullets.h"

#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/entity.h"
#include "battle/world/math_utils.h"
#include "battle/world/world_mgr.h"

// A HomingBullet turns to its owner's target at intervals, by at most 90 degrees at a time.
void HomingBullet::CallStart() {
  BulletBaseEntity::CallStart();
  launchTime = mWorldMgr->CurTime() - mChangeDirInterval();  // so its first turn comes in the next frame
  target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  ableToTrack = true;
}

void HomingBullet::Rotate(FP angle) { transform->SetRotation(Rotation::Euler(0, angle, 0)); }

// Headings that are at most 90 degrees apart need a single turn. Otherwise it turns by 90 degrees, the shorter way
// round.
FP HomingBullet::QuarterTurn(FP from, FP to) {
  const FP difference = Abs(to - from), otherWayRound = 360 - difference;
  if (difference <= 90 || otherWayRound <= 90) return to;
  const bool turnsRight = (to > from) == (difference <= otherWayRound);
  const FP angle = turnsRight ? from + 90 : from - 90;
  return angle > 360 ? angle % 360 : angle < 0 ? angle + 360 : angle;
}

void HomingBullet::OnTick() {
  if (!target || !ableToTrack) return;
  const TSVector toTarget = target->Position() - Position();
  if (launchTime + mChangeDirInterval() < mWorldMgr->CurTime()) {
    targetAngle = QuarterTurn(transform->GetAngle(), MathUtils::getAngle(toTarget));
    MoveMgr().heading = targetAngle;
    Rotate(targetAngle);
    launchTime += mChangeDirInterval();
  }
  if (toTarget.Length() < mStopTrackDistance()) ableToTrack = false;
}
