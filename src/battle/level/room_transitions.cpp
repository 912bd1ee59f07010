// How the party gets from room to room, and where it stands when a map begins.
#include <algorithm>

#include "battle/entity/ai_entity.h"
#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_fight.h"
#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/objects/portal.h"
#include "battle/objects/walls_and_doors.h"
#include "battle/world/battle_context.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/events/rooms.h"
#include "shell/post.h"

// --- into another room

void CMapMgr::OnPlayerMove(Player& player) {
  if (roomFight->ActiveRoom()) return;  // nobody leaves the room of a fight
  const int index = GetEntityRoomIndex(player.Position());
  const bool isBetweenRooms = index == -1;
  if (isBetweenRooms || index == player.CurRoomIndex || !GetEntityEnteredRoom(player, index)) return;
  if (!RoomFight::AreDoorsFree(*RoomInsts[std::size_t(index)], player)) return;
  player.CurRoomIndex = index;
  roomFight->SetCurRoomIndex(index);
  OnEnterRoom(player);
}

// True: a place a little behind the middle of the entity is in this room, too. So the entity has walked in, and doesn't
// only touch the edge of the room.
bool CMapMgr::GetEntityEnteredRoom(const BaseEntity& entity, int index) const {
  TSVector toBack = -entity.transform->Forward() * 0.2_fp;  // 0.2 m, or a fifth of the body's radius
  const auto* const body = entity.Body() ? entity.Body()->GetComponent<CustomTSCapsuleCollider>() : nullptr;
  if (body) toBack = toBack * body->Radius();
  return GetEntityRoomIndex(entity.Position() + toBack) == index;
}

void CMapMgr::OnEnterRoom(Player& player) {
  CRoomInstance* const room = GetRoomInstByIndex(player.CurRoomIndex);
  if (!room) return;

  // Begin the fight, if there is one.
  if (room->HasFight()) {
    roomFight->Begin(*room, player.Position());  // may end at once, so the fight is tested again below
  } else {
    wayFinding->Init(Ref(room));
    if (room->IsExitRoom()) OpenPortal(*room);
  }

  // Show the boss. After he has died, there may be another fight, against a monster out of a box. Then there is no
  // entrance.
  const MonsterEntity* const boss = room->GetBossEntity();
  const bool isBossDead = boss && IsDeadOrRemoved(boss);
  if (room->HasFight() && room->IsBossRoom() && !isBossDead) {
    DispatchEvent(QVMapEvent::EnterBossRoom, 0);
    room->OnEnterBossRoom();
  }

  // Tell the room map, the tutorial, and all who wait for a fight.
  if (player.IsSelf) MarkRoomVisited(GetRoomInstByPos(player.Position()));
  ShowTutorialInRoom(*room);
  if (!room->HasFight()) return;
  for (Player* const each : WorldMgr::Get()->GetPlayers()) DispatchEvent(QVMapEvent::EnterNewRoom, 0, {each});
}

void CMapMgr::ForceSetEntityInRoom(BaseEntity& entity, TSVector targetPos, int targetRoomIndex) {
  if (entity.Body()) entity.SetPosition(targetPos);
  auto* const player = dynamic_cast<Player*>(&entity);
  if (!player) return;
  if (player->IsSelf) MarkRoomVisited(GetRoomInstByPos(player->Position()));
  player->CurRoomIndex = targetRoomIndex;
  player->MoveComp->InvokePlayerMove();  // objects near his old place notice that he has left
}

void CMapMgr::MarkRoomVisited(const CRoomInstance* room) {
  if (room) HadBeenRoomNames.push_back(room->TmxInfo()->RoomName);
  const CRoomTmxInfo* const current = GetCurRoomTmxInfo();
  X2MBridge::Post(
      LMEvent_MiniMapState{.hadBeenNames = HadBeenRoomNames, .CurName = current ? current->RoomName : std::string()});
}

// --- at the start of a map

