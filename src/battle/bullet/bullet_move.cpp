/*
 * Moves a bullet by one frame in the way that its row's ballistic kind asks, and finds out what it
 * meets. Init() has to run first, since it sets the heading, the start and the parameters that the
 * ticks use. Flight by rays tests each step in TrigTest(), which shortens it at what is in the
 * way; CastHits() then deals with the bodies met, nearest first. ReachWall carries from the test
 * to the handlers whether something blocked the step. A laser doesn't fly: TickLaser() lays its
 * whole beam from the owner in each frame.
 */
#include "battle/bullet/bullet_move.h"

#include <algorithm>
#include <ranges>

#include "battle/bullet/bullet_data.h"
#include "battle/bullet/bullet_kinds.h"
#include "battle/combat/cells.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/skill/effect_entity.h"
#include "battle/sync/frame_time.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/math_utils.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"
#include "shell/app/layers.h"

FP CBulletMoveMgr::_FrameDist() const { return mBullet->MoveSpd * LogicFrameDeltaFP; }

// BulletDivide calls this again in mid-flight, so whatever is reset here starts anew at each
// split: distance, start point, wave and the delay before tracing.
void CBulletMoveMgr::Init(BulletBaseEntity& bullet) {
  mBullet = &bullet;
  const TWeapon_weapon& row = *bullet.WeaponCfg;
  CurDis = 0;
  BMoveable = true;
  TraceInited = false;
  _Spd = ParseFP(row.sSpeed);
  if (row.iBallistic == eWave && !row.sMoveparam.empty()) {
    // The text holds the width of the swing and the sideways factor, both in thousandths:
    // "500|2000" gives 0.5 and 2. A missing number becomes 0.
    auto wave = CellNumbers(row.sMoveparam, '|');
    wave.resize(2);
    WaveMax = FP(wave[0]) / 1000;
    WaveFactor = FP(wave[1]) / 1000;
    waveGrows = false;
  }
  if (row.iBallistic == eParabola) {
    try {
      _ParaCurve = &CDTMgr::Instance().DT_Curve_Curve.GetCurve(row.iParabolaBallistic);
    } catch (const Failure& failure) {
      // A missing curve ends this one bullet with a log entry and doesn't stop the battle.
      Diagnostic::Error("[CBulletMoveMgr] bullet {0} cannot fly: {1}", row.iWeaponID, failure.what());
      bullet.SetIsDeleate(true);
    }
  }
  // The row holds milliseconds: 250 becomes 0.25 s.
  TraceDelay = FP(row.iFaceTargetDelay) / 1000;
  _Angle = bullet.transform->GetAngle();
  _PosStart = bullet.Position();
  // Splits the start into a point at height 0 and its height.
  _PosStartY = std::exchange(_PosStart.y, 0);
  ReachWall = false;
  HitWall = !CDT_Weapon_Weapon::bThroughWall(row);
  if (row.iBallistic == eTracking && bullet.EntityOwn) {
    // The target is chosen once, at the launch. If none is found, TickTracking() flies by rays
    // instead.
    TrackingDestTarget = WorldMgr::Get()->FindTargetInRange(*bullet.EntityOwn, 20, false, true);
  }
}

void CBulletMoveMgr::SetTargetEntity(Entity* entity, bool) {
  if (!entity) return;
  _Targ = entity;
  _PosTarget = entity->Position();
  // Needs the start that Init() has set. The minimum keeps TickPara() from dividing by zero when
  // the target stands on the start point.
  _PosBeginToEnd = Max(_PosTarget.DistanceTo(_PosStart), 0.01_fpf);
}

void CBulletMoveMgr::TickUpdate(int kind) {
  switch (kind) {
    case eStraight: return TickStraight();
    case eRaycast: return TickRaycast();
    case eParabola: return TickPara();
    case eLaser: return TickLaser();
    case eWave: return TickWave();
    case eTracking: return TickTracking();
    case eTrackTargetPos: return TickTrackTargetPos();
    default: break;  // it stays where it is
  }
}

