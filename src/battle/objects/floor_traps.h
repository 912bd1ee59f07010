// Traps in the floor, for heroes who stand on them: spikes (10400 on), which rest between their turns, and mud (10406).
// They have no body. Hazards of themed rooms, such as quicksand: theme_hazards.h. Traps that fight: fighting_trap.h.
#pragma once

#include <vector>

#include "battle/world/base_entity.h"

class CRoomObjGoodEntityTrapBase : public BaseEntity {  // hurts and buffs by turns, and rests in between
 public:
  void OnPlayerMove(Player& player);
  void CallStart() override;
  void FrameTick() override;
  void OnDispose() override;
  void LetGo() override;

 protected:
  void OnBindPhysics(int id) override;
  virtual void Treat(Player& player);
  bool IsDue(FP& last, FP interval) const;  // the first hero who passes takes it, and all wait again
  void GiveBuff(Player& player);
  FP timeBuffAdd, _BuffAddSpace;  // s
  int buff = 0;
  bool bNeedSwitch = true;

 private:
  bool IsOnIt(const Player& player) const;
  FP timeAttack, _AttackSpace, SwtichToTrapTime, SwitchToNoTrapTime, _switchTime;  // s
  int attack = 0;
  bool _bTrapEnable = true;
  std::vector<Ref<Player>> listPlayers;  // in the order in which they stepped on it
};

class CRoomObjGoodEntity10406 : public CRoomObjGoodEntityTrapBase {  // never rests, and only buffs
 public:
  void CallAwake() override;

 protected:
  void Treat(Player& player) override;
};

class CRoomObjGoodEntity10405 : public BaseEntity {  // looks like one
 protected:
  void OnBindPhysics(int) override {}
};
