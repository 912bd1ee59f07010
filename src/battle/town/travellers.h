// People and animals who come into the town and leave it again.
#pragma once

#include <optional>

#include "battle/town/people.h"

// The traveller. A gift of the player sends her on a tour. The server tells when she is back.
class TownTraveller : public NPCEntity {
 public:
  void FrameTick() override;
  bool HandleEvent(BaseEvent& inEvent) override;

 private:
  void HideAtOnce();
  std::optional<bool> wasOnTour;  // TownContext::isTravellerOnTour at the last tick. Empty: not known then
};
using NPCEntity2001 = TownTraveller;  // old name

// An animal that has come home with the traveller. It leaves the town when the server removes it from her record.
class NPCAnimalEntity : public NPCEntity {
 public:
  bool walksIn = false;  // true: comes through the gate. false: stands at its place from the start
  bool HandleEvent(BaseEvent& inEvent) override;
  void CallAwake() override;

 protected:
  void OnStartAI() override {}  // animals neither walk about nor call out
  void OnOutdoorFinish() override { RemoveFromWorld(); }
  void OnOutdoorBackFinish() override { SetMoveState(NpcMoveState::Stay); }
};
