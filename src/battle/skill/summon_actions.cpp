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
  helperID = IntArg(record, 0);
  const int count = IntArg(record, 1);
  radius = IntArg(record, 3) / 1000;  // rounded down
  if (CheckArg(CMapMgr::IsAssist(helperID) && count <= MaxPerAction)) helperCount = count;
}

void SummonedAssistAction::OnStart(Entity& caller) {
  CMapMgr* const map = CMapMgr::Get();
  if (!map) return;
  takenCells.clear();
  const TSVector position = caller.Position();
  const Ref<CRoomInstance> room(BattleContext::Get().InBattle() ? map->GetCurRoomInstance() : nullptr);
  if (room && room->IsPosInRoom(position)) return SummonToMonsters(caller, *room);
  for (int i = 0; i < helperCount; ++i) {
    if (room) {  // he is in a passage, or in another room
      constexpr int distance = 1;
      SummonInPassage(caller, GetOffset(caller, i, distance));
    } else {  // in the town
      AddHelper(map->AddRoleToPos(helperID, position + GetOffset(caller, i, radius), &caller));
    }
  }
}

void SummonedAssistAction::SummonToMonsters(Entity& caller, CRoomInstance& room) {
  // --- the nearest monster first
  const TSVector position = caller.Position();
  auto monsters = room.GetCurRoomMonsters();
  std::ranges::sort(monsters, {}, [&](const auto& monster) {
    return std::pair(monster->Position().DistanceTo(position), monster->ID);
  });

  // --- of the free cells around a monster, the one that is nearest to the middle of the room
  const Vector2Int middle = room.GetCenterPos();
  const auto distanceToMiddle = [&](Vector2Int cell) {
    return std::abs(cell.x - middle.x) + std::abs(cell.y - middle.y);
  };
  for (int i = 0; i < helperCount; ++i) {
    std::vector<Vector2Int> freeCells;  // around the monster that this helper comes to
    if (i < std::ssize(monsters)) {
      constexpr int cellsAround = 2;
      Vector2Int unused;  // the monster's cell
      freeCells = room.GetNearEmptyList(monsters[std::size_t(i)]->Position(), unused, cellsAround);
    }
    if (freeCells.empty()) {
      SummonAroundHero(caller, room);
    } else {
      SummonToCell(caller, room, *std::ranges::min_element(freeCells, {}, distanceToMiddle));
    }
  }
}

// The helpers stand evenly around the hero. The first one is 60 degrees to the right of the direction in which he
// looks.
TSVector SummonedAssistAction::GetOffset(Entity& caller, int helper, FP distance) const {
  const int yaw = 360 / helperCount * helper + 60;
  return caller.GetOffsetPos(Rotation::Euler(0, yaw, 0) * TSVector::forward * distance);
}

// If there is a wall, the helper appears on the opposite side of the hero. Between two walls, it appears in his place.
void SummonedAssistAction::SummonInPassage(Entity& caller, TSVector offset) {
  const TSVector from = caller.Position();
  const auto isBlocked = [&](TSVector direction) {
    constexpr uint32_t walls = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone);
    constexpr FP reach = 0.8_fp;
    const auto hits = WorldMgr::Get()->PhysicsMgr().RaycastAll(from, direction, reach, walls, &caller);
    return std::ranges::any_of(hits, [](const auto& hit) { return hit.distance > 0; });
  };
  if (isBlocked(offset)) offset = isBlocked(-offset) ? TSVector::zero : -offset;
  AddHelper(CMapMgr::Get()->AddRoleToPos(helperID, from + offset, &caller));
}

void SummonedAssistAction::SummonAroundHero(Entity& caller, CRoomInstance& room) {
  const TSVector center = caller.Position();
  constexpr int distanceToWall = 2;  // cells. The later draws ignore it
  Vector2Int cell = room.RandomItemSide(center, radius, distanceToWall);
  const auto isTaken = [&] { return std::ranges::find(takenCells, cell) != takenCells.end(); };
  constexpr int maxRetries = 10;  // then two helpers share the cell
  for (int retry = 0; retry < maxRetries && isTaken(); ++retry) cell = room.RandomItemSide(center, radius, 0);
  SummonToCell(caller, room, cell);
}

void SummonedAssistAction::SummonToCell(Entity& caller, CRoomInstance& room, Vector2Int cell) {
  takenCells.push_back(cell);
  AddHelper(room.AddRoleToRoom(helperID, cell, &caller));
}

void SummonedAssistAction::AddHelper(Ref<AssistCalledEntity> helper) {
  constexpr int arrivalFx = 7000007;
  if (auto effect = helper->CreatePureEffectByID(arrivalFx, Rotation::identity, {})) {
    arrivalEffects.push_back(std::move(effect));
  }
  helpers.push_back(std::move(helper));
}

void SummonedAssistAction::OnStop(Entity& caller) {
  for (const auto& effect : std::exchange(arrivalEffects, {})) caller.DisposeEffect(effect.Get());
  const auto leaving = std::exchange(helpers, {});
  if (!TimerSystem::Get()) return;  // the world ends, and removes the helpers
  constexpr int departureFx = 7000008;
  for (const auto& helper : leaving) helper->Leave(departureFx);
}
