/*
 * Holds bullets that hurt repeatedly, and they differ mainly in who keeps the time. The first
 * leaves the timing and hurting to an effect entity, which it creates at its start, moves along
 * and removes at its end. The path bullet keeps one time for all its targets, while the touch
 * bullet and the zone keep one for each target ID, checked as collisions go on. The saw adds up
 * frame time once it has hit. The start times and intervals are set in OnInitialize() or
 * CallAwake(), so these have to run before ticks and collisions.
 */
#include "battle/bullet/interval_hurts.h"

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/skill/area_effects.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/constants.h"
#include "config/tables/effects.h"
#include "core/log/diagnostic.h"
#include "shell/app/layers.h"

// --- an area that flies along

int AreaCarryingBullet::GetTargetMask() const { return EffectEntity::Friends; }

// The first rule that fits wins: 0.1 s if the owner is no hero, then a custom interval other than
// 0, then the cooldown of his current weapon, and 1 s without a weapon component.
FP AreaCarryingBullet::SecondsBetweenHits() const {
  const auto* const player = dynamic_cast<const Player*>(EntityOwn.Get());
  if (!player) return 0.1_fpf;
  if (const FP custom = CustomHurtInterval(); custom != 0) return custom;
  const auto& weapons = player->WeaponComp;  // null: the hero has been removed
  return weapons ? weapons->GetCD(weapons->GetCurWeaponData().Get()) : FP(1);
}

// Without a row for the effect, area stays null. The bullet then flies on without it, so the other
// methods check area first.
void AreaCarryingBullet::OnInitialize() {
  BulletBaseEntity::OnInitialize();
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(FxID());
  if (!fx) return Diagnostic::Error("bullet {0} has no effect {1}", IDType, FxID());
  const EffectShapeData shape(*fx);
  const bool isSector = shape.shapeType == ShapeType::SECTOR;
  // A sector begins with these few degrees, which hardly turn it. Then FrameTick() gives it the bullet's rotation.
  const TSVector turn = transform->Forward() * shape.height + transform->Right() * shape.width;
  // The interval is worked out once, here. If the hero's weapon or attack speed changes later,
  // this area keeps its old interval.
  const IntervalCheckData interval{.Enable = true, .Interval = SecondsBetweenHits()};
  area = WorldMgr::Get()->CreateEffect(
      {.pos = Position(),
       .center = shape.center,
       .size = isSector ? TSVector{shape.radius, shape.angle, 0} : TSVector{shape.width, shape.height, shape.radius},
       .rot = isSector ? Rotation::Euler(turn.x, turn.y, turn.z) : Rotation::identity,
       .effPath = std::string(fx->sPath),
       .caller = EntityOwn.Get(),
       .shapeType = shape.shapeType,  // no followTarget: the effect would stay with the shooter, not with the bullet
       .intervalData = std::make_shared<IntervalCheckData>(interval),
       .buffs = std::make_shared<std::vector<int>>(BuffIDs()),
       .targetMask = GetTargetMask(),
       .debuffID = DebuffID(),
       .fxID = FxID(),
       .extraHurtMask = EffectEntity::Enemies,
       .firstHurtDelayMs = 200});
  if (!area || !EntityOwn) return;
  // Its view follows it at these speeds. The area itself is put onto the bullet in each frame.
  area->MoveSpd = EntityOwn->MoveSpd;
  area->RotateSpd = EntityOwn->RotateSpd;
}

// The base ticks first, so the area gets the place and rotation that the bullet has after this
// tick.
void AreaCarryingBullet::FrameTick() {
  BulletBaseEntity::FrameTick();
  if (!area) return;
  area->SetPosition(Position());
  area->transform->SetRotation(transform->GetRotation());
}

void AreaCarryingBullet::OnDispose() {
  BulletBaseEntity::OnDispose();
  // The member is emptied before the effect is removed, so nothing called during the removal finds
  // it here, and a second call does nothing.
  if (const auto effect = std::exchange(area, nullptr)) effect->RemoveFromWorld();
}

void AreaCarryingBullet::ReleaseRefs() {
  area = nullptr;
  BulletBaseEntity::ReleaseRefs();
}

// --- a path

static constexpr int pathSpeed = 10;  // m a second, whatever the bullet's row says

TSVector HurtingPathBullet::GetDirection() const { return (EntityOwn ? *EntityOwn->transform : *transform).Forward(); }

// A target 7 m away gives 7 + 3 = 10 m, so the path ends behind it.
FP HurtingPathBullet::GetMaxRange() const {
  constexpr int behindTarget = 3, withoutTarget = 10;
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  return target ? EntityOwn->Position().DistanceTo(target->Position()) + behindTarget : FP(withoutTarget);
}

// Direction and range are fixed here, so the path stays straight even if the owner turns. This
// also overwrites what SetDir() and SetMaxRange() set earlier: call them afterwards.
void HurtingPathBullet::CallAwake() {
  BulletBaseEntity::CallAwake();
  enableOverDistance = false;
  start = end = Position();
  direction = GetDirection();
  maxRange = GetMaxRange();
  lastHurt = mWorldMgr->CurTime();
  MoveSpd = pathSpeed;
}

