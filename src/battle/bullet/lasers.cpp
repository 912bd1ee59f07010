#include "battle/bullet/lasers.h"

#include <algorithm>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/bullet/bullet_data.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/objects/boxes.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/math_utils.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

// --- the beam and its segments

Ref<LaserSegment> LaserBeam::FetchSubLaser(int bulletID, TSVector startPos, Rotation rot, Entity* entOwn) {
  for (const auto& segment : mSubBullets) {
    if (segment->IsInUse || segment->IsRemoved()) continue;
    segment->mParent = this;
    segment->SetPosition(startPos);
    segment->transform->SetRotation(rot);
    return segment;
  }
  const auto made = CreateBullet(bulletID, startPos, rot, entOwn);
  const Ref<LaserSegment> segment(dynamic_cast<LaserSegment*>(made.Get()));
  if (!segment) {  // the beam ends, too. Otherwise this error would come in each frame
    made->RemoveFromWorld();
    RemoveFromWorld();
    throw Failure("bullet " + std::to_string(bulletID) + " is no laser segment");
  }
  segment->SetActive(false);
  segment->mParent = this;
  segment->scaleFactor = sizeFactor;
  return segment;
}

void LaserBeam::AddSubLaser(Ref<LaserSegment> segment) {
  if (std::ranges::find(mSubBullets, segment) == mSubBullets.end()) mSubBullets.push_back(std::move(segment));
}
void LaserBeam::OnCache() {
  for (const auto& segment : mSubBullets) segment->IsInUse = false;
}
void LaserBeam::RemoveUnUsed() {
  for (const auto& segment : mSubBullets) {
    if (!segment->IsInUse) segment->RemoveFromWorld();
  }
}
// Segments that the beam doesn't need in this frame stay hidden until it needs them again.
void LaserBeam::HideUnUsed() {
  for (const auto& segment : mSubBullets) segment->SetHidden(!segment->IsInUse);
}
void LaserBeam::UpdateHurt() {
  const auto segments = mSubBullets;
  for (std::size_t i = segments.size(); i-- > 0;) {
    if (segments[i]->IsInUse) segments[i]->UpdateHurt();
  }
}
void LaserBeam::FrameTick() {
  if (offsetAngle != 0) transform->Rotate({0, std::exchange(offsetAngle, 0), 0});  // once
  BulletBaseEntity::FrameTick();
}

void LaserBeam::CallDestroy() {
  BulletBaseEntity::CallDestroy();
  for (const auto& segment : std::exchange(mSubBullets, {})) segment->RemoveFromWorld();
}
void LaserBeam::ReleaseRefs() {
  mSubBullets.clear();
  BulletBaseEntity::ReleaseRefs();
}

void LaserSegment::OnBindPhysics(int id) {
  OnBeforePhysics(id);
  CreateKinematicBox(id, TSVector::one);
  Body()->SetLayer(CLayerMgr::Bullet);
}

void LaserSegment::AttrSet(Ref<BulletAttack> atkData) {
  BulletBaseEntity::AttrSet(atkData);
  const CAttributeBase* const owner = OwnerAttribute();
  if (!owner) return;
  atkData->CritRate += owner->LaserCritRateAddPercent.Value();
  atkData->AddAttack(int32_t(owner->LaserAttackAddValue.Value()));
}

void LaserSegment::SetSize(FP width, FP length) {
  height = length;
  width *= scaleFactor;
  if (auto* const box = Body() ? Body()->GetComponent<CustomTSBoxCollider>() : nullptr) {
    box->SetSize({width, 1, length});
  }
  if (mParent && mParent->IsContinus()) SetPosition(Position() + transform->Forward().Normalized() * (length / 2));
  ShowSize(width, length);
}

void LaserSegment::ShowSize(FP width, FP length) {
  if (!mViewBinded) {
    mCacheFuncList.push_back([this, width, length] { ShowSize(width, length); });
    return;
  }
  X2MBridge::Post(LMEvent_LaserViewUpdate{.width = width, .height = length, .View = BaseEntView});
  ShowDeadEff(Position() + transform->Forward() * (length / 2));
}

void LaserSegment::SetHidden(bool hide) {
  if (hide == mHidden) return;
  mHidden = hide;
  SetHide(hide);
  TrigRetlist.clear();
}

void LaserSegment::FrameTick() {
  BulletBaseEntity::FrameTick();
  if (hideLaser && mViewBinded) {
    SetActive(!mHidden);
    hideLaser = false;
  }
}

void LaserSegment::OnBindView() {
  BulletBaseEntity::OnBindView();
  for (const auto& action : std::exchange(mCacheFuncList, {})) action();
}

