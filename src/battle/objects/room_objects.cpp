#include "battle/objects/room_objects.h"

#include "battle/objects/boxes.h"
#include "battle/objects/cage.h"
#include "battle/objects/portal.h"
#include "battle/objects/reward_box.h"
#include "battle/objects/traders.h"
#include "battle/objects/traps.h"
#include "battle/objects/trees_and_ores.h"
#include "battle/world/entity_classes.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "core/log/diagnostic.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

void ListRoomObjects(EntityClasses& classes) {
  classes.AddStill<CRoomObjGoodEntity10000>(10000);
  classes.AddStill<CRoomObjGoodEntity10001>(10001, 10002);
  classes.AddStill<CRoomObjGoodEntity10200>(10200);
  classes.Add<CRoomObjGoodEntity10300>(10300);
  classes.Add<CRoomObjGoodEntity10300>(13011, 13155);  // of each theme
  classes.Add<CRoomObjGoodEntity10303>(10303);
  classes.Add<CRoomObjGoodEntity10303>(10352, 10363);  // of each theme
  classes.Add<CRoomObjGoodEntity10304>(10304);
  classes.Add<CRoomObjGoodEntityTrapBase>(10400, 10402);
  classes.AddStill<CRoomObjGoodEntity10405>(10405);
  classes.Add<CRoomObjGoodEntity10406>(10406, 10407);
  classes.AddStill<CRoomObjGoodEntity10500>(10500);
  classes.AddStill<CRoomObjGoodEntity10501>(10501);
  classes.AddStill<CRoomObjGoodEntity10500>(10502, 10503);
  classes.AddStill<CRoomObjGoodEntity10600>(10600, 10699);
  classes.AddStill<CRoomObjGoodEntity10700>(10700);
  classes.AddStill<CRoomObjGoodEntity10701>(10701);
  classes.AddStill<CRoomObjGoodEntity10702>(10702);
  classes.Add<CRoomObjGoodEntity10703>(10703);
  classes.Add<CRoomObjGoodEntity10704>(10704);
  classes.Add<CRoomObjGoodEntity10705>(10705);
  classes.Add<CRoomObjGoodEntity10703>(10709);
  classes.Add<CRoomObjGoodEntity10721>(10721);
  classes.Add<CRoomObjGoodEntity10722>(10722);
  classes.Add<CRoomObjGoodEntity10721>(10724);
  classes.Add<CRoomObjGoodEntity10725>(10725);
  classes.Add<CRoomObjGoodEntity10726>(10726);
  classes.Add<CRoomObjGoodEntity10800>(10800);
  classes.AddStill<CRoomObjGoodEntity10900>(10900);
}

void CRoomObjGoodEntityBase::OnBindPhysics(int) {
  good_cfg = CDTMgr::Instance().DT_Goods_Goods.GetItemByID(IDType);
  if (!good_cfg) Diagnostic::Error("CRoomObjGoodEntityBase GetItemByID Error {0}", IDType);
}

// --- walls and obstacles

void CRoomObjGoodEntity10000::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {1, 5, 1}, {}, true);
  GoLogic->SetLayer(CLayerMgr::MapOutWall);
}
void CRoomObjGoodEntity10000::OnBeforeBindView() { RandWallSpriteIndex = RandomMgr::Get().Range(0, 3); }

void CRoomObjGoodEntity10001::OnBindPhysics(int id) {
  const int length = Length();
  const FP middle = FP(length / 2) - 0.5_fp;
  if (IDType % 2 != 0) {
    OnCreatePhxBox(id, {1, 5, length}, {0, 0, middle}, true);
  } else {
    OnCreatePhxBox(id, {length, 5, 1}, {middle, 0, 0}, true);
  }
  GoLogic->SetLayer(CLayerMgr::MapOutWall);
}

TSVector CRoomObjGoodEntity10001::GetOtherPos() const {
  const TSVector start = Position();
  return IDType % 2 != 0 ? TSVector{start.x, 0, start.z + Length()} : TSVector{start.x + Length(), 0, start.z};
}

void CRoomObjGoodEntity10200::OnBindPhysics(int id) {
  const int side = (IDType - 10200) % 10 + 1;
  OnCreatePhxBox(id, {side, 5, side}, {0, 0, side / 2}, true);
  GoLogic->SetLayer(CLayerMgr::Stone);
}

void CRoomObjGoodEntity10702::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {0.8_fp, 3, 0.8_fp}, {}, false);
  GoLogic->SetLayer(CLayerMgr::Stone);
}

// --- doors

void CRoomObjGoodEntity10500::OnBindPhysics(int id) {
  switch (IDType) {
    case 10502: OnCreatePhxBox(id, {5, 5, 1}, {2, 0, 0}, true); break;
    case 10503: OnCreatePhxBox(id, {1, 5, 5}, {0, 0, 2}, true); break;
    default: OnCreatePhxBox(id, {1, 8, 1}, {}, true);
  }
  GoLogic->SetLayer(CLayerMgr::Hide);
}

void CRoomObjGoodEntity10500::SetDoorState(EDoorState state) {
  DoorState = state;
  ForceResistBullet = state == EDoorState::eClose;
  GoLogic->SetLayer(state == EDoorState::eClose ? CLayerMgr::Stone : CLayerMgr::Hide);
  OnAddCacheFuncList([this, state] { X2MBridge::Post(LMEvent_SetDoorState{.entity = Ref(this), .DoorState = state}); });
}
