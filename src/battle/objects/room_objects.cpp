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
  classes.AddStatic<WallBlock>(10000);          // a block of the outer wall
  classes.AddStatic<WallRow>(10001, 10002);     // rows of wall blocks
  classes.AddStatic<RockObstacle>(10200);       // an obstacle
  classes.Add<BreakableBox>(10300);             // a box
  classes.Add<BreakableBox>(13011, 13155);      // five boxes of each theme
  classes.Add<FellableTree>(10303);             // a tree
  classes.Add<FellableTree>(10352, 10363);      // the tree of each theme
  classes.Add<MineableOre>(10304);              // an ore
  classes.Add<FloorSpikes>(10400, 10402);       // spikes
  classes.AddStatic<TrapOrnament>(10405);       // only looks like a trap
  classes.Add<MudPatch>(10406, 10407);          // mud
  classes.AddStatic<RoomDoor>(10500);           // a door
  classes.AddStatic<NextMapPortal>(10501);      // the portal to the next map
  classes.AddStatic<RoomDoor>(10502, 10503);    // wide doors
  classes.AddStatic<LiquidCell>(10600, 10699);  // liquids
  classes.AddStatic<RoomMerchant>(10700);       // a merchant
  classes.AddStatic<BoothSale>(10701);          // a sale at booths
  classes.AddStatic<SalesBooth>(10702);         // a booth
  classes.Add<RandomEvent>(10703);              // booths, a wheel or weapons
  classes.Add<WellShrineOrParcel>(10704);       // a well, a shrine or a parcel
  classes.Add<MonsterChallenge>(10705);         // a challenge
  classes.Add<RandomEvent>(10709);              // the same as 10703
  classes.Add<GiftGiver>(10721);                // a person who gives something
  classes.Add<WeaponExchanger>(10722);          // a person who exchanges weapons
  classes.Add<GiftGiver>(10724);                // the same as 10721
  classes.Add<GoodsSeller>(10725);              // a person who sells goods
  classes.Add<WeaponPartSeller>(10726);         // a person who sells parts
  classes.Add<RewardBox>(10800);                // a box with a reward
  classes.AddStatic<PrisonerCage>(10900);       // a cage
}

void SalesBooth::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {0.8_fp, 3, 0.8_fp});
  Body()->SetLayer(CLayerMgr::Stone);
}
