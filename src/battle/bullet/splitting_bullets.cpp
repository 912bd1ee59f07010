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

void DividingBullet::OnInitialize() { nextSplitAt = WorldMgr::Get()->CurTime() + Divide(); }

void DividingBullet::FrameTick() {
  BulletBaseEntity::FrameTick();
  constexpr int maxSplits = 3;
  if (IsDisposed() || nextSplitAt > mWorldMgr->CurTime() || Count >= maxSplits) return;
  Split();
  nextSplitAt = mWorldMgr->CurTime() + Divide();
  Count += 1;
  MoveMgr().Init(*this);  // takes over the new heading
}

void DividingBullet::Split() {
  transform->Rotate({0, offsetAngle, 0});  // to the right for the second bullet
  RequestSplit();
  transform->Rotate({0, offsetAngle * -2, 0});  // to the left for this one
}

// Raises an event on the owner. His attack pattern then makes a second bullet at this place, unless there are enough.
// Nothing reads the last argument.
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
  MoveSpd *= 2;  // twice as fast as its row says
}

void SidewaysDividingBullet::Split() {
  DividingBullet::Split();  // requests the bullet to the right, and turns this one to the left
  RequestSplit();
  transform->Rotate({0, offsetAngle, 0});  // back to its old heading
}

// There are 10 degrees between two bullets.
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
                                               .rota = heading + (i - middle) * 10,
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
  constexpr int withoutLimit = -1;
  bulletsPerBurst = ChildCount(withoutLimit);
  burstAt = MoveMgr().flown + rhythm.distanceBeforeBurst;
}

void BulletEmitter::FrameTick() {
  BulletBaseEntity::FrameTick();
  const bool isBetweenBursts = MoveMgr().flown < burstAt;
  if (isBetweenBursts) {
    burstTime = 0;
    madeBullets = 0;
    return;
  }
  burstTime += LogicFrameDeltaFP;
  timeSinceBullet += LogicFrameDeltaFP;
  MakeDueBullets();
  if (burstTime >= rhythm.burstSeconds) burstAt = MoveMgr().flown + rhythm.distanceBeforeBurst;
}

void BulletEmitter::MakeDueBullets() {
  if (rhythm.secondsBetweenBullets == 0) {
    const int count = std::max(bulletsPerBurst, 1);  // without a limit: one in each frame
    for (int i = 0; i < count; ++i) MakeBullet();
  } else if (timeSinceBullet >= rhythm.secondsBetweenBullets) {
    timeSinceBullet = 0;
    MakeBullet();
  }
}

void BulletEmitter::MakeBullet() {
  const bool isBurstComplete = bulletsPerBurst >= 0 && madeBullets >= bulletsPerBurst;
  if (isBurstComplete) return;
  const int index = madeBullets++;
  if (IsRemoved() || !EntityOwn) return;
  FireChild(*this, EntityOwn->transform->GetAngle() + rhythm.degreesBetweenBullets * index);
}

void ForkingBullet::OnAwaked() {
  childCount = ChildCount();
  const bool isDamagedRow = childCount != WeaponCfg->iSubBulletNum;  // see ChildCount()
  if (childCount != 2 && !isDamagedRow) {
    // "Note: Y-shaped splits only support 2 bullets. Another number may look different."
    Diagnostic::Error("注意:目前Y型分裂子弹仅支持2颗子弹 超出该数量显示可能有差异");
  }
}

void ForkingBullet::OnRangeFlown() {
  if (IsRemoved()) return;
  BulletBaseEntity::OnRangeFlown();
  Fork();
}

void ForkingBullet::OnReachWall(bool showDeadEff) {
  const bool isAtTarget = !showDeadEff;  // a wall ends the bullet with sound and effect
  if (isAtTarget) Fork();
}

void ForkingBullet::Fork() {
  if (std::exchange(hasForked, true)) return;
  constexpr int degreesToSide = 45;
  const FP ahead = transform->GetAngle();
  for (int i = 0; i < childCount; ++i) FireChild(*this, i == 0 ? ahead - degreesToSide : ahead + degreesToSide);
}
