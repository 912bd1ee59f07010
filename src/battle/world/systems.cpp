// The order in which the entities of a world are ticked: RegisterSystems(), at the end. It is the same on all devices.
#include "battle/world/systems.h"

#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/entity/assist_entity.h"
#include "battle/entity/boss_part.h"
#include "battle/entity/player.h"
#include "battle/objects/object_systems.h"
#include "battle/skill/area_effects.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "platform/failure.h"

void TickEntity(BaseEntity& entity) {
  try {
    entity.FrameTick();
  } catch (...) { ReportFailure(entity.ToString().c_str()); }
}

// Returns the list for a change. While FrameTick() walks through the list, a copy takes its place.
std::vector<EntitySystem::Entry>& EntitySystem::EditableEntries() {
  if (entries.use_count() > 1) entries = std::make_shared<std::vector<Entry>>(*entries);
  return *entries;
}

void EntitySystem::FrameTick() {
  const auto snapshot = entries;
  for (const Entry& entry : *snapshot) TickEntity(*entry.entity);
}

bool EntitySystem::TryAddEntity(BaseEntity& entity) {
  const int order = GetTickOrder(entity);
  if (order == notHandled) return false;
  auto& list = EditableEntries();
  list.insert(std::ranges::upper_bound(list, order, {}, &Entry::tickOrder), {order, Ref(&entity)});
  return true;
}

void EntitySystem::RemoveEntity(BaseEntity& entity) {
  const auto isSame = [&](const Entry& entry) { return entry.entity.Get() == &entity; };
  if (std::ranges::any_of(*entries, isSame)) std::erase_if(EditableEntries(), isSame);
}

namespace {

using PlayerSystem = KindSystem<Player>;
using MonsterSystem = KindSystem<MonsterEntity>;
using AssistSystem = KindSystem<AssistCalledEntity>;
using EffectSystem = KindSystem<EffectEntityCircle, EffectEntitySector, PureEffectEntity, EffectEntity>;

// Ticks the parts of bosses, also those that are created during the tick. They are only in the world's EntityCompList.
class EntityCompSystem : public ISystem {
 public:
  void FrameTick() override {
    auto& list = WorldMgr::Get()->EntityCompList;
    for (std::size_t i = 0; i < list.size(); ++i) TickEntity(*Ref(list[i]));
    std::erase_if(list, [](const auto& part) { return part->IsDisposed(); });
  }
};

// Ticks bullets, the newest first. They are only in the world's BulletList.
class BulletBaseSystem : public ISystem {
 public:
  void FrameTick() override {
    auto& list = WorldMgr::Get()->BulletList;
    for (std::size_t i = list.size(); i-- > 0;) {
      // A tick may remove any bullets from the list. Their memory stays valid, since the world keeps them for 10 s.
      if (i < list.size()) TickEntity(*list[i]);
    }
  }
};

}  // namespace

void WorldMgr::RegisterSystems() {
  RegisterSystem(Make<PlayerSystem>());
  RegisterSystem(Make<MonsterSystem>());
  RegisterSystem(Make<EntityCompSystem>());
  RegisterSystem(Make<AssistSystem>());
  RegisterSystem(Make<BulletBaseSystem>());
  RegisterSystem(timers = Make<TimerSystem>());
  RegisterSystem(Make<EffectSystem>());
  for (const auto& system : CreateLevelSystems()) RegisterSystem(system);
}
