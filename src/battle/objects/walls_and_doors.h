// What is in the way of heroes: the walls and doors of a room, and its obstacles.
#pragma once

#include "battle/level/map_mgr.h"
#include "battle/level/vector2_int.h"
#include "battle/world/base_entity.h"

class CRoomObjGoodEntity10000 : public BaseEntity {  // a block of the outer wall
 public:
  int RandWallSpriteIndex = 0;  // one of three pictures, 0 to 2

 protected:
  void OnBindPhysics(int id) override;
  void OnBeforeBindView() override;
};

// A row of wall blocks, which begins in the entity's cell. The id tells its direction and length: 10001 is 2 cells
// along z, 10002 is 2 cells along x, 10003 and 10004 are 4 cells, and so on.
class CRoomObjGoodEntity10001 : public CRoomObjGoodEntity10000 {
 public:
  TSVector GetOtherPos() const;  // the first cell behind it
  int Length() const { return IDType % 2 != 0 ? IDType - 9999 : IDType - 10000; }

 protected:
  void OnBindPhysics(int id) override;
};

// A square obstacle. The last digit of its id tells its side: 10200 is 1 cell, 10203 is 4 cells.
class CRoomObjGoodEntity10200 : public BaseEntity {
 protected:
  void OnBindPhysics(int id) override;
};

class CRoomObjGoodEntity10500 : public BaseEntity {  // a door. 10502 and 10503 are 5 cells wide, along x and along z
 public:
  Vector2Int pos;  // its cell in the room
  EDoorState DoorState = EDoorState::eOpen;
  void SetDoorState(EDoorState state);

 protected:
  void OnBindPhysics(int id) override;
};
