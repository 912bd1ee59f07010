// One attack of an entity that a behaviour tree controls. Initialize() does all of it: the entity takes the attack's
// weapon into its hand, aims, and presses the attack stick once, which starts the wind-up.
#pragma once

#include "battle/forward.h"
#include "shell/events/player_input.h"

struct CAtkDataMgr {
  JoyData DataAtk;       // the attack stick
  bool IsRotate = true;  // false: the entity attacks straight ahead, and not towards its target
  int AtkID = 0;         // the weapon's id
  void SetIsRotate(bool value) { IsRotate = value; }

  // --- nothing here calls these
  bool GetIsFinish() const { return true; }  // a press takes no time
};

class CAttackBase : public Object {
 public:
  CAtkDataMgr& DataMgr() { return _DataMgr; }
  void Initialize(Entity& entity, int AttackID);  // attacks. AttackID: the weapon's id
  void UnLoad();
  void RefreshAtkAng();  // points the stick at the entity's target

  // --- nothing here calls these
  void UpdateEntityAngle();  // turns the entity towards its target

 protected:
  virtual bool OnInitialize() = 0;  // false: there is no target
  virtual void OnUnLoad() {}
  void AttackStart();

  Entity* EntSelf = nullptr;  // owns this
  CAtkDataMgr _DataMgr;

 private:
  // --- listens for the end of the weapon's attack. That has no effect but to end the listening
  void OnAttackActionEnd();
  void UnregistAttackEnd();
  bool IsActAddFinish = false;  // listens now
};

class CAttack : public CAttackBase {  // the only kind of attack
 protected:
  bool OnInitialize() override;
};
