#include "battle/town/travellers.h"

#include "battle/entity/ai_walk.h"
#include "battle/town/town_context.h"
#include "battle/town/walks.h"
#include "battle/world/battle_context.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/events/town.h"
#include "shell/nodes/bridges.h"

using namespace EventId;

// True: with this event, the main core sends the person or animal out of the town.
static bool IsSentAway(BaseEvent& event, const NPCEntity& npc) {
  return event.EventKey() == M2L_TumeimeiStartToTour &&
         event.As<LMEvent_TumeimeiStartToTour>().EntityID == npc.IDType && !npc.IsDisposed();
}

// --- the traveller

void TownTraveller::FrameTick() {
  // Usually, events let her walk out and in. But if she was away already when the town opened, she is hidden at once.
  // And if the end of the tour is known before its event has come, she walks in now.
  const std::optional<bool> isOnTour = TownContext::Get().isTravellerOnTour;
  if (isOnTour && isOnTour != wasOnTour && BattleContext::Get().InTown()) {
    const bool hasTownJustOpened = !wasOnTour.has_value();
    const bool isBack = !hasTownJustOpened && !*isOnTour;
    wasOnTour = isOnTour;
    if (hasTownJustOpened && *isOnTour && isHere) HideAtOnce();
    if (isBack && !isHere) SetMoveState(NpcMoveState::OutDoorBack);
  }
  NPCEntity::FrameTick();
}

void TownTraveller::HideAtOnce() {
  if (GetMoveState() == NpcMoveState::OutDoor) return;  // she is just leaving
  constexpr TSVector farOutside = {500, 0, 500};
  SetMoveState(NpcMoveState::Stay);
  SetActive(false);
  SetPosition(farOutside);
}

bool TownTraveller::HandleEvent(BaseEvent& inEvent) {
  if (!IsSentAway(inEvent, *this)) return NPCEntity::HandleEvent(inEvent);
  SetMoveState(NpcMoveState::OutDoor);
  UpdateState();  // hides the sign until she is back
  return eventConsumed;
}

// --- animals

void NPCAnimalEntity::CallAwake() {
  NPCEntity::CallAwake();
  IdleAnimInterval = 20;
  constexpr int startDelay = 1;  // s
  mTimerSys->AddDelayToTrrgger(
      [self = Ref<NPCAnimalEntity>(this)](FP) {
        if (self->IsDisposed() || self->GetMoveState() != NpcMoveState::Stay) return;
        self->SetMoveState(self->walksIn ? NpcMoveState::OutDoorBack : NpcMoveState::Stay);
      },
      startDelay);
}

bool NPCAnimalEntity::HandleEvent(BaseEvent& inEvent) {
  if (!IsSentAway(inEvent, *this)) return NPCEntity::HandleEvent(inEvent);
  SetMoveState(NpcMoveState::OutDoor);
  return eventConsumed;
}
