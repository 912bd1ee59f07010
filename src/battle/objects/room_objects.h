// What the tiles of a room become. Each kind has a file of its own, but for liquids and booths.
#pragma once

#include "battle/level/map_mgr.h"
#include "battle/objects/operable.h"
#include "config/row.h"

struct TGoods_Goods;

// An object with a row of its own: boxes, trees and ores.
class CRoomObjGoodEntityBase : public BaseEntity {
 public:
  Row<TGoods_Goods> good_cfg;  // none where the table lacks it
  static constexpr FP DefaultHeight = 5;

 protected:
  void OnBindPhysics(int id) override;  // the row; then derived classes build their bodies
};

class CRoomObjGoodEntity10600 : public BaseEntity {  // a liquid
 public:
  int spriteID = 0;  // by the shape of the liquid around it

 protected:
  void OnBindPhysics(int) override {}
};

class CRoomObjGoodEntity10702 : public BaseEntity {  // the booth of an event
 protected:
  void OnBindPhysics(int id) override;
};
