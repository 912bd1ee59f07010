// One attack of an entity that thinks: it takes the attack's weapon, aims, and presses the attack stick once. The
// entity is through when its animation is.
#pragma once

#include "battle/forward.h"
#include "shell/events/player_input.h"

// The state of a script.
struct CAtkDataMgr {
  JoyData DataAtk;
  bool IsRotate = true;  // aims at the target; else straight ahead
  int AtkID = 0;         // the weapon's
  void SetIsRotate(bool value) { IsRotate = value; }
  bool GetIsFinish() const { return true; }
};

class CAttackBase : public Object {
 public:
  CAtkDataMgr& DataMgr() { return _DataMgr; }
  void Initialize(Entity& entity, int AttackID);
  void UnLoad();
  void RefreshAtkAng();  // aims the stick at the attacker's target

  // --- nothing here calls these
  void UpdateEntityAngle();  // turns the attacker himself there

 protected:
  virtual bool OnInitialize() = 0;  // false: there is nobody to attack
  virtual void OnUnLoad() {}
  void AttackStart();

  Entity* EntSelf = nullptr;  // owns this
  CAtkDataMgr _DataMgr;

 private:
  void OnAttackActionEnd();
  void UnregistAttackEnd();
  bool IsActAddFinish = false;
};

class CAttack : public CAttackBase {
 protected:
  bool OnInitialize() override;
};