void CBulletMoveMgr::_UpdateMoveDir() {
  // Most bullets fly straight on: their heading is worked out once.
  const bool turned = _Angle != headingOf;
  if (turned) {
    headingOf = _Angle;
    // _DeltaY is the part along z and not the height, which is DestY. An angle of 0 gives (0, 1),
    // straight along z, and 90 gives (1, 0).
    _DeltaX = Sin(_Angle);
    _DeltaY = Cos(_Angle);
  }
  CustomTSTransform& transform = *mBullet->transform;
  // The second test puts the facing right when something else has turned the transform since. The
  // tilt about x and z is kept.
  if (_BRotFly && (turned || transform.GetRotation() != facing)) {
    const TSVector euler = transform.GetRotation().EulerAngles();
    transform.SetRotation(facing = Rotation::Euler(euler.x, MathUtils::getAngle(_DeltaX, _DeltaY), euler.z));
  }
  _MoveDir = {_DeltaX, DestY, _DeltaY};
  mBullet->moveDir = _MoveDir;
}

void CBulletMoveMgr::TickMove(FP distance) {
  if (MoveByDir) {
    _VecMove = {_DeltaX, DestY, _DeltaY};
    mBullet->SetPosition(mBullet->Position() + _VecMove * distance);
  }
  // The distance counts even when MoveByDir is off, so the range still runs out.
  CurDis += distance;
}

void CBulletMoveMgr::TickStraight() {
  // The segments of a beam are placed by TickLaser() and must not fly off by themselves.
  if (!BMoveable || mBullet->IsLaserSegment()) return;
  mBullet->CallMove();
  // The range is tested after the step, so the bullet can end up to one step beyond it.
  if (mBullet->enableOverDistance && CurDis >= Dist() && !mBullet->IgnoreDistanceDestroy) mBullet->CallOverDis();
}

void CBulletMoveMgr::TickPara() {
  if (!BMoveable || !_ParaCurve) return;
  _UpdateMoveDir();
  const FP f = _FrameDist();
  CurDis += f;
  // The share of the way flown picks the point on the curve: 5 of 10 gives 0.5. The clamp keeps
  // the last step from reading past the curve's end.
  const FP share = Clamp(CurDis / (IsCustomDisPosToEnd ? CustomDisPosToEnd : _PosBeginToEnd), 0, 1);
  const TSVector at = mBullet->Position();
  // The curve gives the height itself and not a change to it, so whatever height the bullet had is
  // replaced.
  mBullet->SetPosition({at.x + _DeltaX * f, _ParaCurve->SampleFP(share) * _MaxHeightPara, at.z + _DeltaY * f});
  // Without a target the flight ends at nine tenths of the way.
  if (share >= (_Targ.Present() ? 1_fp : 0.9_fpf)) mBullet->CallReachWall(true, false, true);
}

void CBulletMoveMgr::TickWave() {
  if (!BMoveable) return;
  mBullet->CallMove();
  // The first swing goes to the left, as waveGrows starts false. CurWave then runs between
  // -WaveMax and WaveMax, and the sideways path is WaveFactor times that: 0.5 and 2 swing about 1
  // to each side.
  const FP f = waveGrows ? _FrameDist() : -_FrameDist();
  mBullet->SetPosition(mBullet->Position() + mBullet->transform->Right() * f * WaveFactor);
  CurWave += f;
  if (waveGrows ? CurWave >= WaveMax : CurWave <= -WaveMax) waveGrows = !waveGrows;
  if (CurDis >= Dist() && !mBullet->IgnoreDistanceDestroy) mBullet->CallOverDis();
}