// The view fades out before it is removed.
void LaserSegment::DisposeCustom() {
  if (!mViewBinded) return BulletBaseEntity::DisposeCustom();
  X2MBridge::Post(LMEvent_UnBindViewCustom{.View = BaseEntView, .Entity = Ref<BaseEntity>(this)});
  ClearView();
}

void LaserSegment::ReleaseRefs() {
  TrigRetlist.clear();
  mCacheFuncList.clear();
  BulletBaseEntity::ReleaseRefs();
}

BaseEntity* LaserSegment::FindEnemy(const CustomTSCollision& col) const {
  BaseEntity* const other = col.Entity();
  if (mHidden || !other || other == EntityOwn.Get() || !dynamic_cast<IAttackable*>(other)) return nullptr;
  auto* const living = dynamic_cast<Entity*>(other);
  const bool isFriend = living && WorldMgr::IsSameTeam(EntityOwn.Get(), living);
  return isFriend ? nullptr : other;
}

void LaserSegment::OnCustomCollisionEnter(const CustomTSCollision& col) {
  UpdateTrigRet(FindEnemy(col));
  DispatchCollision(EntityEvent::Entity_OnCustomCollisionEnter, col);
}
void LaserSegment::OnCustomCollisionStay(const CustomTSCollision& col) { UpdateTrigRet(FindEnemy(col)); }
void LaserSegment::OnCustomCollisionExit(const CustomTSCollision& col) {
  std::erase(TrigRetlist, Ref<BaseEntity>(FindEnemy(col)));
}

void LaserSegment::UpdateTrigRet(BaseEntity* entity) {
  const Ref<BaseEntity> target(entity);
  if (IsDeadOrRemoved(entity) || std::ranges::find(TrigRetlist, target) != TrigRetlist.end()) return;
  TrigRetlist.push_back(target);
  IntervalTrigHurt(*entity);
}

void LaserSegment::UpdateHurt() {
  const auto inside = TrigRetlist;
  for (std::size_t i = inside.size(); i-- > 0;) {
    if (!IsDeadOrRemoved(inside[i].Get())) IntervalTrigHurt(*inside[i]);
  }
}

// Hurts the target if its interval has passed.
void LaserSegment::IntervalTrigHurt(BaseEntity& entity) {
  const Ref<CarriedWeapon> weapon = CWeaponComp::CurWeaponOf(EntityOwn.Get());  // only heroes have one
  mCheckHitInterval = weapon ? 1 / (weapon->FinalSpeed != 0 ? weapon->FinalSpeed : FP(1)) : DefaultHitInterval();
  const FP now = mTimerSys->AliveTime();
  const auto [lastHurt, isFirstTime] = TrigTimeDic.try_emplace(entity.ID, now);
  const bool waits = isFirstTime ? !isTrihurtImmediately() : now - lastHurt->second < mCheckHitInterval;
  if (waits) return;
  lastHurt->second = now;
  TrigHurt(dynamic_cast<IAttackable&>(entity));
}

// --- the way of a beam

void BulletMover::ResetLaser() {
  const Entity* const owner = mBullet->EntityOwn.Get();
  if (!owner) return;
  const TSVector muzzle = owner->GetBulletCreatePos(owner->Position(), 0);
  const CustomTSTransform& ownerPlace = *owner->transform;
  mBullet->SetPosition(muzzle);
  auto* const laser = dynamic_cast<LaserBeam*>(mBullet);
  if (!laser) return mBullet->transform->SetRotation(ownerPlace.GetRotation());
  ReachWallTimes = 0;
  laser->OnCache();
  const bool looksWithOwner = !laser->enableToRotate() && !laser->CustomRotate();
  if (looksWithOwner) mBullet->transform->SetRotation(ownerPlace.GetRotation());
  const TSVector offset = laser->offset();
  if (offset != TSVector::zero) {
    mBullet->SetPosition(ownerPlace.Position() + ownerPlace.Forward() * offset.z + ownerPlace.Right() * offset.x);
  }
  mBullet->posBorn = mBullet->Position();  // so the beam doesn't end if the owner walks away from where he fired
}

