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

Ref<BulletSubLaser> BulletLaser::FetchSubLaser(int bulletID, TSVector startPos, Rotation rot, Entity* entOwn) {
  for (const auto& segment : mSubBullets) {
    if (segment->IsInUse || segment->IsDeleate()) continue;
    segment->mParent = this;
    segment->SetPosition(startPos);
    segment->transform->SetRotation(rot);
    return segment;
  }
  const auto made = CreateBullet(bulletID, startPos, rot, entOwn);
  const Ref<BulletSubLaser> segment(dynamic_cast<BulletSubLaser*>(made.Get()));
  if (!segment) {  // the beam ends, too. Otherwise this error would come in each frame
    made->SetIsDeleate(true);
    SetIsDeleate(true);
    throw Failure("bullet " + std::to_string(bulletID) + " is no laser segment");
  }
  segment->SetActive(false);
  segment->mParent = this;
  segment->scaleFactor = sizeFactor;
  return segment;
}

void BulletLaser::AddSubLaser(Ref<BulletSubLaser> segment) {
  if (std::ranges::find(mSubBullets, segment) == mSubBullets.end()) mSubBullets.push_back(std::move(segment));
}
void BulletLaser::OnCache() {
  for (const auto& segment : mSubBullets) segment->IsInUse = false;
}
void BulletLaser::RemoveUnUsed() {
  for (const auto& segment : mSubBullets) {
    if (!segment->IsInUse) segment->SetIsDeleate(true);
  }
}
// Segments that the beam doesn't need in this frame stay hidden until it needs them again.
void BulletLaser::HideUnUsed() {
  for (const auto& segment : mSubBullets) segment->SetHidden(!segment->IsInUse);
}
void BulletLaser::UpdateHurt() {
  const auto segments = mSubBullets;
  for (std::size_t i = segments.size(); i-- > 0;) {
    if (segments[i]->IsInUse) segments[i]->UpdateHurt();
  }
}
void BulletLaser::FrameTick() {
  if (offsetAngle != 0) transform->Rotate({0, std::exchange(offsetAngle, 0), 0});
  BulletBaseEntity::FrameTick();
}

void BulletLaser::CallDestroy() {
  BulletBaseEntity::CallDestroy();
  for (const auto& segment : std::exchange(mSubBullets, {})) segment->SetIsDeleate(true);
}
void BulletLaser::ReleaseRefs() {
  mSubBullets.clear();
  BulletBaseEntity::ReleaseRefs();
}

void BulletSubLaser::OnBindPhysics(int id) {
  OnBeforePhysics(id);
  CreateKinematicBox(id, TSVector::one);
  GoLogic->SetLayer(CLayerMgr::Bullet);
}

void BulletSubLaser::AttrSet(Ref<CBulletAtkData> atkData) {
  BulletBaseEntity::AttrSet(atkData);
  const CAttributeBase* const owner = OwnerAttribute();
  if (!owner) return;
  atkData->CritRate += owner->LaserCritRateAddPercent.Value();
  atkData->AddAttack(int32_t(owner->LaserAttackAddValue.Value()));
}

void BulletSubLaser::SetSize(FP width, FP length, bool bSetColliderSize) {
  height = length;
  if (bSetColliderSize) {
    width *= scaleFactor;
    if (auto* const box = GoLogic ? GoLogic->GetComponent<CustomTSBoxCollider>() : nullptr) {
      box->SetSize({width, 1, length});
    }
    if (mParent && mParent->IsContinus()) SetPosition(Position() + transform->Forward().Normalized() * (length / 2));
  }
  if (!mViewBinded) {
    mCacheFuncList.push_back([this, width, length] { SetSize(width, length, false); });
    return;
  }
  X2MBridge::Post(LMEvent_LaserViewUpdate{.width = width, .height = length, .View = BaseEntView});
  ShowDeadEff(Position() + transform->Forward() * (length / 2));
}

void BulletSubLaser::SetHidden(bool hide) {
  if (hide == mHidden) return;
  mHidden = hide;
  SetHide(hide);
  TrigRetlist.clear();
}

void BulletSubLaser::FrameTick() {
  BulletBaseEntity::FrameTick();
  if (hideLaser && mViewBinded) {
    SetActive(!mHidden);
    hideLaser = false;
  }
}

void BulletSubLaser::OnBindView() {
  BulletBaseEntity::OnBindView();
  for (const auto& action : std::exchange(mCacheFuncList, {})) action();
}

