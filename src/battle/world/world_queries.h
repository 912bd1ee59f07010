// A part of WorldMgr: which entities are near, and which one to attack. Distances are in metres.
#pragma once

#include <vector>

#include "battle/forward.h"

class WorldQueries {
 public:
  // Living enemies, but no ghosts (Entity::IsGhost): monsters for heroes and their helpers, heroes for all others.
  std::vector<Ref<Entity>> GetRoundEntities(Entity& entity, FP range);
  std::vector<Ref<Entity>> GetRoundFriends(Entity& entity, FP range);  // all on its side but ghosts, also itself

  // The next two return the nearest first, without exceptEnt, which may be null.
  std::vector<Ref<Entity>> GetRoundMonstersByPos(TSVector pos, FP range, BaseEntity* exceptEnt);  // and traps
  std::vector<Ref<BaseEntity>> GetRoundDestructibleBoxByPos(TSVector pos, FP range, BaseEntity* exceptEnt);

  bool CheckHasObstacle(Entity& entSelf, Entity& entTarget);  // true: a wall or a stone is between them

  // --- targets (entity/attack_target.cpp). They return null if there is none.
  // For heroes and helpers: the nearest monster that isn't behind a wall. Only without one: the nearest such trap.
  Entity* FindTargetInRange(Entity& entSelf, FP dist);
  // The same, also behind walls. For monsters: the nearest living hero, even if he is invisible.
  Entity* FindTargetThroughWalls(Entity& entSelf, FP dist);
  Player* FindTarget(Entity& ent, FP nearDis);  // the nearest living hero who isn't invisible, closer than nearDis

  // --- nothing here calls these
  Entity* FindTargetInRangeBySameType(Entity& entSelf, FP minDist, FP dist);

 protected:
  ~WorldQueries() = default;

 private:
  WorldMgr& World();
};
