#include "battle/objects/walls_and_doors.h"

#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

void CRoomObjGoodEntity10000::OnBindPhysics(int id) {
  CreateKinematicBox(id, {1, 5, 1});
  GoLogic->SetLayer(CLayerMgr::MapOutWall);
}
void CRoomObjGoodEntity10000::OnBeforeBindView() { RandWallSpriteIndex = RandomMgr::Get().Range(0, 3); }

void CRoomObjGoodEntity10001::OnBindPhysics(int id) {
  const int length = Length();
  const FP middle = FP(length / 2) - 0.5_fp;
  if (IDType % 2 != 0) {
    CreateKinematicBox(id, {1, 5, length}, {0, 0, middle});
  } else {
    CreateKinematicBox(id, {length, 5, 1}, {middle, 0, 0});
  }
  GoLogic->SetLayer(CLayerMgr::MapOutWall);
}

TSVector CRoomObjGoodEntity10001::GetOtherPos() const {
  const TSVector start = Position();
  return IDType % 2 != 0 ? TSVector{start.x, 0, start.z + Length()} : TSVector{start.x + Length(), 0, start.z};
}

void CRoomObjGoodEntity10200::OnBindPhysics(int id) {
  const int side = (IDType - 10200) % 10 + 1;
  CreateKinematicBox(id, {side, 5, side}, {0, 0, side / 2});  // large ones reach from their place toward +z
  GoLogic->SetLayer(CLayerMgr::Stone);
}

void CRoomObjGoodEntity10500::OnBindPhysics(int id) {
  switch (IDType) {
    case 10502: CreateKinematicBox(id, {5, 5, 1}, {2, 0, 0}); break;
    case 10503: CreateKinematicBox(id, {1, 5, 5}, {0, 0, 2}); break;
    default: CreateKinematicBox(id, {1, 8, 1});
  }
  GoLogic->SetLayer(CLayerMgr::Hide);  // open: nothing stops at it
}

void CRoomObjGoodEntity10500::SetDoorState(EDoorState state) {
  DoorState = state;
  ForceResistBullet = state == EDoorState::eClose;
  GoLogic->SetLayer(state == EDoorState::eClose ? CLayerMgr::Stone : CLayerMgr::Hide);
  OnAddCacheFuncList([this, state] { X2MBridge::Post(LMEvent_SetDoorState{.entity = Ref(this), .DoorState = state}); });
}
