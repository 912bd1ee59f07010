#include "battle/bullet/ballistic_kinds.h"

#include <algorithm>
#include <ranges>

#include "battle/bullet/bullet_data.h"
#include "battle/entity/entity.h"
#include "battle/objects/boxes.h"
#include "battle/skill/area_effects.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/world_mgr.h"
#include "config/tables/bullets.h"
#include "shell/app/layers.h"

// --- what the rays of a step find

uint32_t CBulletMoveMgr::FilterMask() const {
  uint32_t mask = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone, CLayerMgr::Hide, CLayerMgr::BulletResist);
  const Entity* const owner = mBullet->EntityOwn.Get();
  if (!owner || owner->TypeEntity == ETypeEntity::Hero) mask |= LayerMask(CLayerMgr::Monster);
  // This includes a hero's helpers: the rays of their bullets find no monsters.
  if (!owner || owner->TypeEntity != ETypeEntity::Hero) mask |= LayerMask(CLayerMgr::Player);
  return mask;
}

// Whether the bullet hits the body that a ray has found: a target, a crate, a wall or a shield.
CBulletMoveMgr::Obstacle CBulletMoveMgr::TrigTestOne(const CustomTSRaycastHit& hit) const {
  BaseEntity* const b = hit.gameObject->Entity();
  if (!b) return {};
  Entity* const owner = mBullet->EntityOwn.Get();
  const bool friendly = WorldMgr::IsSameTeam(owner, b);
  if (dynamic_cast<Entity*>(b) && !friendly) return {b, false};
  if (dynamic_cast<CRoomObjGoodEntity10300*>(b)) return {b, true};
  const int layer = hit.gameObject->Layer();
  if (layer == CLayerMgr::BulletResist) return {b, HitWall};
  if (!HitWall) return {};
  const bool wall = layer == CLayerMgr::MapOutWall || layer == CLayerMgr::Stone;
  if (!wall && (!b->ForceResistBullet || friendly)) return {};
  const auto* const effect = b->ForceResistBullet ? dynamic_cast<EffectEntity*>(b) : nullptr;
  const bool own = effect && effect->Caller.Get() == owner;
  const int bulletLayer = mBullet->GoLogic ? mBullet->GoLogic->Layer() : CLayerMgr::Bullet;
  if (!CustomLayerCollisionMatrix::StopEachOther(bulletLayer, layer) && (!b->ForceResistBullet || own || friendly)) {
    return {};
  }
  return {b, true};
}

FP CBulletMoveMgr::ClampToNextBody(FP distance) const {
  if (!mBullet->GoLogic || mBullet->IsInProtecting) return distance;
  const auto* const capsule = mBullet->GoLogic->GetComponent<CustomTSCapsuleCollider>();
  const FP slow = capsule ? capsule->Radius() * 2.2_fp : 1.1_fp;  // about its own width in a frame: it can't jump over
  if (distance <= slow) return distance;
  const TSVector way = _VecMove.Normalized();
  for (const auto& hit :
       WorldMgr::Get()->PhysicsMgr().RaycastAll(mBullet->Position(), way, distance, FilterMask(), mBullet)) {
    const BaseEntity* const body = TrigTestOne(hit).body;
    if (hit.distance <= 0 || !body || (!mBullet->HitWall() && !dynamic_cast<const Entity*>(body))) continue;
    constexpr FP inside = 0.1_fp;  // into the body, so that they touch
    return Min(hit.distance + inside, distance);
  }
  return distance;
}

