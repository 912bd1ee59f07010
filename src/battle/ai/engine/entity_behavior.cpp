#include "battle/ai/engine/entity_behavior.h"

#include "battle/ai/engine/behavior_tree.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/entity/attack_script.h"
#include "battle/entity/facing.h"
#include "core/log/diagnostic.h"

using enum EAIBehaviorState;

AIBehavior_entity::AIBehavior_entity(::Entity& entity) : Entity(&entity), eventSource(&entity) {}

AIBehavior_entity::~AIBehavior_entity() { StopListening(); }

void AIBehavior_entity::OnCreated() {
  handles = DicEntityEventNHandle();
  for (const auto& [key, handle] : handles) Entity->AddEvent(key, handle);
  const auto* const self = dynamic_cast<AIEntity*>(Entity);
  if (!self || !self->BehaviorTree) return;
  self->BehaviorTree->AddWillDeadCallback([node = Weak(this)] {
    if (node) node->StopListening();
  });
}

void AIBehavior_entity::StopListening() {
  const auto oldHandles = std::exchange(handles, {});
  ::Entity* const entity = eventSource.Get();
  if (!entity) return;
  for (const auto& [key, handle] : oldHandles) entity->RemoveEvent(key, handle);
}

AIBehavior_entity::EntityEventHandles AIBehavior_entity::DicEntityEventNHandle() {
  return {{EntityEvent::BeDizzy, {this, &AIBehavior_entity::OnEntityEvent_BeDizzy}}};
}

::Entity* AIBehavior_entity::Target() const {
  return targetType == EntityTargetType::AttackTarget ? Entity->AttackTarget() : Entity->CallerEntity.Get();
}

AniFSMMachine_entity& AIBehavior_entity::AniMachine() const { return *Entity->AnimComp->AniFSMMachine; }
AttackControl& AIBehavior_entity::TurnControl() const { return *Entity->AttackCtrl; }
void AIBehavior_entity::TurnTo(const ::Entity* other) const { TurnControl().RotateHero(other); }
void AIBehavior_entity::TurnTo(TSVector place) const { TurnControl().RotateHero(place); }
void AIBehavior_entity::TurnTo(FP heading) const { TurnControl().RotateHero(heading); }
void AIBehavior_entity::TurnToIfStanding(::Entity* other) const { TurnControl().RotateUpdate(other); }
bool AIBehavior_entity::HasTurned() const { return TurnControl().RotateOver() || !Entity->AttackTarget(); }
bool AIBehavior_entity::IsAlive() const { return !IsDeadOrRemoved(Entity) && Entity->HPValue() > 0; }

// --- attack and clip

void AIBehavior_attack::Initialize() {
  _isAttacking = false;
  auto* const self = dynamic_cast<AIEntity*>(Entity);
  if (self && self->AttackManager) self->AttackManager->UnLoad();  // the last attack
  // A pattern may have changed the speed of these clips. An ordinary attack is as fast as its weapon.
  for (const char* const name : {"AttackPrev", "AttackEnd"}) {
    if (AniFSMState* const state = AniMachine().GetState(name)) state->ResetSpeedAdjust();
  }
  if (self && _needRotate) TurnToIfStanding(Target());
}

EAIBehaviorState AIBehavior_attack::FrameTick(FP) {
  auto* const self = dynamic_cast<AIEntity*>(Entity);
  if (!self) {
    Diagnostic::Error("【AI行为树】Entity{0}不具备攻击能力，请检查", Entity->IDType);
    return SUCCESS;
  }
  if (_isAttacking) return TurnControl().GetAttacking() ? RUNNING : SUCCESS;
  // This tests the turn of the last frame, and then aims again. The other way round, a turn to a running target would
  // never be over.
  if (_needRotate && !HasTurned()) {
    TurnToIfStanding(Target());
    return RUNNING;
  }
  self->UpdateAttackManager(_idWeapon, _needRotate);
  _isAttacking = true;
  return RUNNING;
}

PlayOneClip::PlayOneClip(::Entity& entity, std::string aniClipName, FP percent)
    : AIBehavior_entity(entity), _aniClipName(std::move(aniClipName)), _percent(Clamp(percent, 0, 1)) {}

void PlayOneClip::Initialize() {
  _shouldSuccess = false;
  // The clip may go on after the tree has ended, and then it still calls the functions below.
  const Ref<PlayOneClip> self(this);
  AniMachine().PlayAni({.aniClipName = _aniClipName,
                        .isResume = true,
                        .canAbort = true,
                        .begin =
                            [self] {
                              if (self->_percent < 0.001_fp) self->_shouldSuccess = true;
                            },
                        .ani =
                            [self](FP percent) {
                              if (percent >= self->_percent) self->_shouldSuccess = true;
                            },
                        .end = [self] { self->_shouldSuccess = true; },
                        .abort = [self](FP) { self->_shouldSuccess = true; }});
  // While the clip plays, the state is "RAW". A dead entity refuses the clip.
  if (AniMachine().CurStateName() != "RAW") _shouldSuccess = true;
}

EAIBehaviorState PlayOneClip::FrameTick(FP) { return _shouldSuccess ? SUCCESS : RUNNING; }