// Along the grid's ways to the target.
void CBulletMoveMgr::TickTracking() {
  // Present() is also true for a target that was found and has gone since; that case ends the
  // bullet two lines below and doesn't fall back to rays.
  if (!TrackingDestTarget.Present()) return TickRaycast();
  Entity* const target = TrackingDestTarget.Get();
  if (!target || target->IsDead()) return mBullet->SetIsDeleate(true);
  CMapMgr& map = *CMapMgr::Get();
  const CRoomInstance* const room = map.GetCurRoomInstance();
  const TSVector s = mBullet->Position(), e = target->Position(), delta = e - s;
  const auto search = [&] { path = room ? map.WayFinding().FindingPath(s, e) : std::vector<Vector2Int>(); };
  if (path.empty()) search();
  // Without a room or a way through the grid it heads straight for the target.
  if (path.empty()) {
    dir = delta;
  } else {
    const Vector2Int cell = room->GetRoomXY(s);
    // The next cell comes from the path of the step before, while the search below renews the path
    // for the target's new place. So the bullet reaches the cell it was heading for before it
    // follows the new path.
    Vector2Int node = path[0];
    search();
    if (cell == node) {
      // The new path may begin with the cell that the bullet is in. Aiming at that would give no
      // direction, so the cell after it is taken.
      if (!path.empty() && path[0] == cell) path.erase(path.begin());
      if (path.empty()) {
        dir = delta;
      } else {
        node = path[0];
      }
    }
    // The rows of the grid run against z: from cell (3, 5) to node (3, 4) the direction is +1
    // along z.
    if (cell != node) dir = {node.x - cell.x, 0, cell.y - node.y};
  }
  _Angle = MathUtils::getAngle(dir);
  // A target above the ground is flown at directly, which overrides the way through the grid, and
  // DestY makes the bullet climb or sink towards it.
  if (delta.Length() > 0.5_fpf && e.y > 0) {
    _Angle = MathUtils::getAngle(delta.Normalized());
    DestY = delta.Normalized().y * mBullet->MoveSpd * LogicFrameDeltaFP;
  }
  _UpdateMoveDir();
  mBullet->CallMove();
}

void CBulletMoveMgr::TickTrackTargetPos() {
  if (!mBullet->EndPosSeted) return;
  const TSVector p = mBullet->Position(), end = mBullet->EndPos;
  // The second test ends a bullet that comes down from above once it is within 1 of the end's
  // height, even if it is still further away sideways.
  if (end.DistanceTo(p) < 1 || p.y <= end.y + 1) return mBullet->CallOverDis();
  // The direction runs from the start to the end and not from the present place, so it stays the
  // same throughout unless one of them is changed.
  const TSVector d = (end - mBullet->StartPos).Normalized();
  mBullet->transform->SetRotation(Rotation::Facing(d, mBullet->transform->GetRotation()));
  mBullet->moveDir = d;
  mBullet->SetPosition(p + d * _FrameDist());
}

// --- whom a step meets

uint32_t CBulletMoveMgr::FilterMask() const {
  uint32_t mask = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone, CLayerMgr::Hide, CLayerMgr::BulletResist);
  const Entity* const owner = mBullet->EntityOwn.Get();
  // A hero's bullet looks for monsters, and that of any other owner for players. Without an owner
  // it looks for both.
  if (!owner || owner->TypeEntity == ETypeEntity::Hero) mask |= LayerMask(CLayerMgr::Monster);
  if (!owner || owner->TypeEntity != ETypeEntity::Hero) mask |= LayerMask(CLayerMgr::Player);
  return mask;
}

CBulletMoveMgr::Touch CBulletMoveMgr::TrigTestOne(const CustomTSRaycastHit& hit) const {
  BaseEntity* const b = hit.gameObject->Entity();
  if (!b) return {};
  Entity* const owner = mBullet->EntityOwn.Get();
  const bool friendly = WorldMgr::IsSameTeam(owner, b);
  // A living enemy is met but doesn't count as a wall. Whether he shortens the step is decided in
  // TrigTest().
  if (dynamic_cast<Entity*>(b) && !friendly) return {b, false};
  const int layer = hit.gameObject->Layer();
  // Such a body is always met, but it blocks only bullets that walls stop too.
  if (layer == CLayerMgr::BulletResist) return {b, HitWall};
  if (!HitWall) return {};
  const bool wall = layer == CLayerMgr::MapOutWall || layer == CLayerMgr::Stone;
  // From here on only walls count, and bodies that resist bullets of the other side.
  if (!wall && (!b->ForceResistBullet || friendly)) return {};
  const auto* const effect = b->ForceResistBullet ? dynamic_cast<EffectEntity*>(b) : nullptr;
  const bool own = effect && effect->Caller.Get() == owner;
  const int bulletLayer = mBullet->GoLogic ? mBullet->GoLogic->Layer() : CLayerMgr::Bullet;
  // A plain wall counts here only if the matrix doesn't let its layer collide with the bullet's. A
  // body that resists counts even then, unless it is the shooter's own effect or on his side.
  if (CustomLayerCollisionMatrix::CollisionEnabled(bulletLayer, layer) && (!b->ForceResistBullet || own || friendly)) {
    return {};
  }
  return {b, true};
}