// The view fades out before it is removed.
void BulletSubLaser::DisposeCustom() {
  if (!mViewBinded) return BulletBaseEntity::DisposeCustom();
  X2MBridge::Post(LMEvent_UnBindViewCustom{.View = BaseEntView, .Entity = Ref<BaseEntity>(this)});
  ClearView();
}

void BulletSubLaser::ReleaseRefs() {
  TrigRetlist.clear();
  mCacheFuncList.clear();
  BulletBaseEntity::ReleaseRefs();
}

BaseEntity* BulletSubLaser::FindEnemy(const CustomTSCollision& col) const {
  BaseEntity* const body = col.Entity();
  auto* const living = dynamic_cast<Entity*>(body);
  if (mHidden || !body || body == EntityOwn.Get() || !dynamic_cast<IAttackable*>(body)) return nullptr;
  return living && WorldMgr::IsSameTeam(EntityOwn.Get(), living) ? nullptr : body;
}

void BulletSubLaser::OnCustomCollisionEnter(const CustomTSCollision& col) {
  UpdateTrigRet(FindEnemy(col), true);
  DispatchCollision(EntityEvent::Entity_OnCustomCollisionEnter, col);
}
void BulletSubLaser::OnCustomCollisionStay(const CustomTSCollision& col) { UpdateTrigRet(FindEnemy(col), true); }
void BulletSubLaser::OnCustomCollisionExit(const CustomTSCollision& col) { UpdateTrigRet(FindEnemy(col), false); }

void BulletSubLaser::UpdateTrigRet(BaseEntity* entity, bool isAdd) {
  if (!entity) return;
  const Ref<BaseEntity> target(entity);
  const auto found = std::ranges::find(TrigRetlist, target);
  if (!isAdd) {
    if (found != TrigRetlist.end()) TrigRetlist.erase(found);
  } else if (found == TrigRetlist.end() && !IsDeadOrRemoved(entity)) {
    TrigRetlist.push_back(target);
    IntervalTrigHurt(*entity);
  }
}

void BulletSubLaser::UpdateHurt() {
  const auto inside = TrigRetlist;
  for (std::size_t i = inside.size(); i-- > 0;) {
    if (!IsDeadOrRemoved(inside[i].Get())) IntervalTrigHurt(*inside[i]);
  }
}

void BulletSubLaser::IntervalTrigHurt(BaseEntity& entity) {
  const Ref<WeaponNormal> weapon = CWeaponComp::CurWeaponOf(EntityOwn.Get());
  mCheckHitInterval = weapon ? 1 / (weapon->FinalSpeed != 0 ? weapon->FinalSpeed : FP(1)) : DefaultHitInterval();
  const FP now = mTimerSys->AliveTime();
  const auto [last, first] = TrigTimeDic.try_emplace(entity.ID, now);
  if (first ? !isTrihurtImmediately() : now - last->second < mCheckHitInterval) return;
  last->second = now;
  TrigHurt(dynamic_cast<IAttackable&>(entity));
}

// --- the way of a beam

void CBulletMoveMgr::ResetLaser() {
  const Entity* const owner = mBullet->EntityOwn.Get();
  if (!owner) return;
  const TSVector muzzle = owner->GetBulletCreatePos(owner->Position(), 0);
  const CustomTSTransform& at = *owner->transform;
  auto* const laser = dynamic_cast<BulletLaser*>(mBullet);
  mBullet->SetPosition(muzzle);
  if (!laser) return mBullet->transform->SetRotation(at.GetRotation());
  ReachWallTimes = 0;
  laser->OnCache();
  if (!laser->enableToRotate() && !laser->CustomRotate()) mBullet->transform->SetRotation(at.GetRotation());
  const TSVector o = laser->offset();
  if (o != TSVector::zero) mBullet->SetPosition(at.Position() + at.Forward() * o.z + at.Right() * o.x);
  mBullet->posBorn = mBullet->Position();  // the owner may walk away from where he fired: that doesn't end the beam
}

