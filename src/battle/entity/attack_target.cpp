// How an entity finds its target, and how an entity becomes invisible, so that monsters don't aim at it.
#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/objects/fighting_trap.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables/characters.h"
#include "platform/text.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

Entity* Entity::AttackTarget() {
  if (ForceHatredFlag) return nullptr;
  Entity* const stored = _AttackTarget.Get();
  // A hero's walk and his weapon set his target by SetAttackTarget(), and so does a trap's behaviour tree.
  if (TypeEntity == ETypeEntity::Hero || TypeEntity == ETypeEntity::NeutralTrap) return stored;
  if (!ForceUpdateAtkTarget && stored && !stored->IsDead() && !stored->IsInvisible) {
    return stored->CanBeHatred ? stored : nullptr;
  }
  constexpr int everywhere = 999999;
  Entity* const found = TypeEntity == ETypeEntity::Assist ? mWorldMgr->FindTargetInRange(*this, GetAttackRange())
                                                          : mWorldMgr->FindTarget(*this, everywhere);
  _AttackTarget = found;
  return found && found->CanBeHatred ? found : nullptr;
}

void Entity::SetAttackTarget(Entity* target) {
  const bool isAlive = target && !target->IsDead();
  if (isAlive || TypeEntity == ETypeEntity::Hero) _AttackTarget = target;  // only a hero can lose his target
}

int Entity::RowWeapon() const { return Data_table ? Data_table->iWeaponID : 0; }
FP Entity::GetAttackRange() const { return Data_table ? ParseFP(Data_table->sAttackRange) : FP(0); }
FP Entity::GetScoutRange() const { return Data_table ? ParseFP(Data_table->sscoutRange) : FP(0); }

// --- searches

namespace {

struct Range {
  FP min = 0, max;
};
enum class Walls { StopSight, DontMatter };

// The nearest monster in the range. If there is none, the nearest trap that is awake. Of two at the same distance, the
// one with less HP.
Entity* FindMonsterInRange(WorldMgr& world, Entity& entSelf, Range range, Walls walls) {
  Entity* best = nullptr;
  FP bestDistance = range.max;
  const auto consider = [&](Entity& other) {
    if (other.IsDead() || !other.Body() || other.Body()->Layer() != CLayerMgr::Monster) return;
    const TSVector delta = other.Position() - entSelf.Position();
    if (delta.IsLongerThan(bestDistance)) return;
    const FP distance = delta.Length();
    if (distance <= range.min || distance >= range.max) return;
    const bool isBetter =
        distance < bestDistance || (distance == bestDistance && best && other.HPValue() < best->HPValue());
    if (!isBetter) return;
    if (walls == Walls::StopSight && world.CheckHasObstacle(entSelf, other)) return;
    best = &other;
    bestDistance = distance;
  };
  for (MonsterEntity* const monster : world.GetMonsters()) consider(*monster);
  if (best) return best;
  for (NeutralTrapEntity* const trap : world.GetEntities<NeutralTrapEntity>()) {
    if (trap->StopTheDoor) consider(*trap);
  }
  return best;
}

// The nearest living hero in the range, also an invisible one.
Entity* FindPlayerInRange(WorldMgr& world, Entity& entSelf, Range range) {
  Entity* nearest = nullptr;
  for (Player* const player : world.GetPlayers()) {
    const FP distance = player->Position().DistanceTo(entSelf.Position());
    if (player->IsDead() || distance < range.min || distance > range.max) continue;
    nearest = player;
    range.max = distance;
  }
  return nearest;
}

}  // namespace

Entity* WorldQueries::FindTargetInRange(Entity& entSelf, FP dist) {
  if (!entSelf.IsOnHeroesSide()) return nullptr;
  return FindMonsterInRange(World(), entSelf, {.max = dist}, Walls::StopSight);
}

Entity* WorldQueries::FindTargetThroughWalls(Entity& entSelf, FP dist) {
  if (entSelf.IsOnHeroesSide()) return FindMonsterInRange(World(), entSelf, {.max = dist}, Walls::DontMatter);
  return entSelf.IsMonster() ? FindPlayerInRange(World(), entSelf, {.max = dist}) : nullptr;
}

// Finds a friend, and not an enemy.
Entity* WorldQueries::FindTargetInRangeBySameType(Entity& entSelf, FP minDist, FP dist) {
  const Range range{.min = minDist, .max = dist};
  if (entSelf.IsMonster()) return FindMonsterInRange(World(), entSelf, range, Walls::DontMatter);
  return entSelf.IsOnHeroesSide() ? FindPlayerInRange(World(), entSelf, range) : nullptr;
}

// The nearest living hero who is nearer than nearDis, and isn't invisible.
Player* WorldQueries::FindTarget(Entity& ent, FP nearDis) {
  Player* nearest = nullptr;
  const auto players = World().GetPlayers();
  for (Player* const player : players) {
    const TSVector delta = player->Position() - ent.Position();
    constexpr FP tiny = FP::FromRaw(1);
    const bool isNearer = !delta.IsLongerThan(nearDis - tiny);  // distance < nearDis, without a square root
    if (player->IsDead() || player->IsInvisible || !isNearer) continue;
    nearest = player;
    if (players.size() > 1) nearDis = delta.Length();  // a single hero needs no comparison
  }
  return nearest;
}

// --- invisibility: monsters don't aim at the entity until it ends

void Entity::SetInvisible() {
  if (!std::exchange(IsInvisible, true)) SetViewInvisible();
}
void Entity::ResumeVisible() {
  if (std::exchange(IsInvisible, false)) ResumeViewVisible();
}
void Entity::SetViewInvisible() {
  constexpr int vanishEffect = 8100003;
  X2MBridge::Post(LMEvent_StartInvisible{.View = EntView});
  PlayEffect(vanishEffect);
}
void Entity::ResumeViewVisible() { X2MBridge::Post(LMEvent_ResumeVisible{.View = EntView}); }
