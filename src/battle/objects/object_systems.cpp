#include "battle/objects/object_systems.h"

#include <span>

#include "battle/level/object_ids.h"
#include "battle/objects/fighting_trap.h"
#include "battle/objects/pickups.h"
#include "battle/objects/theme_hazard_turns.h"
#include "battle/skill/spell_objects.h"
#include "battle/town/people.h"
#include "battle/world/systems.h"
#include "battle/world/world_mgr.h"

namespace {

// Ticks the pickups, sorted by config id. On the devices of a team, gold disappears in different frames. All other
// pickups have to move alike, so the order doesn't depend on which pickups are left.
class PickupSystem : public EntitySystem {
  int GetTickOrder(const BaseEntity& entity) const override {
    return dynamic_cast<const PickupBase*>(&entity) ? entity.IDType : notHandled;
  }
};

// The room objects that are ticked, in this order. Walls, doors and other objects need no ticks.
constexpr IdRange obstaclesAndTraps[] = {{10300, 10300}, {13011, 13155},   // boxes
                                         {10303, 10303}, {10352, 10363},   // trees
                                         {10304, 10304},                   // ores
                                         {10400, 10402}, {10406, 10407}};  // spikes and mud
constexpr IdRange events[] = {{10703, 10705},
                              {10709, 10709},   // wells, wheels and others, and the challenge
                              {10721, 10726},   // people of the town
                              {10800, 10800}};  // boxes with a reward

class RoomObjectSystem : public EntitySystem {
 public:
  explicit RoomObjectSystem(std::span<const IdRange> ranges) : ranges(ranges) {}

 private:
  const std::span<const IdRange> ranges;
  int GetTickOrder(const BaseEntity& entity) const override {
    int idsBefore = 0;  // in the ranges before this one
    for (const IdRange range : ranges) {
      if (range.Contains(entity.ClassID)) return idsBefore + entity.ClassID - range.first;
      idsBefore += range.last - range.first + 1;
    }
    return notHandled;
  }
};

}  // namespace

std::vector<Ref<ISystem>> CreateLevelSystems() {
  return {Make<RoomObjectSystem>(obstaclesAndTraps),
          Make<PickupSystem>(),
          Make<KindSystem<SkillGoodBase>>(),
          Make<RoomObjectSystem>(events),
          Make<KindSystem<NPCEntity>>(),
          Make<KindSystem<NeutralTrapEntity>>(),
          Make<HazardSystem>()};
}
