/*
 * Lets two boss parts pass hits on to their owner. SetOwner() links a part to the boss, and
 * BeHit() then acts through entOwner: the shield changes the boss's HP, and the obstacle sends him
 * an event. The shield also follows him from FrameTick(), and disposes itself once he is gone. Its
 * SetActive() works in two steps, with raised as the latest order and bMovable as the permission
 * to leave the origin.
 */
#include "battle/entity/boss_parts.h"

#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/entity_classes.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"
#include "view/creatures/creature_views.h"

EntityComp::EntityComp() {
  TypeEntity = ETypeEntity::EntityComp;
  NeedRemoveEntity = false;  // the world has a list of its own for them
}
EntityComp::~EntityComp() = default;

void EntityComp::SetOwner(Entity* owner) {
  if (owner) entOwner = Ref<Entity>(owner);
}
void EntityComp::LetGo() {
  entOwner = nullptr;
  BaseEntity::LetGo();
}

void EntityComp15000705::CallAwake() {
  EntityComp::CallAwake();
  HPToRecover = 0;
  bMovable = false;
}

void EntityComp15000705::SetOwner(Entity* owner) {
  EntityComp::SetOwner(owner);
  if (!owner) return;
  recoverEff = WorldMgr::Get()->CreateEffect<PureEffectEntity>(
      {.effPath = "Prefab/Hero/Hero_Skill/HeroSkill_003_feed", .caller = owner});
  recoverEff->SetActive(false);
  owner->DispatchEvent(EntityEvent::RegEffect, 0, {recoverEff});
}

void EntityComp15000705::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {3.5_fp, 2, 2}, {0, 0.5_fp, 0}, false);
  GoLogic->SetLayer(CLayerMgr::BulletResist);
}

// It comes and goes a moment after it was told to.
void EntityComp15000705::SetActive(bool bActive) {
  // raised starts as true, so a first SetActive(true) is no change: it sets bMovable at once and
  // starts no timer.
  const bool changes = std::exchange(raised, bActive) != bActive;
  if (!changes || !bActive) bMovable = bActive;
  if (!changes) return;
  if (!bActive) EntityComp::SetActive(false);
  TimerSystem::Get()->AddDelayToTrrgger(
      [self = Ref(this), bActive](FP) {
        // A later opposite order cancels this one. After SetActive(false) and, 0.1 s later,
        // SetActive(true), the first timer finds raised true and does nothing, and the second
        // raises the shield.
        if (self->isDisposed || self->raised != bActive) return;  // its view may be another's by then
        if (bActive) {
          self->bMovable = true;
          self->EntityComp::SetActive(true);
        } else {
          self->SetPosition({100, 100, 100});
          self->SyncViewPos();
        }
      },
      0.2_fp);
}

void EntityComp15000705::FrameTick() {
  EntityComp::FrameTick();
  if (!entOwner || !IsGone(entOwner.Get())) return ChangePosition();
  // The flag makes Dispose() run once, although the owner is still gone in later ticks, and it
  // also stops pending timers.
  if (!std::exchange(isDisposed, true)) Dispose();
}

void EntityComp15000705::ChangePosition() {
  if (!entOwner) return;
  if (!bMovable) return SetPosition({});
  const CustomTSTransform& at = *entOwner->transform;
  SetPosition(at.Position() + at.Forward() * offsetDistance);
  transform->SetRotation(Rotation::Euler(0, at.GetAngle() % 360, 0));
}

void EntityComp15000705::BeHit(GameBattleActType, const BattleCommand& data) {
  const auto* const record = std::get_if<CAttackData>(&data);
  if (!record) return;
  // The two negations cancel out: 50 in attack_Before gives -50 here, and ChangeHP() gets 50.
  HPToRecover = -record->attack_Before;
  X2MBridge::Post(LMEvent_Boss150007Shield{.View = Ref(dynamic_cast<EntityCompView15000705*>(BaseEntView.Get()))});
  RecoverBossHP();
}

void EntityComp15000705::RecoverBossHP() {
  if (dynamic_cast<MonsterEntity*>(entOwner.Get())) entOwner->ChangeHP(-HPToRecover);
  HPToRecover = 0;
  // Each hit changes the HP, but the effect starts at most once per unit of CurTime(): hits at
  // 5.0, 5.4 and 6.0 show it at 5.0 and 6.0.
  if (!recoverEff || mWorldMgr->CurTime() < recoverEffEnds) return;
  recoverEffEnds = mWorldMgr->CurTime() + 1;
  // entOwner is set here, because SetOwner() makes recoverEff only with an owner, and LetGo()
  // drops both.
  recoverEff->PlayEffect(entOwner->Position() + TSVector{0, 1, 0}, Rotation::identity, 1000, -1, false, false);
}

void EntityComp15000705::LetGo() {
  recoverEff = nullptr;
  EntityComp::LetGo();
}

void EntityComp15001105::OnBindPhysics(int id) {
  OnCreatePhxCapsule(id, 5, 5, false, {});
  GoLogic->SetLayer(CLayerMgr::Stone);
}

void EntityComp15001105::BeHit(GameBattleActType, const BattleCommand& data) {
  const auto* const record = std::get_if<CAttackData>(&data);
  // Hits from anyone but a hero, such as a summoned helper, have no effect.
  if (record && entOwner && dynamic_cast<Player*>(record->source.Get()))
    entOwner->DispatchEvent(EntityEvent::Create150011Bullet, 0);
}

void ListBossParts(EntityClasses& classes) {
  classes.Add<EntityComp15000705>(15000705);
  classes.Add<EntityComp15001105>(15001105);
}
