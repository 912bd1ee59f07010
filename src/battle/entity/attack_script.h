// One attack of an entity that a behaviour tree controls: it takes the attack's weapon into its hand, aims, and presses
// the attack stick once. The attack is over when its animation is.
#pragma once

#include "battle/forward.h"
#include "shell/events/player_input.h"

struct CAtkDataMgr {
  JoyData DataAtk;       // the attack stick
  bool IsRotate = true;  // false: attacks straight ahead, and not towards the target
  int AtkID = 0;         // the weapon's id
  void SetIsRotate(bool value) { IsRotate = value; }
  bool GetIsFinish() const { return true; }  // a press takes no time. Nothing here calls this
};

class CAttackBase : public Object {
 public:
  CAtkDataMgr& DataMgr() { return _DataMgr; }
  void Initialize(Entity& entity, int AttackID);  // attacks. AttackID: the weapon's id
  void UnLoad();
  void RefreshAtkAng();  // points the stick at the attacker's target

  // --- nothing here calls these
  void UpdateEntityAngle();  // turns the attacker towards his target

 protected:
  virtual bool OnInitialize() = 0;  // false: there is no target
  virtual void OnUnLoad() {}
  void AttackStart();

  Entity* EntSelf = nullptr;  // owns this
  CAtkDataMgr _DataMgr;

 private:
  void OnAttackActionEnd();
  void UnregistAttackEnd();
  bool IsActAddFinish = false;  // listens to the weapon's Act_FightEnd, which only ends the listening
};

class CAttack : public CAttackBase {
 protected:
  bool OnInitialize() override;
};
