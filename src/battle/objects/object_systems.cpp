#include "battle/objects/object_systems.h"

#include "battle/objects/pickups.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/systems.h"
#include "battle/world/world_mgr.h"

// What one hero picks up must not hold up the others' pickups: in a team each device sees other ones end.
void RegisterLevelSystems(WorldMgr& world) {
  using Pickups =
      KindSystem<CGameObjFoodEntity2001, CGameObjFoodEntity3001, CGameObjFoodEntity4001, CGameObjFoodEntity4002,
                 CGameObjFoodEntity5001, CGameObjFoodEntity6001, CGameObjFoodEntity7001>;
  world.RegisterSystem(Make<Pickups>());
  world.RegisterSystem(Make<KindSystem<SkillGoodBase>>());
}
