// People whom a task of the player puts into a run. He has to find them in a certain map and room, or free them from a
// cage.
#include <algorithm>

#include "battle/entity/facing.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/objects/cage.h"
#include "battle/town/people.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/math_utils.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "proto/battle_room.h"
#include "proto/enums.h"
#include "proto/task.h"
#include "shell/events/town.h"
#include "shell/post.h"

// In a team, only the tasks of its captain count.
void WorldPlayers::CreateDynamicNpc(bool isTeamMode) {
  if (!BattleContext::Get().InBattle() || !EntHost()) return;
  if (isTeamMode) {
    const auto captain = BattleContext::Get().CaptainProfile();
    if (!captain) return;
    for (const auto& task : captain->vecTaskData) CreateDynamicNpcInternal(task, captain->uUin);
  } else {
    constexpr int64_t alone = -1;  // as NpcSpawnInfo::OwnerPlayerID
    for (const auto& task : BattleContext::Get().tasks) CreateDynamicNpcInternal(task, alone);
  }
}

void WorldPlayers::CreateDynamicNpcInternal(const Ref<TUserTaskInfo>& info, int64_t uinID) {
  if (info->bTaskState != E_TASK_STATE_PROGRESS) return;
  const auto row = CDTMgr::Instance().DT_TaskInfo.GetItemByID(info->iTaskId);
  if (!row || row->iNpcCompleteID == 0) return;
  CMapMgr& map = *CMapMgr::Get();
  CBattleData& run = EntHost()->BattleData();
  for (const auto& desire : info->vecDesire) {
    const bool isMeeting = desire->iCommonId == E_TASK_TARGET_DIALOG;
    const bool isRescue = desire->iCommonId == E_TASK_TARGET_RESCUE;
    if ((!isMeeting && !isRescue) || desire->sJumpTo.empty()) continue;  // for others, sJumpTo is no place in a run
    const auto place = CellNumbers(desire->sJumpTo, ';');
    if (place.size() < 2) continue;
    const int mapIndex = place[0], roomType = place[1];  // such as "2;1"
    if (mapIndex <= 0) continue;
    const NpcSpawnInfo guest{.Level = mapIndex,
                             .ID = row->iNpcCompleteID,
                             .RoomType = ERoomType(roomType),
                             .OwnerPlayerID = uinID,
                             .TaskInfo = info};
    // If the place is on a later map, CMapMgr::CheckCreateNpcOrCage() creates the guest there.
    if (isMeeting) {
      run.NpcSpawns.push_back(guest);
      if (guest.Level == map.CurMapIndex) map.CreateNpc(guest);
    } else {
      run.CageSpawns.push_back(guest);
      if (guest.Level == map.CurMapIndex) map.CreateCage(guest);
    }
  }
}

CRoomInstance* CMapMgr::FindRoom(ERoomType roomType) const {
  const auto room = std::ranges::find(RoomInsts, roomType, [](const auto& each) { return each->RoomType(); });
  return room != RoomInsts.end() ? room->Get() : nullptr;
}

void CMapMgr::CheckCreateNpcOrCage() {
  Player* const host = WorldMgr::Get()->EntHost();
  if (!host) return;
  const CBattleData& run = host->BattleData();
  for (const NpcSpawnInfo& guest : run.NpcSpawns) {
    if (guest.Level == CurMapIndex) CreateNpc(guest);
  }
  for (const NpcSpawnInfo& prisoner : run.CageSpawns) {
    if (prisoner.Level == CurMapIndex) CreateCage(prisoner);
  }
}

Ref<BaseEntity> CMapMgr::CreateNpc(const NpcSpawnInfo& info) {
  CRoomInstance* const room = FindRoom(info.RoomType);
  if (info.ID == 0 || !room) return nullptr;
  constexpr int anywhere = 0;  // not near the middle of the room
  const Vector2Int cell = room->RandomPosCenterVec(anywhere);
  TSVector position = GetWorldPosition(room->StartX() + cell.x, room->StartY() + cell.y);
  // In the start room, the person stands in front of the door, 3 m from the wall. The cell is drawn all the same.
  TSVector middleOfDoorSide;
  const TSVector toDoor = GetFaceToDoorDirection(&middleOfDoorSide);
  if (room->TmxInfo()->IsStart()) position = middleOfDoorSide - toDoor * 3;
  const FP angle = MathUtils::getAngle(toDoor);
  const auto entity =
      WorldMgr::Get()->CreateEntityByTypeID(info.ID, ETypeEntity::NPC, position, Rotation::Euler(0, angle, 0));
  if (auto* const npc = dynamic_cast<NPCEntity*>(entity.Get())) {
    npc->OwnerPlayerID = info.OwnerPlayerID;
    if (npc->AttackCtrl) npc->AttackCtrl->RotateHero(angle);
  }
  X2LBridge::Post(
      MLEvent_M2L_BattleUpdateNPCTaskInfo{.PlyerUID = info.OwnerPlayerID, .NPCID = info.ID, .TaskInfo = info.TaskInfo});
  AddMapEntity(entity);
  return entity;
}

Ref<BaseEntity> CMapMgr::CreateCage(const NpcSpawnInfo& info) {
  CRoomInstance* const room = FindRoom(info.RoomType);
  if (!room) return nullptr;
  constexpr int distanceFromMiddle = 3;  // cells
  const Vector2Int cell = room->RandomPosCenterVec(distanceFromMiddle);
  const auto entity = CreateGood(ObjectIds::cage, room->StartX() + cell.x, room->StartY() + cell.y);
  if (auto* const cage = dynamic_cast<PrisonerCage*>(entity.Get())) {
    cage->NpcID = info.ID;
    cage->OwnerPlayerID = info.OwnerPlayerID;
    cage->BattleInTask = info.TaskInfo;
  }
  AddMapEntity(entity);
  return entity;
}
