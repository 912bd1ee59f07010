// A trap that fights like a monster, and can be destroyed. While one is awake, the doors of its room stay closed. How
// these traps behave: creatures/fighting_traps_10900.cpp.
#pragma once

#include "battle/entity/ai_entity.h"

class NeutralTrapEntity : public AIEntity {
 public:
  NeutralTrapEntity() { TypeEntity = ETypeEntity::NeutralTrap; }
  bool StopTheDoor = false;   // the trap is awake, and its room isn't won before the trap is destroyed
  void OnNeutralTrapAwake();  // the trap has seen a hero

  void FrameTick() override;
  void OnDead() override;
  bool SetHittedBack(FP) override { return false; }  // no hit pushes a trap back

 protected:
  void OnBindPhysics(int id) override;
  virtual void ShowDeadEffect();

 private:
  void DropGoodsAndVanish();
};
