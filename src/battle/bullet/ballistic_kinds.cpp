/*
 * Flies a bullet by one step per tick: along a line, a wave or an arc, around obstacles, or to a
 * fixed point. Init() has to come first, since it binds the bullet and reads its weapon's row, and
 * SetTargetEntity() and FlyTo() build on that. TickUpdate() then picks the movement. The movements
 * share the heading, which ApplyHeading() turns into a rotation and a direction, and the distance
 * flown, which ends a range or an arc.
 */
#include "battle/bullet/ballistic_kinds.h"

#include "battle/entity/entity.h"
#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/curves.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

FP BulletMover::StepLength() const { return mBullet->MoveSpd * LogicFrameDeltaFP; }

// A bad curve id costs only this bullet: it leaves the world, and the null returned here makes
// TickPara() do nothing.
const CurveGroup* BulletMover::FindCurveOrEnd(BulletBaseEntity& bullet, int curveID) {
  try {
    return &CDTMgr::Instance().DT_Curve_Curve.GetCurve(curveID);
  } catch (const Failure& failure) {
    Diagnostic::Error("[CBulletMoveMgr] bullet {0} cannot fly: {1}", bullet.IDType, failure.what());
    bullet.RemoveFromWorld();
    return nullptr;
  }
}

void BulletMover::Init(BulletBaseEntity& bullet) {
  mBullet = &bullet;
  const TWeapon_weapon& row = *bullet.WeaponCfg;
  heading = bullet.transform->GetAngle();
  flown = 0;
  hitsWalls = !CDT_Weapon_Weapon::bThroughWall(row);
  traceDelay = FP(row.iFaceTargetDelay) / 1000;
  hasTraced = false;
  arcStart = bullet.Position();
  arcStart.y = 0;
  if (row.iBallistic == eParabola) arcCurve = FindCurveOrEnd(bullet, row.iParabolaBallistic);
  if (row.iBallistic == eWave && !row.sMoveparam.empty()) {
    auto thousandths = CellNumbers(row.sMoveparam, '|');
    // The cell may hold fewer than two numbers, and the missing ones become 0. "2000|500" gives a
    // width of 2 and a factor of 0.5.
    thousandths.resize(2);
    waveWidth = FP(thousandths[0]) / 1000;
    waveFactor = FP(thousandths[1]) / 1000;
    swingsRight = false;
  }
  if (row.iBallistic == eTracking && bullet.EntityOwn) {
    constexpr int huntRange = 20;
    Entity& owner = *bullet.EntityOwn;
    // The search is only for owners on the heroes' side. With another owner, prey is cleared, so
    // none is left from an earlier Init().
    prey = owner.IsOnHeroesSide() ? WorldMgr::Get()->FindTargetThroughWalls(owner, huntRange) : nullptr;
  }
}

void BulletMover::TickUpdate(int kind) {
  switch (kind) {
    case eStraight: return TickStraight();
    case eRaycast: return TickRaycast();
    case eParabola: return TickPara();
    case eLaser: return TickLaser();
    case eWave: return TickWave();
    case eTracking: return TickTracking();
    case eTrackTargetPos: return TickTrackTargetPos();
    default: break;  // the bullet stays where it is
  }
}

void BulletMover::ApplyHeading() {
  // Most bullets fly straight on, so sine and cosine are computed only after a turn.
  const bool turned = heading != computedHeading;
  if (turned) {
    computedHeading = heading;
    headingX = Sin(heading);
    headingZ = Cos(heading);
  }
  CustomTSTransform& transform = *mBullet->transform;
  // The second test catches a transform that was turned elsewhere since the last call. The tilt
  // around x and z is kept.
  if (turned || transform.GetRotation() != computedRotation) {
    const TSVector euler = transform.GetRotation().EulerAngles();
    computedRotation = Rotation::Euler(euler.x, MathUtils::getAngle(headingX, headingZ), euler.z);
    transform.SetRotation(computedRotation);
  }
  mBullet->moveDir = {headingX, climb, headingZ};
}

void BulletMover::MakeStep() {
  const TSVector direction{headingX, climb, headingZ};
  const FP distance = ClampToNextBody(direction, StepLength());
  mBullet->SetPosition(mBullet->Position() + direction * distance);
  flown += distance;
}

void BulletMover::TickStraight() {
  if (mBullet->IsLaserSegment()) return;  // the beam moves it
  if (mBullet->enableToMove) mBullet->OnMove();
  const bool hasRange = mBullet->enableOverDistance && !mBullet->IgnoreDistanceDestroy;
  if (hasRange && flown >= mBullet->DistanceRange) mBullet->OnRangeFlown();
}

void BulletMover::TickWave() {
  if (mBullet->enableToMove) mBullet->OnMove();
  const FP stepRight = swingsRight ? StepLength() : -StepLength();
  // The count in aside leaves out waveFactor. With a width of 2 and a factor of 0.5, the bullet
  // turns back at a count of 2, when it is really 1 to the side.
  mBullet->SetPosition(mBullet->Position() + mBullet->transform->Right() * stepRight * waveFactor);
  aside += stepRight;
  // Only the side it swings toward is tested, so overshooting the width doesn't reverse the swing
  // again in the next tick.
  const bool turns = swingsRight ? aside >= waveWidth : aside <= -waveWidth;
  if (turns) swingsRight = !swingsRight;
  if (flown >= mBullet->DistanceRange && !mBullet->IgnoreDistanceDestroy) mBullet->OnRangeFlown();
}