// Casts the rays of a step. The nearest body ends the step, unless the bullet can fly through it.
CBulletMoveMgr::Step CBulletMoveMgr::TrigTest(TSVector originDelta) {
  Step step{.start = mBullet->Position(),
            .delta = originDelta,
            .movesPerHit = mBullet->CritThrough && !mBullet->ThroughEntity};
  if (mBullet->IsInProtecting) return step;
  const TSVector way = originDelta.Normalized();
  TSVector start = mBullet->Position();
  if (mBullet->GoLogic) {
    if (const auto* const capsule = mBullet->GoLogic->GetComponent<CustomTSCapsuleCollider>()) {
      start += capsule->ScaledCenter() + way * capsule->Radius();
    }
  }
  auto hits = WorldMgr::Get()->PhysicsMgr().RaycastAll(start, way, originDelta.Length(), FilterMask(), mBullet);
  std::reverse(hits.begin(), hits.end());  // the nearest comes last, and overwrites what the others have set
  FP nearest = originDelta.Length();
  BaseEntity* lastBody = nullptr;
  const CustomTSRaycastHit* wallHit = nullptr;
  for (const auto& hit : hits) {
    const auto [body, blocks] = TrigTestOne(hit);
    if (!body) continue;
    const TSVector delta = way * hit.distance;
    auto* const living = dynamic_cast<Entity*>(body);
    const bool through = living && mBullet->ThroughEntity;
    if (hit.distance < nearest) {
      if (!through && !mBullet->CritThrough) {
        nearest = hit.distance;
        step.delta = delta;
        step.blocked = step.blocked || blocks;
        mBullet->EndTargetNotEntity = body;
      }
      lastBody = body;
    }
    if (mBullet->CritThrough) {
      step.hits.push_back({Ref<BaseEntity>(body), delta});
    } else if (through) {
      tmpThroughCheckList.push_back(Ref<Entity>(living));
    }
    if (blocks) {
      wallHit = &hit;
      step.blocked = true;
    }
  }
  if (lastBody && !mBullet->CritThrough) step.hits.push_back({Ref<BaseEntity>(lastBody), step.delta});
  std::ranges::stable_sort(step.hits, {}, [](const BulletTrigData& hit) { return hit.MoveDelta.Length(); });
  const CBulletDataMgr& data = mBullet->DataMgr();
  if (wallHit && mBullet->WeaponCfg->iReboundWall >= 1 && data._ReboundWallCnt < data._ReboundWallCntMax) {
    const TSVector moved = step.delta.Normalized();  // zero if the bullet is already at the wall
    step.reflectDir = Reflect(*wallHit, moved != TSVector::zero ? moved : way, mBullet->Position() + step.delta);
  }
  return step;
}

// For bullets that fly through targets: compares the targets in this step with those before. OnThroughEntity() comes
// when the bullet leaves a target.
void CBulletMoveMgr::CheckThroughWall() {
  const auto inside = std::exchange(tmpThroughCheckList, {});
  const auto contains = [](const auto& list, const Ref<Entity>& e) { return std::ranges::find(list, e) != list.end(); };
  const auto before = throughCheckList;
  for (const auto& e : before) {
    if (e->IsDead() || contains(inside, e)) continue;
    mBullet->OnThroughEntity(*e);
    std::erase(throughCheckList, e);
  }
  for (const auto& e : inside) {
    if (e->IsDead()) continue;
    if (!contains(throughCheckList, e)) {
      throughCheckList.push_back(e);
    } else if (mBullet->ThroughEntity && mBullet->TraceTarget && mBullet->TraceTarget != mBullet->EntityOwn) {
      std::erase(mBullet->TraceTargetList, mBullet->TraceTarget);
      mBullet->TraceTarget = nullptr;
    }
  }
}

// --- flight by rays

void CBulletMoveMgr::TickRaycast() {
  if (mBullet->needDel || mBullet->IsDeleate()) return;
  TickTraceTarget();
  if (!BMoveable) return;
  _CastCurDis = _FrameDist();
  TickReturn(_CastCurDis);
  tmpThroughCheckList.clear();
  Step step = TrigTest(mBullet->moveDir * _CastCurDis);
  CheckThroughWall();
  if (!step.movesPerHit) mBullet->SetPosition(step.start + step.delta);
  if (step.reflectDir != TSVector::zero) {
    mBullet->SetPosition(mBullet->Position() + step.reflectDir * 0.05_fpf);  // off the wall
    mBullet->ReboundWall(step.reflectDir);
  }
  std::erase_if(hurtTargets, [&](const Weak<Entity>& e) {  // targets that it has left: see OnHitEnemy()
    const auto isHim = [&](const auto& body) { return body.Get() == e.Get(); };
    return std::ranges::none_of(step.hits, isHim, &BulletTrigData::HitTarget) &&
           std::ranges::none_of(throughCheckList, isHim);
  });
  if (!ApplyHits(step)) return;
  CurDis += _CastCurDis;
  if (!mBullet->IgnoreDistanceDestroy && CurDis >= Dist()) mBullet->CallOverDis();
}

