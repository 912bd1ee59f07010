// The flight of bullets that find walls and targets by rays: in each frame, the rays search the way of the next step.
#include "battle/bullet/ballistic_kinds.h"

#include <algorithm>
#include <ranges>

#include "battle/bullet/bullet_data.h"
#include "battle/entity/entity.h"
#include "battle/objects/boxes.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"
#include "shell/app/layers.h"

static constexpr FP offTheWall = 0.05_fpf;  // how far a bullet that bounces is moved away from the wall

// --- a step

void BulletMover::TickRaycast() {
  if (mBullet->IsRemoved()) return;
  TickTraceTarget();
  const FP length = StepLength();
  TickReturn(length);

  // What is on the way?
  nextTargetsInside.clear();
  Step step = CastRays(mBullet->moveDir * length);
  NoticeLeftTargets();

  // Move up to there, and bounce off a wall.
  if (!step.movesPerHit) mBullet->SetPosition(step.start + step.way);
  if (step.reflectDir != TSVector::zero) {
    mBullet->SetPosition(mBullet->Position() + step.reflectDir * offTheWall);
    mBullet->OnReboundWall(step.reflectDir);
  }

  // Hurt the targets.
  ForgetLeftTargets(step);
  const bool countsForRange = ApplyHits(step, length);
  if (!countsForRange) return;
  flown += length;
  if (!mBullet->IgnoreDistanceDestroy && flown >= mBullet->DistanceRange) mBullet->OnRangeFlown();
}

// Turns to the first target that is still there.
void BulletMover::TickTraceTarget() {
  auto& targets = mBullet->TraceTargetList;
  Entity* const owner = mBullet->EntityOwn.Get();

  // Some bullets fly straight on for a while, and only then get a target.
  const bool waitsForTarget = traceDelay > 0.01_fpf && !hasTraced;
  if (waitsForTarget && mBullet->aliveTime >= traceDelay && owner) {
    hasTraced = true;
    mBullet->TraceTarget = mBullet->OriginTraceTarget ? mBullet->OriginTraceTarget.Get() : owner->AttackTarget();
    if (mBullet->TraceTarget) targets.push_back(mBullet->TraceTarget);
  } else if (waitsForTarget && mBullet->TraceTarget) {
    std::erase(targets, mBullet->TraceTarget);
    mBullet->TraceTarget = nullptr;
  }

  const auto found = std::ranges::find_if(targets, [](const Weak<Entity>& t) { return !IsDeadOrRemoved(t.Get()); });
  if (found == targets.end()) return targets.clear();
  const Entity& target = **found;
  const bool isInAir = target.Position().y > 0;
  TSVector toTarget = target.Position() - mBullet->Position();
  if (toTarget.Length() > 0.5_fpf) {  // nearer, it flies straight on
    const TSVector direction = toTarget.Normalized();
    heading = MathUtils::getAngle(direction);
    if (isInAir) climb = direction.y * mBullet->MoveSpd * LogicFrameDeltaFP;
    ApplyHeading();
  }

  // A bullet that comes back ends at its owner.
  if (!isInAir) toTarget.y = 0;
  if (&target == owner && toTarget.Length() < 1) mBullet->RemoveFromWorld();
}

// --- what its rays find

uint32_t BulletMover::RayLayers() const {
  uint32_t layers = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone, CLayerMgr::Hide, CLayerMgr::BulletResist);
  const Entity* const owner = mBullet->EntityOwn.Get();
  if (!owner || owner->IsOnHeroesSide()) layers |= LayerMask(CLayerMgr::Monster);
  if (!owner || !owner->IsOnHeroesSide()) layers |= LayerMask(CLayerMgr::Player);
  return layers;
}

BulletMover::Obstacle BulletMover::ObstacleAt(const CustomTSRaycastHit& hit) const {
  constexpr Obstacle nothing;
  BaseEntity* const body = hit.gameObject->Entity();
  if (!body) return nothing;
  const bool isFriend = WorldMgr::IsSameTeam(mBullet->EntityOwn.Get(), body);
  if (dynamic_cast<Entity*>(body) && !isFriend) return {.body = body, .blocks = false};
  if (dynamic_cast<BreakableBox*>(body)) return {.body = body, .blocks = true};
  const int layer = hit.gameObject->Layer();
  if (layer == CLayerMgr::BulletResist) return {.body = body, .blocks = hitsWalls};  // the shield of a boss
  if (!hitsWalls) return nothing;
  const int bulletLayer = mBullet->Body() ? mBullet->Body()->Layer() : CLayerMgr::Bullet;
  const bool isWall = layer == CLayerMgr::MapOutWall || layer == CLayerMgr::Stone;
  const bool stops = (isWall && CustomLayerCollisionMatrix::StopEachOther(bulletLayer, layer)) ||
                     (body->ForceResistBullet && !isFriend);
  return stops ? Obstacle{.body = body, .blocks = true} : nothing;
}