CBulletMoveMgr::Step CBulletMoveMgr::TrigTest(TSVector originDelta) {
  Step step{.delta = originDelta};
  // A protected bullet meets nothing and goes the full step.
  if (mBullet->IsInProtecting) return step;
  const TSVector way = originDelta.Normalized();
  TSVector start = mBullet->Position();
  if (mBullet->GoLogic) {
    if (const auto* const capsule = mBullet->GoLogic->GetComponent<CustomTSCapsuleCollider>()) {
      // The ray starts at the front of the capsule and not at its centre: with a radius of 0.3, a
      // wall stops the bullet 0.3 earlier.
      start += capsule->ScaledCenter() + way * capsule->Radius();
    }
  }
  auto hits = WorldMgr::Get()->PhysicsMgr().RaycastAll(start, way, originDelta.Length(), FilterMask(), mBullet);
  std::reverse(hits.begin(), hits.end());  // the nearest has the last word
  FP nearest = originDelta.Length();
  bool blocked = false;
  BaseEntity* lastBody = nullptr;
  const CustomTSRaycastHit* wallHit = nullptr;
  for (const auto& hit : hits) {
    const auto [body, blocks] = TrigTestOne(hit);
    if (!body) continue;
    const TSVector delta = way * hit.distance;
    auto* const living = dynamic_cast<Entity*>(body);
    const bool through = living && mBullet->ThroughEntity;
    // The hits come farthest first, so each nearer one shortens the step again: hits at 3 and 1 in
    // a step of 5 leave 1.
    if (hit.distance < nearest) {
      // A bullet that goes through keeps its full step.
      if (!through && !mBullet->CritThrough) {
        nearest = hit.distance;
        step.delta = delta;
        blocked = blocked || blocks;
        mBullet->EndTargetNotEntity = body;
      }
      lastBody = body;
    }
    if (mBullet->CritThrough) {
      // With CritThrough each body met is recorded, with its own distance. Otherwise only the
      // nearest is, after the loop.
      step.hits.push_back({Ref<BaseEntity>(body), delta});
    } else if (through) {
      // CheckThroughWall() takes this list right after the test, to tell who was entered and who
      // was left.
      tmpThroughCheckList.push_back(Ref<Entity>(living));
    }
    if (blocks) {
      wallHit = &hit;
      blocked = true;
    }
  }
  if (lastBody && !mBullet->CritThrough) step.hits.push_back({Ref<BaseEntity>(lastBody), step.delta});
  // The hits were gathered farthest first, and CastHits() must deal with them in the order of the
  // flight.
  std::ranges::stable_sort(step.hits, {}, [](const BulletTrigData& hit) { return hit.MoveDelta.Length(); });
  const CBulletDataMgr& data = mBullet->DataMgr();
  // Only a bullet with bounces left gets a direction here. The test doesn't use one up;
  // CallReachWall() counts it.
  if (wallHit && mBullet->WeaponCfg->iReboundWall >= 1 && data._ReboundWallCnt < data._ReboundWallCntMax) {
    const TSVector moved = step.delta.Normalized();  // none from the face of the wall
    step.reflectDir = Reflect(*wallHit, moved != TSVector::zero ? moved : way,
                              LockTransformOnRaycast ? mBullet->Position() : mBullet->Position() + step.delta);
  }
  ReachWall = blocked;
  return step;
}

// Off the face that was hit, or when that would leave the room, off another side of the wall.
TSVector CBulletMoveMgr::Reflect(const CustomTSRaycastHit& wall, TSVector way, TSVector at) const {
  TSVector reflected = way.ReflectedAt(wall.normal);
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  // The room can only serve as a measure while the owner stands in it. Otherwise the plain
  // reflection stands.
  if (!mBullet->EntityOwn || !room || !room->IsPosInRoom(mBullet->EntityOwn->Position())) return reflected;
  const CustomTSTransform* const body = wall.gameObject->Transform();
  if (!body) return reflected;
  for (const TSVector normal : {body->Forward(), -body->Forward(), body->Right(), -body->Right()}) {
    // Each direction is tried 3 units ahead, and the first that stays in the room is kept. The
    // reflection off the last side is taken without a test.
    if (room->IsPosInRoom(at + reflected * 3)) break;
    reflected = way.ReflectedAt(normal);
  }
  return reflected;
}

