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
  SummonRadius = IntArg(record, 3) / 1000;
  if (CheckArg(CMapMgr::IsAssist(AssistID) && IntArg(record, 1) <= MaxPerAction)) SummonCnt = IntArg(record, 1);
}

void SummonedAssistAction::OnStart(Entity& caller, Skill*, FP) {
  CMapMgr* const map = CMapMgr::Get();
  if (!map) return;
  SummonedPosList.clear();
  const TSVector start = caller.Position();
  const Ref<CRoomInstance> room(BattleContext::Get().InBattle() ? map->GetCurRoomInstance() : nullptr);
  if (!room) {
    for (int i = 0; i < SummonCnt; ++i) {
      AddAssist(map->AddRoleToPos(AssistID, start + GetOffset(caller, i, SummonRadius), &caller));
    }
    return;
  }
  if (!room->IsPosInRoom(start)) {
    for (int i = 0; i < SummonCnt; ++i) CallAssistByDir(caller, GetOffset(caller, i, 1));
    return;
  }
  auto monsters = room->GetCurRoomMonsters();
  std::ranges::sort(monsters, {},
                    [&](const auto& monster) { return std::pair(monster->Position().DistanceTo(start), monster->ID); });
  // Of the free cells around a monster, the helper gets the one that is nearest to the middle of the room.
  const Vector2Int middle = room->GetCenterPos();
  const auto way = [&](Vector2Int cell) { return std::abs(cell.x - middle.x) + std::abs(cell.y - middle.y); };
  for (std::size_t i = 0; i < std::size_t(std::max(SummonCnt, 0)); ++i) {
    Vector2Int center;
    const auto cells =
        i < monsters.size() ? room->GetNearEmptyList(monsters[i]->Position(), center, 2) : std::vector<Vector2Int>();
    if (cells.empty()) {
      SummonAssistRound(caller, *room);
    } else {
      SummonAssist(caller, *room, *std::ranges::min_element(cells, {}, way));
    }
  }
}

// The helpers stand evenly around the hero. The first one is 60 degrees to the right of the direction in which he
// looks.
TSVector SummonedAssistAction::GetOffset(Entity& caller, int curIdx, FP range) const {
  const int yaw = 360 / SummonCnt * curIdx + 60;
  return caller.GetOffsetPos(Rotation::Euler(0, yaw, 0) * TSVector::forward * range);
}

// The helper appears one step away from the hero. If a wall is there, he appears on the opposite side; between two
// walls, in the hero's place.
void SummonedAssistAction::CallAssistByDir(Entity& caller, TSVector dir) {
  const TSVector from = caller.Position();
  const auto isBlocked = [&](TSVector way) {
    constexpr uint32_t walls = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone);
    const auto hits = WorldMgr::Get()->PhysicsMgr().RaycastAll(from, way, 0.8_fp, walls, &caller);
    return std::ranges::any_of(hits, [](const auto& hit) { return hit.distance > 0; });
  };
  const TSVector step = !isBlocked(dir) ? dir : !isBlocked(-dir) ? -dir : TSVector::zero;
  AddAssist(CMapMgr::Get()->AddRoleToPos(AssistID, from + step, &caller));
}

void SummonedAssistAction::SummonAssistRound(Entity& caller, CRoomInstance& room) {
  const TSVector center = caller.Position();
  Vector2Int cell = room.RandomItemSide(center, SummonRadius, 2);
  const auto isTaken = [&] { return std::ranges::find(SummonedPosList, cell) != SummonedPosList.end(); };
  for (int again = 0; again < 10 && isTaken(); ++again) cell = room.RandomItemSide(center, SummonRadius, 0);
  SummonAssist(caller, room, cell);
}

void SummonedAssistAction::SummonAssist(Entity& caller, CRoomInstance& room, Vector2Int cell) {
  SummonedPosList.push_back(cell);
  AddAssist(room.AddRoleToRoom(AssistID, cell, &caller));
}

void SummonedAssistAction::AddAssist(Ref<AssistCalledEntity> assist) {
  if (!assist) return;
  constexpr int appears = 7000007;
  if (auto effect = assist->CreatePureEffectByID(appears, Rotation::identity, {})) {
    mAppearEffList.push_back(std::move(effect));
  }
  mAssistEntList.push_back(std::move(assist));
}

void SummonedAssistAction::OnStop(Entity& caller, Skill*, FP) {
  for (const auto& effect : std::exchange(mAppearEffList, {})) caller.DisposeEffect(effect.Get());
  const auto assists = std::exchange(mAssistEntList, {});
  if (!TimerSystem::Get()) return;  // the world ends, and removes the helpers
  constexpr int leaves = 7000008;
  for (const auto& assist : assists) assist->Leave(leaves);
}