// In the town, only the own hero is placed here. He stands beside the given place, and looks down.
static void PlaceHeroInTown(TSVector position) {
  WorldMgr& world = *WorldMgr::Get();
  Player* const host = world.EntHost();
  if (!host) return;
  constexpr int firstPlace = 0;
  const TSVector offset = world.GetPlayerPosByLobby(firstPlace);
  host->SetPosition(position + TSVector{offset.x, 0, offset.z});
  host->transform->SetRotation(Rotation::Euler(0, -180, 0));
}

void CMapMgr::ResetPlayerPos(TSVector position) {
  if (BattleContext::Get().InTown()) return PlaceHeroInTown(position);
  if (!BattleContext::Get().InBattle() || RoomInsts.empty()) return;
  WorldMgr& world = *WorldMgr::Get();

  // Where they begin, and to which side they look.
  if (position == TSVector::zero) {
    const auto start = std::ranges::find_if(RoomInsts, [](const auto& room) { return room->TmxInfo()->IsStart(); });
    if (start != RoomInsts.end()) position = (*start)->GetRoomCenterWorldPos();
  }
  const CRoomInstance* const room = GetRoomInstByPos(position);
  const FP angle = MathUtils::getAngle(GetFaceToDoorDirection());

  // Put them side by side.
  const auto players = world.GetPlayers();
  for (std::size_t i = 0; i < players.size(); ++i) {
    Player& player = *players[i];
    const TSVector offset = players.size() > 1 ? world.GetPlayerPos(int(i)) : TSVector();  // to his right, and ahead
    CustomTSTransform& transform = *player.transform;
    transform.SetRotation(Rotation::Euler(0, angle, 0));
    const TSVector place =
        position + transform.Right().Normalized() * offset.x + transform.Forward().Normalized() * offset.z;
    player.SetPosition(room ? room->NearestFree(place) : place);  // small rooms have no place for a whole party
    // In a team, dead heroes live again. A player who is alone is asked whether he wants that.
    if (player.GetIsDead() && BattleContext::Get().isTeamBattle) player.OnRevive();
    if (player.IsSelf) player.ForceSelfViewFollowEnt();
    player.MoveComp->InvokePlayerMove();
  }
}

TSVector CMapMgr::GetFaceToDoorDirection(TSVector* outDoorMidpoint) const {
  if (CRoomInstance* const room = GetCurRoomInstance()) return GetFaceToDoorDirection(*room, outDoorMidpoint);
  if (outDoorMidpoint) *outDoorMidpoint = {};
  return TSVector::forward;
}

TSVector CMapMgr::GetFaceToDoorDirection(CRoomInstance& room, TSVector* outDoorMidpoint) const {
  constexpr FP maxDistanceToSide = 1.1_fp;
  TSVector ignored;
  TSVector& midpoint = outDoorMidpoint ? *outDoorMidpoint : ignored;
  if (!room.doorList.empty()) {
    const int x = room.StartX(), y = room.StartY(), width = room.RoomWidth(), height = room.RoomHeight();
    const struct {
      TSVector direction, midpoint;
    } sides[] = {{{-1, 0, 0}, GetWorldPosition(x, y + height / 2)},           // left
                 {{0, 0, 1}, GetWorldPosition(x + width / 2, y)},             // upper
                 {{1, 0, 0}, GetWorldPosition(x + width, y + height / 2)},    // right
                 {{0, 0, -1}, GetWorldPosition(x + width / 2, y + height)}};  // lower
    const TSVector door = room.doorList.front()->Position();
    for (const auto& side : sides) {
      const TSVector toDoor = door - side.midpoint;
      const FP distanceToSide = Abs(side.direction.x != 0 ? toDoor.x : toDoor.z);
      if (distanceToSide >= maxDistanceToSide) continue;  // the door is on another side
      midpoint = side.midpoint;
      return side.direction;
    }
  }
  midpoint = {};  // the room has no door
  return TSVector::forward;
}
