#include "battle/skill/summon_actions.h"

#include <algorithm>
#include <cstdlib>

#include "battle/entity/assist_entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/action_args.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/battle_context.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

SummonedAssistAction::SummonedAssistAction(const ActionRecord& record) : SkillAction(record) {
  if (!HasArgs(record, 5)) return;
  AssistID = IntArg(record, 0);
  const int count = IntArg(record, 1);
  SummonRadius = IntArg(record, 3) / 1000;
  if (CheckArg(CMapMgr::IsAssist(AssistID) && count <= MaxPerAction)) SummonCnt = count;
}

void SummonedAssistAction::OnStart(Entity& caller, Skill*, FP) {
  CMapMgr* const map = CMapMgr::Get();
  if (!map) return;
  SummonedPosList.clear();
  const TSVector start = caller.Position();
  const Ref<CRoomInstance> room(BattleContext::Get().InBattle() ? map->GetCurRoomInstance() : nullptr);
  if (room && room->IsPosInRoom(start)) return SummonToMonsters(caller, *room);
  for (int i = 0; i < SummonCnt; ++i) {
    if (room) {
      CallAssistByDir(caller, GetOffset(caller, i, 1));
    } else {
      AddAssist(map->AddRoleToPos(AssistID, start + GetOffset(caller, i, SummonRadius), &caller));
    }
  }
}

void SummonedAssistAction::SummonToMonsters(Entity& caller, CRoomInstance& room) {
  const TSVector start = caller.Position();
  auto monsters = room.GetCurRoomMonsters();
  std::ranges::sort(monsters, {},
                    [&](const auto& monster) { return std::pair(monster->Position().DistanceTo(start), monster->ID); });
  const Vector2Int middle = room.GetCenterPos();
  const auto distanceToMiddle = [&](Vector2Int cell) {
    return std::abs(cell.x - middle.x) + std::abs(cell.y - middle.y);
  };
  for (int i = 0; i < SummonCnt; ++i) {
    std::vector<Vector2Int> freeCells;  // around the monster that this helper comes to
    if (i < std::ssize(monsters)) {
      constexpr int radius = 2;  // cells
      Vector2Int unused;
      freeCells = room.GetNearEmptyList(monsters[std::size_t(i)]->Position(), unused, radius);
    }
    if (freeCells.empty()) {
      SummonAssistRound(caller, room);
    } else {
      SummonAssist(caller, room, *std::ranges::min_element(freeCells, {}, distanceToMiddle));
    }
  }
}

// The helpers stand evenly around the hero. The first one is 60 degrees to the right of the direction in which he
// looks.
TSVector SummonedAssistAction::GetOffset(Entity& caller, int curIdx, FP range) const {
  const int yaw = 360 / SummonCnt * curIdx + 60;
  return caller.GetOffsetPos(Rotation::Euler(0, yaw, 0) * TSVector::forward * range);
}

// The helper appears one unit away from the hero. If a wall is there, the helper appears on the opposite side; between
// two walls, in the hero's place.
void SummonedAssistAction::CallAssistByDir(Entity& caller, TSVector dir) {
  const TSVector from = caller.Position();
  const auto isBlocked = [&](TSVector direction) {
    constexpr uint32_t walls = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone);
    constexpr FP reach = 0.8_fp;
    const auto hits = WorldMgr::Get()->PhysicsMgr().RaycastAll(from, direction, reach, walls, &caller);
    return std::ranges::any_of(hits, [](const auto& hit) { return hit.distance > 0; });
  };
  const TSVector step = !isBlocked(dir) ? dir : !isBlocked(-dir) ? -dir : TSVector::zero;
  AddAssist(CMapMgr::Get()->AddRoleToPos(AssistID, from + step, &caller));
}

void SummonedAssistAction::SummonAssistRound(Entity& caller, CRoomInstance& room) {
  const TSVector center = caller.Position();
  constexpr int distanceToWall = 2;  // cells. Only the first draw respects it
  Vector2Int cell = room.RandomItemSide(center, SummonRadius, distanceToWall);
  const auto isTaken = [&] { return std::ranges::find(SummonedPosList, cell) != SummonedPosList.end(); };
  constexpr int maxRetries = 10;  // then two helpers share the cell
  for (int retry = 0; retry < maxRetries && isTaken(); ++retry) cell = room.RandomItemSide(center, SummonRadius, 0);
  SummonAssist(caller, room, cell);
}

void SummonedAssistAction::SummonAssist(Entity& caller, CRoomInstance& room, Vector2Int cell) {
  SummonedPosList.push_back(cell);
  AddAssist(room.AddRoleToRoom(AssistID, cell, &caller));
}

void SummonedAssistAction::AddAssist(Ref<AssistCalledEntity> assist) {
  constexpr int arrivalFx = 7000007;
  if (auto effect = assist->CreatePureEffectByID(arrivalFx, Rotation::identity, {})) {
    mAppearEffList.push_back(std::move(effect));
  }
  mAssistEntList.push_back(std::move(assist));
}

void SummonedAssistAction::OnStop(Entity& caller, Skill*, FP) {
  for (const auto& effect : std::exchange(mAppearEffList, {})) caller.DisposeEffect(effect.Get());
  const auto assists = std::exchange(mAssistEntList, {});
  if (!TimerSystem::Get()) return;  // the world ends, and removes the helpers
  constexpr int departureFx = 7000008;
  for (const auto& assist : assists) assist->Leave(departureFx);
}
