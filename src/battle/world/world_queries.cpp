/*
 * Finds the living entities near an entity or a point, and tests whether a wall or stone blocks
 * the line between two entities. Each search walks the world's current entities, filters them and
 * returns a new list of Refs. The searches around a point also sort their result through
 * SortByDistance, while those around an entity keep the world's order. Ranges are exclusive: with
 * a range of 5, an entity exactly 5 away is left out.
 */
#include "battle/world/world_queries.h"

#include <algorithm>

#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/objects/boxes.h"
#include "battle/objects/fighting_trap.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

WorldMgr& WorldQueries::World() { return static_cast<WorldMgr&>(*this); }

namespace {

FP Distance(const BaseEntity& a, const BaseEntity& b) { return (a.Position() - b.Position()).Length(); }

template <class T>
void SortByDistance(std::vector<Ref<T>>& list, TSVector pos) {
  // The ID breaks ties, because this sort doesn't keep the order of equal elements. Distances 3,
  // 2, 2 with IDs 5, 9, 4 give the order 4, 9, 5.
  std::ranges::sort(list, {},
                    [&](const auto& entity) { return std::pair((entity->Position() - pos).Length().raw, entity->ID); });
}

}  // namespace

std::vector<Ref<Entity>> WorldQueries::GetRoundEntities(Entity& entity, FP range) {
  std::vector<Ref<Entity>> found;
  const auto add = [&](const auto& candidates) {
    for (auto* const other : candidates) {
      if (!other->IsDead() && !other->IsGhost() && Distance(*other, entity) < range)
        found.push_back(Ref<Entity>(other));
    }
  };
  if (entity.IsOnHeroesSide()) {
    add(World().GetMonsters());
  } else {
    add(World().GetPlayers());
  }
  return found;
}

std::vector<Ref<Entity>> WorldQueries::GetRoundFriends(Entity& entity, FP range) {
  std::vector<Ref<Entity>> found;
  World().ForEachEntity([&](BaseEntity& other) {
    auto* const candidate = dynamic_cast<Entity*>(&other);
    // The cast gives null for a BaseEntity that is no Entity, so IsDeadOrRemoved has to stay ahead
    // of the calls through candidate.
    if (IsDeadOrRemoved(candidate) || candidate->IsGhost() || !WorldMgr::IsSameTeam(candidate, &entity)) return;
    if (Distance(*candidate, entity) < range) found.push_back(Ref<Entity>(candidate));
  });
  return found;
}

std::vector<Ref<Entity>> WorldQueries::GetRoundMonstersByPos(TSVector pos, FP range, BaseEntity* exceptEnt) {
  std::vector<Ref<Entity>> found;
  const auto add = [&](Entity* other) {
    if (IsDeadOrRemoved(other) || other->IsGhost() || other == exceptEnt) return;
    if ((other->Position() - pos).Length() < range) found.push_back(Ref<Entity>(other));
  };
  for (MonsterEntity* const monster : World().GetMonsters()) add(monster);
  for (NeutralTrapEntity* const trap : World().GetEntities<NeutralTrapEntity>()) add(trap);
  // Sorting waits for both loops, so that a trap 2 away comes before a monster 5 away.
  SortByDistance(found, pos);
  return found;
}

std::vector<Ref<BaseEntity>> WorldQueries::GetRoundDestructibleBoxByPos(TSVector pos, FP range, BaseEntity* exceptEnt) {
  std::vector<Ref<BaseEntity>> found;
  World().ForEachEntity([&](BaseEntity& other) {
    const bool isBox = dynamic_cast<BreakableBox*>(&other);
    if (!isBox || IsDeadOrRemoved(&other) || &other == exceptEnt) return;
    if (other.Position().DistanceTo(pos) < range) found.push_back(Ref(&other));
  });
  SortByDistance(found, pos);
  return found;
}

bool WorldQueries::CheckHasObstacle(Entity& entSelf, Entity& entTarget) {
  const TSVector toTarget = entTarget.Position() - entSelf.Position(), direction = toTarget.Normalized();
  TSVector origin = entSelf.Position();
  FP length = toTarget.Length();
  const auto* const capsule = entSelf.Body() ? entSelf.Body()->GetComponent<CustomTSCapsuleCollider>() : nullptr;
  if (capsule) {  // from the surface of the body to the middle of the target. A wall behind the target doesn't count
    origin = origin + capsule->ScaledCenter() + direction * capsule->Radius();
    // With a radius of 0.5, a target 5 away leaves a ray of 4.5. One only 0.3 away would give
    // -0.2, hence the limit at 0.
    length = Max(length - capsule->Radius(), 0);
  }
  constexpr uint32_t walls = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone);
  const auto hits = World().PhysicsMgr().RaycastAll(origin, direction, length, walls, &entSelf);
  return !hits.empty();
}
