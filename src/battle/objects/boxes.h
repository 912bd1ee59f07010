// Boxes that break under shots and areas. Goods drop out of them, and sometimes a monster comes out.
#pragma once

#include "battle/objects/breakable_object.h"

class BreakableBox : public BreakableObject {
 public:
  // The two ways to hit the box.
  void BeHitted(int hits);  // by a ray, or by an area that searches for targets
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;  // by the body of a bullet or of an area: one hit

 private:
  bool TakeHits(int hits);  // true: the box breaks with them. Later hits do nothing
  void DropGoods();
  void ReleaseMonster();
};
using CRoomObjGoodEntity10300 = BreakableBox;  // old name