// Who has been left since the last step, and who was entered in this one.
void CBulletMoveMgr::CheckThroughWall() {
  const auto inside = std::exchange(tmpThroughCheckList, {});
  const auto contains = [](const auto& list, const Ref<Entity>& e) { return std::ranges::find(list, e) != list.end(); };
  // The loop erases from throughCheckList, so it walks a copy.
  const auto before = throughCheckList;
  for (const auto& e : before) {
    if (e->IsDead() || contains(inside, e)) continue;
    mBullet->OnThroughEntity(*e, false);
    std::erase(throughCheckList, e);
  }
  for (const auto& e : inside) {
    if (e->IsDead()) continue;
    if (!contains(throughCheckList, e)) {
      throughCheckList.push_back(e);
    } else if (mBullet->ThroughEntity && mBullet->TraceTarget) {
      std::erase(mBullet->TraceTargetList, mBullet->TraceTarget);
      mBullet->TraceTarget = nullptr;
    }
  }
}

// --- flight by rays

void CBulletMoveMgr::TraceOwner() {
  Entity* const owner = mBullet->EntityOwn.Get();
  // With the owner as the sole target, TickTraceTarget() steers the bullet home and ends it when
  // it is near him.
  mBullet->TraceTarget = owner;
  mBullet->TraceTargetList.clear();
  if (owner) mBullet->TraceTargetList.push_back(owner);
}

void CBulletMoveMgr::TickRaycast() {
  if (mBullet->needDel || mBullet->IsDeleate()) return;
  // Comes before the step, because it may set the heading that the step uses.
  TickTraceTarget();
  if (!BMoveable) return;
  _CastCurDis = _FrameDist();
  // The distance is counted down only while the bullet rebounds: 1 left with steps of 0.4 gives
  // 0.6, 0.2 and -0.2, so it turns home in the third frame.
  if (IsRebounding && (LeftReboundDist -= _CastCurDis) < 0) {
    IsRebounding = false;
    TraceOwner();
  }
  if (IsWaitingReturn && (ReturnLeftDist -= _CastCurDis) < 0) {
    IsWaitingReturn = false;
    mBullet->TraceTarget = mBullet->EntityOwn.Get();
    // CastHits() passes over the target that was hit last. Forgetting him lets the bullet hit him
    // again on its way back.
    mBullet->EndTarget = nullptr;
    mBullet->Return();
    TraceOwner();
  }
  // Has to be empty before TrigTest(), which only adds to it.
  tmpThroughCheckList.clear();
  const TSVector start = mBullet->Position();
  const Step step = TrigTest(mBullet->moveDir * _CastCurDis);
  CheckThroughWall();
  const bool crossing = mBullet->CritThrough && !mBullet->ThroughEntity;  // from target to target within the frame
  // A crossing bullet stays at the start for now; CastHits() moves it from hit to hit, so that
  // each hit happens at its own place.
  if (!crossing && !LockTransformOnRaycast) mBullet->SetPosition(start + step.delta);
  if (step.reflectDir != TSVector::zero) {
    // A small push off the wall keeps the next ray from starting on its face.
    if (!LockTransformOnRaycast) mBullet->SetPosition(mBullet->Position() + step.reflectDir * 0.05_fpf);
    mBullet->ReboundWall(step.reflectDir);
  }
  StopCast = false;
  // False means that the step was stopped; it then doesn't count towards the range.
  if (!CastHits(step, start, crossing)) return;
  CurDis += _CastCurDis;
  if (!mBullet->IgnoreDistanceDestroy && CurDis >= Dist()) mBullet->CallOverDis();
}