// The beam's length if this body stops it, otherwise -1.
FP CBulletMoveMgr::LaserLength(const CustomTSRaycastHit& hit) const {
  BaseEntity* const b = hit.gameObject->Entity();
  const int layer = hit.gameObject->Layer(), own = mBullet->GoLogic ? mBullet->GoLogic->Layer() : CLayerMgr::Bullet;
  const bool matrixStops = CustomLayerCollisionMatrix::StopEachOther(own, layer);  // by their layers
  const bool wall = layer == CLayerMgr::MapOutWall || layer == CLayerMgr::Stone;
  // Without HitWall, a wall is like any other body: see the last line.
  if (HitWall && b && (wall || b->ForceResistBullet)) {
    const bool friendly = WorldMgr::IsSameTeam(mBullet->EntityOwn.Get(), b);
    return matrixStops || (b->ForceResistBullet && !friendly) ? hit.distance : FP(-1);
  }
  if (b && layer == CLayerMgr::BulletResist) {  // a beam reaches a little into a box that stops bullets
    return hit.distance + (hit.gameObject->GetComponent<CustomTSBoxCollider>() ? 0.25_fpf : 0_fp);
  }
  return !mBullet->ThroughEntity && matrixStops ? hit.distance : FP(-1);
}

CBulletMoveMgr::LaserStep CBulletMoveMgr::TrigTestLaser(TSVector start, TSVector segment) {
  const TSVector way = segment.Normalized();
  LaserStep step{segment, way};
  FP nearest = segment.Length();
  CRoomObjGoodEntity10300* box = nullptr;
  for (const auto& hit : WorldMgr::Get()->PhysicsMgr().RaycastAll(start, way, nearest, FilterMask(), mBullet)) {
    const FP length = LaserLength(hit);
    if (length < 0 || (step.blocked && length >= nearest)) continue;
    nearest = length;
    step = {way * length, way.ReflectedAt(hit.normal), true};
    box = dynamic_cast<CRoomObjGoodEntity10300*>(hit.gameObject->Entity());
  }
  if (box) box->BeHitted(1);
  return step;
}

void CBulletMoveMgr::TickLaser() {
  if (mBullet->needDel || mBullet->IsDeleate() || !BMoveable) return;
  ResetLaser();
  auto* const laser = dynamic_cast<BulletLaser*>(mBullet);
  if (!laser) return;
  Entity* const owner = mBullet->EntityOwn.Get();
  const CAttributeBase* const attribute = owner && owner->DataEntity ? owner->DataEntity->attribute.Get() : nullptr;
  const Rotation own = mBullet->transform->GetRotation();
  PosOrigin = {mBullet->Position().x, laser->LaunchHeight(), mBullet->Position().z};
  RotOrigin = mBullet->transform->Forward();
  TSVector d = laser->enableToRotate()
                   ? Rotation::Euler(laser->eulerAngle.x, laser->eulerAngle.y, laser->eulerAngle.z) * TSVector::forward
                   : RotOrigin;
  int64_t reflections = laser->MaxReachWallCnt();
  if (attribute && dynamic_cast<Player*>(owner)) {
    reflections += attribute->ReboundWall.Count() + attribute->LaserAttackAddReboundWall.ValueCount();
  }
  const FP width = laser->Width() + (attribute ? attribute->LaserWidthAddPercent.Value() : FP(0));
  const FP pitch = own.EulerAngles().x;
  const bool down = pitch > 2 && pitch < 180;  // the beam points down, and ends on the ground
  FP left = Dist();
  TSVector start = PosOrigin;
  // A segment for each straight piece, until the beam has used up its range or its reflections.
  for (int n = 0; left > 0 && ReachWallTimes < reflections && n < laser->MaxSubBulletCnt(); ++n) {
    const auto [delta, next, blocked] = TrigTestLaser(start, d * left);
    const FP length = delta.Length();
    if (length == 0) {
      if (n == 0) return laser->HideUnUsed();  // the beam starts inside a wall
      break;
    }
    if (blocked) ++ReachWallTimes;
    left = blocked ? left - length : FP(0);
    const Rotation rot = laser->enableToRotate() ? own : Rotation::Euler(0, MathUtils::getAngle(delta.Normalized()), 0);
    // In the end, the segment is in the middle of the piece: SetSize() moves those of a continuous beam there.
    const TSVector place = laser->IsContinus() ? start : start + delta / 2;
    const auto segment = laser->FetchSubLaser(mBullet->WeaponCfg->iSubBulletID, place, rot, owner);
    segment->IsInUse = true;
    segment->SetSize(width, down ? Min(laser->LaunchHeight() / Sin(pitch), length) : length, true);
    laser->AddSubLaser(segment);
    start = start + delta;
    d = next;
  }
  laser->HideUnUsed();
  laser->UpdateHurt();
  if (!laser->IsContinus()) mBullet->SetIsDeleate(true);
}
