#include "battle/objects/object_systems.h"

#include "battle/objects/pickups.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/systems.h"
#include "battle/world/world_mgr.h"

namespace {

// One kind after the other, by their ids. What one hero picks up must not hold up the others' pickups: in a team each
// device sees other ones end.
class PickupSystem : public EntitySystem {
  int PlaceOf(const BaseEntity& entity) const override {
    return dynamic_cast<const CGameObjFoodBaseEntity*>(&entity) ? entity.IDType : notMine;
  }
};

}  // namespace

void RegisterLevelSystems(WorldMgr& world) {
  world.RegisterSystem(Make<PickupSystem>());
  world.RegisterSystem(Make<KindSystem<SkillGoodBase>>());
}
