// How an entity finds its target, and how a hero hides from monsters.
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
  // A hero's walk and his weapon search for him, and a trap's behaviour tree for the trap.
  if (TypeEntity == ETypeEntity::Hero || TypeEntity == ETypeEntity::NeutralTrap) return stored;
  if (!ForceUpdateAtkTarget && stored && !stored->IsDead() && !stored->IsInvisible) {
    return stored->CanBeHatred ? stored : nullptr;
  }
  constexpr int everywhere = 999999;
  Entity* const found = TypeEntity == ETypeEntity::Assist ? mWorldMgr->FindTargetInRange(*this, GetAttackRange())
                                                          : mWorldMgr->FindTarget(*this, everywhere);
  _AttackTarget = found;
  // If the nearest hero is invisible, a monster has no target, even if another hero is near.
  return found && found->CanBeHatred && !found->IsInvisible ? found : nullptr;
}

void Entity::SetAttackTarget(Entity* target) {
  if (TypeEntity == ETypeEntity::Hero || (target && !target->IsDead())) _AttackTarget = target;
}

int Entity::RowWeapon() const { return Data_table ? Data_table->iWeaponID : 0; }
FP Entity::GetAttackRange() const { return Data_table ? ParseFP(Data_table->sAttackRange) : FP(0); }
FP Entity::GetScoutRange() const { return Data_table ? ParseFP(Data_table->sscoutRange) : FP(0); }

// --- searches

namespace {

// The nearest target. Of two at the same distance, the one with less HP.
struct Choice {
  FP curDis;  // of target, or the range of the search
  Entity* target = nullptr;
  bool IsBetter(FP distance, const Entity& candidate) const {
    return distance < curDis || (distance == curDis && target && candidate.HPValue() < target->HPValue());
  }
};

// Monsters first, then traps that are awake. Both at a distance between minDist and dist.
Entity* FindMonsterInRange(WorldMgr& world, Entity& entSelf, FP minDist, FP dist, bool ignoreObstacle) {
  Choice best{.curDis = dist};
  const auto look = [&](Entity& other) {
    if (other.IsDead() || !other.GoLogic || other.GoLogic->Layer() != CLayerMgr::Monster) return;
    const TSVector way = other.Position() - entSelf.Position();
    if (way.IsLongerThan(best.curDis)) return;
    const FP d = way.Length();
    if (d <= minDist || d >= dist || !best.IsBetter(d, other)) return;
    if (!ignoreObstacle && world.CheckHasObstacle(entSelf, other)) return;
    best = {.curDis = d, .target = &other};
  };
  for (MonsterEntity* const monster : world.GetMonsters()) look(*monster);
  if (best.target) return best.target;
  for (NeutralTrapEntity* const trap : world.GetEntities<NeutralTrapEntity>()) {
    if (trap->StopTheDoor) look(*trap);
  }
  return best.target;
}

// The last hero in range, which need not be the nearest.
Entity* FindPlayerInRange(WorldMgr& world, Entity& entSelf, FP minDist, FP dist) {
  Entity* target = nullptr;
  for (Player* const player : world.GetPlayers()) {
    const FP d = player->Position().DistanceTo(entSelf.Position());
    if (!player->IsDead() && d >= minDist && d <= dist) target = player;
  }
  return target;
}

}  // namespace

Entity* WorldQueries::FindTargetInRange(Entity& entSelf, FP dist) {
  return entSelf.IsOnHeroesSide() ? FindMonsterInRange(World(), entSelf, 0, dist, false) : nullptr;
}

Entity* WorldQueries::FindTargetThroughWalls(Entity& entSelf, FP dist) {
  if (entSelf.IsOnHeroesSide()) return FindMonsterInRange(World(), entSelf, 0, dist, true);
  return entSelf.IsMonster() ? FindPlayerInRange(World(), entSelf, 0, dist) : nullptr;
}

Entity* WorldQueries::FindTargetInRangeBySameType(Entity& entSelf, FP minDist, FP dist) {
  if (entSelf.IsMonster()) return FindMonsterInRange(World(), entSelf, minDist, dist, true);
  return entSelf.IsOnHeroesSide() ? FindPlayerInRange(World(), entSelf, minDist, dist) : nullptr;
}

// The nearest living hero who is nearer than nearDis.
Player* WorldQueries::FindTarget(Entity& ent, FP nearDis) {
  Player* nearest = nullptr;
  const auto players = World().GetPlayers();
  for (Player* const player : players) {
    const TSVector way = player->Position() - ent.Position();
    if (player->IsDead() || way.IsLongerThan(nearDis - FP::FromRaw(1))) continue;  // >= nearDis
    nearest = player;
    if (players.size() > 1) nearDis = way.Length();  // a hero alone needs no root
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
  constexpr int vanish = 8100003;  // effect
  X2MBridge::Post(LMEvent_StartInvisible{.View = EntView});
  PlayEffect(vanish);
}
void Entity::ResumeViewVisible() { X2MBridge::Post(LMEvent_ResumeVisible{.View = EntView}); }
