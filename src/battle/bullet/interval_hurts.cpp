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

std::shared_ptr<IntervalCheckData> AreaCarryingBullet::HurtInterval() const {
  auto data = std::make_shared<IntervalCheckData>(IntervalCheckData{.Enable = true, .Interval = 0.1_fpf});
  const auto* const player = dynamic_cast<const Player*>(EntityOwn.Get());
  if (!player) return data;
  data->Interval = CustomHurtInterval();
  if (data->Interval != 0) return data;
  const CAttributeBase* const attribute = OwnerAttribute();
  const Ref<CarriedWeapon> weapon = CWeaponComp::CurWeaponOf(player);
  const FP hitsPerSecond = (attribute ? attribute->AttackSpeedPercent.Value() : FP(0)) +
                           (weapon ? player->WeaponComp->GetAttackSpeed(weapon.Get()) : FP(0));
  data->Interval = 1 / (hitsPerSecond > 0 ? hitsPerSecond : FP(1));
  return data;
}

void AreaCarryingBullet::OnInitialize() {
  BulletBaseEntity::OnInitialize();
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(FxID());
  if (!fx) return Diagnostic::Error("bullet {0} has no effect {1}", IDType, FxID());
  const EffectShapeData shape(*fx);
  const bool isSector = shape.shapeType == ShapeType::SECTOR;
  // A sector begins with these few degrees, which hardly turn it. Then FrameTick() gives it the bullet's rotation.
  const TSVector turn = transform->Forward() * shape.height + transform->Right() * shape.width;
  mEffectEntity = WorldMgr::Get()->CreateEffect(
      {.pos = Position(),
       .center = shape.center,
       .size = isSector ? TSVector{shape.radius, shape.angle, 0} : TSVector{shape.width, shape.height, shape.radius},
       .rot = isSector ? Rotation::Euler(turn.x, turn.y, turn.z) : Rotation::identity,
       .effPath = std::string(fx->sPath),
       .caller = EntityOwn.Get(),
       .shapeType = shape.shapeType,  // no followTarget: the effect would stay with the shooter, not with the bullet
       .intervalData = HurtInterval(),
       .buffs = std::make_shared<std::vector<int>>(BuffIDs()),
       .targetMask = GetTargetMask(),
       .debuffID = DebuffID(),
       .fxID = FxID(),
       .extraHurtMask = EffectEntity::Enemies,
       .firstHurtDelayMs = FirstHurtDelay()});
  if (!mEffectEntity || !EntityOwn) return;
  mEffectEntity->MoveSpd = EntityOwn->MoveSpd;
  mEffectEntity->RotateSpd = EntityOwn->RotateSpd;
}

void AreaCarryingBullet::FrameTick() {
  BulletBaseEntity::FrameTick();
  if (!mEffectEntity) return;
  mEffectEntity->SetPosition(Position());
  mEffectEntity->transform->SetRotation(transform->GetRotation());
}

void AreaCarryingBullet::OnDispose() {
  BulletBaseEntity::OnDispose();
  if (const auto effect = std::exchange(mEffectEntity, nullptr)) effect->RemoveFromWorld();
}

void AreaCarryingBullet::ReleaseRefs() {
  mEffectEntity = nullptr;
  BulletBaseEntity::ReleaseRefs();
}

// --- a path

TSVector HurtingPathBullet::GetDirection() const { return (EntityOwn ? *EntityOwn->transform : *transform).Forward(); }

FP HurtingPathBullet::GetMaxRange() const {
  constexpr int behindTarget = 3, withoutTarget = 10;
  const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr;
  return target ? EntityOwn->Position().DistanceTo(target->Position()) + behindTarget : FP(withoutTarget);
}

void HurtingPathBullet::CallAwake() {
  BulletBaseEntity::CallAwake();
  enableOverDistance = false;
  OriginPos = EndPos = Position();
  Direction = GetDirection();
  MaxRange = GetMaxRange();
  StartTime = mWorldMgr->CurTime();
  bIsOutOfRange = false;
  MoveSpd = Speed();
}

void HurtingPathBullet::OnTick() {
  BulletBaseEntity::OnTick();
  if (bIsOutOfRange) {
    MoveSpd = 0;
    if (!HurtsAfterStop()) return;
  } else {
    bIsOutOfRange = OriginPos.DistanceTo(EndPos) > MaxRange;
    EndPos = Position() + Direction * Speed() * LogicFrameDeltaFP;
    SetPosition(EndPos);
  }
  if (mWorldMgr->CurTime() > StartTime + HurtInterval()) TrigHurts();
}

