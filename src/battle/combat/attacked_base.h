// A controller of an entity handles battle commands, such as a hit or a new buff. The entity sends each command to all
// of its controllers, and a controller ignores the commands of others.
#pragma once

#include "battle/world/hit.h"

class CAttackedBase : public Object {
 public:
  CAttackedBase() : Object(&worldDeletionList) {}

  virtual void OnBegin(std::vector<GameBattleActType>&) {}  // adds the commands that the controller handles
  virtual void OnDel() {}                                   // the controller is removed; may be called twice
  virtual void OnTick(FP) {}                                // each logic frame, if OnBegin() called SetUseUpdate()
  virtual void ExeCmd(GameBattleActType action, const BattleCommand& data) = 0;

  virtual void AddTo(StateHasher&) const {}  // adds the state that has to be the same on all devices of a team

  void SetEntity(Entity& entity) { _EntBelong = &entity; }
  bool UseUpdate() const { return useUpdate; }
  std::vector<GameBattleActType> _ActList;  // from OnBegin(). Nothing filters the commands by it

 protected:
  void SetUseUpdate() { useUpdate = true; }
  Entity* _EntBelong = nullptr;  // owns this controller

 private:
  bool useUpdate = false;
};
