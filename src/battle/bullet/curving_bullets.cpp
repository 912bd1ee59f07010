#include "battle/bullet/curving_bullets.h"

#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"

BezierCurve::BezierCurve(TSVector2 start, TSVector2 end, FP aside, TSVector forward) {
  TSVector2 line = (end - start).Normalized();
  if (line == TSVector2{}) line = TSVector2{forward.x, forward.z}.Normalized();
  // At a right angle to the line.
  const TSVector2 side = line.y == 0 ? TSVector2{0, -line.x} : TSVector2{1, -line.x / line.y}.Normalized();
  m_Points = {start, start + (end - start) * 0.5_fp + side * aside, end};
}

FP BezierCurve::Length() const { return (m_Points[1] - m_Points[0]).Length() + (m_Points[2] - m_Points[1]).Length(); }

TSVector BezierCurve::GetPointFromBezierCurve(FP t) const {
  t = Clamp(t, 0, 1);
  const FP rest = 1 - t;
  const TSVector2 point = m_Points[0] * (rest * rest) + m_Points[1] * (2 * t * rest) + m_Points[2] * (t * t);
  return {point.x, 1, point.y};
}

// A CurvingBullet flies along a curve to where its owner's target stands now, and then straight on.
void CurvingBullet::OnInitialize() {
  BulletBaseEntity::OnInitialize();
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  const TSVector start = Position(), end = target ? target->Position() : start + transform->Forward() * 10;
  constexpr int maxAside = 10;  // of the curve's middle point. The bullet itself comes half as far to the side
  const FP aside = RandomMgr::Get().Range(FP(-maxAside), FP(maxAside));
  curve = BezierCurve({start.x, start.z}, {end.x, end.z}, aside, transform->Forward());
  curveSeconds = curve.Length() / MoveSpd / 2;  // MoveSpd isn't the row's speed yet, but 5 m a second
  isOnCurve = curveSeconds > 0;
  lastDirection = transform->Forward();
  bornAt = mWorldMgr->CurTime();
}

void CurvingBullet::FrameTick() {
  if (!isThrownBack && !IsDisposed()) Fly();
  BulletBaseEntity::FrameTick();
}

void CurvingBullet::Fly() {
  const FP time = mWorldMgr->CurTime() - bornAt;
  if (time < curveSeconds) {
    const TSVector next = curve.GetPointFromBezierCurve(time / curveSeconds);
    transform->SetRotation(Rotation::Facing(next - Position(), transform->GetRotation()));
    MoveMgr().Init(*this);  // takes over the new heading
    SetPosition(next);
    return;
  }
  if (std::exchange(isOnCurve, false)) { lastDirection = (curve.GetPointFromBezierCurve(1) - Position()).Normalized(); }
  SetPosition(Position() + lastDirection * MoveSpd / 15);  // a step: 15 logic frames are about a second
}

void CurvingBullet::OnMove() {
  if (isThrownBack) BulletBaseEntity::OnMove();
}

void CurvingBullet::MoveReverse() {
  BulletBaseEntity::MoveReverse();
  isThrownBack = true;
}

// A WeavingBullet swings to the left and right of its first heading.
void WeavingBullet::OnAwaked() {
  BulletBaseEntity::OnAwaked();
  if (!EntityOwn || !EntityOwn->AttackTarget()) return Diagnostic::Error("Bullet15000303=>atktarget is null");
  firstHeading = transform->GetAngle();
  TurnToOtherSide();
}

void WeavingBullet::TurnToOtherSide() {
  rotPositive = -rotPositive;
  turningPoint = rotPositive * offsetAngle();
}

void WeavingBullet::OnTick() {
  BulletBaseEntity::OnTick();
  if (!enableToMove || !isWeaving) {
    if (IsDeadOrRemoved(EntityOwn.Get())) DisposeAll();
    return;
  }
  if (Abs(aside) > Abs(turningPoint)) {
    aside = turningPoint;
    TurnToOtherSide();
  }
  aside += rotPositive * deltaAngle();
  Rotate(firstHeading + aside);
}

void WeavingBullet::Rotate(FP angle) {
  SetDir(angle);
  transform->SetRotation(Rotation::Euler(0, angle, 0));
}

void WeavingBullet::MoveReverse() {
  isWeaving = false;
  aside += 180;
  Rotate(firstHeading + aside);
}