bool CBulletMoveMgr::CastHits(const Step& step, TSVector start, bool crossing) {
  const auto moveTo = [&](TSVector delta) {
    if (crossing && !LockTransformOnRaycast) mBullet->SetPosition(start + delta);
  };
  if (step.hits.empty()) {
    moveTo(step.delta);
    if (ReachWall) CallReachWall();
    return !ReachWall;
  }
  bool rebounds = false;
  Ref<Entity> newOwner;
  CBulletDataMgr& data = mBullet->DataMgr();
  for (const auto& [body, delta] : step.hits) {
    auto* const target = dynamic_cast<IAttackable*>(body.Get());
    if (target && !StopCast) {
      const Ref<Entity> living(dynamic_cast<Entity*>(body.Get()));
      // The Ref keeps this attack alive, and the same for the whole hit, even if the bullet is
      // given another one meanwhile.
      const auto snapshot = data.RunningAtkData;
      if (snapshot) {
        data.TargHitData = snapshot->GetAttackStruct();
        // The bullet may touch the same target over several frames. He isn't hurt again until
        // another living one has been hit or EndTarget is cleared.
        if (living && living.Get() == mBullet->EndTarget.Get()) continue;
        const auto record = std::make_shared<CAttackBulletData>();
        record->weaponCfg = mBullet->WeaponCfg;
        record->bulletObj = Ref<BulletBaseEntity>(mBullet);
        WorldMgr::Get()->SendHit_Bullet(target, mBullet->EntityOwn.Get(), data.TargHitData.attack_Before, record);
        if (living) {
          mBullet->EndTarget = living;
          snapshot->AddDebuffsToTarget(*living);
        }
      }
      moveTo(delta);
      if (!living) continue;
      living->PlayHittedEffect(mBullet->Position(), mBullet->transform->GetRotation(),
                               snapshot ? snapshot->HitEffectID : 0, mBullet->ShowMgr().HitEffectScale);
      // A target that was hit is no longer chased, so the next one in the list gets its turn.
      std::erase(mBullet->TraceTargetList, Weak<Entity>(living));
      continue;
    }
    if (body->ReboundBullet) {
      const auto* const effect = dynamic_cast<EffectEntity*>(body.Get());
      const auto* const bullet = dynamic_cast<BulletBaseEntity*>(body.Get());
      // What throws bullets back belongs to the caster of the effect or the owner of the other
      // bullet. Things with neither keep the owner found so far.
      const Ref<Entity> candidate = effect ? effect->Caller : bullet ? bullet->EntityOwn : newOwner;
      const bool hostile = !WorldMgr::IsSameTeam(candidate.Get(), mBullet->EntityOwn.Get());
      if (mBullet->WeaponCfg->iCanBeRebound >= 1) {
        // An effect or a bullet turns this one back only if it belongs to the other side; other
        // things do so in any case.
        rebounds = hostile || !(effect || bullet);
        newOwner = candidate;
      } else if (mBullet->WeaponCfg->iCanBeResist >= 1 && (effect || bullet) && hostile) {
        // A bullet that can't be thrown back but can be resisted is stopped as if by a wall.
        ReachWall = true;
      }
      continue;
    }
    if (!ReachWall) continue;
    if (LockTransformOnRaycast) return false;
    if (!StopCast) moveTo(delta);
    if (step.reflectDir != TSVector::zero) mBullet->SetPosition(mBullet->Position() + step.reflectDir * 0.05_fpf);
    CallReachWall();
    return false;
  }
  // StopCast may have been set while the hits were dealt with. Then the bullet stays at the last
  // one and doesn't go on to the end of the step.
  if (!std::exchange(StopCast, false)) moveTo(mBullet->moveDir * _CastCurDis);
  if (rebounds) {  // it flies back, against its former side
    // The new owner decides whom the next rays look for and who counts as an enemy. The weapon
    // data came from the old shooter, so it is dropped.
    mBullet->EntityOwn = newOwner;
    mBullet->WeaponData = nullptr;
    // Must come after the change of the owner, so that the way back already belongs to the new
    // side.
    mBullet->MoveReverse();
  } else if (!mBullet->ThroughEntity && !mBullet->IsInProtecting) {
    if (ReachWall) {
      CallReachWall();
      return false;
    }
    // It met something that isn't a wall, and this ends the bullet unless it goes through its
    // targets.
    if (!mBullet->CritThrough) mBullet->CallReachWall(false, true, true);
  }
  return true;
}

void CBulletMoveMgr::CallReachWall() {
  if (mBullet->IsInProtecting) return;
  CBulletDataMgr& data = mBullet->DataMgr();
  // With 2 bounces allowed, the first two walls are only counted, and the third ends the flight.
  if (data._ReboundWallCnt < data._ReboundWallCntMax) {
    ++data._ReboundWallCnt;
  } else {
    mBullet->CallReachWall(true, true, true);
  }
}

