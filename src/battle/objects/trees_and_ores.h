// Trees and ores. A hero with the right tool fells or mines them with his context button, blow by blow.
#pragma once

#include "battle/entity/context_button.h"
#include "battle/objects/room_objects.h"

enum class DropRule;

class TreeOrOre : public BreakableObject, public Interactable {
 public:
  int FellItemType = 0;           // the kind of tool. 1: an axe; others: a pickaxe
  std::vector<int> FellItemList;  // item ids of the tools that work here; empty: no tool is needed
  int CurBlood = 3;               // blows that are still needed
  bool IsToDeadBody = false;      // felled or mined

  void OnPlayerMove(Player& player);
  // A blow. False: it doesn't count, since the hero is out of reach, another one is first, or nothing is left to hit.
  bool BeHit(Player& player);
  void CallAwake() override;
  void CallStart() override;
  void OnDispose() override;

 protected:
  void OnBindPhysics(int id) override;
  virtual void OnDead() {}  // after the last blow
  BaseEntity& GetEntity() override { return *this; }
  SkillBtnState ButtonState() const override;
  void OnButtonChanged(Player& player, bool gets) override;
  void OnButtonPress(Player& player) override;

 private:
  void Drop(std::string_view goods, DropRule rule, const Player& player);
};
using CRoomObjGoodEntityBreakBase = TreeOrOre;  // its name in the game

class FellableTree : public TreeOrOre {};      // a tree. A felled one stays there
using CRoomObjGoodEntity10303 = FellableTree;  // its name in the game

class MineableOre : public TreeOrOre {  // an ore. Nothing is left of a mined one
 protected:
  void OnDead() override { RemoveFromWorld(); }
};
using CRoomObjGoodEntity10304 = MineableOre;  // its name in the game
