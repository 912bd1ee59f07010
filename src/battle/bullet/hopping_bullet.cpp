#include "battle/bullet/hopping_bullet.h"

#include "battle/bullet/ballistic_kinds.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "config/curve_group.h"
#include "shell/app/layers.h"

void BulletJumpBase::OnAwaked() {
  constexpr int hop = 100006;
  jumpCurve = CBulletMoveMgr::FindCurveOrEnd(*this, hop);
  canJump = jumpCurve;
  jumpStartTime = mTimerSys->AliveTime();
  SetColliderEnable(true);
}

void BulletJumpBase::OnTick() {
  if (!canJump) return;
  const FP time = Min(mTimerSys->AliveTime() - jumpStartTime, 1);
  const TSVector at = Position();
  SetPosition({at.x, originY + jumpCurve->SampleFP(time) * MAX_Y(), at.z});
  if (time < 1) return;
  ++jumpCount;
  OverJump();
}

void BulletJumpBase::OnUpdateMove() {
  posBorn = Position();  // so its range never ends it
  BulletBaseEntity::OnUpdateMove();
}

void BulletJumpBase::OverDis() {
  if (NUM_JUMP() < 1) {
    OverJump();
    return _OnOverDis();
  }
  if (canJump || jumpCount >= NUM_JUMP() || !jumpCurve) return;
  canJump = true;
  jumpStartTime = mTimerSys->AliveTime();
  originY = Position().y;
}

void BulletJumpBase::OnCustomCollisionEnter(const CustomTSCollision& col) {
  BulletBaseEntity::OnCustomCollisionEnter(col);
  if (IsDeleate() || IsDisposed() || !col.gameObject || col.gameObject->Layer() != CLayerMgr::MapOutWall) return;
  if (!NeedReboundWall()) return OverJump();
  SetDir(ExcuteReboundWallRedLine(*transform));
  RefreshDir();
  if (++reboundCount > NUM_JUMP() + 1) OverJump();
}

FP ExcuteReboundWallRedLine(const CustomTSTransform& transform) { return ExcuteReboundWall(transform.GetAngle()); }
