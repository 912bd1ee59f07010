// Traps in the floor, for heroes who stand on them: spikes (10400 to 10402), which come out and go in by turns, and mud
// (10406 and 10407). They have no body. Hazards of themed rooms, such as quicksand: theme_hazards.h. Traps that fight:
// fighting_trap.h.
#pragma once

#include <vector>

#include "battle/world/base_entity.h"

class FloorSpikes : public BaseEntity {  // spikes: they hurt, and give a buff
 public:
  void OnPlayerMove(Player& player);
  void CallStart() override;
  void FrameTick() override;
  void OnDispose() override;
  void ReleaseRefs() override;

 protected:
  void OnBindPhysics(int id) override;
  virtual void ApplyEffect(Player& player);  // in each frame in which the trap is out, for each hero on it
  // False: the interval (s) since `last` isn't over. Otherwise it begins again now. All heroes on the trap share it, so
  // only the first of them is hit.
  bool TryStartCooldown(FP& last, FP interval) const;
  void GiveBuff(Player& player);
  int buffID = 0;           // 0: none
  FP _BuffAddSpace;         // s between two buffs
  FP timeBuffAdd;           // s: when the last buff was given
  bool bNeedSwitch = true;  // false: the trap doesn't come out and go in by turns

 private:
  bool IsOnTrap(const Player& player) const;
  bool _bTrapEnable = true;  // the trap is out
  int attack = 0;            // damage
  FP _AttackSpace;           // s between two hits
  FP timeAttack;             // s: when the last hit was
  FP SwtichToTrapTime;       // s for which the trap stays in
  FP SwitchToNoTrapTime;     // s for which it stays out
  // s: when the trap last came out or went in. At first 0, the start of the battle: in later maps, the trap goes in at
  // once.
  FP _switchTime;
  std::vector<Ref<Player>> listPlayers;  // on the trap, in the order in which they stepped on it
};
using CRoomObjGoodEntityTrapBase = FloorSpikes;  // its name in the game

class MudPatch : public FloorSpikes {  // mud: always there, and only gives its buff
 public:
  void CallAwake() override;

 protected:
  void ApplyEffect(Player& player) override;
};
using CRoomObjGoodEntity10406 = MudPatch;  // its name in the game
