#pragma once

#include "battle/level/map_mgr.h"
#include "battle/objects/operable.h"
#include "config/row.h"

struct TGoods_Goods;

class SalesBooth : public BaseEntity {  // an event lays its goods on it
 protected:
  void OnBindPhysics(int id) override;
};
using CRoomObjGoodEntity10702 = SalesBooth;  // its name in the game
