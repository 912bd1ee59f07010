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

// --- what the rays of a step find

uint32_t BulletMover::FilterMask() const {
  uint32_t mask = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone, CLayerMgr::Hide, CLayerMgr::BulletResist);
  const Entity* const owner = mBullet->EntityOwn.Get();
  if (!owner || owner->TypeEntity == ETypeEntity::Hero) mask |= LayerMask(CLayerMgr::Monster);
  // So the rays of a hero's helpers find no monsters.
  if (!owner || owner->TypeEntity != ETypeEntity::Hero) mask |= LayerMask(CLayerMgr::Player);
  return mask;
}

// Whether the bullet hits the body that a ray has found: a target, a box, a wall or a shield.
BulletMover::Obstacle BulletMover::TrigTestOne(const CustomTSRaycastHit& hit) const {
  constexpr Obstacle nothing;
  BaseEntity* const body = hit.gameObject->Entity();
  if (!body) return nothing;
  const bool isFriend = WorldMgr::IsSameTeam(mBullet->EntityOwn.Get(), body);
  if (dynamic_cast<Entity*>(body) && !isFriend) return {body, false};
  if (dynamic_cast<BreakableBox*>(body)) return {body, true};  // a box
  const int layer = hit.gameObject->Layer();
  if (layer == CLayerMgr::BulletResist) return {body, HitWall};  // the shield of a boss
  if (!HitWall) return nothing;
  const int bulletLayer = mBullet->Body() ? mBullet->Body()->Layer() : CLayerMgr::Bullet;
  const bool isWall = layer == CLayerMgr::MapOutWall || layer == CLayerMgr::Stone;
  const bool stops = (isWall && CustomLayerCollisionMatrix::StopEachOther(bulletLayer, layer)) ||
                     (body->ForceResistBullet && !isFriend);
  return stops ? Obstacle{body, true} : nothing;
}

FP BulletMover::ClampToNextBody(FP distance) const {
  if (!mBullet->Body() || mBullet->IsInProtecting) return distance;
  // A step that is hardly longer than the bullet is wide can't jump over a body.
  const auto* const capsule = mBullet->Body()->GetComponent<CustomTSCapsuleCollider>();
  const FP safeDistance = capsule ? capsule->Radius() * 2.2_fp : 1.1_fp;
  if (distance <= safeDistance) return distance;
  const auto hits = WorldMgr::Get()->PhysicsMgr().RaycastAll(mBullet->Position(), _VecMove.Normalized(), distance,
                                                             FilterMask(), mBullet);
  for (const auto& hit : hits) {  // the nearest first
    const BaseEntity* const body = TrigTestOne(hit).body;
    const bool isTouched = hit.distance <= 0;  // already before this step
    if (!body || isTouched || (!mBullet->HitWall() && !dynamic_cast<const Entity*>(body))) continue;
    constexpr FP overlap = 0.1_fp;  // the bullet goes this far into the body, so that they touch
    return Min(hit.distance + overlap, distance);
  }
  return distance;
}

