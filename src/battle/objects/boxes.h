// Boxes that break under shots and areas. Goods drop out of them, and sometimes a monster comes out.
#pragma once

#include "battle/objects/room_objects.h"

class BreakableBox : public BreakableObject {
 public:
  int blood = 3;  // hits until the box breaks

  // The two ways to hit the box. Each counts for one hit, or for `amount` of them.
  void BeHitted(int amount);  // by a ray, or by an area that searches for targets. No monster comes out then
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;  // by the body of a bullet or an area
  void CallAwake() override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  bool TakeHits(int amount);  // true: the box breaks now. Later hits do nothing
  void DropItems();
  bool DropMonster();    // true: a monster has come out
  void OnDropMonster();  // if the room was cleared, its doors close again
  bool isBroken = false;
};
using CRoomObjGoodEntity10300 = BreakableBox;  // its name in the game
