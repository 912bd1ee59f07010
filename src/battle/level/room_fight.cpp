#include "battle/level/room_fight.h"

#include "battle/ai/engine/behavior_tree.h"
#include "battle/entity/assist_entity.h"
#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/world/world_mgr.h"
#include "shell/app/sound_mgr.h"

static constexpr int doorSound = 20030;

CRoomInstance* RoomFight::Room() const {
  CRoomInstance* const room = map.GetCurRoomInstance();
  return room && room->RoomState() == ERoomState::eFight ? room : nullptr;
}

void RoomFight::WalkTo(int room) { map.CurRoomIndex = room; }

bool RoomFight::Begin(CRoomInstance& room, TSVector place) {
  if (!MayBegin(room)) return false;
  map.CurRoomIndex = room.index;
  map.WayFinding().Init(Ref(&room));
  CSoundMgr::LPlaySound(doorSound);
  room.SetRoomState(ERoomState::eFight);
  room.SetDoorState(EDoorState::eClose);
  map.HideEntities(true);
  // A wave may be empty from the start: nobody's death would ever open the doors again.
  if (room.GetCurRoomMonsterCount() == 0) room.OnMonsterDead();
  if (room.RoomState() != ERoomState::eFight) return true;
  place = room.NearestFree(place);
  for (Player* const player : WorldMgr::Get()->GetPlayers()) {
    if (!room.IsInside(player->Position())) map.ForceSetEntityInRoom(*player, place, room.index);
    player->CurRoomIndex = room.index;
  }
  for (AssistCalledEntity* const assist : WorldMgr::Get()->GetEntities<AssistCalledEntity>()) {
    if (assist->IsDead() || room.IsInside(assist->Position())) continue;
    map.ForceSetEntityInRoom(*assist, place, room.index);
    if (assist->BehaviorTree) assist->BehaviorTree->Abort();
  }
  return true;
}

void RoomFight::End() {
  CSoundMgr::LPlaySound(doorSound);
  if (CRoomInstance* const room = map.GetCurRoomInstance()) room->SetDoorState(EDoorState::eOpen);
  map.HideEntities(false);
}

void RoomFight::Cover(BaseEntity& entity, bool cover) { entity.SetHide(cover, dynamic_cast<Entity*>(&entity)); }
