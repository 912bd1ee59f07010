#include "battle/bullet/hopping_bullet.h"

#include "battle/bullet/ballistic_kinds.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "config/curve_group.h"
#include "shell/app/layers.h"

void HoppingBullet::OnAwaked() {
  constexpr int hopCurve = 100006;
  jumpCurve = BulletMover::FindCurveOrEnd(*this, hopCurve);
  canJump = jumpCurve;
  jumpStartTime = mTimerSys->AliveTime();
  SetColliderEnable(true);
}

void HoppingBullet::OnTick() {
  if (!canJump) return;
  const FP time = Min(mTimerSys->AliveTime() - jumpStartTime, 1);  // a hop takes 1 s
  SetPosition({Position().x, originY + jumpCurve->SampleFP(time) * MAX_Y(), Position().z});
  const bool hasLanded = time >= 1;
  if (!hasLanded) return;
  ++jumpCount;
  OverJump();
}

void HoppingBullet::OnUpdateMove() {
  posBorn = Position();  // the limit of its range is measured from there. So it never ends the bullet
  BulletBaseEntity::OnUpdateMove();
}

void HoppingBullet::OverDis() {
  if (NUM_JUMP() < 1) {
    OverJump();
    return _OnOverDis();
  }
  const bool isInAir = canJump;
  if (isInAir || jumpCount >= NUM_JUMP() || !jumpCurve) return;
  canJump = true;
  jumpStartTime = mTimerSys->AliveTime();
  originY = Position().y;
}

void HoppingBullet::OnCustomCollisionEnter(const CustomTSCollision& col) {
  BulletBaseEntity::OnCustomCollisionEnter(col);
  if (IsRemoved() || !col.gameObject || col.gameObject->Layer() != CLayerMgr::MapOutWall) return;
  if (!NeedReboundWall()) return OverJump();
  SetDir(ExcuteReboundWallRedLine(*transform));
  RefreshDir();
  const int maxRebounds = NUM_JUMP() + 1;
  if (++reboundCount > maxRebounds) OverJump();  // it bounces off the wall, but stops hopping
}

FP ExcuteReboundWallRedLine(const CustomTSTransform& transform) { return ExcuteReboundWall(transform.GetAngle()); }