// Casts the rays of a step. The nearest body ends the step, unless the bullet can fly through it.
BulletMover::Step BulletMover::TrigTest(TSVector originDelta) {
  Step step{.start = mBullet->Position(),
            .delta = originDelta,
            .movesPerHit = mBullet->CritThrough && !mBullet->ThroughEntity};
  if (mBullet->IsInProtecting) return step;
  const TSVector direction = originDelta.Normalized();
  TSVector rayStart = mBullet->Position();
  if (mBullet->Body()) {
    if (const auto* const capsule = mBullet->Body()->GetComponent<CustomTSCapsuleCollider>()) {
      rayStart += capsule->ScaledCenter() + direction * capsule->Radius();  // the front of the bullet
    }
  }
  auto hits =
      WorldMgr::Get()->PhysicsMgr().RaycastAll(rayStart, direction, originDelta.Length(), FilterMask(), mBullet);
  std::reverse(hits.begin(), hits.end());  // the nearest comes last, and overwrites what the others have set

  FP nearest = originDelta.Length();  // the distance of the nearest body that stops the bullet
  BaseEntity* nearestBody = nullptr;
  const CustomTSRaycastHit* wallHit = nullptr;
  for (const auto& hit : hits) {
    const auto [body, blocks] = TrigTestOne(hit);
    if (!body) continue;
    if (blocks) {
      wallHit = &hit;
      step.blocked = true;
    }
    const TSVector delta = direction * hit.distance;
    if (mBullet->CritThrough) {  // each hit decides whether the bullet flies on
      step.hits.push_back({Ref<BaseEntity>(body), delta});
      continue;
    }
    auto* const living = dynamic_cast<Entity*>(body);
    const bool fliesThrough = living && mBullet->ThroughEntity;
    if (fliesThrough) tmpThroughCheckList.push_back(Ref<Entity>(living));
    if (hit.distance >= nearest) continue;
    nearestBody = body;
    if (fliesThrough) continue;
    nearest = hit.distance;
    step.delta = delta;
    mBullet->EndTargetNotEntity = body;
  }
  if (nearestBody) step.hits.push_back({Ref<BaseEntity>(nearestBody), step.delta});
  std::ranges::stable_sort(step.hits, {}, [](const BulletContact& hit) { return hit.MoveDelta.Length(); });

  const BulletState& data = mBullet->DataMgr();
  const bool canBounce = mBullet->WeaponCfg->iReboundWall >= 1 && data._ReboundWallCnt < data._ReboundWallCntMax;
  if (wallHit && canBounce) {
    const TSVector moved = step.delta.Normalized();  // zero if the bullet is already at the wall
    step.reflectDir = Reflect(*wallHit, moved != TSVector::zero ? moved : direction, mBullet->Position() + step.delta);
  }
  return step;
}

// Calls OnThroughEntity() for the targets that the bullet has left since the last frame.
void BulletMover::CheckThroughWall() {
  const auto inside = std::exchange(tmpThroughCheckList, {});  // in this frame
  const auto contains = [](const auto& list, const Ref<Entity>& target) {
    return std::ranges::find(list, target) != list.end();
  };
  const auto before = throughCheckList;
  for (const auto& target : before) {
    if (target->IsDead() || contains(inside, target)) continue;
    mBullet->OnThroughEntity(*target);  // the bullet has left it
    std::erase(throughCheckList, target);
  }
  for (const auto& target : inside) {
    if (target->IsDead()) continue;
    if (!contains(throughCheckList, target)) {
      throughCheckList.push_back(target);
    } else if (mBullet->ThroughEntity && mBullet->TraceTarget && mBullet->TraceTarget != mBullet->EntityOwn) {
      // The bullet turns no more to the target that it flies through.
      std::erase(mBullet->TraceTargetList, mBullet->TraceTarget);
      mBullet->TraceTarget = nullptr;
    }
  }
}

// --- flight by rays

void BulletMover::TickRaycast() {
  if (mBullet->needDel || mBullet->IsRemoved()) return;
  TickTraceTarget();
  _CastCurDis = _FrameDist();
  TickReturn(_CastCurDis);

  // What is on the way?
  tmpThroughCheckList.clear();
  Step step = TrigTest(mBullet->moveDir * _CastCurDis);
  CheckThroughWall();

  // Move up to there, and bounce off a wall.
  if (!step.movesPerHit) mBullet->SetPosition(step.start + step.delta);
  if (step.reflectDir != TSVector::zero) {
    mBullet->SetPosition(mBullet->Position() + step.reflectDir * offTheWall);
    mBullet->ReboundWall(step.reflectDir);
  }

  // Hurt the targets.
  ForgetLeftTargets(step);
  const bool countsForRange = ApplyHits(step);
  if (!countsForRange) return;
  CurDis += _CastCurDis;
  if (!mBullet->IgnoreDistanceDestroy && CurDis >= Dist()) mBullet->CallOverDis();
}

// The bullet may hurt a target again after it has left it.
void BulletMover::ForgetLeftTargets(const Step& step) {
  std::erase_if(hurtTargets, [&](const Weak<Entity>& target) {
    const auto isTarget = [&](const auto& body) { return body.Get() == target.Get(); };
    return std::ranges::none_of(step.hits, isTarget, &BulletContact::HitTarget) &&
           std::ranges::none_of(throughCheckList, isTarget);
  });
}

