/*
 * Steers a homing bullet from one pierced target to the next. BulletMover calls OnThroughEntity()
 * when the bullet has left a living target. That starts a curve, which OnTick() flies to its end
 * before ChooseTarget() runs, or it chooses at once.
 */
#include "battle/bullet/piercing_bullet.h"

#include <algorithm>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/entity.h"
#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"

// The bullet flies through a target, and then turns to the next one.
void PiercingHomingBullet::OnThroughEntity(Entity&) {
  constexpr int maxTargets = 3;  // the next one stops it
  TraceTarget = nullptr;
  // OnHitEnemy() doesn't hurt the EndTarget, so without this the bullet couldn't hurt the same
  // target again on its way back.
  EndTarget = nullptr;
  if (++piercedTargets > maxTargets) return CallReachWall();
  if (!FliesCurves()) return ChooseTarget();
  isInCurve = true;
  curveStart = MoveMgr().heading;
}

// Flies half a circle in 2/3 s, and then turns to a target.
void PiercingHomingBullet::OnTick() {
  if (!isInCurve) return;
  constexpr int degrees = 180;
  curveTime += LogicFrameDeltaFP;
  // This is 270 degrees a second: from a start of 30, the heading after 0.2 s is 84.
  const FP heading = curveStart + degrees * curveTime / 2 * 3;
  if (heading <= curveStart + degrees) {
    SetDir(heading);
    transform->SetRotation(Rotation::Euler(0, heading, 0));
    RefreshDir();
    return;
  }
  isInCurve = false;
  curveTime = 0;
  ChooseTarget();
}

void PiercingHomingBullet::ChooseTarget() {
  const auto around = mWorldMgr->GetRoundMonstersByPos(Position(), AoeRadius(), nullptr);
  if (around.empty()) {
    TraceTarget = nullptr;
    return;
  }
  Ref<Entity> chosen = around[0];  // the nearest
  if (PrefersNewTargets()) {
    const auto isNew = [this](const Ref<Entity>& target) {
      return std::ranges::find(chosenTargets, Weak<Entity>(target)) == chosenTargets.end();
    };
    const auto newTarget = std::ranges::find_if(around, isNew);
    // If all targets around were chosen before, the nearest one is taken again.
    if (newTarget != around.end()) chosen = *newTarget;
    chosenTargets.push_back(chosen);
  }
  TraceTarget = chosen;
  TraceTargetList.push_back(chosen);
}

void PiercingHomingBullet::ReleaseRefs() {
  chosenTargets.clear();
  BulletBaseEntity::ReleaseRefs();
}