void HurtingPathBullet::TrigHurts() {
  for (Player* const player : mWorldMgr->GetPlayers()) TriHurtEntity(*player);
}

bool HurtingPathBullet::TriHurtEntity(Entity& entity) {
  if (Distance_PointToSegmentInRange(entity.Position(), OriginPos, EndPos) >= HurtRange()) return false;
  StartTime = mWorldMgr->CurTime();  // the next interval begins
  TrigHurt(entity);
  return true;
}

// --- a target that touches it, after each interval

// Its box has a fixed size, whatever its row says.
void OneTargetIntervalBullet::OnBindPhysics(int id) {
  if (!OnBeforePhysics(id)) return;
  OnCreatePhxBox(id, {2.4_fpf, 0.8_fpf, 6});
  Body()->SetLayer(CLayerMgr::Bullet);
}

void OneTargetIntervalBullet::CallAwake() {
  BulletBaseEntity::CallAwake();
  startTime = attackTime = mWorldMgr->CurTime();
  enable = enableCol = false;
}

void OneTargetIntervalBullet::OnTick() {
  BulletBaseEntity::OnTick();
  if (!enable && mWorldMgr->CurTime() > startTime + enableTime) enable = enableCol = true;
}

void OneTargetIntervalBullet::OnCustomCollisionStay(const CustomTSCollision& col) {
  const Ref<Entity> target(col.EntityAs<Entity>());
  if (!enableCol || !target || target == EntityOwn || WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) return;
  const FP now = mWorldMgr->CurTime();
  if (!CheckPassTargetType(target->TypeEntity) || attackTime + attackInterval() >= now) return;
  attackTime = now;
  TrigHurt(*target);
}

// --- around where it hit

void SawBullet::OnHitDelay() {
  BulletBaseEntity::OnHitDelay();
  RotateStarted = true;  // nothing rotates: the bullet begins to hurt
}

void SawBullet::OnTick() {
  BulletBaseEntity::OnTick();
  if (!RotateStarted || !EntityOwn) return;
  mPastTime += LogicFrameDeltaFP;
  if (mPastTime < HurtInterval()) return;
  mPastTime -= HurtInterval();
  for (const auto& target : mWorldMgr->GetRoundMonstersByPos(Position(), Radius(), nullptr)) {
    mWorldMgr->TrigBulletHurt(*EntityOwn, *target, {.HittedFxID = HitEffect()});
  }
}

// --- all that stay in it

void DamageZone::OnInitialize() {
  m_AtkRate = CellDecimal(WeaponCfg->sAttackSpeed);
  m_AtkEntList.clear();
}

void DamageZone::HurtOnCollision(IAttackable& target, const CustomTSCollision& col) {
  m_AtkEntList[col.Entity()->ID] = mWorldMgr->CurTime();
  TrigHurt(target);
}

void DamageZone::OnCustomCollisionStay(const CustomTSCollision& col) {
  const Ref<BaseEntity> entity(col.Entity());
  auto* const target = dynamic_cast<IAttackable*>(entity.Get());
  if (!enableCol || !target) return;
  if (WorldMgr::IsSameTeam(EntityOwn.Get(), entity.Get())) return;  // a thrown-back bullet changes its side
  const auto lastHurt = m_AtkEntList.find(entity->ID);
  if (lastHurt == m_AtkEntList.end() || mWorldMgr->CurTime() - lastHurt->second <= m_AtkRate) return;
  lastHurt->second = mWorldMgr->CurTime();
  TrigHurt(*target);
  if (auto* const living = dynamic_cast<Entity*>(entity.Get())) EndOrFlyThrough(*living);
}

void DamageZone::OnCustomCollisionExit(const CustomTSCollision& col) {
  if (const BaseEntity* const entity = col.Entity()) m_AtkEntList.erase(entity->ID);
}

void DamageZone::TrigHurt(IAttackable& target, int extraHurt) {
  if (WeaponCfg->iAttack >= 1) return BulletBaseEntity::TrigHurt(target, extraHurt);
  auto* const living = dynamic_cast<Entity*>(&target);
  mWorldMgr->SendBuff(living, EntityOwn.Get(), WeaponCfg->iDebuffID, GetBuffArgs());
  if (living) PlayHitEffect(*living);
}
