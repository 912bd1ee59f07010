/*
 * Ties a helper's life to the map's events and to its own death. CallAwake() registers for
 * EnterNewRoom and Dispose() takes the same handler off again; in between, such an event can move
 * the helper to its caller. OnDead() ends it with drops and perhaps a clip, whereas OnDisappear()
 * and Leave() remove a living helper.
 */
#include "battle/entity/assist_entity.h"

#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "shell/app/layers.h"

AssistEntity::AssistEntity() { TypeEntity = ETypeEntity::Assist; }
AssistEntity::~AssistEntity() = default;

int AssistEntity::GoLogicLayer() const { return CLayerMgr::Player; }
void AssistEntity::OnBindPhysics(int id) { BindBody(id, PhxCapsuleRadius(), GoLogicLayer()); }

void AssistEntity::CallAwake() {
  CMapMgr::Get()->AddEvent(QVMapEvent::EnterNewRoom, {this, &AssistEntity::OnEnterNewRoom});
  // Asked here and not in the constructor, where the virtual call wouldn't reach
  // AssistCalledEntity. With false, Entity::AttackTarget() gives null to a monster that has stored
  // this helper.
  CanBeHatred = IsCanBeHatred();
  AIEntity::CallAwake();
}

void AssistEntity::FrameTick() {
  const Ref<AssistEntity> keep(this);  // this frame may dispose the helper
  TickAndMove();
}

// A hero has entered a new room, and a fight begins there. His helpers come to him.
void AssistEntity::OnEnterNewRoom(const std::string&, int, const EventArgs& args) {
  if (!CallerEntity || args.empty()) return;
  const auto* const player = args[0].Entity<Player>();
  const bool isOwnHero = player && player->ID == CallerEntity->ID;
  const bool hasBody = Body() && Body()->IsInWorld();  // a dead helper has none, and stays behind
  if (isOwnHero && hasBody) SetPosition(CallerEntity->Position());
}

void AssistEntity::OnDead() {
  AIEntity::OnDead();
  DropLocal();
  DisposeAI();
  removeBodyNextTick = true;
  const bool isStunned = DataEntity->DizzyCount >= 1;
  // ForceState() goes past the filter in Play(), which would drop a repeated name.
  if (playAnimWhenDead && !isStunned) AnimComp->ForceState("Dead");
  DisposeAfterDeath();
}

void AssistEntity::OnDisappear() { DisposeAlive(); }

void AssistCalledEntity::Leave(int fxID) {
  if (IsDeadOrRemoved(this)) return;
  const auto effect = CreatePureEffectByID(fxID, Rotation::identity, {});
  constexpr FP duration = 0.8_fp;  // s
  // The captured reference keeps the object alive until the timer runs. The helper may be disposed
  // within the 0.8 s, hence the check; the effect is ended in either case.
  mTimerSys->AddDelayToTrrgger(
      [self = Ref(this), effect](FP) {
        if (!self->IsDisposed()) self->RemoveFromWorld();
        self->DisposeEffect(effect.Get());
      },
      duration);
}

void AssistEntity::Dispose() {
  AIEntity::Dispose();
  if (CMapMgr* const map = CMapMgr::Get()) {
    map->RemoveEvent(QVMapEvent::EnterNewRoom, {this, &AssistEntity::OnEnterNewRoom});
  }
}
