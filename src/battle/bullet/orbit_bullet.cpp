#include "battle/bullet/orbit_bullet.h"

#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bullet_data.h"
#include "battle/entity/entity.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/weapons.h"
#include "core/log/diagnostic.h"

static constexpr FP parentMoveSpd = 0.4_fp;  // units a frame
static constexpr int degreesPerFrame = 6;    // of the bullets that circle around the parent

void OrbitingBullet::SetParentBullet(Ref<BulletBaseEntity> parent) {
  parentBullet = std::move(parent);
  if (!parentBullet) return;
  parentPos = parentBullet->Position();
  parentDir = BulletMover::_GetMoveDir(parentBullet->transform->GetAngle());
}

void OrbitingBullet::CallStart() {
  BulletBaseEntity::CallStart();
  enableOverDistance = false;
  MoveSpd = parentMoveSpd;
  angle = transform->GetAngle();
  dir = BulletMover::_GetMoveDir(angle);
}

void OrbitingBullet::OnTick() {
  BulletBaseEntity::OnTick();
  if (isParent) {
    SetPosition(Position() + dir * MoveSpd);
    return;
  }
  MoveSpd = 0.8_fp;
  angle = (angle + degreesPerFrame) % 360;
  if (!IsDeadOrRemoved(parentBullet.Get())) {
    parentPos = parentBullet->Position();
  } else {
    parentPos += parentDir * parentMoveSpd;
  }
  const FP cosine = Cos(angle), sine = Sin(angle);
  const TSVector turned{originPos.x * cosine - originPos.z * sine, 0, originPos.x * sine + originPos.z * cosine};
  SetPosition(parentPos + turned);
}

void OrbitingBullet::ReleaseRefs() {
  parentBullet = nullptr;
  BulletBaseEntity::ReleaseRefs();
}

// --- rings

void CirclingRing::OnAwaked() {
  BulletBaseEntity::OnAwaked();
  const int count = ChildCount();
  if (count == 0) return;
  AngleDelta = FP(360) / count;
  for (int i = 0; i < count; ++i) {
    const TSVector place = GetStartPosByIndex(i);
    const auto made =
        CreateBullet(WeaponCfg->iSubBulletID, place, Rotation::Euler(0, GetSubAngle(place), 0), EntityOwn.Get());
    const Ref<CirclingRingMember> member(dynamic_cast<CirclingRingMember*>(made.Get()));
    if (!member) {
      Diagnostic::Error("bullet {0} cannot be one of the ring {1}", WeaponCfg->iSubBulletID, IDType);
      return made->RemoveFromWorld();
    }
    mSubBullets.push_back(member);
  }
}

TSVector CirclingRing::GetStartPosByIndex(int index) {
  const FP angle = RotatedAngle + AngleDelta * index;  // from +x toward +z
  const TSVector center = CenterPos();
  return TSVector{center.x + Radius() * Cos(angle), 1, center.z + Radius() * Sin(angle)};
}

FP CirclingRing::GetSubAngle(TSVector position) const { return MathUtils::getAngle(position - CenterPos()) + 90; }

bool CirclingRing::RotateRing() {
  RotatedAngle += RotateSpeed() * LogicFrameDeltaFP;
  bool hasMembers = false;
  for (std::size_t i = 0; i < mSubBullets.size(); ++i) {
    if (mSubBullets[i]->IsRemoved()) continue;
    mSubBullets[i]->SetPosition(GetStartPosByIndex(int(i)));
    hasMembers = true;
  }
  return hasMembers;
}

void CirclingRing::OnTick() {
  BulletBaseEntity::OnTick();
  if (!RotateRing()) DisposeAll();
}

void CirclingRing::OnWeaponBeThrow() {
  const auto members = mSubBullets;
  for (const auto& member : members) member->OnWeaponBeThrow();
}

void CirclingRing::ReleaseRefs() {
  mSubBullets.clear();
  BulletBaseEntity::ReleaseRefs();
}

// --- shots that gather

void GatheringBullet::SetData(int index, Entity* followEntity, FP deltaAngle) {
  Index = index;
  FollowEntity = Ref(followEntity);
  CustomMove = true;
  DeltaAngle = deltaAngle;
  if (!followEntity) return;
  CurAngle = followEntity->transform->GetAngle();
  IsInProtecting = true;
  enableProtectTime = false;  // IsInProtecting stays true until StartTrace()
  IgnoreDistanceDestroy = true;
  TraceTargetList.clear();
}

