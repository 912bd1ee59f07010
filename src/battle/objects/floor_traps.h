// Traps in the floor, for heroes who stand on them: spikes (10400 to 10402), which are out and rest by turns, and mud
// (10406 and 10407). They have no body. Hazards of themed rooms, such as quicksand: theme_hazards.h. Traps that fight:
// fighting_trap.h.
#pragma once

#include <vector>

#include "battle/world/base_entity.h"

class CRoomObjGoodEntityTrapBase : public BaseEntity {  // spikes: they hurt, and give a buff
 public:
  void OnPlayerMove(Player& player);
  void CallStart() override;
  void FrameTick() override;
  void OnDispose() override;
  void ReleaseRefs() override;

 protected:
  void OnBindPhysics(int id) override;
  virtual void ApplyEffect(Player& player);  // in each frame in which he stands on the trap while it is out
  // True if the interval has passed since the last time, which is now then. All heroes on the trap share the interval,
  // so only the first of them is hit.
  bool TryStartCooldown(FP& last, FP interval) const;
  void GiveBuff(Player& player);
  FP timeBuffAdd, _BuffAddSpace;  // s: when the last buff was given, and the interval
  int buffID = 0;                 // its id; 0: none
  bool bNeedSwitch = true;        // false: never rests, or never ends its rest

 private:
  bool IsOnTrap(const Player& player) const;
  FP timeAttack, _AttackSpace;              // s: when the trap last hurt somebody, and the interval
  FP SwtichToTrapTime, SwitchToNoTrapTime;  // s: how long it rests, and how long it is out
  // s: when the trap last came out or went in. At first 0, the start of the battle: in later maps, the trap goes in at
  // once.
  FP _switchTime;
  int attack = 0;                        // damage
  bool _bTrapEnable = true;              // it is out
  std::vector<Ref<Player>> listPlayers;  // on the trap, in the order in which they stepped on it
};

class CRoomObjGoodEntity10406 : public CRoomObjGoodEntityTrapBase {  // mud: never rests, and only gives its buff
 public:
  void CallAwake() override;

 protected:
  void ApplyEffect(Player& player) override;
};

class CRoomObjGoodEntity10405 : public BaseEntity {  // only looks like a trap
 protected:
  void OnBindPhysics(int) override {}
};