// Returns whether the step counts for the bullet's range. It doesn't if a wall ends or turns the flight, or if the
// bullet has ended because a hit wasn't critical.
bool BulletMover::ApplyHits(Step& step) {
  for (const BulletContact& hit : step.hits) {
    const HitResult result = OnHit(hit, step);
    if (result != HitResult::Continue) return result == HitResult::Reverse;
  }
  MoveIfPerHit(step, mBullet->moveDir * _CastCurDis);  // the whole step: nothing has stopped the bullet
  const bool hasHit = !step.hits.empty();
  if (hasHit && mBullet->ThroughEntity) return true;
  if (step.blocked) {
    CallReachWall();  // the mover's: the bullet bounces or ends
    return false;
  }
  if (hasHit && !mBullet->CritThrough) mBullet->CallReachWall(false);  // it ends at its target
  return true;
}

// Moves a bullet that flies only through critically hit targets. Other bullets have made their whole step already.
void BulletMover::MoveIfPerHit(const Step& step, TSVector delta) {
  if (step.movesPerHit) mBullet->SetPosition(step.start + delta);
}

BulletMover::HitResult BulletMover::OnHit(const BulletContact& hit, Step& step) {
  BaseEntity& body = *hit.HitTarget;
  if (auto* const target = dynamic_cast<IAttackable*>(&body)) return OnHitEnemy(*target, hit, step);
  if (auto* const box = dynamic_cast<BreakableBox*>(&body)) {
    box->BeHitted(1);
    return HitResult::Continue;
  }
  return body.ReboundBullet ? OnHitShield(body, hit.MoveDelta, step) : OnHitWall(hit.MoveDelta, step);
}

// Hurts a living target once. The same bullet can hurt it again after it has left it and has hit another target, or
// when it comes back to its owner. Other things, such as the shield of a boss, are hurt in each frame.
BulletMover::HitResult BulletMover::OnHitEnemy(IAttackable& target, const BulletContact& hit, const Step& step) {
  const Ref<Entity> living(dynamic_cast<Entity*>(hit.HitTarget.Get()));
  BulletState& data = mBullet->DataMgr();
  const auto attack = data.RunningAtkData;  // null: the bullet hurts nobody
  bool endsHere = false;
  if (attack) {
    data.TargHitData = attack->GetAttackStruct();
    const bool isHurt = std::ranges::find(hurtTargets, Weak<Entity>(living)) != hurtTargets.end();
    if (living && (isHurt || living.Get() == mBullet->EndTarget.Get())) return HitResult::Continue;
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
  MoveIfPerHit(step, hit.MoveDelta);
  if (living && attack) {
    living->PlayHittedEffect(mBullet->Position(), mBullet->transform->GetRotation(), attack->HitEffectID,
                             mBullet->ShowMgr().HitEffectScale);
  }
  if (living) std::erase(mBullet->TraceTargetList, Weak<Entity>(living));
  return endsHere ? HitResult::Stop : HitResult::Continue;
}

BulletMover::HitResult BulletMover::OnHitWall(TSVector delta, const Step& step) {
  if (!step.blocked) return HitResult::Continue;
  MoveIfPerHit(step, delta);
  if (step.reflectDir != TSVector::zero) mBullet->SetPosition(mBullet->Position() + step.reflectDir * offTheWall);
  CallReachWall();
  return HitResult::Stop;
}

void BulletMover::TickTraceTarget() {
  auto& targets = mBullet->TraceTargetList;
  Entity* const owner = mBullet->EntityOwn.Get();

  // Some bullets fly straight on for a while, and only then get a target.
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

  // Turn to the first target that is still there.
  const auto found = std::ranges::find_if(targets, [](const Weak<Entity>& t) { return !IsDeadOrRemoved(t.Get()); });
  if (found == targets.end()) return targets.clear();
  const Entity& target = **found;
  const bool isInAir = target.Position().y > 0;
  TSVector delta = target.Position() - mBullet->Position();
  if (delta.Length() > 0.5_fpf) {
    const TSVector direction = delta.Normalized();
    _Angle = MathUtils::getAngle(direction);
    if (isInAir) DestY = direction.y * mBullet->MoveSpd * LogicFrameDeltaFP;
    _UpdateMoveDir();
  }

  // A bullet that comes back ends at its owner.
  if (!isInAir) delta.y = 0;
  if (&target == owner && delta.Length() < 1) mBullet->RemoveFromWorld();
}
