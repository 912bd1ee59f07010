// People and animals who come into the town and leave it again.
#pragma once

#include <optional>

#include "battle/town/people.h"

class NPCEntity2001 : public NPCEntity {  // a gift sends her on a tour. The server tells when she is back
 public:
  void FrameTick() override;
  bool HandleEvent(BaseEvent& inEvent) override;

 private:
  void OnTourChanged(bool away);
  std::optional<bool> lastIsOnTour;  // TownContext::isTravellerOnTour when she last looked
};

// An animal that came home with the traveller. It leaves when the server no longer has it in her record.
class NPCAnimalEntity : public NPCEntity {
 public:
  bool walksIn = false;  // comes through the gate; false: stands at its place from the start
  bool HandleEvent(BaseEvent& inEvent) override;
  void CallAwake() override;

 protected:
  void OnStartAI() override {}  // it neither walks about nor calls out
  void OnOutdoorFinish() override { SetIsDeleate(true); }
  void OnOutdoorBackFinish() override { SetMoveState(NpcMoveState::Stay); }
};