BulletMover::Step BulletMover::CastRays(TSVector wholeWay) {
  Step step{
      .start = mBullet->Position(), .way = wholeWay, .movesPerHit = mBullet->CritThrough && !mBullet->ThroughEntity};
  if (mBullet->IsInProtecting) return step;

  // What is on the way?
  const TSVector direction = wholeWay.Normalized();
  TSVector front = mBullet->Position();
  const auto* const capsule = mBullet->Body() ? mBullet->Body()->GetComponent<CustomTSCapsuleCollider>() : nullptr;
  if (capsule) front += capsule->ScaledCenter() + direction * capsule->Radius();
  auto hits = WorldMgr::Get()->PhysicsMgr().RaycastAll(front, direction, wholeWay.Length(), RayLayers(), mBullet);
  std::reverse(hits.begin(), hits.end());  // now the farthest is the first
  std::vector<BodyAhead> bodies;
  const CustomTSRaycastHit* wall = nullptr;  // the nearest wall, box or shield
  for (const auto& hit : hits) {
    const auto [body, blocks] = ObstacleAt(hit);
    if (!body) continue;
    bodies.push_back({body, hit.distance});
    if (blocks) wall = &hit;
  }

  // Which of these bodies does it touch?
  step.blocked = wall;
  if (mBullet->CritThrough) {
    TouchAll(step, bodies, direction);
  } else {
    const auto isBehindWall = [wall](const BodyAhead& ahead) { return wall && ahead.distance > wall->distance; };
    std::erase_if(bodies, isBehindWall);
    TouchUntilStopped(step, bodies, direction);
  }

  const BulletState& data = mBullet->DataMgr();
  const bool canBounce = mBullet->WeaponCfg->iReboundWall >= 1 && data._ReboundWallCnt < data._ReboundWallCntMax;
  if (wall && canBounce) {
    const TSVector moved = step.way.Normalized();  // zero if the bullet is already at the wall
    step.reflectDir = Reflect(*wall, moved != TSVector::zero ? moved : direction, mBullet->Position() + step.way);
  }
  return step;
}

// Each hit will decide whether the bullet flies on.
void BulletMover::TouchAll(Step& step, const std::vector<BodyAhead>& bodies, TSVector direction) {
  for (const auto& [body, distance] : bodies) step.contacts.push_back({Ref<BaseEntity>(body), direction * distance});
  std::ranges::stable_sort(step.contacts, {}, [](const Contact& contact) { return contact.way.Length(); });
}

// The bullet touches all bodies up to the first one through which it doesn't fly. That one ends the step.
void BulletMover::TouchUntilStopped(Step& step, const std::vector<BodyAhead>& bodies, TSVector direction) {
  for (const auto& [body, distance] : bodies) {  // the farthest first
    auto* const living = dynamic_cast<Entity*>(body);
    const bool fliesThrough = living && mBullet->ThroughEntity;
    if (fliesThrough) nextTargetsInside.push_back(Ref<Entity>(living));
    if (distance >= step.way.Length()) continue;
    if (!fliesThrough) {
      step.contacts.clear();  // those behind this body
      step.way = direction * distance;
      mBullet->EndTargetNotEntity = body;
    }
    step.contacts.push_back({.body = Ref<BaseEntity>(body)});
  }
  std::ranges::reverse(step.contacts);  // now the nearest is the first
}

// For bullets that aren't moved by rays: shortens a step if it would jump over a body.
FP BulletMover::ClampToNextBody(TSVector direction, FP distance) const {
  if (!mBullet->Body() || mBullet->IsInProtecting) return distance;
  // A step that is hardly longer than the bullet is wide can't jump over a body.
  const auto* const capsule = dynamic_cast<const CustomTSCapsuleCollider*>(mBullet->Body()->Collider());
  const FP safeDistance = capsule ? capsule->Radius() * 2.2_fp : 1.1_fp;
  if (distance <= safeDistance) return distance;
  const CustomPhysicsWorldManager& physics = WorldMgr::Get()->PhysicsMgr();
  const TSVector place = mBullet->Position();
  if (physics.IsNothingNear(place, place + direction * distance, RayLayers())) return distance;
  const auto hits = physics.RaycastAll(place, direction.Normalized(), distance, RayLayers(), mBullet);
  for (const auto& hit : hits) {  // the nearest first
    const BaseEntity* const body = ObstacleAt(hit).body;
    const bool isTouched = hit.distance <= 0;  // already before this step
    if (!body || isTouched || (!mBullet->HitWall() && !dynamic_cast<const Entity*>(body))) continue;
    constexpr FP overlap = 0.1_fp;  // the bullet goes this far into the body, so that they touch
    return Min(hit.distance + overlap, distance);
  }
  return distance;
}

// --- targets through which it flies

