#include "battle/bullet/turning_bullets.h"

#include "battle/bullet/bullet_creater.h"
#include "battle/bullet/bullet_move.h"
#include "battle/entity/entity.h"
#include "battle/world/math_utils.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"

void BulletTracker::CallStart() {
  BulletBaseEntity::CallStart();
  launchTime = mWorldMgr->CurTime() - mChangeDirInterval();
  target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  ableToTrack = true;
}

void BulletTracker::Rotate(FP angle) { transform->SetRotation(Rotation::Euler(0, angle, 0)); }

void BulletTracker::OnTick() {
  if (!target || !ableToTrack) return;
  const TSVector d = target->Position() - Position();
  if (launchTime + mChangeDirInterval() < mWorldMgr->CurTime()) {
    const auto quadrant = [](FP angle) { return std::min(angle.Floor() / 90, 3); };
    const FP c = transform->GetAngle();
    targetAngle = MathUtils::getAngle(d);
    if (quadrant(c) != quadrant(targetAngle)) {
      const bool ahead = targetAngle > c;
      const FP diff = Abs(targetAngle - c), other = 360 - diff;
      const int sign = ahead ? -1 : 1;
      if (diff > 90 && other > 90) {
        targetAngle = c + (other < diff ? sign : -sign) * 90;
        if (targetAngle > 360) targetAngle = targetAngle % 360;
        if (targetAngle < 0) targetAngle += 360;
      }
    }
    MoveMgr()._Angle = targetAngle;
    Rotate(targetAngle);
    launchTime += mChangeDirInterval();
  }
  if (d.Length() < mStopTrackDistance()) ableToTrack = false;
}

void BulletDivide::OnInitialize() { timmer = WorldMgr::Get()->CurTime() + Divide(); }

void BulletDivide::FrameTick() {
  BulletBaseEntity::FrameTick();
  if (IsDisposed() || timmer > mWorldMgr->CurTime() || Count >= MaxCount()) return;
  Split();
  timmer = mWorldMgr->CurTime() + Divide();
  Count += 1;
  MoveMgr().Init(*this);
}

void BulletDivide::Split() {
  transform->Rotate({0, offsetAngle, 0});
  AskForSplit();
  transform->Rotate({0, offsetAngle * -2, 0});
}

void BulletDivide::AskForSplit() {
  if (!EntityOwn) return;
  EntityOwn->DispatchEvent(EntityEvent::DivideBullet, 0, {Position(), transform->GetRotation(), Count, EntityOwn});
}

void BulletPellet::CallAwake() {
  BulletBaseEntity::CallAwake();
  const int n = ChildCount(), middle = (n + 1) / 2 - 1;
  const Entity* const owner = EntityOwn.Get();
  const FP facing = MathUtils::getAngle((owner ? *owner->transform : *transform).Forward());
  for (int i = 0; i < n; ++i) {
    mWorldMgr->BulletCreater().GenerateBullet({.EntSelf = EntityOwn.Get(),
                                               .WeaponData = WeaponData,
                                               .BulletID = WeaponCfg->iSubBulletID,
                                               .pos = Position(),
                                               .rota = facing + i * 10 - 10,
                                               .showCreateEffect = i == middle,
                                               .faceTarget = false,
                                               .hitEffectID = WeaponCfg->iHittedEffectID});
  }
}
