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

FP BulletMover::_FrameDist() const { return mBullet->MoveSpd * LogicFrameDeltaFP; }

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
  CurDis = 0;
  TraceInited = false;
  _Spd = CellDecimal(row.sSpeed);
  if (row.iBallistic == eWave && !row.sMoveparam.empty()) {
    auto thousandths = CellNumbers(row.sMoveparam, '|');
    thousandths.resize(2);
    WaveMax = FP(thousandths[0]) / 1000;
    WaveFactor = FP(thousandths[1]) / 1000;
    swingsRight = false;
  }
  if (row.iBallistic == eParabola) _ParaCurve = FindCurveOrEnd(bullet, row.iParabolaBallistic);
  TraceDelay = FP(row.iFaceTargetDelay) / 1000;
  _Angle = bullet.transform->GetAngle();
  _PosStart = bullet.Position();
  _PosStart.y = 0;
  HitWall = !CDT_Weapon_Weapon::bThroughWall(row);
  if (row.iBallistic == eTracking && bullet.EntityOwn) {
    constexpr int huntRange = 20;
    Entity& owner = *bullet.EntityOwn;
    TrackingDestTarget = owner.IsOnHeroesSide() ? WorldMgr::Get()->FindTargetThroughWalls(owner, huntRange) : nullptr;
  }
}

void BulletMover::SetTargetEntity(Entity* entity) {
  if (!entity) return;
  _Targ = entity;
  _PosTarget = entity->Position();
  _PosBeginToEnd = Max(_PosTarget.DistanceTo(_PosStart), 0.01_fpf);
}

bool BulletMover::TracksByRays() const { return mBullet->WeaponCfg->iBallistic == eTracking && !HasDestTarget(); }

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

void BulletMover::_UpdateMoveDir() {
  // Most bullets fly straight on, so sine and cosine are computed only after a turn.
  const bool turned = _Angle != computedAngle;
  if (turned) {
    computedAngle = _Angle;
    _DeltaX = Sin(_Angle);
    _DeltaY = Cos(_Angle);
  }
  CustomTSTransform& transform = *mBullet->transform;
  if (turned || transform.GetRotation() != computedRotation) {
    const TSVector euler = transform.GetRotation().EulerAngles();
    transform.SetRotation(computedRotation = Rotation::Euler(euler.x, MathUtils::getAngle(_DeltaX, _DeltaY), euler.z));
  }
  _MoveDir = {_DeltaX, DestY, _DeltaY};
  mBullet->moveDir = _MoveDir;
}

void BulletMover::TickMove(FP distance) {
  _VecMove = {_DeltaX, DestY, _DeltaY};
  distance = ClampToNextBody(distance);
  mBullet->SetPosition(mBullet->Position() + _VecMove * distance);
  CurDis += distance;
}

void BulletMover::TickStraight() {
  if (mBullet->IsLaserSegment()) return;  // the beam moves it
  mBullet->CallMove();
  if (mBullet->enableOverDistance && CurDis >= Dist() && !mBullet->IgnoreDistanceDestroy) mBullet->CallOverDis();
}

void BulletMover::TickPara() {
  if (!_ParaCurve) return;
  _UpdateMoveDir();
  const FP step = _FrameDist();
  CurDis += step;
  const FP flownShare = Clamp(CurDis / (IsCustomDisPosToEnd ? CustomDisPosToEnd : _PosBeginToEnd), 0, 1);
  const TSVector place = mBullet->Position();
  const FP height = _ParaCurve->SampleFP(flownShare) * _MaxHeightPara;
  mBullet->SetPosition({place.x + _DeltaX * step, height, place.z + _DeltaY * step});
  const FP landsAt = _Targ.WasSet() ? 1_fp : 0.9_fpf;  // without a target, the bullet lands a little earlier
  if (flownShare >= landsAt) mBullet->ReachWallAndDispose();
}

void BulletMover::TickWave() {
  mBullet->CallMove();
  const FP stepRight = swingsRight ? _FrameDist() : -_FrameDist();
  mBullet->SetPosition(mBullet->Position() + mBullet->transform->Right() * stepRight * WaveFactor);
  CurWave += stepRight;
  if (swingsRight ? CurWave >= WaveMax : CurWave <= -WaveMax) swingsRight = !swingsRight;
  if (CurDis >= Dist() && !mBullet->IgnoreDistanceDestroy) mBullet->CallOverDis();
}

void BulletMover::TickTracking() {
  if (!TrackingDestTarget.WasSet()) return TickRaycast();
  Entity* const target = TrackingDestTarget.Get();
  if (IsDeadOrRemoved(target)) return mBullet->RemoveFromWorld();
  const TSVector targetPlace = target->Position();
  dir = FindDirectionTo(targetPlace);
  _Angle = MathUtils::getAngle(dir);
  const TSVector toTarget = targetPlace - mBullet->Position();
  if (toTarget.Length() > 0.5_fpf && targetPlace.y > 0) {  // a target in the air: straight to it
    _Angle = MathUtils::getAngle(toTarget.Normalized());
    DestY = toTarget.Normalized().y * mBullet->MoveSpd * LogicFrameDeltaFP;
  }
  _UpdateMoveDir();
  mBullet->CallMove();
}

// The bullet flies from cell to cell of the room, around the obstacles. If there is no path, straight to the target.
TSVector BulletMover::FindDirectionTo(TSVector target) {
  CMapMgr& map = *CMapMgr::Get();
  const CRoomInstance* const room = map.GetCurRoomInstance();
  const TSVector place = mBullet->Position(), straight = target - place;
  const auto findPath = [&] { return room ? map.WayFinding().FindingPath(place, target) : std::vector<Vector2Int>(); };
  if (path.empty() || !room) path = findPath();
  if (path.empty()) return straight;
  const Vector2Int cell = room->GetRoomXY(place);
  Vector2Int nextCell = path[0];
  path = findPath();  // in each frame, because the target moves
  if (cell == nextCell) {
    if (!path.empty() && path[0] == cell) path.erase(path.begin());
    if (path.empty()) return straight;
    nextCell = path[0];
  }
  if (cell == nextCell) return dir;                      // as in the last frame
  return {nextCell.x - cell.x, 0, cell.y - nextCell.y};  // the rows of cells go toward -z
}

void BulletMover::TickTrackTargetPos() {
  if (!mBullet->EndPosSeted) return;
  const TSVector place = mBullet->Position(), end = mBullet->EndPos;
  // These bullets come from above. They have arrived when they are near the point, or hardly higher.
  if (end.DistanceTo(place) < 1 || place.y <= end.y + 1) return mBullet->CallOverDis();
  const TSVector direction = (end - mBullet->StartPos).Normalized();
  mBullet->transform->SetRotation(Rotation::Facing(direction, mBullet->transform->GetRotation()));
  mBullet->moveDir = direction;
  mBullet->SetPosition(place + direction * _FrameDist());
}