// The length of the beam if this body stops it. None: the beam goes on through the body.
std::optional<FP> BulletMover::LaserLength(const CustomTSRaycastHit& hit) const {
  BaseEntity* const body = hit.gameObject->Entity();
  const int layer = hit.gameObject->Layer();
  const int ownLayer = mBullet->Body() ? mBullet->Body()->Layer() : CLayerMgr::Bullet;
  const bool layersStop = CustomLayerCollisionMatrix::StopEachOther(ownLayer, layer);
  const auto lengthIf = [&](bool stops) { return stops ? std::optional(hit.distance) : std::nullopt; };

  const bool isWall = layer == CLayerMgr::MapOutWall || layer == CLayerMgr::Stone;
  if (HitWall && body && (isWall || body->ForceResistBullet)) {
    const bool isShield = body->ForceResistBullet && !WorldMgr::IsSameTeam(mBullet->EntityOwn.Get(), body);
    return lengthIf(layersStop || isShield);
  }
  if (body && layer == CLayerMgr::BulletResist) {  // the shield of a boss
    const bool isBox = hit.gameObject->GetComponent<CustomTSBoxCollider>();
    return hit.distance + (isBox ? 0.25_fpf : 0_fp);  // the beam reaches a little into it
  }
  // Without HitWall, walls are like any other body.
  return lengthIf(layersStop && !mBullet->ThroughEntity);
}

BulletMover::LaserStep BulletMover::TrigTestLaser(TSVector start, TSVector segment) {
  const TSVector direction = segment.Normalized();
  LaserStep step{segment, direction};
  FP nearest = segment.Length();
  BreakableBox* box = nullptr;
  for (const auto& hit : WorldMgr::Get()->PhysicsMgr().RaycastAll(start, direction, nearest, FilterMask(), mBullet)) {
    const auto length = LaserLength(hit);
    if (!length || (step.blocked && *length >= nearest)) continue;
    nearest = *length;
    step = {direction * nearest, direction.ReflectedAt(hit.normal), true};
    box = dynamic_cast<BreakableBox*>(hit.gameObject->Entity());
  }
  if (box) box->BeHitted(1);
  return step;
}

void BulletMover::TickLaser() {
  if (mBullet->needDel || mBullet->IsRemoved()) return;
  ResetLaser();
  auto* const laser = dynamic_cast<LaserBeam*>(mBullet);
  if (!laser) return;  // it only stays at its owner

  // Where the beam begins, and its direction
  const Rotation ownRotation = mBullet->transform->GetRotation();
  PosOrigin = {mBullet->Position().x, laser->LaunchHeight(), mBullet->Position().z};
  RotOrigin = mBullet->transform->Forward();
  const TSVector angles = laser->eulerAngle;
  TSVector direction =
      laser->enableToRotate() ? Rotation::Euler(angles.x, angles.y, angles.z) * TSVector::forward : RotOrigin;

  // Its width, and the number of walls that it can meet
  Entity* const owner = mBullet->EntityOwn.Get();
  const CAttributeBase* const attribute = owner && owner->DataEntity ? owner->DataEntity->attribute.Get() : nullptr;
  const FP width = laser->Width() + (attribute ? attribute->LaserWidthAddPercent.Value() : FP(0));
  int64_t maxWalls = laser->MaxReachWallCnt();
  if (attribute && dynamic_cast<Player*>(owner)) {
    maxWalls += attribute->ReboundWall.Count() + attribute->LaserAttackAddReboundWall.ValueCount();
  }

  // A beam that points down ends on the ground.
  const FP pitch = ownRotation.EulerAngles().x;
  const bool pointsDown = pitch > 2 && pitch < 180;
  const auto lengthAboveGround = [&](FP length) {
    return pointsDown ? Min(laser->LaunchHeight() / Sin(pitch), length) : length;
  };

  // A segment for each straight piece, until the beam has used up its range or its walls
  FP left = Dist();
  TSVector start = PosOrigin;
  for (int n = 0; left > 0 && ReachWallTimes < maxWalls && n < laser->MaxSubBulletCnt(); ++n) {
    const auto [delta, nextDirection, blocked] = TrigTestLaser(start, direction * left);
    const FP length = delta.Length();
    if (length == 0) {
      const bool beginsInWall = n == 0;
      if (beginsInWall) return laser->HideUnUsed();
      break;
    }
    if (blocked) ++ReachWallTimes;
    left = blocked ? left - length : FP(0);
    const Rotation rotation =
        laser->enableToRotate() ? ownRotation : Rotation::Euler(0, MathUtils::getAngle(delta.Normalized()), 0);
    // In the end, each segment is in the middle of its piece: SetSize() moves those of a continuous beam there.
    const TSVector place = laser->IsContinus() ? start : start + delta / 2;
    const auto segment = laser->FetchSubLaser(mBullet->WeaponCfg->iSubBulletID, place, rotation, owner);
    segment->IsInUse = true;
    segment->SetSize(width, lengthAboveGround(length));
    laser->AddSubLaser(segment);
    start = start + delta;
    direction = nextDirection;
  }
  laser->HideUnUsed();
  laser->UpdateHurt();
  if (!laser->IsContinus()) mBullet->RemoveFromWorld();
}
