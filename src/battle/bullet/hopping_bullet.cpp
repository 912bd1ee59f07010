#include "battle/bullet/hopping_bullet.h"

#include "battle/bullet/ballistic_kinds.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "config/curve_group.h"
#include "shell/app/layers.h"

void HoppingBullet::OnAwaked() {
  constexpr int hoppingCurve = 100006;
  hopCurve = BulletMover::FindCurveOrEnd(*this, hoppingCurve);
  if (hopCurve) StartHop();
  SetColliderEnable(true);
}

void HoppingBullet::StartHop() {
  isHopping = true;
  hopStart = mTimerSys->AliveTime();
}

void HoppingBullet::OnTick() {
  if (!isHopping) return;
  constexpr int secondsOfHop = 1;
  const FP time = Min(mTimerSys->AliveTime() - hopStart, secondsOfHop);
  SetPosition({Position().x, ground + hopCurve->SampleFP(time) * HopHeight(), Position().z});
  const bool hasLanded = time >= secondsOfHop;
  if (!hasLanded) return;
  ++hops;
  isHopping = false;
}

void HoppingBullet::OnUpdateMove() {
  posBorn = Position();  // the limit of its range is measured from there. So it never ends the bullet
  BulletBaseEntity::OnUpdateMove();
}

// The range of its row doesn't end this bullet, but begins another hop.
void HoppingBullet::OnRangeFlown() {
  if (isHopping || hops >= maxHops || !hopCurve) return;
  ground = Position().y;
  StartHop();
}

void HoppingBullet::OnCustomCollisionEnter(const CustomTSCollision& col) {
  BulletBaseEntity::OnCustomCollisionEnter(col);
  const bool isWall = col.gameObject && col.gameObject->Layer() == CLayerMgr::MapOutWall;
  if (!isWall || IsRemoved()) return;
  if (!BouncesOffWalls()) {
    isHopping = false;
    return;
  }
  SetDir(ExcuteReboundWallRedLine(*transform));
  RefreshDir();
  constexpr int maxBounces = maxHops + 1;  // one more bounce also ends the hop
  if (++bounces > maxBounces) isHopping = false;
}

FP ExcuteReboundWallRedLine(const CustomTSTransform& transform) { return ExcuteReboundWall(transform.GetAngle()); }
