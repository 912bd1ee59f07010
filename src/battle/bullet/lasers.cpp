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

// --- the beam

void LaserBeam::FrameTick() {
  if (offsetAngle != 0) transform->Rotate({0, std::exchange(offsetAngle, 0), 0});  // turns the beam only once
  BulletBaseEntity::FrameTick();
}

void LaserBeam::BeginAtOwner() {
  const Entity* const owner = EntityOwn.Get();
  if (!owner) return;
  const CustomTSTransform& ownerPlace = *owner->transform;
  const bool looksWithOwner = !enableToRotate() && !CustomRotate();
  if (looksWithOwner) transform->SetRotation(ownerPlace.GetRotation());
  if (offset() == TSVector::zero) {
    SetPosition(owner->GetBulletCreatePos(owner->Position(), 0));
  } else {
    SetPosition(ownerPlace.Position() + ownerPlace.Forward() * offset().z + ownerPlace.Right() * offset().x);
  }
  posBorn = Position();  // so the beam doesn't end if the owner walks away from where he fired
}

int64_t LaserBeam::MaxWalls() const {
  const CAttributeBase* const attribute = OwnerAttribute();
  const bool hasBonuses = attribute && dynamic_cast<Player*>(EntityOwn.Get());
  if (!hasBonuses) return MaxReachWallCnt();
  return MaxReachWallCnt() + attribute->ReboundWall.Count() + attribute->LaserAttackAddReboundWall.ValueCount();
}

void LaserBeam::Shine() {
  BeginAtOwner();
  for (const auto& segment : segments) segment->IsInUse = false;

  const Rotation rotation = transform->GetRotation();
  const CAttributeBase* const attribute = OwnerAttribute();
  const FP width = Width() + (attribute ? attribute->LaserWidthAddPercent.Value() : FP(0));

  // A beam that points down ends on the ground.
  const FP pitch = rotation.EulerAngles().x;
  const bool pointsDown = pitch > 2 && pitch < 180;
  const auto lengthAboveGround = [&](FP length) {
    return pointsDown ? Min(LaunchHeight() / Sin(pitch), length) : length;
  };

  // A segment for each straight piece, until the beam has used up its range or its walls
  TSVector start{Position().x, LaunchHeight(), Position().z};
  TSVector direction = enableToRotate() ? Rotation::Euler(eulerAngle.x, eulerAngle.y, eulerAngle.z) * TSVector::forward
                                        : transform->Forward();
  FP rangeLeft = DistanceRange;
  int64_t wallsLeft = MaxWalls();
  for (int n = 0; rangeLeft > 0 && wallsLeft > 0 && n < MaxSubBulletCnt(); ++n) {
    const Piece piece = FindPiece(start, direction * rangeLeft);
    const FP length = piece.way.Length();
    if (length == 0) {
      const bool beginsInWall = n == 0;
      if (beginsInWall) return HideUnusedSegments();
      break;
    }
    // In the end, each segment is in the middle of its piece: SetSize() moves those of a lasting beam there.
    const TSVector place = IsLasting() ? start : start + piece.way / 2;
    const FP heading = MathUtils::getAngle(piece.way.Normalized());
    LaserSegment& segment = TakeSegment(place, enableToRotate() ? rotation : Rotation::Euler(0, heading, 0));
    segment.SetSize(width, lengthAboveGround(length));

    start = start + piece.way;
    direction = piece.nextDirection;
    rangeLeft = piece.isBlocked ? rangeLeft - length : FP(0);
    if (piece.isBlocked) --wallsLeft;
  }
  HideUnusedSegments();

  const auto copy = segments;  // a hit may end the beam, which empties the list
  for (std::size_t i = copy.size(); i-- > 0;) {
    if (copy[i]->IsInUse) copy[i]->UpdateHurt();
  }
  if (!IsLasting()) RemoveFromWorld();
}

