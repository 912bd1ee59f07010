// Boxes that break under shots and areas. What is inside drops; sometimes it is a monster.
#pragma once

#include "battle/objects/room_objects.h"

class CRoomObjGoodEntity10300 : public CRoomObjGoodEntityBase {
 public:
  int blood = 3;  // hits that it still takes
  void BeHitted(int amount);
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void CallAwake() override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  bool Breaks(int amount);  // once, whatever still hits it
  void DropItems();
  bool DropMonster();
  void OnDropMonster();
  bool broken = false;
};