// False: the flight has ended, or a wall is in the way. Then this step doesn't count for the range.
bool CBulletMoveMgr::ApplyHits(Step& step) {
  for (const BulletTrigData& hit : step.hits) {
    const HitResult course = OnHit(hit, step);
    if (course != HitResult::Continue) return course == HitResult::Reverse;
  }
  MoveIfPerHit(step, step.hits.empty() ? step.delta : mBullet->moveDir * _CastCurDis);
  if (!step.hits.empty() && (mBullet->ThroughEntity || mBullet->IsInProtecting)) return true;  // flies on
  if (step.blocked)
    CallReachWall();  // bounces or ends
  else if (!step.hits.empty() && !mBullet->CritThrough)
    mBullet->CallReachWall(false);  // without a wall: the bullet ends at what it has hit
  return !step.blocked;
}

void CBulletMoveMgr::MoveIfPerHit(const Step& step, TSVector delta) {
  if (step.movesPerHit) mBullet->SetPosition(step.start + delta);
}

CBulletMoveMgr::HitResult CBulletMoveMgr::OnHit(const BulletTrigData& hit, Step& step) {
  BaseEntity& body = *hit.HitTarget;
  if (auto* const target = dynamic_cast<IAttackable*>(&body)) return OnHitEnemy(*target, hit, step);
  if (auto* const crate = dynamic_cast<CRoomObjGoodEntity10300*>(&body)) {
    crate->BeHitted(1);
    return HitResult::Continue;
  }
  return body.ReboundBullet ? OnHitShield(body, hit.MoveDelta, step) : OnHitWall(hit.MoveDelta, step);
}

// Hurts an enemy once. He is hurt again only after the bullet has left him and has hit another enemy, or when it
// turns back to its owner.
// Other things, such as boxes, are hurt in each frame.
CBulletMoveMgr::HitResult CBulletMoveMgr::OnHitEnemy(IAttackable& target, const BulletTrigData& hit, const Step& step) {
  const Ref<Entity> living(dynamic_cast<Entity*>(hit.HitTarget.Get()));
  CBulletDataMgr& data = mBullet->DataMgr();
  const auto snapshot = data.RunningAtkData;
  bool ends = false;
  if (snapshot) {
    data.TargHitData = snapshot->GetAttackStruct();
    const bool hurt = std::ranges::find(hurtTargets, Weak<Entity>(living)) != hurtTargets.end();
    if (living && (hurt || living.Get() == mBullet->EndTarget.Get())) return HitResult::Continue;
    const auto record = std::make_shared<CAttackBulletData>();
    record->weaponCfg = mBullet->WeaponCfg;
    record->bulletObj = Ref<BulletBaseEntity>(mBullet);
    WorldMgr::Get()->SendHit_Bullet(&target, mBullet->EntityOwn.Get(), data.TargHitData.attack_Before, record);
    ends = record->endsBullet;
    if (living) {
      mBullet->EndTarget = living;
      hurtTargets.push_back(living);
      snapshot->AddDebuffsToTarget(*living);
    }
  }
  MoveIfPerHit(step, hit.MoveDelta);
  if (living) {
    living->PlayHittedEffect(mBullet->Position(), mBullet->transform->GetRotation(),
                             snapshot ? snapshot->HitEffectID : 0, mBullet->ShowMgr().HitEffectScale);
    std::erase(mBullet->TraceTargetList, Weak<Entity>(living));
  }
  return ends ? HitResult::Stop : HitResult::Continue;
}

CBulletMoveMgr::HitResult CBulletMoveMgr::OnHitWall(TSVector delta, const Step& step) {
  if (!step.blocked) return HitResult::Continue;
  MoveIfPerHit(step, delta);
  if (step.reflectDir != TSVector::zero) mBullet->SetPosition(mBullet->Position() + step.reflectDir * 0.05_fpf);
  CallReachWall();
  return HitResult::Stop;
}

// Turns the bullet to its target, if it has one.
void CBulletMoveMgr::TickTraceTarget() {
  auto& targets = mBullet->TraceTargetList;
  Entity* const owner = mBullet->EntityOwn.Get();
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
  const auto found = std::ranges::find_if(targets, [](const Weak<Entity>& t) { return !IsDeadOrRemoved(t.Get()); });
  if (found == targets.end()) return targets.clear();
  const Entity& target = **found;
  TSVector delta = target.Position() - mBullet->Position();
  if (delta.Length() > 0.5_fpf) {
    const TSVector way = delta.Normalized();
    _Angle = MathUtils::getAngle(way);
    if (target.Position().y > 0) DestY = way.y * mBullet->MoveSpd * LogicFrameDeltaFP;  // it is in the air
    _UpdateMoveDir();
  }
  if (target.Position().y <= 0) delta.y = 0;
  if (delta.Length() < 1 && &target == owner) mBullet->SetIsDeleate(true);  // it has come back to its owner
}
