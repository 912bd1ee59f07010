/*
 * Carries heroes along with a moving wall. Each frame, once the base class has ticked, a hero
 * within 2 units is put at the offset he had when the wall first met him, if the room and other
 * walls leave that place free.
 */
#include "battle/bullet/walking_wall.h"

#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

void WalkingWall::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {2, 4, 0.2_fp});  // width, height, length
  Body()->SetLayer(CLayerMgr::Stone);
}

void WalkingWall::FrameTick() {
  BulletBaseEntity::FrameTick();
  constexpr int reach = 2;
  constexpr uint32_t solid = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone);
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (IsDisposed() || !room) return;
  for (Player* const player : mWorldMgr->GetPlayers()) {
    if (player->IsRemoved() || player->Position().DistanceTo(Position()) > reach) continue;
    // An existing entry stays as it is. If the wall at x = 10 meets a hero at 11, he is put at 13
    // once it stands at 12.
    const auto [toHero, isNew] = toHeroes.try_emplace(player->ID, player->Position() - Position());
    const TSVector place = Position() + toHero->second;
    const bool isFree = room->IsPosInRoom(place, {2, 0, 2}) && room->IsMapPosNothing(room->GetRoomXY(place));
    // Inside another wall, the hero would be stuck.
    const auto walls = mWorldMgr->PhysicsMgr().RaycastAll({place.x, 0, place.z}, TSVector::up, 0.1_fp, solid, this);
    if (!isFree || !walls.empty()) continue;
    player->SetPosition(place);
    player->IsMovedBySkill = true;
  }
}
