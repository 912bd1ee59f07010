// Trees and ores. A hero with the right tool fells or mines them with his context button, blow by blow.
#pragma once

#include <vector>

#include "battle/entity/context_button.h"
#include "battle/objects/breakable_object.h"

enum class DropRule;

class TreeOrOre : public BreakableObject, public Interactable {
 public:
  int FellItemType = 0;                            // the kind of tool. 1: an axe; others: a pickaxe
  std::vector<int> FellItemList;                   // item ids of the tools that work here; empty: no tool is needed
  bool IsFelled() const { return hitsLeft == 0; }  // or mined

  // A blow. False: it doesn't count, since the hero has left the object's reach, or nothing is left.
  bool BeHit(Player& player);
  void OnPlayerMove(Player& player);
  void CallStart() override;
  void OnDispose() override;

 protected:
  void OnBindPhysics(int id) override;
  virtual void OnFelled() {}
  BaseEntity& GetEntity() override { return *this; }
  SkillBtnState ButtonState() const override;
  bool ServesEveryHero() const override { return true; }  // friends can fell a tree together
  void OnButtonChanged(Player& player, bool gets) override;
  void OnButtonPress(Player& player) override;

 private:
  void Drop(std::string_view goods, DropRule rule, const Player& owner);
};
using CRoomObjGoodEntityBreakBase = TreeOrOre;  // old name

class FellableTree : public TreeOrOre {};      // a felled one stays there
using CRoomObjGoodEntity10303 = FellableTree;  // old name

class MineableOre : public TreeOrOre {
 protected:
  void OnFelled() override { RemoveFromWorld(); }
};
using CRoomObjGoodEntity10304 = MineableOre;  // old name
