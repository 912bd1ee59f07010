#include "battle/objects/walls_and_doors.h"

#include "battle/level/object_ids.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

static constexpr FP height = 5;  // of most bodies here

// --- walls and rocks

void WallBlock::OnBindPhysics(int id) {
  CreateKinematicBox(id, {1, height, 1});
  Body()->SetLayer(CLayerMgr::MapOutWall);
}

// The battle's random numbers also choose the pictures of walls. Without this draw, all later ones would change.
void WallBlock::OnBeforeBindView() { RandWallSpriteIndex = RandomMgr::Get().Range(0, 3); }

void WallRow::OnBindPhysics(int id) {
  const int length = Length();
  const FP middle = FP(length / 2) - 0.5_fp;  // from the first cell. All lengths are even
  if (IsAlongZ()) {
    CreateKinematicBox(id, {1, height, length}, {0, 0, middle});
  } else {
    CreateKinematicBox(id, {length, height, 1}, {middle, 0, 0});
  }
  Body()->SetLayer(CLayerMgr::MapOutWall);
}

TSVector WallRow::GetOtherPos() const {
  const TSVector start = Position();
  return IsAlongZ() ? TSVector{start.x, 0, start.z + Length()} : TSVector{start.x + Length(), 0, start.z};
}

void RockObstacle::OnBindPhysics(int id) {
  const int side = (IDType - 10200) % 10 + 1;
  CreateKinematicBox(id, {side, height, side}, {0, 0, side / 2});  // a large rock reaches from its place toward +z
  Body()->SetLayer(CLayerMgr::Stone);
}

// --- doors

void RoomDoor::OnBindPhysics(int id) {
  switch (IDType) {
    case ObjectIds::doorAlongX: CreateKinematicBox(id, {5, height, 1}, {2, 0, 0}); break;
    case ObjectIds::doorAlongZ: CreateKinematicBox(id, {1, height, 5}, {0, 0, 2}); break;
    default: CreateKinematicBox(id, {1, 8, 1});
  }
  Body()->SetLayer(CLayerMgr::Hide);  // open: nothing stops at the door
}

void RoomDoor::SetDoorState(EDoorState state) {
  DoorState = state;
  const bool isClosed = state == EDoorState::eClose;
  ForceResistBullet = isClosed;
  Body()->SetLayer(isClosed ? CLayerMgr::Stone : CLayerMgr::Hide);
  OnceViewIsBound([this, state] { X2MBridge::Post(LMEvent_SetDoorState{.entity = Ref(this), .DoorState = state}); });
}
