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

FP CBulletMoveMgr::_FrameDist() const { return mBullet->MoveSpd * LogicFrameDeltaFP; }

const CurveGroup* CBulletMoveMgr::FindCurveOrEnd(BulletBaseEntity& bullet, int curveID) {
  try {
    return &CDTMgr::Instance().DT_Curve_Curve.GetCurve(curveID);
  } catch (const Failure& failure) {
    Diagnostic::Error("[CBulletMoveMgr] bullet {0} cannot fly: {1}", bullet.IDType, failure.what());
    bullet.SetIsDeleate(true);
    return nullptr;
  }
}

void CBulletMoveMgr::Init(BulletBaseEntity& bullet) {
  mBullet = &bullet;
  const TWeapon_weapon& row = *bullet.WeaponCfg;
  CurDis = 0;
  BMoveable = true;
  TraceInited = false;
  _Spd = CellDecimal(row.sSpeed);
  if (row.iBallistic == eWave && !row.sMoveparam.empty()) {
    auto wave = CellNumbers(row.sMoveparam, '|');  // WaveMax and WaveFactor in thousandths
    wave.resize(2);
    WaveMax = FP(wave[0]) / 1000;
    WaveFactor = FP(wave[1]) / 1000;
    swingsRight = false;
  }
  if (row.iBallistic == eParabola) _ParaCurve = FindCurveOrEnd(bullet, row.iParabolaBallistic);
  TraceDelay = FP(row.iFaceTargetDelay) / 1000;
  _Angle = bullet.transform->GetAngle();
  _PosStart = bullet.Position();
  _PosStartY = std::exchange(_PosStart.y, 0);
  HitWall = !CDT_Weapon_Weapon::bThroughWall(row);
  if (row.iBallistic == eTracking && bullet.EntityOwn) {
    Entity& owner = *bullet.EntityOwn;
    TrackingDestTarget = owner.IsOnHeroesSide() ? WorldMgr::Get()->FindTargetThroughWalls(owner, 20) : nullptr;
  }
}

void CBulletMoveMgr::SetTargetEntity(Entity* entity) {
  if (!entity) return;
  _Targ = entity;
  _PosTarget = entity->Position();
  _PosBeginToEnd = Max(_PosTarget.DistanceTo(_PosStart), 0.01_fpf);
}

bool CBulletMoveMgr::TracksByRays() const { return mBullet->WeaponCfg->iBallistic == eTracking && !HasDestTarget(); }

void CBulletMoveMgr::TickUpdate(int kind) {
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

void CBulletMoveMgr::_UpdateMoveDir() {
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

void CBulletMoveMgr::TickMove(FP distance) {
  _VecMove = {_DeltaX, DestY, _DeltaY};
  distance = ClampToNextBody(distance);
  mBullet->SetPosition(mBullet->Position() + _VecMove * distance);
  CurDis += distance;
}

void CBulletMoveMgr::TickStraight() {
  if (!BMoveable || mBullet->IsLaserSegment()) return;
  mBullet->CallMove();
  if (mBullet->enableOverDistance && CurDis >= Dist() && !mBullet->IgnoreDistanceDestroy) mBullet->CallOverDis();
}

void CBulletMoveMgr::TickPara() {
  if (!BMoveable || !_ParaCurve) return;
  _UpdateMoveDir();
  const FP f = _FrameDist();
  CurDis += f;
  const FP share = Clamp(CurDis / (IsCustomDisPosToEnd ? CustomDisPosToEnd : _PosBeginToEnd), 0, 1);
  const TSVector at = mBullet->Position();
  mBullet->SetPosition({at.x + _DeltaX * f, _ParaCurve->SampleFP(share) * _MaxHeightPara, at.z + _DeltaY * f});
  if (share >= (_Targ.WasSet() ? 1_fp : 0.9_fpf)) mBullet->ReachWallAndDispose();  // without a target, it lands earlier
}

void CBulletMoveMgr::TickWave() {
  if (!BMoveable) return;
  mBullet->CallMove();
  const FP f = swingsRight ? _FrameDist() : -_FrameDist();
  mBullet->SetPosition(mBullet->Position() + mBullet->transform->Right() * f * WaveFactor);
  CurWave += f;
  if (swingsRight ? CurWave >= WaveMax : CurWave <= -WaveMax) swingsRight = !swingsRight;
  if (CurDis >= Dist() && !mBullet->IgnoreDistanceDestroy) mBullet->CallOverDis();
}

// Flies from cell to cell of the room's grid, on a way around the obstacles. If there is no way, straight to the
// target.
void CBulletMoveMgr::TickTracking() {
  if (!TrackingDestTarget.WasSet()) return TickRaycast();
  Entity* const target = TrackingDestTarget.Get();
  if (IsDeadOrRemoved(target)) return mBullet->SetIsDeleate(true);
  CMapMgr& map = *CMapMgr::Get();
  const CRoomInstance* const room = map.GetCurRoomInstance();
  const TSVector s = mBullet->Position(), e = target->Position(), delta = e - s;
  const auto search = [&] { path = room ? map.WayFinding().FindingPath(s, e) : std::vector<Vector2Int>(); };
  if (path.empty() || !room) search();
  if (path.empty()) {
    dir = delta;
  } else {
    const Vector2Int cell = room->GetRoomXY(s);
    Vector2Int node = path[0];
    search();  // again in each frame: the target moves
    if (cell == node) {
      if (!path.empty() && path[0] == cell) path.erase(path.begin());
      if (path.empty()) {
        dir = delta;
      } else {
        node = path[0];
      }
    }
    if (cell != node) dir = {node.x - cell.x, 0, cell.y - node.y};  // rows go toward -z
  }
  _Angle = MathUtils::getAngle(dir);
  if (delta.Length() > 0.5_fpf && e.y > 0) {  // a target in the air: straight to it
    _Angle = MathUtils::getAngle(delta.Normalized());
    DestY = delta.Normalized().y * mBullet->MoveSpd * LogicFrameDeltaFP;
  }
  _UpdateMoveDir();
  mBullet->CallMove();
}

void CBulletMoveMgr::TickTrackTargetPos() {
  if (!mBullet->EndPosSeted) return;
  const TSVector p = mBullet->Position(), end = mBullet->EndPos;
  if (end.DistanceTo(p) < 1 || p.y <= end.y + 1) return mBullet->CallOverDis();
  const TSVector d = (end - mBullet->StartPos).Normalized();
  mBullet->transform->SetRotation(Rotation::Facing(d, mBullet->transform->GetRotation()));
  mBullet->moveDir = d;
  mBullet->SetPosition(p + d * _FrameDist());
}
