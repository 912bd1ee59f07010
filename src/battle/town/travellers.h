// Who comes into the town and leaves it again.
#pragma once

#include <optional>

#include "battle/town/people.h"

class NPCEntity2001 : public NPCEntity {  // a gift sends her on a tour. The server knows until when
 public:
  void FrameTick() override;
  bool HandleEvent(BaseEvent& inEvent) override;

 private:
  void OnTour(bool away);
  std::optional<bool> tour;  // that she goes by
};

class NPCAnimalEntity : public NPCEntity {  // comes with an event, and goes when that is over
 public:
  bool walksIn = false;  // else it stands where it has come
  bool HandleEvent(BaseEvent& inEvent) override;
  void CallAwake() override;

 protected:
  void OnStartAI() override {}                             // it neither walks about nor calls
  void OnOutdoorFinish() override { SetIsDeleate(true); }  // another one like it may come later
  void OnOutdoorBackFinish() override { SetMoveState(NpcMoveState::Stay); }
};
