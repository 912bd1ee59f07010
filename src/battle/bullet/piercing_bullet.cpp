#include "battle/bullet/piercing_bullet.h"

#include <algorithm>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/entity.h"
#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"

void PiercingHomingBullet::OnThroughEntity(Entity&) {
  TraceTarget = nullptr;
  EndTarget = nullptr;
  if (++ThroughedTimes > MaxTraceTime()) return CallReachWall();
  AngleStart = MoveMgr()._Angle;
  AngleDest = AngleStart + TotalAngle();
  RangeRadius = AoeRadius();
  InCurveState = true;
  if (IsOpenInCurveAni()) return;
  Reset();
  ChooseTarget();
}

void PiercingHomingBullet::Reset() {
  InCurveState = false;
  CurvePastTime = 0;
}

void PiercingHomingBullet::OnTick() {
  if (!IsOpenInCurveAni() || !InCurveState) return;
  CurvePastTime += LogicFrameDeltaFP;
  const FP angle = AngleStart + TotalAngle() * CurvePastTime / 2 * 3;  // the whole curve takes 2/3 s
  const bool isComplete = angle > AngleDest;
  if (!isComplete) {
    SetDir(angle);
    transform->SetRotation(Rotation::Euler(0, angle, 0));
    RefreshDir();
  }
  if (!isComplete && CurvePastTime <= CurveTotalTime) return;
  Reset();
  ChooseTarget();
}

void PiercingHomingBullet::ChooseTarget() {
  const auto around = mWorldMgr->GetRoundMonstersByPos(Position(), RangeRadius, nullptr);
  if (around.empty()) {
    TraceTarget = nullptr;
    return;
  }
  auto chosen = around.begin();
  if (IsIgnoreHasAttackTarget()) {
    const auto isNew = [this](const Ref<Entity>& target) {
      return std::ranges::find(RecorderAttackEntities, Weak<Entity>(target)) == RecorderAttackEntities.end();
    };
    const auto newTarget = std::ranges::find_if(around, isNew);
    if (newTarget != around.end()) chosen = newTarget;
    RecorderAttackEntities.push_back(*chosen);
  }
  TraceTarget = *chosen;
  TraceTargetList.push_back(*chosen);
}

void PiercingHomingBullet::ReleaseRefs() {
  RecorderAttackEntities.clear();
  BulletBaseEntity::ReleaseRefs();
}
