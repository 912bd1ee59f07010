// Who is near somebody or some place, and whom one would attack.
#pragma once

#include <vector>

#include "battle/forward.h"

class WorldQueries {
 public:
  // All answers are lists of their own.
  std::vector<Ref<Entity>> GetRoundEntities(Entity& entity, FP range);  // of the other side
  std::vector<Ref<Entity>> GetRoundFriends(Entity& entity, FP range);   // of the own side, itself among them
  std::vector<Ref<Entity>> GetRoundMonstersByPos(TSVector pos, FP range, BaseEntity* exceptEnt);
  std::vector<Ref<BaseEntity>> GetRoundDestructibleBoxByPos(TSVector pos, FP range, BaseEntity* exceptEnt);
  bool CheckHasObstacle(Entity& entSelf, Entity& entTarget);

  // --- whom one attacks (entity/attack_target.cpp)
  Entity* FindTargetInRange(Entity& entSelf, FP dist);  // the nearest monster that a hero or his helper can see
  // The same, also behind walls. Only this one finds heroes for monsters: the last one in range, not the nearest.
  Entity* FindTargetThroughWalls(Entity& entSelf, FP dist);
  Player* FindTarget(Entity& ent, FP nearDis);

  // --- nothing here calls these
  Entity* FindTargetInRangeBySameType(Entity& entSelf, FP minDist, FP dist);

 protected:
  ~WorldQueries() = default;

 private:
  WorldMgr& World();
};
