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

// The main core lets this person or animal leave the town.
static bool IsSentAway(BaseEvent& event, const BaseEntity& who) {
  return event.EventKey() == M2L_TumeimeiStartToTour &&
         event.As<LMEvent_TumeimeiStartToTour>().EntityID == who.IDType && !who.IsDisposed();
}

// --- the traveller

void NPCEntity2001::FrameTick() {
  if (const auto told = TownContext::Get().isTravellerOnTour;
      told && told != lastIsOnTour && BattleContext::Get().InTown()) {
    const auto before = std::exchange(lastIsOnTour, told);
    // If she was away already when the town opened, she is hidden at once. Otherwise an event lets her walk out. When
    // the tour ends, she walks in, unless the event for that has come first.
    if (*told ? !before && isHere : before == true && !isHere) OnTourChanged(*told);
  }
  NPCEntity::FrameTick();
}

void NPCEntity2001::OnTourChanged(bool away) {
  if (!away) return SetMoveState(NpcMoveState::OutDoorBack);
  if (GetMoveState() == NpcMoveState::OutDoor) return;  // she is just leaving
  constexpr TSVector farOutside = {500, 0, 500};
  SetMoveState(NpcMoveState::Stay);
  SetActive(false);
  SetPosition(farOutside);
}

bool NPCEntity2001::HandleEvent(BaseEvent& inEvent) {
  if (!IsSentAway(inEvent, *this)) return NPCEntity::HandleEvent(inEvent);
  SetMoveState(NpcMoveState::OutDoor);
  SetHintState(NPCHintState::None);
  return true;
}

// --- animals

void NPCAnimalEntity::CallAwake() {
  NPCEntity::CallAwake();
  IdleAnimInterval = 20;
  mTimerSys->AddDelayToTrrgger(
      [self = Ref<NPCAnimalEntity>(this)](FP) {
        if (self->IsDisposed() || self->GetMoveState() != NpcMoveState::Stay) return;
        self->SetMoveState(self->walksIn ? NpcMoveState::OutDoorBack : NpcMoveState::Stay);
      },
      1);
}

bool NPCAnimalEntity::HandleEvent(BaseEvent& inEvent) {
  if (!IsSentAway(inEvent, *this)) return NPCEntity::HandleEvent(inEvent);
  SetMoveState(NpcMoveState::OutDoor);
  return true;
}
