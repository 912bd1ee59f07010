#include "battle/objects/room_objects.h"

#include "battle/objects/boxes.h"
#include "battle/objects/cage.h"
#include "battle/objects/floor_traps.h"
#include "battle/objects/portal.h"
#include "battle/objects/reward_box.h"
#include "battle/objects/townspeople.h"
#include "battle/objects/traders.h"
#include "battle/objects/trees_and_ores.h"
#include "battle/objects/walls_and_doors.h"
#include "battle/world/entity_classes.h"
#include "battle/world/physics_objects.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "core/log/diagnostic.h"
#include "shell/app/layers.h"

void ListRoomObjects(EntityClasses& classes) {
  classes.AddStill<CRoomObjGoodEntity10000>(10000);
  classes.AddStill<CRoomObjGoodEntity10001>(10001, 10002);
  classes.AddStill<CRoomObjGoodEntity10200>(10200);
  classes.Add<CRoomObjGoodEntity10300>(10300);
  classes.Add<CRoomObjGoodEntity10300>(13011, 13155);  // five boxes of each theme
  classes.Add<CRoomObjGoodEntity10303>(10303);
  classes.Add<CRoomObjGoodEntity10303>(10352, 10363);  // the tree of each theme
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

void CRoomObjGoodEntity10702::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {0.8_fp, 3, 0.8_fp});
  GoLogic->SetLayer(CLayerMgr::Stone);
}
