// Which class belongs to which object of a room. WorldMgr::GetTypeID() gives some ids the class of another one: the
// ores from 10305 on are like 10304, for example. Objects that are added with AddStatic() are never ticked.
#include "battle/objects/booths.h"
#include "battle/objects/boxes.h"
#include "battle/objects/cage.h"
#include "battle/objects/challenge.h"
#include "battle/objects/floor_traps.h"
#include "battle/objects/portal.h"
#include "battle/objects/random_events.h"
#include "battle/objects/reward_box.h"
#include "battle/objects/townspeople.h"
#include "battle/objects/traders.h"
#include "battle/objects/trees_and_ores.h"
#include "battle/objects/walls_and_doors.h"
#include "battle/world/entity_classes.h"

void RegisterRoomObjects(EntityClasses& classes) {
  // --- what a room is built of
  classes.AddStatic<WallBlock>(10000);
  classes.AddStatic<WallRow>(10001, 10002);
  classes.AddStatic<RockObstacle>(10200);
  classes.AddStatic<RoomDoor>(10500);
  classes.AddStatic<RoomDoor>(10502, 10503);
  classes.AddStatic<LiquidCell>(10600, 10699);

  // --- what heroes hit, and what hurts them
  classes.Add<BreakableBox>(10300);
  classes.Add<BreakableBox>(13011, 13155);  // five boxes of each theme
  classes.Add<FellableTree>(10303);
  classes.Add<FellableTree>(10352, 10363);  // the tree of each theme
  classes.Add<MineableOre>(10304);
  classes.Add<FloorSpikes>(10400, 10402);
  classes.AddStatic<TrapOrnament>(10405);
  classes.Add<MudPatch>(10406, 10407);

  // --- what they use with their button
  classes.AddStatic<NextMapPortal>(10501);
  classes.AddStatic<RoomMerchant>(10700);
  classes.AddStatic<BoothSale>(10701);
  classes.AddStatic<SalesBooth>(10702);
  classes.Add<RandomEvent>(10703);
  classes.Add<WellShrineOrParcel>(10704);
  classes.Add<MonsterChallenge>(10705);
  classes.Add<RandomEvent>(10709);
  classes.Add<GiftGiver>(10721);
  classes.Add<WeaponExchanger>(10722);
  classes.Add<GiftGiver>(10724);
  classes.Add<GoodsSeller>(10725);
  classes.Add<WeaponPartSeller>(10726);
  classes.Add<RewardBox>(10800);
  classes.AddStatic<PrisonerCage>(10900);
}
