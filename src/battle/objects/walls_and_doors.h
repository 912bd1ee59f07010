// What stands in the way of heroes: the walls and doors of a room, and its rocks.
#pragma once

#include "battle/level/map_mgr.h"
#include "battle/level/vector2_int.h"
#include "battle/world/base_entity.h"

class WallBlock : public BaseEntity {  // a block of the outer wall
 public:
  int RandWallSpriteIndex = 0;  // which of three pictures it has: 0 to 2

 protected:
  void OnBindPhysics(int id) override;
  void OnBeforeBindView() override;
};
using CRoomObjGoodEntity10000 = WallBlock;  // its name in the game

// A row of wall blocks, from the entity's cell on to the right (x) or upwards (z). The id tells the direction and the
// length: 10001 has 2 cells along z, 10002 has 2 cells along x, 10003 and 10004 have 4 cells, and so on.
class WallRow : public WallBlock {
 public:
  TSVector GetOtherPos() const;  // the first cell behind the row
  bool IsAlongZ() const { return IDType % 2 != 0; }
  int Length() const { return IsAlongZ() ? IDType - 9999 : IDType - 10000; }

 protected:
  void OnBindPhysics(int id) override;
};
using CRoomObjGoodEntity10001 = WallRow;  // its name in the game

// A square rock. The last digit of the id tells the length of its sides: 10200 has 1 cell, 10203 has 4 x 4 cells.
class RockObstacle : public BaseEntity {
 protected:
  void OnBindPhysics(int id) override;
};
using CRoomObjGoodEntity10200 = RockObstacle;  // its name in the game

class RoomDoor : public BaseEntity {  // a door. 10502 has 5 cells along x, and 10503 has 5 along z
 public:
  Vector2Int pos;  // the cell of the room in which the door begins
  EDoorState DoorState = EDoorState::eOpen;
  void SetDoorState(EDoorState state);

 protected:
  void OnBindPhysics(int id) override;
};
using CRoomObjGoodEntity10500 = RoomDoor;  // its name in the game