// The length of the beam if this body stops it. None: the beam goes on through the body.
std::optional<FP> LaserBeam::LengthUpTo(const CustomTSRaycastHit& hit) const {
  BaseEntity* const body = hit.gameObject->Entity();
  const int layer = hit.gameObject->Layer();
  const bool layersStop =
      CustomLayerCollisionMatrix::StopEachOther(Body() ? Body()->Layer() : CLayerMgr::Bullet, layer);
  const auto lengthIf = [&](bool stops) { return stops ? std::optional(hit.distance) : std::nullopt; };

  const bool isWall = layer == CLayerMgr::MapOutWall || layer == CLayerMgr::Stone;
  const bool hitsWalls = !CDT_Weapon_Weapon::bThroughWall(*WeaponCfg);
  if (hitsWalls && body && (isWall || body->ForceResistBullet)) {
    const bool isShield = body->ForceResistBullet && !WorldMgr::IsSameTeam(EntityOwn.Get(), body);
    return lengthIf(layersStop || isShield);
  }
  if (body && layer == CLayerMgr::BulletResist) {  // the shield of a boss
    const bool isBox = hit.gameObject->GetComponent<CustomTSBoxCollider>();
    return hit.distance + (isBox ? 0.25_fpf : 0_fp);  // the beam reaches a little into it
  }
  // Monsters and heroes never stop a beam. Walls do, even if the row lets the beam pass walls, unless it also lets the
  // beam pass living targets.
  return lengthIf(layersStop && !ThroughEntity);
}

LaserBeam::Piece LaserBeam::FindPiece(TSVector start, TSVector way) {
  const TSVector direction = way.Normalized();
  Piece piece{way, direction};
  FP nearest = way.Length();
  BreakableBox* box = nullptr;
  for (const auto& hit : mWorldMgr->PhysicsMgr().RaycastAll(start, direction, nearest, MoveMgr().RayLayers(), this)) {
    const auto length = LengthUpTo(hit);
    if (!length || (piece.isBlocked && *length >= nearest)) continue;
    nearest = *length;
    piece = {direction * nearest, direction.ReflectedAt(hit.normal), true};
    box = dynamic_cast<BreakableBox*>(hit.gameObject->Entity());
  }
  if (box) box->BeHitted(1);  // counts as one hit
  return piece;
}

// Returns a segment that the beam doesn't use yet in this frame, or a new one.
LaserSegment& LaserBeam::TakeSegment(TSVector place, Rotation rotation) {
  for (const auto& segment : segments) {
    if (segment->IsInUse || segment->IsRemoved()) continue;
    segment->IsInUse = true;
    segment->SetPosition(place);
    segment->transform->SetRotation(rotation);
    return *segment;
  }
  const auto made = CreateBullet(WeaponCfg->iSubBulletID, place, rotation, EntityOwn.Get());
  const Ref<LaserSegment> segment(dynamic_cast<LaserSegment*>(made.Get()));
  if (!segment) {  // the beam ends, too. Otherwise this error would come in each frame
    made->RemoveFromWorld();
    RemoveFromWorld();
    throw Failure("bullet " + std::to_string(WeaponCfg->iSubBulletID) + " is no laser segment");
  }
  segment->SetActive(false);
  segment->parent = this;
  segment->scaleFactor = sizeFactor;
  segments.push_back(segment);
  return *segment;
}

// Segments that the beam doesn't need in this frame stay hidden until it needs them again.
void LaserBeam::HideUnusedSegments() {
  for (const auto& segment : segments) segment->SetHidden(!segment->IsInUse);
}

void LaserBeam::CallDestroy() {
  BulletBaseEntity::CallDestroy();
  for (const auto& segment : std::exchange(segments, {})) segment->RemoveFromWorld();
}
void LaserBeam::ReleaseRefs() {
  segments.clear();
  BulletBaseEntity::ReleaseRefs();
}

void BulletMover::TickLaser() {
  if (mBullet->IsRemoved()) return;
  if (auto* const beam = dynamic_cast<LaserBeam*>(mBullet)) return beam->Shine();
  // Other bullets of this kind only stay at their owner.
  const Entity* const owner = mBullet->EntityOwn.Get();
  if (!owner) return;
  mBullet->SetPosition(owner->GetBulletCreatePos(owner->Position(), 0));
  mBullet->transform->SetRotation(owner->transform->GetRotation());
}

// --- a segment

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