void HurtingPathBullet::OnTick() {
  BulletBaseEntity::OnTick();
  if (hasStopped) {
    MoveSpd = 0;
    if (!HurtsAfterStop()) return;
  } else {
    // Here end is still the place after the previous step. With a range of 10, a bullet at 9.9
    // steps on. If that brings it to 10.2, the next tick sets hasStopped, moves it once more and
    // can still hurt.
    hasStopped = start.DistanceTo(end) > maxRange;  // it still makes this step
    end = Position() + direction * pathSpeed * LogicFrameDeltaFP;
    SetPosition(end);
  }
  // If nobody is near enough, lastHurt stays as it is, so each following tick tries again until
  // somebody is hurt.
  if (mWorldMgr->CurTime() > lastHurt + HurtInterval()) TrigHurts();
}

void HurtingPathBullet::TrigHurts() {
  // The interval isn't checked again in this loop, so one pass can hurt several players, though
  // the first one hurt already sets lastHurt.
  for (Player* const player : mWorldMgr->GetPlayers()) TriHurtEntity(*player);
}

bool HurtingPathBullet::TriHurtEntity(Entity& entity) {
  // Measured to the whole segment flown so far, not to the bullet. A target at exactly HurtRange()
  // isn't hurt.
  if (Distance_PointToSegmentInRange(entity.Position(), start, end) >= HurtRange()) return false;
  lastHurt = mWorldMgr->CurTime();
  TrigHurt(entity);
  return true;
}

// --- each hero who touches it

// Its box has a fixed size, whatever its row says.
void TouchIntervalBullet::OnBindPhysics(int id) {
  if (!OnBeforePhysics(id)) return;
  OnCreatePhxBox(id, {2.4_fpf, 0.8_fpf, 6});
  Body()->SetLayer(CLayerMgr::Bullet);
}

void TouchIntervalBullet::CallAwake() {
  BulletBaseEntity::CallAwake();
  bornAt = mWorldMgr->CurTime();
  enableCol = false;
}

void TouchIntervalBullet::OnTick() {
  BulletBaseEntity::OnTick();
  if (mWorldMgr->CurTime() > bornAt + enableTime) enableCol = true;
}

void TouchIntervalBullet::OnCustomCollisionStay(const CustomTSCollision& col) {
  const Ref<Entity> target(col.EntityAs<Entity>());
  if (!enableCol || !target || target == EntityOwn || WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) return;
  if (target->TypeEntity != ETypeEntity::Hero) return;
  constexpr int interval = 1;  // s. The first one begins with the bullet
  const FP now = mWorldMgr->CurTime();
  // A hero's first entry starts at the bullet's birth. If he first touches it after 0.4 s, he is
  // hurt once 1 s has passed; after 3 s, at once. The entry stays when he leaves, so stepping out
  // and in again doesn't shorten his interval.
  FP& lastHurt = lastHurts.try_emplace(target->ID, bornAt).first->second;
  if (now <= lastHurt + interval) return;
  lastHurt = now;
  TrigHurt(*target);
}

// --- around where it hit

void SawBullet::OnTick() {
  BulletBaseEntity::OnTick();
  const bool hasHit = DelayEntered;
  if (!hasHit || !EntityOwn) return;
  constexpr int radius = 2, interval = 1;
  timeSinceHurt += LogicFrameDeltaFP;
  if (timeSinceHurt < interval) return;
  // Subtracting keeps the remainder: 1.02 s leaves 0.02 s for the next round, so the hits don't
  // drift later.
  timeSinceHurt -= interval;
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), radius, nullptr)) {
    mWorldMgr->TrigBulletHurt(*EntityOwn, *target, {.HittedFxID = HitEffect()});
  }
}

// --- all that stay in it

void DamageZone::OnInitialize() { secondsBetweenHurts = CellDecimal(WeaponCfg->sAttackSpeed); }

// Makes the entry that OnCustomCollisionStay() needs: without it, a target that stays inside isn't
// hurt again.
void DamageZone::HurtOnCollision(IAttackable& target, const CustomTSCollision& col) {
  lastHurts[col.Entity()->ID] = mWorldMgr->CurTime();
  TrigHurt(target);
}

void DamageZone::OnCustomCollisionStay(const CustomTSCollision& col) {
  const Ref<BaseEntity> entity(col.Entity());
  auto* const target = dynamic_cast<IAttackable*>(entity.Get());
  if (!enableCol || !target) return;
  if (WorldMgr::IsSameTeam(EntityOwn.Get(), entity.Get())) return;  // a thrown-back bullet changes its side
  const auto lastHurt = lastHurts.find(entity->ID);
  // With an interval of 0.5 s, a target hurt at 2.0 is still spared at 2.5 and hurt in the first
  // call after that.
  if (lastHurt == lastHurts.end() || mWorldMgr->CurTime() - lastHurt->second <= secondsBetweenHurts) return;
  lastHurt->second = mWorldMgr->CurTime();
  TrigHurt(*target);
  // Targets that are no Entity are hurt as well, but don't decide whether the bullet ends.
  if (auto* const living = dynamic_cast<Entity*>(entity.Get())) EndOrFlyThrough(*living);
}

void DamageZone::OnCustomCollisionExit(const CustomTSCollision& col) {
  // Forgets the target, so the map holds no times of those who have left.
  if (const BaseEntity* const entity = col.Entity()) lastHurts.erase(entity->ID);
}

// First and repeated hits both come through here, so the choice between attack and debuff holds
// for both. The debuff branch doesn't use extraHurt.
void DamageZone::TrigHurt(IAttackable& target, int extraHurt) {
  if (WeaponCfg->iAttack >= 1) return BulletBaseEntity::TrigHurt(target, extraHurt);
  auto* const living = dynamic_cast<Entity*>(&target);
  mWorldMgr->SendBuff(living, EntityOwn.Get(), WeaponCfg->iDebuffID);
  if (living) PlayHitEffect(*living);
}
