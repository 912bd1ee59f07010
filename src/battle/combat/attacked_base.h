// A controller of an entity: each battle command goes to all of them, and each takes what it handles.
#pragma once

#include "battle/world/hit.h"

class CAttackedBase : public Object {
 public:
  CAttackedBase() : Object(&worldLeftovers) {}

  virtual void OnBegin(std::vector<GameBattleActType>&) {}  // names the commands that it handles
  virtual void OnDel() {}                                   // may come twice
  virtual void OnTick(FP) {}                                // each logic frame, when UseUpdate was set in OnBegin
  virtual void ExeCmd(GameBattleActType action, const BattleCommand& data) = 0;

  virtual void AddTo(StateHasher&) const {}  // what two devices must have alike

  void SetEntity(Entity& entity) { _EntBelong = &entity; }
  bool UseUpdate() const { return useUpdate; }
  std::vector<GameBattleActType> _ActList;

 protected:
  void SetUseUpdate() { useUpdate = true; }
  Entity* _EntBelong = nullptr;  // owns this controller

 private:
  bool useUpdate = false;
};
