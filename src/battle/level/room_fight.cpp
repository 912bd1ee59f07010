#include "battle/level/room_fight.h"

#include <algorithm>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/entity/assist_entity.h"
#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/objects/fighting_trap.h"
#include "battle/objects/portal.h"
#include "battle/objects/walls_and_doors.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "shell/app/sound_mgr.h"

static constexpr int doorSound = 20030;

CRoomInstance* RoomFight::ActiveRoom() const {
  CRoomInstance* const room = map.GetCurRoomInstance();
  return room && room->RoomState() == ERoomState::eFight ? room : nullptr;
}

void RoomFight::SetCurRoomIndex(int room) { map.CurRoomIndex = room; }

bool RoomFight::AreDoorsFree(const CRoomInstance& room, const Player& entering) {
  const auto doTouch = [](const CustomTSCollider& a, const CustomTSCollider& b) {
    const TSVector aLow = a.BoundsMin(), aHigh = a.BoundsMax(), bLow = b.BoundsMin(), bHigh = b.BoundsMax();
    return aLow.x <= bHigh.x && bLow.x <= aHigh.x && aLow.y <= bHigh.y && bLow.y <= aHigh.y && aLow.z <= bHigh.z &&
           bLow.z <= aHigh.z;
  };
  // The doors also wait for a friend who follows the entering hero closely. The fight fetches all others. So a friend
  // who runs to and fro in the doorway can't keep the fight from beginning.
  const auto followsClosely = [&](const Player& player) {
    constexpr FP close = 3;  // m
    return !player.IsDead() && player.Input.IsMove() && player.Position().DistanceTo(entering.Position()) < close;
  };
  for (const auto& door : room.doorList) {
    for (Player* const player : WorldMgr::Get()->GetPlayers()) {
      if (player != &entering && !followsClosely(*player)) continue;
      if (door->Body() && player->Body() && doTouch(*door->Body()->Collider(), *player->Body()->Collider()))
        return false;
    }
  }
  return true;
}

bool RoomFight::Begin(CRoomInstance& room, TSVector place) {
  if (!CanBegin(room)) return false;

  // Shut the room.
  map.CurRoomIndex = room.index;
  map.WayFinding().Init(Ref(&room));
  CSoundMgr::LPlaySound(doorSound);
  room.SetRoomState(ERoomState::eFight);
  room.SetDoorState(EDoorState::eClose);
  map.HideEntities(true);
  // If the wave is empty, no monster can die and bring the next wave. So go on at once, as if the last one had died.
  if (room.GetCurRoomMonsterCount() == 0) room.OnMonsterDead();
  const bool isWonAlready = room.RoomState() != ERoomState::eFight;
  if (isWonAlready) return true;

  // Fetch everybody who isn't inside. The dead heroes come first: a friend who revives one must not seem to leave him.
  place = room.NearestFree(place);
  const auto list = WorldMgr::Get()->GetPlayers();
  std::vector<Player*> players(list.begin(), list.end());
  std::stable_partition(players.begin(), players.end(), [](const Player* player) { return player->IsDead(); });
  for (Player* const player : players) {
    if (!room.IsInsideWalls(player->Position())) {
      map.ForceSetEntityInRoom(*player, place, room.index);
    } else if (player->IsSelf && player->CurRoomIndex != room.index) {
      map.MarkRoomVisited(&room);  // he was inside before the friend with whom the fight begins
    }
    player->CurRoomIndex = room.index;
  }
  for (AssistCalledEntity* const assist : WorldMgr::Get()->GetEntities<AssistCalledEntity>()) {
    if (assist->IsDead() || room.IsInsideWalls(assist->Position())) continue;
    map.ForceSetEntityInRoom(*assist, place, room.index);
    if (assist->BehaviorTree) assist->BehaviorTree->Abort();
  }
  return true;
}

void RoomFight::BeginAgain(CRoomInstance& room, TSVector place) {
  if (room.HasFight() || room.GetCurRoomMonsterCount() == 0) return;
  if (!Begin(room, place)) room.ResetForNextVisit();
}

void RoomFight::End() {
  CSoundMgr::LPlaySound(doorSound);
  if (CRoomInstance* const room = map.GetCurRoomInstance()) room->SetDoorState(EDoorState::eOpen);
  map.HideEntities(false);
  hiddenIDs.clear();
}

void RoomFight::SetHidden(BaseEntity& entity, bool hide) {
  if (hide) {
    if (entity.IsHidden()) return;
    hiddenIDs.insert(entity.ID);
  } else if (hiddenIDs.erase(entity.ID) == 0) {
    return;  // something else has hidden the entity
  }
  const bool hidesBody = dynamic_cast<Entity*>(&entity) || dynamic_cast<BulletBaseEntity*>(&entity);
  entity.SetHide(hide, hidesBody);
}

// --- the waves of a room

bool CRoomInstance::CreateNextLayer() {
  ++CurLayer;
  if (CurLayer > TotalLayer) {
    SetRoomState(ERoomState::ePassed);
    return false;
  }
  Diagnostic::Log("CreateNextLayer : {0},total layer:{1}", CurLayer, TotalLayer);
  return CreateOneLayerMap("monster" + std::to_string(CurLayer));
}

void CRoomInstance::OnMonsterDead() {
  // The wave isn't over while a trap of this room is awake, or a monster lives.
  const auto traps = WorldMgr::Get()->GetEntities<NeutralTrapEntity>();
  const auto keepsDoorsClosed = [this](const NeutralTrapEntity* trap) {
    return trap->StopTheDoor && !trap->IsHidden() && IsPosInRoom(trap->Position());
  };
  if (std::ranges::any_of(traps, keepsDoorsClosed)) return;
  if (state == ERoomState::ePassed || GetCurRoomMonsterCount() > 0) return;

  ShowTutorialAfterWave();
  // A wave without enemies is left out. Some are only for teams.
  do { CreateNextLayer(); } while (state != ERoomState::ePassed && GetCurRoomMonsterCount() == 0);
  if (state != ERoomState::ePassed) return;

  // The room is won.
  CMapMgr& map = *CMapMgr::Get();
  map.GetRoomFight().End();
  map.DispatchEvent(QVMapEvent::PassRoom, 0, {CurLayer});
  if (IsExitRoom()) OpenPortal(*this);
}
