/*
 * Links the town's type ids to entity classes and sets up the plain objects among them. One
 * constant table, built from houses.inc, serves both steps: registration takes the ids from it,
 * and each object later finds its own row when its physics is bound. A press is only passed on as
 * an event.
 */
#include "battle/town/houses.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/town/award_box.h"
#include "battle/town/fields.h"
#include "battle/town/merchant.h"
#include "battle/town/weapon_rack.h"
#include "battle/world/entity_classes.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"
#include "shell/events/rooms.h"
#include "shell/post.h"

namespace {

struct TownObject {  // a row of houses.inc, without the columns that only the views need
  int id;
  TSVector size;
  FP reach;
  bool isUsable;  // from the start
};
constexpr TownObject rows[] = {
#define OBJECT(id, width, height, depth, reach, isUsable, ...) {id, {width, height, depth}, reach, isUsable},
#include "battle/town/houses.inc"
#undef OBJECT
};

}  // namespace

void RegisterTownObjects(EntityClasses& classes) {
  const auto isIn = [](int id, int first, int last) { return id >= first && id <= last; };
  for (const TownObject& row : rows) {
    const bool isShelf = isIn(row.id, MerchantShelf::FirstID, MerchantShelf::LastID);
    const bool isRack = isIn(row.id, WeaponRackPlace::FirstID, WeaponRackPlace::LastID);
    // Shelves and rack places are skipped even if they have rows, because the ranges below
    // register them with their own classes.
    if (!isShelf && !isRack) classes.AddStatic<TownFixture>(row.id);
  }
  classes.AddStatic<MerchantShelf>(MerchantShelf::FirstID, MerchantShelf::LastID);
  classes.AddStatic<WeaponRackPlace>(WeaponRackPlace::FirstID, WeaponRackPlace::LastID);
  classes.AddStatic<FarmLand>(FarmLand::Type);
  classes.AddStatic<FarmCrop>(FarmCrop::Type);
  classes.AddStatic<DailyAwardChest>(DailyAwardChest::Type);
}

void TownFixture::OnBindPhysics(int id) {
  // The result isn't compared with the end, so an IDType without a row must not get here.
  const TownObject& row = *std::ranges::find(rows, IDType, &TownObject::id);
  reach = row.reach;
  bEnableOprate = row.isUsable;
  // Reach and usability are already set, so an object without a box can still be used.
  if (row.size == TSVector::zero) return;  // the hero can walk through the object
  OnCreatePhxBox(id, row.size);
  Body()->SetLayer(CLayerMgr::Stone);
}

void TownFixture::TriggerOprate(Player& player) {
  ReleaseButton();
  ReportPress(player);
}

void TownFixture::ReportPress(const Player& player) const {
  X2MBridge::Post(LMEvent_OnPlalyerOprate{.nEntityID = ID, .PlayerUin = player.PlayerUinID});
}

// Takes an IDType, while the map has run-time ids as keys, hence the search. For 50100 the result
// is null: FarmLand isn't a TownFixture.
TownFixture* GetLobbyEntity(int id) {
  const WorldMgr* const world = WorldMgr::Get();
  if (!world) return nullptr;
  for (const auto& [runtimeID, entity] : world->EntitiesByID()) {
    auto* const object = entity->IDType == id ? dynamic_cast<TownFixture*>(entity.Get()) : nullptr;
    if (object) return object;
  }
  return nullptr;
}
