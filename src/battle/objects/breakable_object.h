#pragma once

#include "battle/world/base_entity.h"
#include "config/row.h"

struct TGoods_Goods;

// The base of boxes, trees and ores: they stand in the way until they have got enough hits.
class BreakableObject : public BaseEntity {
 public:
  Row<TGoods_Goods> good_cfg;  // the number of hits, and what drops; null: the table lacks the object's id
  int hitsLeft = 3;            // until the object breaks; 0: broken

 protected:
  void OnBindPhysics(int id) override;
};
using CRoomObjGoodEntityBase = BreakableObject;  // old name
