// Traps in the floor, for heroes who stand on them. They have no body. Hazards of themed rooms, such as quicksand:
// theme_hazards.h. Traps that fight: fighting_trap.h.
#pragma once

#include <map>
#include <vector>

#include "battle/world/base_entity.h"
#include "config/row.h"

struct TGoods_Goods;

class FloorTrap : public BaseEntity {  // gives its buff to the heroes on it
 public:
  void OnPlayerMove(Player& player);
  void CallStart() override;
  void FrameTick() override;
  void OnDispose() override;

 protected:
  // The time between two hits, or two buffs. Each hero has his own cooldown.
  struct Cooldown {
    FP interval;                        // s
    std::map<int, FP> starts;           // s, by the id of the hero
    bool TryStart(const Player& hero);  // false: the hero's interval isn't over. Otherwise it begins again now
  };
  void OnBindPhysics(int id) override;
  virtual void OnTick() { AffectHeroes(); }
  void AffectHeroes();
  virtual void Affect(Player& hero) { GiveBuff(hero); }
  void GiveBuff(Player& hero);

  Row<TGoods_Goods> row;
  bool isUsable = false;  // false: the row is missing, or has times that can't be read. The trap does nothing then
  int buffID = 0;         // 0: none
  Cooldown buffCooldown;

 private:
  bool IsOnTrap(const Player& player) const;
  std::vector<Ref<Player>> heroesOnTrap;  // in the order in which they stepped on it
};
using CRoomObjGoodEntityTrapBase = FloorTrap;  // old name

class FloorSpikes : public FloorTrap {  // come out and go in by turns. They hurt, and give a buff
 protected:
  void OnBindPhysics(int id) override;
  void OnTick() override;
  void Affect(Player& hero) override;

 private:
  bool areOut = true;
  FP timeOut, timeIn;  // s for which they stay out, and in
  // s: when they last came out or went in. At first 0, the start of the battle: in later maps, they go in at once.
  FP lastTurn;
  int damage = 0;
  Cooldown hitCooldown;
};

class MudPatch : public FloorTrap {};      // is always there, and only gives its buff
using CRoomObjGoodEntity10406 = MudPatch;  // old name
