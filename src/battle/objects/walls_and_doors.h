// What a room is built of: walls, doors, rocks and liquids.
#pragma once

#include "battle/level/map_mgr.h"
#include "battle/level/vector2_int.h"
#include "battle/world/base_entity.h"

class WallBlock : public BaseEntity {
 public:
  int RandWallSpriteIndex = 0;  // which of three pictures the block has: 0 to 2

 protected:
  void OnBindPhysics(int id) override;
  void OnBeforeBindView() override;
};
using CRoomObjGoodEntity10000 = WallBlock;  // old name

// A row of wall blocks, from the entity's cell on to the right (x) or upwards (z). The id tells the direction and the
// length: 10001 has 2 cells along z, 10002 has 2 cells along x, 10003 and 10004 have 4 cells, and so on.
class WallRow : public WallBlock {
 public:
  bool IsAlongZ() const { return IDType % 2 != 0; }
  int Length() const { return IsAlongZ() ? IDType - 9999 : IDType - 10000; }
  TSVector GetOtherPos() const;  // the first cell behind the row

 protected:
  void OnBindPhysics(int id) override;
};
using CRoomObjGoodEntity10001 = WallRow;  // old name

// A square rock. The last digit of the id tells the length of its sides: 10200 has 1 cell, 10203 has 4 x 4 cells.
class RockObstacle : public BaseEntity {
 protected:
  void OnBindPhysics(int id) override;
};
using CRoomObjGoodEntity10200 = RockObstacle;  // old name

// A door of one cell (10500), or of five cells along x (10502) or z (10503).
class RoomDoor : public BaseEntity {
 public:
  Vector2Int pos;  // the cell of the room in which the door begins
  EDoorState DoorState = EDoorState::eOpen;
  void SetDoorState(EDoorState state);

 protected:
  void OnBindPhysics(int id) override;
};
using CRoomObjGoodEntity10500 = RoomDoor;  // old name

// --- without a body: heroes walk over them

class LiquidCell : public BaseEntity {
 public:
  int spriteID = 0;  // the picture that fits the liquid in the cells around it. The map chooses it

 protected:
  void OnBindPhysics(int) override {}
};
using CRoomObjGoodEntity10600 = LiquidCell;  // old name

class TrapOrnament : public BaseEntity {  // looks like a trap, but is harmless
 protected:
  void OnBindPhysics(int) override {}
};
using CRoomObjGoodEntity10405 = TrapOrnament;  // old name