void LaserSegment::SetSize(FP width, FP newLength) {
  length = newLength;
  width *= scaleFactor;
  if (auto* const box = Body() ? Body()->GetComponent<CustomTSBoxCollider>() : nullptr) {
    box->SetSize({width, 1, length});
  }
  if (parent && parent->IsLasting()) SetPosition(Position() + transform->Forward().Normalized() * (length / 2));
  ShowSize(width, length);
}

void LaserSegment::ShowSize(FP width, FP newLength) {
  if (!mViewBinded) {
    waitingForView.push_back([this, width, newLength] { ShowSize(width, newLength); });
    return;
  }
  X2MBridge::Post(LMEvent_LaserViewUpdate{.width = width, .height = newLength, .View = BaseEntView});
  ShowDeadEff(Position() + transform->Forward() * (newLength / 2));  // where the beam hits
}

void LaserSegment::SetHidden(bool hide) {
  const bool isHidden = !isNeeded;
  if (hide == isHidden) return;
  isNeeded = !hide;
  SetHide(hide);
  enemiesInside.clear();
}

void LaserSegment::FrameTick() {
  BulletBaseEntity::FrameTick();
  if (isShown || !mViewBinded) return;
  SetActive(isNeeded);
  isShown = true;
}

void LaserSegment::OnBindView() {
  BulletBaseEntity::OnBindView();
  for (const auto& action : std::exchange(waitingForView, {})) action();
}

// The view fades out before it is removed.
void LaserSegment::DisposeCustom() {
  if (!mViewBinded) return BulletBaseEntity::DisposeCustom();
  X2MBridge::Post(LMEvent_UnBindViewCustom{.View = BaseEntView, .Entity = Ref<BaseEntity>(this)});
  ClearView();
}

void LaserSegment::ReleaseRefs() {
  enemiesInside.clear();
  waitingForView.clear();
  BulletBaseEntity::ReleaseRefs();
}

// --- the enemies in a segment

BaseEntity* LaserSegment::FindEnemy(const CustomTSCollision& col) const {
  BaseEntity* const other = col.Entity();
  if (!isNeeded || !other || other == EntityOwn.Get() || !dynamic_cast<IAttackable*>(other)) return nullptr;
  auto* const living = dynamic_cast<Entity*>(other);
  const bool isFriend = living && WorldMgr::IsSameTeam(EntityOwn.Get(), living);
  return isFriend ? nullptr : other;
}

void LaserSegment::OnCustomCollisionEnter(const CustomTSCollision& col) {
  OnTouch(FindEnemy(col));
  DispatchCollision(EntityEvent::Entity_OnCustomCollisionEnter, col);
}
void LaserSegment::OnCustomCollisionStay(const CustomTSCollision& col) { OnTouch(FindEnemy(col)); }
void LaserSegment::OnCustomCollisionExit(const CustomTSCollision& col) {
  std::erase(enemiesInside, Ref<BaseEntity>(FindEnemy(col)));
}

void LaserSegment::OnTouch(BaseEntity* enemy) {
  const Ref<BaseEntity> touched(enemy);
  if (IsDeadOrRemoved(enemy) || std::ranges::find(enemiesInside, touched) != enemiesInside.end()) return;
  enemiesInside.push_back(touched);
  HurtIfDue(*enemy);
}

void LaserSegment::UpdateHurt() {
  const auto inside = enemiesInside;
  for (std::size_t i = inside.size(); i-- > 0;) {
    if (!IsDeadOrRemoved(inside[i].Get())) HurtIfDue(*inside[i]);
  }
}

FP LaserSegment::SecondsBetweenHits() const {
  const Ref<CarriedWeapon> weapon = CWeaponComp::CurWeaponOf(EntityOwn.Get());  // only heroes have one
  return weapon ? weapon->ShotInterval() : DefaultHitInterval();
}

void LaserSegment::HurtIfDue(BaseEntity& enemy) {
  const FP now = mTimerSys->AliveTime();
  const auto [lastHurt, isFirstTime] = lastHurts.try_emplace(enemy.ID, now);
  const bool isDue = isFirstTime ? isTrihurtImmediately() : now - lastHurt->second >= SecondsBetweenHits();
  if (!isDue) return;
  lastHurt->second = now;
  TrigHurt(dynamic_cast<IAttackable&>(enemy));
}
