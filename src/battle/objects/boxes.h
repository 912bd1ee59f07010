// Boxes that break under shots and areas. Goods drop out of them, and sometimes a monster comes out.
#pragma once

#include "battle/objects/room_objects.h"

class CRoomObjGoodEntity10300 : public CRoomObjGoodEntityBase {
 public:
  int blood = 3;  // hits that the box still withstands
  // The two ways to hit the box. A monster can only come out if something touches its body.
  void BeHitted(int amount);  // by a ray, or by an area that searches for targets
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;  // by a bullet, or by an area with a body
  void CallAwake() override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  bool TakeHits(int amount);  // true once: the box breaks
  void DropItems();
  bool DropMonster();    // true: a monster came out
  void OnDropMonster();  // it makes a room that was cleared a fight again
  bool broken = false;
};
