// What is in the way: the walls and doors of a room, and its obstacles.
#pragma once

#include "battle/level/map_mgr.h"
#include "battle/level/vector2_int.h"
#include "battle/world/base_entity.h"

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
