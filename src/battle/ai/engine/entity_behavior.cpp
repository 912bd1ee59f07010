#include "battle/ai/engine/entity_behavior.h"

#include "battle/ai/engine/behavior_tree.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"

using enum EAIBehaviorState;

AIBehavior_entity::AIBehavior_entity(::Entity& entity) : Entity(&entity), eventSource(&entity) {}

AIBehavior_entity::~AIBehavior_entity() { StopListening(); }

void AIBehavior_entity::OnCreated() {
  handles = DicEntityEventNHandle();
  for (const auto& [key, handle] : handles) Entity->AddEvent(key, handle);
  if (!Self().BehaviorTree) return;
  Self().BehaviorTree->AddWillDeadCallback([node = Weak(this)] {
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

AIEntity& AIBehavior_entity::Self() const { return static_cast<AIEntity&>(*Entity); }
AniFSMMachine_entity& AIBehavior_entity::AniMachine() const { return *Entity->AnimComp->AniFSMMachine; }
AttackControl& AIBehavior_entity::TurnControl() const { return *Entity->AttackCtrl; }
void AIBehavior_entity::TurnTo(const ::Entity* other) const { TurnControl().RotateHero(other); }
void AIBehavior_entity::TurnTo(TSVector place) const { TurnControl().RotateHero(place); }
void AIBehavior_entity::TurnTo(FP heading) const { TurnControl().RotateHero(heading); }
void AIBehavior_entity::TurnToIfStanding(::Entity* other) const { TurnControl().RotateUpdate(other); }
bool AIBehavior_entity::IsTurnOver() { return TurnControl().RotateOver() || !Entity->AttackTarget(); }
bool AIBehavior_entity::IsAlive() const { return !IsDeadOrRemoved(Entity) && Entity->HPValue() > 0; }

// --- attack and clip

void AIBehavior_attack::Initialize() {
  hasBegun = false;
  // A pattern may have changed the speed of these clips. An ordinary attack is as fast as its weapon.
  for (const char* const name : {"AttackPrev", "AttackEnd"}) {
    if (AniFSMState* const state = AniMachine().GetState(name)) state->ResetSpeedAdjust();
  }
  if (turnFirst) TurnToIfStanding(Target());
}

EAIBehaviorState AIBehavior_attack::FrameTick(FP) {
  if (hasBegun) return TurnControl().GetAttacking() ? RUNNING : SUCCESS;
  // This tests the turn of the last frame, and then aims again. The other way round, a turn to a running target would
  // never be over.
  if (turnFirst && !IsTurnOver()) {
    TurnToIfStanding(Target());
    return RUNNING;
  }
  Self().UpdateAttackManager(weapon, turnFirst);
  hasBegun = true;
  return RUNNING;
}

PlayOneClip::PlayOneClip(::Entity& entity, std::string clip, FP share)
    : AIBehavior_entity(entity), clip(std::move(clip)), share(Clamp(share, 0, 1)) {}

void PlayOneClip::Initialize() {
  isDone = false;
  // The clip may go on after the tree has ended, and then it still calls the functions below.
  const Ref<PlayOneClip> self(this);
  const auto finish = [self] { self->isDone = true; };
  const auto onBegin = [self] {
    if (self->share < 0.001_fp) self->isDone = true;
  };
  const auto onProgress = [self](FP shareSoFar) {
    if (shareSoFar >= self->share) self->isDone = true;
  };
  AniMachine().PlayAni({.aniClipName = clip,
                        .isResume = true,
                        .canAbort = true,
                        .begin = onBegin,
                        .ani = onProgress,
                        .end = finish,
                        .abort = [finish](FP) { finish(); }});
  // While the clip plays, the state is "RAW". A dead entity refuses the clip.
  if (AniMachine().CurStateName() != "RAW") isDone = true;
}

EAIBehaviorState PlayOneClip::FrameTick(FP) { return isDone ? SUCCESS : RUNNING; }