void CBulletMoveMgr::TickTraceTarget() {
  auto& targets = mBullet->TraceTargetList;
  Entity* const owner = mBullet->EntityOwn.Get();
  // Until the delay has passed, the target is taken out of the list and the bullet flies straight
  // on. Then the target that was set at first is used, or else the one the owner attacks at that
  // moment. TraceInited lets this happen once.
  if (TraceDelay > 0.01_fpf && !TraceInited) {
    if (mBullet->aliveTime >= TraceDelay && owner) {
      TraceInited = true;
      mBullet->TraceTarget = mBullet->OriginTraceTarget ? mBullet->OriginTraceTarget.Get() : owner->AttackTarget();
      if (mBullet->TraceTarget) targets.push_back(mBullet->TraceTarget);
    } else if (mBullet->TraceTarget) {
      std::erase(targets, mBullet->TraceTarget);
      mBullet->TraceTarget = nullptr;
    }
  }
  // Only the first living target is chased; the others wait behind it.
  const auto found = std::ranges::find_if(targets, [](const Weak<Entity>& t) { return t && !t->IsDead(); });
  if (found == targets.end()) return targets.clear();
  const Entity& target = **found;
  TSVector delta = target.Position() - mBullet->Position();
  // Closer than 0.5 the bullet keeps its heading, since a direction over so short a way would
  // swing about from frame to frame.
  if (delta.Length() > 0.5_fpf) {
    const TSVector way = delta.Normalized();
    _Angle = MathUtils::getAngle(way);
    if (target.Position().y > 0) DestY = way.y * mBullet->MoveSpd * LogicFrameDeltaFP;
    _UpdateMoveDir();
  }
  // For a target on the ground the bullet's own height must not count, or a high one would never
  // come within 1.
  if (target.Position().y <= 0) delta.y = 0;
  if (delta.Length() < 1 && &target == owner) mBullet->SetIsDeleate(true);  // it has come home
}

// --- lasers

void CBulletMoveMgr::ResetLaser() {
  const Entity* const owner = mBullet->EntityOwn.Get();
  if (!owner) return;
  const TSVector muzzle = owner->GetBulletCreatePos(owner->Position(), 0);
  const CustomTSTransform& at = *owner->transform;
  auto* const laser = dynamic_cast<BulletLaser*>(mBullet);
  mBullet->SetPosition(muzzle);
  if (!laser) return mBullet->transform->SetRotation(at.GetRotation());
  ReachWallTimes = 0;
  // Frees the segments of the last frame before TickLaser() takes them again.
  laser->OnCache();
  if (!laser->enableToRotate() && !laser->CustomRotate()) mBullet->transform->SetRotation(at.GetRotation());
  const TSVector o = laser->offset();
  // The offset starts from the owner's position and replaces the muzzle: z goes to his front and x
  // to his right. Its y isn't used.
  if (o != TSVector::zero) mBullet->SetPosition(at.Position() + at.Forward() * o.z + at.Right() * o.x);
}

// How far the beam reaches into a body that stops it.
FP CBulletMoveMgr::LaserLength(const CustomTSRaycastHit& hit) const {
  BaseEntity* const b = hit.gameObject->Entity();
  const int layer = hit.gameObject->Layer(), own = mBullet->GoLogic ? mBullet->GoLogic->Layer() : CLayerMgr::Bullet;
  const bool matrixStops = !CustomLayerCollisionMatrix::CollisionEnabled(own, layer);
  const bool wall = layer == CLayerMgr::MapOutWall || layer == CLayerMgr::Stone;
  if (HitWall && b && (wall || b->ForceResistBullet)) {
    const bool friendly = WorldMgr::IsSameTeam(mBullet->EntityOwn.Get(), b);
    // A result of -1 lets the beam pass. A body that resists the other side's bullets stops it
    // whatever the matrix says.
    return matrixStops || (b->ForceResistBullet && !friendly) ? hit.distance : FP(-1);
  }
  if (b && layer == CLayerMgr::BulletResist) {
    // The beam reaches 0.25 into a box, so that it doesn't end right at its face.
    return hit.distance + (hit.gameObject->GetComponent<CustomTSBoxCollider>() ? 0.25_fpf : 0_fp);
  }
  return !mBullet->ThroughEntity && matrixStops ? hit.distance : FP(-1);
}