// Calls OnThroughEntity() for those that the bullet has left since the last frame.
void BulletMover::NoticeLeftTargets() {
  const auto inside = std::exchange(nextTargetsInside, {});
  const auto contains = [](const auto& list, const Ref<Entity>& target) {
    return std::ranges::find(list, target) != list.end();
  };
  const auto before = targetsInside;
  for (const auto& target : before) {
    if (target->IsDead() || contains(inside, target)) continue;
    mBullet->OnThroughEntity(*target);
    std::erase(targetsInside, target);
  }
  for (const auto& target : inside) {
    if (target->IsDead()) continue;
    if (!contains(targetsInside, target)) {
      targetsInside.push_back(target);
    } else if (mBullet->ThroughEntity && mBullet->TraceTarget && mBullet->TraceTarget != mBullet->EntityOwn) {
      // The bullet turns no more to the target that it flies through.
      std::erase(mBullet->TraceTargetList, mBullet->TraceTarget);
      mBullet->TraceTarget = nullptr;
    }
  }
}

// The bullet may hurt a target again after it has left it.
void BulletMover::ForgetLeftTargets(const Step& step) {
  std::erase_if(hurtTargets, [&](const Weak<Entity>& target) {
    const auto isTarget = [&](const auto& body) { return body.Get() == target.Get(); };
    return std::ranges::none_of(step.contacts, isTarget, &Contact::body) &&
           std::ranges::none_of(targetsInside, isTarget);
  });
}

// --- hits

// Returns whether the step counts for the bullet's range. It doesn't if a wall ends or turns the flight, or if the
// bullet has ended because a hit wasn't critical.
bool BulletMover::ApplyHits(Step& step, FP wholeLength) {
  for (const Contact& contact : step.contacts) {
    const HitResult result = OnHit(contact, step);
    if (result != HitResult::FliesOn) return result == HitResult::IsThrownBack;
  }
  MoveIfPerHit(step, mBullet->moveDir * wholeLength);  // nothing has stopped the bullet
  const bool hasHit = !step.contacts.empty();
  if (hasHit && mBullet->ThroughEntity) return true;
  if (step.blocked) {
    BounceOrEnd();
    return false;
  }
  if (hasHit && !mBullet->CritThrough) mBullet->CallReachWall(false);  // it ends at its target
  return true;
}

// Moves a bullet that flies only through critically hit targets. Other bullets have made their whole step already.
void BulletMover::MoveIfPerHit(const Step& step, TSVector way) {
  if (step.movesPerHit) mBullet->SetPosition(step.start + way);
}

BulletMover::HitResult BulletMover::OnHit(const Contact& contact, Step& step) {
  BaseEntity& body = *contact.body;
  if (auto* const target = dynamic_cast<IAttackable*>(&body)) return OnHitEnemy(*target, contact, step);
  if (auto* const box = dynamic_cast<BreakableBox*>(&body)) {
    box->BeHitted(1);  // counts as one hit
    return HitResult::FliesOn;
  }
  return body.ReboundBullet ? OnHitShield(body, contact.way, step) : OnHitWall(contact, step);
}

// Hurts a living target once. The same bullet can hurt it again after it has left it and has hit another target, or
// when it comes back to its owner. Other things, such as the shield of a boss, are hurt in each frame.
BulletMover::HitResult BulletMover::OnHitEnemy(IAttackable& target, const Contact& contact, const Step& step) {
  const Ref<Entity> living(dynamic_cast<Entity*>(contact.body.Get()));
  BulletState& data = mBullet->DataMgr();
  const auto attack = data.RunningAtkData;  // null: the bullet hurts nobody
  bool endsHere = false;
  if (attack) {
    data.TargHitData = attack->GetAttackStruct();
    const bool isHurt = std::ranges::find(hurtTargets, Weak<Entity>(living)) != hurtTargets.end();
    if (living && (isHurt || living.Get() == mBullet->EndTarget.Get())) return HitResult::FliesOn;
    const auto record = std::make_shared<CAttackBulletData>();
    record->weaponCfg = mBullet->WeaponCfg;
    record->bulletObj = Ref<BulletBaseEntity>(mBullet);
    WorldMgr::Get()->SendHit_Bullet(&target, mBullet->EntityOwn.Get(), data.TargHitData.attack_Before, record);
    endsHere = record->endsBullet;
    if (living) {
      mBullet->EndTarget = living;
      hurtTargets.push_back(living);
      attack->AddDebuffsToTarget(*living);
    }
  }
  MoveIfPerHit(step, contact.way);
  if (living && attack) {
    living->PlayHittedEffect(mBullet->Position(), mBullet->transform->GetRotation(), attack->HitEffectID,
                             mBullet->ShowMgr().HitEffectScale);
  }
  if (living) std::erase(mBullet->TraceTargetList, Weak<Entity>(living));
  return endsHere ? HitResult::IsStopped : HitResult::FliesOn;
}

BulletMover::HitResult BulletMover::OnHitWall(const Contact& wall, const Step& step) {
  if (!step.blocked) return HitResult::FliesOn;
  MoveIfPerHit(step, wall.way);
  if (step.reflectDir != TSVector::zero) {
    mBullet->SetPosition(mBullet->Position() + step.reflectDir * offTheWall);
  } else {  // it ends at the wall, and not at a target that it has flown through
    mBullet->EndTarget = nullptr;
    mBullet->EndTargetNotEntity = wall.body;
  }
  BounceOrEnd();
  return HitResult::IsStopped;
}
