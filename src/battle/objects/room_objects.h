// What the tiles of a room become: walls, obstacles, doors, liquids and booths.
#pragma once

#include "battle/level/map_mgr.h"
#include "battle/level/vector2_int.h"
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

class CRoomObjGoodEntity10000 : public BaseEntity {  // a block of the outer wall
 public:
  int RandWallSpriteIndex = 0;  // one of three looks

 protected:
  void OnBindPhysics(int id) override;
  void OnBeforeBindView() override;
};

// Several blocks in a row, which begin at its own cell: along z for odd ids, along x for even ones.
class CRoomObjGoodEntity10001 : public CRoomObjGoodEntity10000 {
 public:
  TSVector GetOtherPos() const;  // one cell past its end
  int Length() const { return IDType % 2 != 0 ? IDType - 9999 : IDType - 10000; }

 protected:
  void OnBindPhysics(int id) override;
};

class CRoomObjGoodEntity10200 : public BaseEntity {  // a square obstacle
 protected:
  void OnBindPhysics(int id) override;
};

class CRoomObjGoodEntity10500 : public BaseEntity {  // a door: 10502 is a wide one along x, 10503 one along z
 public:
  Vector2Int pos;  // the room's cell
  EDoorState DoorState = EDoorState::eOpen;
  void SetDoorState(EDoorState state);

 protected:
  void OnBindPhysics(int id) override;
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