CBulletMoveMgr::LaserStep CBulletMoveMgr::TrigTestLaser(TSVector start, TSVector segment) {
  const TSVector way = segment.Normalized();
  LaserStep step{segment, way};
  // Reset for each stretch, since TickLaser() reads it to learn whether this one ended at a body.
  ReachWall = false;
  FP nearest = segment.Length();
  for (const auto& hit : WorldMgr::Get()->PhysicsMgr().RaycastAll(start, way, nearest, FilterMask(), mBullet)) {
    const FP length = LaserLength(hit);
    // The first hit that stops the beam counts even if its length is beyond the segment: with the
    // extra 0.25, a box at 4.9 gives 5.15 on a stretch of 5. After that only nearer ones count.
    if (length < 0 || (ReachWall && length >= nearest)) continue;
    ReachWall = true;
    nearest = length;
    step = {way * length, way.ReflectedAt(hit.normal)};
  }
  return step;
}

void CBulletMoveMgr::TickLaser() {
  if (mBullet->needDel || mBullet->IsDeleate() || !BMoveable) return;
  // Puts the beam at the owner first, as everything below is measured from its place and rotation.
  ResetLaser();
  auto* const laser = dynamic_cast<BulletLaser*>(mBullet);
  if (!laser) return;
  Entity* const owner = mBullet->EntityOwn.Get();
  const CAttributeBase* const attribute = owner && owner->DataEntity ? owner->DataEntity->attribute.Get() : nullptr;
  const Rotation own = mBullet->transform->GetRotation();
  // The beam runs at its own fixed height, whatever the height of the muzzle.
  PosOrigin = {mBullet->Position().x, laser->LaunchHeight(), mBullet->Position().z};
  RotOrigin = mBullet->transform->Forward();
  TSVector d = laser->enableToRotate()
                   ? Rotation::Euler(laser->eulerAngle.x, laser->eulerAngle.y, laser->eulerAngle.z) * TSVector::forward
                   : RotOrigin;
  // This counts the walls that the beam may reach, not its bounces: with 2 it is reflected at the
  // first and ends at the second.
  int64_t reflections = laser->MaxReachWallCnt();
  if (attribute && dynamic_cast<Player*>(owner)) {
    reflections += attribute->ReboundWall.Count() + attribute->LaserAttackAddReboundWall.ValueCount();
  }
  const FP width = laser->Width() + (attribute ? attribute->LaserWidthAddPercent.Value() : FP(0));
  const FP pitch = own.EulerAngles().x;
  const bool down = pitch > 2 && pitch < 180;  // then it ends on the ground
  FP left = Dist();
  TSVector start = PosOrigin;
  for (int n = 0; left > 0 && ReachWallTimes < reflections && n < laser->MaxSubBulletCnt(); ++n) {
    // Each stretch may use what is left of the range: with 10 and a wall at 4, the reflected one
    // gets 6. One that meets nothing uses up the rest and ends the beam.
    const auto [delta, next] = TrigTestLaser(start, d * left);
    const FP length = delta.Length();
    if (length == 0) {
      if (n == 0) return;  // it starts inside a wall
      break;
    }
    if (ReachWall) ++ReachWallTimes;
    left = ReachWall ? left - length : FP(0);
    const Rotation rot = laser->enableToRotate() ? own : Rotation::Euler(0, MathUtils::getAngle(delta.Normalized()), 0);
    // SetSize() moves the segment of a lasting beam ahead by half its length, so that one gets its
    // start here and a flash its middle.
    const TSVector place = laser->IsContinus() ? start : start + delta / 2;
    const auto segment = laser->FetchSubLaser(mBullet->WeaponCfg->iSubBulletID, place, rot, owner);
    // Set before the next FetchSubLaser(), which would otherwise hand out this segment again.
    segment->IsInUse = true;
    // A beam that points down is cut where it meets the ground: from a height of 0.77 with a pitch
    // of 30 degrees that is 0.77 / 0.5 = 1.54.
    segment->SetSize(width, down ? Min(laser->LaunchHeight() / Sin(pitch), length) : length, true);
    laser->AddSubLaser(segment);
    start = start + delta;
    d = next;
  }
  // Comes after the layout, so that only segments of this frame's beam hurt; the freed ones are
  // passed over.
  laser->UpdateHurt();
  if (!laser->IsContinus()) mBullet->SetIsDeleate(true);
}
