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

void RegisterRoomObjects(EntityClasses& classes) {
  classes.AddStatic<CRoomObjGoodEntity10000>(10000);         // a block of the outer wall
  classes.AddStatic<CRoomObjGoodEntity10001>(10001, 10002);  // rows of wall blocks
  classes.AddStatic<CRoomObjGoodEntity10200>(10200);         // an obstacle
  classes.Add<CRoomObjGoodEntity10300>(10300);               // a box
  classes.Add<CRoomObjGoodEntity10300>(13011, 13155);        // five boxes of each theme
  classes.Add<CRoomObjGoodEntity10303>(10303);               // a tree
  classes.Add<CRoomObjGoodEntity10303>(10352, 10363);        // the tree of each theme
  classes.Add<CRoomObjGoodEntity10304>(10304);               // an ore
  classes.Add<CRoomObjGoodEntityTrapBase>(10400, 10402);     // spikes
  classes.AddStatic<CRoomObjGoodEntity10405>(10405);         // only looks like a trap
  classes.Add<CRoomObjGoodEntity10406>(10406, 10407);        // mud
  classes.AddStatic<CRoomObjGoodEntity10500>(10500);         // a door
  classes.AddStatic<CRoomObjGoodEntity10501>(10501);         // the portal to the next map
  classes.AddStatic<CRoomObjGoodEntity10500>(10502, 10503);  // wide doors
  classes.AddStatic<CRoomObjGoodEntity10600>(10600, 10699);  // liquids
  classes.AddStatic<CRoomObjGoodEntity10700>(10700);         // a merchant
  classes.AddStatic<CRoomObjGoodEntity10701>(10701);         // a sale at booths
  classes.AddStatic<CRoomObjGoodEntity10702>(10702);         // a booth
  classes.Add<CRoomObjGoodEntity10703>(10703);               // booths, a wheel or weapons
  classes.Add<CRoomObjGoodEntity10704>(10704);               // a well, a shrine or a parcel
  classes.Add<CRoomObjGoodEntity10705>(10705);               // a challenge
  classes.Add<CRoomObjGoodEntity10703>(10709);               // the same as 10703
  classes.Add<CRoomObjGoodEntity10721>(10721);               // a person who gives something
  classes.Add<CRoomObjGoodEntity10722>(10722);               // a person who exchanges weapons
  classes.Add<CRoomObjGoodEntity10721>(10724);               // the same as 10721
  classes.Add<CRoomObjGoodEntity10725>(10725);               // a person who sells goods
  classes.Add<CRoomObjGoodEntity10726>(10726);               // a person who sells parts
  classes.Add<CRoomObjGoodEntity10800>(10800);               // a box with a reward
  classes.AddStatic<CRoomObjGoodEntity10900>(10900);         // a cage
}

void CRoomObjGoodEntityBase::OnBindPhysics(int) {
  good_cfg = CDTMgr::Instance().DT_Goods_Goods.GetItemByID(IDType);
  if (!good_cfg) Diagnostic::Error("CRoomObjGoodEntityBase GetItemByID Error {0}", IDType);
}

void CRoomObjGoodEntity10702::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {0.8_fp, 3, 0.8_fp});
  Body()->SetLayer(CLayerMgr::Stone);
}
