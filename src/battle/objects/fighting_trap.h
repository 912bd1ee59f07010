// A trap that can be destroyed: it fights like a monster, for itself alone, and while it is awake no door opens. Their
// minds: creatures/fighting_traps_10900.cpp.
#pragma once

#include "battle/entity/ai_entity.h"

class NeutralTrapEntity : public AIEntity {
 public:
  NeutralTrapEntity() { TypeEntity = ETypeEntity::NeutralTrap; }
  bool StopTheDoor = false;   // it is awake: see CRoomInstance::OnMonsterDead
  void OnNeutralTrapAwake();  // its mind has seen somebody: a room that was won is fought for again

  void FrameTick() override;
  void OnDead() override;
  bool SetHittedBack(FP) override { return false; }

 protected:
  void OnBindPhysics(int id) override;
  virtual void ShowDeadEffect();
};