void GatheringBullet::StartTrace(Entity* target) {
  IsInProtecting = false;
  CustomMove = false;
  IgnoreDistanceDestroy = DistanceRange < 0;  // its range counts from here
  MoveMgr().CurDis = 0;
  posBorn = Position();
  if (target) {
    TraceTarget = target;
    TraceTargetList.push_back(target);
    return;
  }
  if (!EntityOwn) return;
  const TSVector fromOwner = Position() - EntityOwn->Position();
  const FP angle = MathUtils::getAngle(TSVector{fromOwner.x, 0, fromOwner.z}.Normalized());
  SetDir(angle);
  transform->SetRotation(Rotation::Euler(0, angle, 0));
  RefreshDir();
}

// Without the weapon, nothing would release a shot that still circles.
void GatheringBullet::OnWeaponBeThrow() {
  if (CustomMove) DisposeAll();
}

void GatheringBullet::OnMove() {
  if (!CustomMove) BulletBaseEntity::OnMove();
}

void GatheringBullet::OnTick() {
  BulletBaseEntity::OnTick();
  if (PastTime <= InitTime()) {
    PastTime += LogicFrameDeltaFP;
  } else {
    LaunchOver = true;
  }
  if (!EntityOwn || !FollowEntity || !CustomMove) return;
  if (IsDeadOrRemoved(EntityOwn.Get())) return DisposeAll();
  const TSVector center = FollowEntity->Position();
  SetPosition({center.x + AroundRadius() * Sin(CurAngle), PosY(), center.z + AroundRadius() * Cos(CurAngle)});
  if (LaunchOver) CurAngle += AroundAnglePerSec() * LogicFrameDeltaFP;
}

void GatheringBullet::ReleaseRefs() {
  FollowEntity = nullptr;
  BulletBaseEntity::ReleaseRefs();
}

// --- orbs

OrbSatelliteData OrbWithSatellites::Config() const { return ConfigMgr::GetRasenganCfgByID(IDType); }

void OrbWithSatellites::OnInitialize() {
  mCfg = Config();
  radiusMin = FP(mCfg.radiusMin) / 1000;
  radiusMax = FP(mCfg.radiusMax) / 1000;
  time2Max = FP(mCfg.time2Max) / 1000;
  _curRadius = radiusMin;
  const BaseEntity& from = EntityOwn ? static_cast<BaseEntity&>(*EntityOwn) : *this;
  for (int i = 0; i < mCfg.numSubBullet; ++i) {
    const auto made = mWorldMgr->CreateEntityByTypeID(mCfg.subBulletID, ETypeEntity::Bullet, from.Position(),
                                                      from.transform->GetRotation(),
                                                      {.owner = EntityOwn.Get(), .weaponData = WeaponData});
    const Ref<BulletBaseEntity> orb(&dynamic_cast<BulletBaseEntity&>(*made));
    orb->Initialize(true);
    orb->AttrSet(Make<BulletAttack>(BulletAttack::Args{.entity = EntityOwn.Get(), .bulletid = mCfg.subBulletID}));
    _subBullets.push_back(orb);
  }
  _tick2Max = mTimerSys->AliveTime() + time2Max;
  SetColliderEnable(mCfg.enableCollider);
}

void OrbWithSatellites::OnTick() { Spiral(); }

void OrbWithSatellites::Spiral() {
  if (_subBullets.empty()) return;
  const FP timeLeft = _tick2Max - mTimerSys->AliveTime();
  _curRadius = timeLeft > 0 ? radiusMax + (radiusMin - radiusMax) * timeLeft / time2Max : Max(_curRadius, radiusMax);
  const FP step = FP(360) / int(_subBullets.size());
  const TSVector center = Position();
  for (std::size_t i = 0; i < _subBullets.size(); ++i) {
    BulletBaseEntity& orb = *_subBullets[i];
    if (orb.IsDisposed()) continue;
    const FP angle = step * int(i) + _curSpiralDegree;  // from +x toward +z
    orb.SetPosition({center.x + _curRadius * Cos(angle), orb.Position().y, center.z + _curRadius * Sin(angle)});
  }
  _curSpiralDegree = (_curSpiralDegree + FP(mCfg.angular) / 1000) % 360;
}

void OrbWithSatellites::OnDispose() {
  _subBullets.clear();
  BulletBaseEntity::OnDispose();
}

void OrbWithSatellites::ReleaseRefs() {
  _subBullets.clear();
  BulletBaseEntity::ReleaseRefs();
}

// Radii in thousandths of a unit, and the turn in thousandths of a degree for each frame.
OrbSatelliteData ConfigMgr::GetRasenganCfgByID(int bulletID) {
  if (bulletID != 10210901) return {};
  return {.subBulletID = 10210902, .numSubBullet = 2, .angular = 7000, .radiusMin = 1000, .radiusMax = 1000};
}
