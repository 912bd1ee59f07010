// Trees and ores. A hero with the right tool works on them with his context button, blow by blow.
#pragma once

#include "battle/entity/context_button.h"
#include "battle/objects/room_objects.h"

enum class Rolls;

class CRoomObjGoodEntityBreakBase : public CRoomObjGoodEntityBase, public Interactable {
 public:
  int FellItemType = 0;           // what tools it needs. 1: axes; others: pickaxes
  std::vector<int> FellItemList;  // item ids of the tools that work on it; empty: it needs none
  int CurBlood = 3;               // blows until it falls or breaks
  bool IsToDeadBody = false;      // it is felled or mined

  void OnPlayerMove(Player& player);
  bool BeHit(Player& player);  // a blow. False: this hero has no button for it, and nothing happens
  void CallAwake() override;
  void CallStart() override;
  void OnDispose() override;

 protected:
  void OnBindPhysics(int id) override;
  virtual void OnDead() {}
  BaseEntity& GetEntity() override { return *this; }
  SkillBtnState ButtonState() const override;
  void OnButtonChanged(Player& player, bool gets) override;
  void OnButtonPress(Player& player) override;

 private:
  void Drop(std::string_view goods, Rolls rolls, const Player& player);
};

class CRoomObjGoodEntity10303 : public CRoomObjGoodEntityBreakBase {};  // a tree. When it is felled, it lies there

class CRoomObjGoodEntity10304 : public CRoomObjGoodEntityBreakBase {  // an ore, of which nothing is left
 protected:
  void OnDead() override { SetIsDeleate(true); }
};
