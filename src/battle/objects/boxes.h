// Boxes that break under shots and areas. Goods drop out of them, and sometimes a monster comes out.
#pragma once

#include "battle/objects/room_objects.h"

class CRoomObjGoodEntity10300 : public CRoomObjGoodEntityBase {
 public:
  int blood = 3;              // hits that the box still withstands
  void BeHitted(int amount);  // by a ray or an area that looked for targets: no monster comes out
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;  // by a bullet or an area that touches the box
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