// --- in an arc

void BulletMover::SetTargetEntity(Entity* entity) {
  if (!entity) return;
  hasArcTarget = true;
  // TickPara() divides by this length, so a target right at the start must not make it 0.
  arcLength = Max(entity->Position().DistanceTo(arcStart), 0.01_fpf);
}

void BulletMover::TickPara() {
  if (!arcCurve) return;
  ApplyHeading();
  const FP step = StepLength();
  flown += step;
  // With an arc of 8 and 6 flown, the share is 0.75. Clamping holds an overshooting last step at
  // 1, so the curve isn't read beyond its end.
  const FP flownShare = Clamp(flown / (IsCustomDisPosToEnd ? CustomDisPosToEnd : arcLength), 0, 1);
  constexpr int maxHeight = 4;
  const TSVector place = mBullet->Position();
  // The height replaces the old y: a curve value of 0.5 puts the bullet at 2, whatever height it
  // started from.
  mBullet->SetPosition(
      {place.x + headingX * step, arcCurve->SampleFP(flownShare) * maxHeight, place.z + headingZ * step});
  const FP landsAt = hasArcTarget ? 1_fp : 0.9_fpf;  // without a target, the bullet lands a little earlier
  if (flownShare >= landsAt) mBullet->ReachWallAndDispose();
}

// --- to an enemy, around the obstacles of the room

bool BulletMover::TracksByRays() const { return mBullet->WeaponCfg->iBallistic == eTracking && !HasDestTarget(); }

void BulletMover::TickTracking() {
  if (!HasDestTarget()) return TickRaycast();
  Entity* const target = prey.Get();
  if (IsDeadOrRemoved(target)) return mBullet->RemoveFromWorld();
  // During this call, preyDirection still has the direction of the last tick, which
  // FindDirectionTo() may return again.
  preyDirection = FindDirectionTo(target->Position());
  heading = MathUtils::getAngle(preyDirection);
  const TSVector toTarget = target->Position() - mBullet->Position();
  const bool isInAir = target->Position().y > 0;
  if (isInAir && toTarget.Length() > 0.5_fpf) {  // straight to it
    heading = MathUtils::getAngle(toTarget.Normalized());
    climb = toTarget.Normalized().y * mBullet->MoveSpd * LogicFrameDeltaFP;
  }
  ApplyHeading();
  if (mBullet->enableToMove) mBullet->OnMove();
}

// The bullet flies from cell to cell of the room, around the obstacles. If there is no path, straight to the target.
TSVector BulletMover::FindDirectionTo(TSVector target) {
  CMapMgr& map = *CMapMgr::Get();
  const CRoomInstance* const room = map.GetCurRoomInstance();
  const TSVector place = mBullet->Position(), straight = target - place;
  if (!room) return straight;
  const auto findPath = [&] { return map.WayFinding().FindingPath(place, target); };
  const Vector2Int cell = room->GetRoomXY(place);
  const auto toward = [&](Vector2Int next) {
    // From cell (3, 4) to (3, 5), z is 4 - 5 = -1. The caller uses only the angle, so the length
    // doesn't matter.
    return TSVector{next.x - cell.x, 0, cell.y - next.y};  // the rows of cells go toward -z
  };

  // First to the cell that the last frame has chosen
  if (path.empty()) path = findPath();
  if (path.empty()) return straight;
  const Vector2Int chosen = path[0];
  // chosen was copied before this line replaces the path, so the first cell of the new path
  // becomes the goal only in the next frame.
  path = findPath();  // in each frame, because the target moves
  if (cell != chosen) return toward(chosen);

  // It has reached that cell, so the next one follows.
  if (!path.empty() && path[0] == cell) path.erase(path.begin());
  if (path.empty()) return straight;
  // If the path still starts with the bullet's own cell, toward() would give a zero vector, which
  // has no angle, so the last direction stays.
  return cell == path[0] ? preyDirection : toward(path[0]);
}

// --- to a point

void BulletMover::FlyTo(TSVector end) {
  endPoint = end;
  // The direction is computed only here, so the bullet must already stand at its start.
  // TickTrackTargetPos() doesn't aim again.
  endDirection = (end - mBullet->Position()).Normalized();
}

void BulletMover::TickTrackTargetPos() {
  if (!endPoint) return;
  const TSVector place = mBullet->Position();
  // These bullets come from above. They have arrived when they are near the point, or hardly higher.
  if (endPoint->DistanceTo(place) < 1 || place.y <= endPoint->y + 1) return mBullet->OnRangeFlown();
  mBullet->transform->SetRotation(Rotation::Facing(endDirection, mBullet->transform->GetRotation()));
  mBullet->moveDir = endDirection;
  mBullet->SetPosition(place + endDirection * StepLength());
}
