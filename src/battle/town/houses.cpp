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

struct TownObject {  // a row of houses.inc
  int id;
  TSVector size;
  FP reach;
  bool operable;
};
constexpr TownObject rows[] = {
#define OBJECT(id, width, height, depth, reach, operable, ...) {id, {width, height, depth}, reach, operable},
#include "battle/town/houses.inc"
#undef OBJECT
};

}  // namespace

void RegisterTownObjects(EntityClasses& classes) {
  const auto isIn = [](int id, int first, int last) { return id >= first && id <= last; };
  for (const TownObject& row : rows) {
    const bool isShelf = isIn(row.id, CLobbyObjEntity50015::FirstID, CLobbyObjEntity50015::LastID);
    const bool isRack = isIn(row.id, CLobbyObjEntity50031::FirstID, CLobbyObjEntity50031::LastID);
    if (!isShelf && !isRack) classes.AddStatic<CLobbyObjEntityBase>(row.id);
  }
  classes.AddStatic<CLobbyObjEntity50015>(CLobbyObjEntity50015::FirstID, CLobbyObjEntity50015::LastID);
  classes.AddStatic<CLobbyObjEntity50031>(CLobbyObjEntity50031::FirstID, CLobbyObjEntity50031::LastID);
  classes.AddStatic<CLobbyObjEntity50100>(CLobbyObjEntity50100::Type);
  classes.AddStatic<CLobbyObjEntity50150>(CLobbyObjEntity50150::Type);
  classes.AddStatic<CLobbyObjEntity50250>(CLobbyObjEntity50250::Type);
}

void CLobbyObjEntityBase::OnBindPhysics(int id) {
  const TownObject& row = *std::ranges::find(rows, IDType, &TownObject::id);
  reach = row.reach;
  bEnableOprate = row.operable;
  if (row.size == TSVector::zero) return;
  OnCreatePhxBox(id, row.size);
  Body()->SetLayer(CLayerMgr::Stone);
}

void CLobbyObjEntityBase::TriggerOprate(Player& player) {
  SetHideName();
  ReportPress(player);
}

void CLobbyObjEntityBase::ReportPress(const Player& player) const {
  X2MBridge::Post(LMEvent_OnPlalyerOprate{.nEntityID = ID, .PlayerUin = player.PlayerUinID});
}

CLobbyObjEntityBase* GetLobbyEntity(int id) {
  const WorldMgr* const world = WorldMgr::Get();
  if (!world) return nullptr;
  for (const auto& [runtimeID, entity] : world->EntitiesByID()) {
    auto* const object = entity->IDType == id ? dynamic_cast<CLobbyObjEntityBase*>(entity.Get()) : nullptr;
    if (object) return object;
  }
  return nullptr;
}
