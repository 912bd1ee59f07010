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
  if (index == -1 || index == player.CurRoomIndex || !GetEntityEnteredRoom(player, index)) return;
  if (!RoomFight::AreDoorsFree(*RoomInsts[std::size_t(index)])) return;
  roomFight->SetCurRoomIndex(player.CurRoomIndex = index);
  OnEnterRoom(player);
}

// Also tests the place behind the entity, so that no door closes on its back.
bool CMapMgr::GetEntityEnteredRoom(const BaseEntity& entity, int index) const {
  TSVector back = -entity.transform->Forward() * 0.2_fp;
  const auto* const body = entity.GoLogic ? entity.GoLogic->GetComponent<CustomTSCapsuleCollider>() : nullptr;
  if (body) back = back * body->Radius();
  return GetEntityRoomIndex(entity.Position() + back) == index;
}

void CMapMgr::OnEnterRoom(Player& player) {
  CRoomInstance* const room = GetRoomInstByIndex(player.CurRoomIndex);
  if (!room) return;
  const auto fights = [&] { return room->IsMonstRoom() && room->RoomState() != ERoomState::ePassed; };
  if (fights()) {
    roomFight->Begin(*room, player.Position());
  } else {
    wayFinding->Init(Ref(room));
    if (room->IsExitRoom()) OpenPortal(*room);
  }
  // The room may be a fight again after the boss has died, because of a monster out of a box. Then there is no
  // entrance.
  const MonsterEntity* const boss = room->GetBossEntity();
  if (fights() && room->IsBossRoom() && !(boss && IsDeadOrRemoved(boss))) {
    DispatchEvent(QVMapEvent::EnterBossRoom, 0);
    room->OnEnterBossRoom();
  }
  if (player.IsSelf) MarkRoomVisited(GetRoomInstByPos(player.Position()));
  ShowTutorialInRoom(*room);
  if (!fights()) return;
  for (Player* const each : WorldMgr::Get()->GetPlayers()) DispatchEvent(QVMapEvent::EnterNewRoom, 0, {each});
}

void CMapMgr::ForceSetEntityInRoom(BaseEntity& entity, TSVector targetPos, int targetRoomIndex) {
  if (entity.GoLogic) entity.SetPosition(targetPos);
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

void CMapMgr::ResetPlayerPos(TSVector position) {
  WorldMgr& world = *WorldMgr::Get();
  if (!BattleContext::Get().InBattle()) {
    Player* const host = world.EntHost();
    if (!host || !BattleContext::Get().InTown()) return;
    const TSVector place = world.GetPlayerPosByLobby(0);
    host->SetPosition(position + TSVector{place.x, 0, place.z});
    host->transform->SetRotation(Rotation::Euler(0, -180, 0));
    return;
  }
  if (RoomInsts.empty()) return;
  if (position == TSVector::zero) {
    const auto start = std::ranges::find_if(RoomInsts, [](const auto& room) { return room->TmxInfo()->IsStart(); });
    if (start != RoomInsts.end()) position = (*start)->GetRoomCenterWorldPos();
  }
  const CRoomInstance* const room = GetRoomInstByPos(position);
  const FP angle = MathUtils::getAngle(GetFaceToDoorDirection());
  const auto players = world.GetPlayers();
  for (std::size_t i = 0; i < players.size(); ++i) {
    Player& player = *players[i];
    const TSVector place = players.size() > 1 ? world.GetPlayerPos(int(i)) : TSVector();
    CustomTSTransform& transform = *player.transform;
    transform.SetRotation(Rotation::Euler(0, angle, 0));
    const TSVector wanted =
        position + transform.Right().Normalized() * place.x + transform.Forward().Normalized() * place.z;
    player.SetPosition(room ? room->NearestFree(wanted) : wanted);  // small rooms have no place for a whole party
    if (player.GetIsDead() && BattleContext::Get().isTeamBattle) player.OnRevive();  // alone he is asked first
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
  TSVector ignored;
  TSVector& midpoint = outDoorMidpoint ? *outDoorMidpoint : ignored;
  if (!room.doorList.empty()) {
    const int x = room.StartX(), y = room.StartY(), W = room.RoomWidth(), H = room.RoomHeight();
    const struct {
      TSVector direction, midpoint;
    } sides[] = {{{-1, 0, 0}, GetWorldPosition(x, y + H / 2)},
                 {{0, 0, 1}, GetWorldPosition(x + W / 2, y)},
                 {{1, 0, 0}, GetWorldPosition(x + W, y + H / 2)},
                 {{0, 0, -1}, GetWorldPosition(x + W / 2, y + H)}};
    const TSVector door = room.doorList.front()->Position();
    for (const auto& side : sides) {
      const TSVector way = door - side.midpoint;
      if (Abs(side.direction.x != 0 ? way.x : way.z) >= 1.1_fp) continue;  // the door isn't on this side
      midpoint = side.midpoint;
      return side.direction;
    }
  }
  midpoint = {};
  return TSVector::forward;
}
