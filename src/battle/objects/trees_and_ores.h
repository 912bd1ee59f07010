// Trees and ores. A hero with the right tool fells them by his context button, one blow after the other.
#pragma once

#include "battle/entity/context_button.h"
#include "battle/objects/room_objects.h"

class CRoomObjGoodEntityBreakBase : public CRoomObjGoodEntityBase, public ContextThing {
 public:
  int FellItemType = 0;           // the use type of its tools: 1 for axes, else pickaxes
  std::vector<int> FellItemList;  // the tools that work on it; none: it needs no tool
  int CurBlood = 3;               // blows that it still takes
  bool IsToDeadBody = false;      // it is worked out

  void OnPlayerMove(Player& player);
  bool BeHit(Player& player);  // one blow, by the hero whom it serves; false for all others
  void CallAwake() override;
  void CallStart() override;
  void OnDispose() override;

 protected:
  void OnBindPhysics(int id) override;
  virtual void OnDead() {}
  BaseEntity& Thing() override { return *this; }
  SkillBtnState Use() const override;
  void OnButton(Player& player, bool gets) override;
  void OnPress(Player& player) override;

 private:
  void Drop(std::string_view goods, bool rolls, const Player& player);
};

class CRoomObjGoodEntity10303 : public CRoomObjGoodEntityBreakBase {};  // a tree, which stays as a felled one

class CRoomObjGoodEntity10304 : public CRoomObjGoodEntityBreakBase {  // an ore, of which nothing is left
 protected:
  void OnDead() override { SetIsDeleate(true); }
};
