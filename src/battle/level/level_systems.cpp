#include "battle/level/level_systems.h"

#include "battle/level/pickups.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/systems.h"
#include "battle/world/world_mgr.h"

namespace {

// Ticks the objects of these classes, each list as it changes: who leaves it makes the next one miss its tick.
template <class... Kinds>
class ObjectSystem : public ISystem {
 public:
  void FrameTick() override { (Tick<Kinds>(), ...); }

 private:
  template <class Kind>
  static void Tick() {
    WorldMgr& world = *WorldMgr::Get();
    for (std::size_t i = 0; Kind* const object = world.LiveEntity<Kind>(i); ++i) TickEntity(*Ref<BaseEntity>(object));
  }
};

}  // namespace

void RegisterLevelSystems(WorldMgr& world) {
  using Pickups =
      ObjectSystem<CGameObjFoodEntity2001, CGameObjFoodEntity3001, CGameObjFoodEntity4001, CGameObjFoodEntity4002,
                   CGameObjFoodEntity5001, CGameObjFoodEntity6001, CGameObjFoodEntity7001>;
  world.RegisterSystem(Make<Pickups>());
  world.RegisterSystem(Make<KindSystem<SkillGoodBase>>());
}
