// People and animals who come into the town and leave it again.
#pragma once

#include <optional>

#include "battle/town/people.h"

class NPCEntity2001 : public NPCEntity {  // a gift sends her on a tour, from which she returns hours later
 public:
  void FrameTick() override;
  bool HandleEvent(BaseEvent& inEvent) override;

 private:
  void OnTour(bool away);
  std::optional<bool> tour;  // TownRun::isOnTour when she last looked
};

class NPCAnimalEntity : public NPCEntity {  // comes with an event of the town, and leaves when that is over
 public:
  bool walksIn = false;  // comes through the gate; false: stands at its place from the start
  bool HandleEvent(BaseEvent& inEvent) override;
  void CallAwake() override;

 protected:
  void OnStartAI() override {}  // it neither walks about nor calls out
  void OnOutdoorFinish() override { SetIsDeleate(true); }
  void OnOutdoorBackFinish() override { SetMoveState(NpcMoveState::Stay); }
};
