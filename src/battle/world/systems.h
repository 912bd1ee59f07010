#pragma once

#include <tuple>

#include "battle/world/world_mgr.h"

void TickEntity(BaseEntity& entity);  // what fails in it is logged, and the others go on

// Ticks the entities of these classes. Who comes during the tick has his first one in the next frame.
template <class... Kinds>
class KindSystem : public ISystem {
 public:
  void FrameTick() override {
    const std::tuple lists{WorldMgr::Get()->GetEntities<Kinds>()...};
    std::apply([](const auto&... list) { (Tick(list), ...); }, lists);
  }

 private:
  static void Tick(const auto& list) {
    for (auto* const entity : list) TickEntity(*entity);
  }
};
