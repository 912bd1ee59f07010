// What stands in rooms: here are liquids, booths and the base class of boxes, trees and ores. Each other kind has a
// file of its own. RegisterRoomObjects() tells which id has which class.
#pragma once

#include "battle/level/map_mgr.h"
#include "battle/objects/operable.h"
#include "config/row.h"

struct TGoods_Goods;

class BreakableObject : public BaseEntity {  // a box, a tree or an ore
 public:
  Row<TGoods_Goods> good_cfg;             // how much it withstands, and what it drops; null: the table lacks its id
  static constexpr FP DefaultHeight = 5;  // of the bodies

 protected:
  void OnBindPhysics(int id) override;  // reads good_cfg; derived classes call this first, and add a body
};
using CRoomObjGoodEntityBase = BreakableObject;  // its name in the game

class LiquidCell : public BaseEntity {  // a liquid
 public:
  int spriteID = 0;  // the picture that fits the liquid in the cells around it

 protected:
  void OnBindPhysics(int) override {}
};
using CRoomObjGoodEntity10600 = LiquidCell;  // its name in the game

class SalesBooth : public BaseEntity {  // a booth, on which an event lays its goods
 protected:
  void OnBindPhysics(int id) override;
};
using CRoomObjGoodEntity10702 = SalesBooth;  // its name in the game
