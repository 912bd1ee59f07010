#include "battle/bullet/splitting_bullets.h"

#include <utility>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bullet_creater.h"
#include "battle/entity/entity.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"
#include "core/log/diagnostic.h"

void DividingBullet::OnInitialize() { timmer = WorldMgr::Get()->CurTime() + Divide(); }

void DividingBullet::FrameTick() {
  BulletBaseEntity::FrameTick();
  if (IsDisposed() || timmer > mWorldMgr->CurTime() || Count >= MaxCount()) return;
  Split();
  timmer = mWorldMgr->CurTime() + Divide();
  Count += 1;
  MoveMgr().Init(*this);
}

void DividingBullet::Split() {
  transform->Rotate({0, offsetAngle, 0});
  RequestSplit();
  transform->Rotate({0, offsetAngle * -2, 0});
}

void DividingBullet::RequestSplit() {
  if (!EntityOwn) return;
  EntityOwn->DispatchEvent(EntityEvent::DivideBullet, 0, {Position(), transform->GetRotation(), Count, EntityOwn});
}

void SidewaysDividingBullet::OnInitialize() {
  DividingBullet::OnInitialize();
  offsetAngle = 30;
}

void SidewaysDividingBullet::CallStart() {
  DividingBullet::CallStart();
  MoveSpd *= 2;
}

void SidewaysDividingBullet::Split() {
  DividingBullet::Split();
  RequestSplit();
  transform->Rotate({0, offsetAngle, 0});
}

// The fan begins 10 degrees to the left, with 10 degrees between two bullets. So only a fan of three is symmetrical.
void FanAtStartBullet::CallAwake() {
  BulletBaseEntity::CallAwake();
  const int count = ChildCount(), middle = (count + 1) / 2 - 1;
  const Entity* const owner = EntityOwn.Get();
  const FP heading = MathUtils::getAngle((owner ? *owner->transform : *transform).Forward());
  for (int i = 0; i < count; ++i) {
    mWorldMgr->BulletCreater().GenerateBullet({.EntSelf = EntityOwn.Get(),
                                               .WeaponData = WeaponData,
                                               .BulletID = WeaponCfg->iSubBulletID,
                                               .pos = Position(),
                                               .rota = heading + i * 10 - 10,
                                               .showCreateEffect = i == middle,
                                               .faceTarget = false,
                                               .hitEffectID = HitEffect()});
  }
}

// Makes a bullet of the parent's row at the parent's place.
static void FireChild(const BulletBaseEntity& parent, FP heading) {
  Entity* const owner = parent.EntityOwn.Get();
  if (!owner || owner->IsRemoved()) return;
  WorldMgr::Get()->BulletCreater().GenerateBullet({.EntSelf = owner,
                                                   .WeaponData = parent.WeaponData,
                                                   .BulletID = parent.WeaponCfg->iSubBulletID,
                                                   .pos = parent.Position(),
                                                   .rota = heading,
                                                   .showCreateEffect = false,
                                                   .faceTarget = false});
}

void BulletEmitter::CallAwake() {
  BulletBaseEntity::CallAwake();
  TimePast = 0;
  LimitSubBulletNum = ChildCount(-1);  // keeps -1
  m_nextTargetDis = MoveMgr().CurDis + IntervalDis();
  m_emitBulletTimePast = 0;
}

void BulletEmitter::FrameTick() {
  const Ref<BulletBaseEntity> keep(this);
  BulletBaseEntity::FrameTick();
  const bool pauses = m_nextTargetDis > MoveMgr().CurDis;
  if (pauses) {
    m_emitBulletTimePast = 0;
    Index = 0;
    return;
  }
  m_emitBulletTimePast += LogicFrameDeltaFP;
  TimePast += LogicFrameDeltaFP;
  CreateSubBulletsByTime();
  if (m_emitBulletTimePast >= EmitBulletNeedTime()) m_nextTargetDis = MoveMgr().CurDis + IntervalDis();
}

void BulletEmitter::CreateSubBulletsByTime() {
  if (IsEmitAllSubBulletAtSameTime()) {
    for (int i = std::max(LimitSubBulletNum, 1); i > 0; --i) CreateOneSubBullet();
  } else if (TimePast >= Interval()) {
    TimePast = 0;
    CreateOneSubBullet();
  }
}

void BulletEmitter::CreateOneSubBullet() {
  if (LimitSubBulletNum < 0 || Index < LimitSubBulletNum) {
    GenerateSubBullet(Index++);
  } else if (DestroyOnCreateAllSubBullet()) {
    RemoveFromWorld();
  }
}

void BulletEmitter::GenerateSubBullet(int index) {
  if (IsRemoved() || !EntityOwn) return;
  const FP ahead = EntityOwn->transform->GetAngle();
  const int side = index % 2 == 1 ? 1 : -1;
  switch (AngleType()) {
    case MoveSeparateAngleType::RotateAverage: return FireChild(*this, ahead + DeltaAngle() * index);
    case MoveSeparateAngleType::DoubleAverage: return FireChild(*this, ahead + DeltaAngle() * side);
  }
}

void ForkingBullet::OnAwaked() {
  SubBulletNum = ChildCount();
  const bool isDamagedRow = SubBulletNum != WeaponCfg->iSubBulletNum;  // see ChildCount()
  if (SubBulletNum != 2 && !isDamagedRow) {
    // "Note: Y-shaped splits only support 2 bullets. Another number may look different."
    Diagnostic::Error("注意:目前Y型分裂子弹仅支持2颗子弹 超出该数量显示可能有差异");
  }
}

void ForkingBullet::OnReachWall(bool showDeadEff) {
  const bool isAtTarget = !showDeadEff;  // a wall ends the bullet with sound and effect
  if (isAtTarget) Separate();
}

void ForkingBullet::Separate() {
  if (std::exchange(mSeparated, true)) return;
  const FP ahead = transform->GetAngle();
  for (int i = 0; i < SubBulletNum; ++i) FireChild(*this, i == 0 ? ahead - Angle() : ahead + Angle());
}
