#include "battle/creatures/creatures.h"

static void ListCreatures(const CreatureClasses& all) {
#define CREATURES(name) List##name(all);
#include "battle/creatures/creatures.inc"
#undef CREATURES
}

void ListCreatureBullets(EntityClasses& classes) {
  TreeClasses trees;
  ListCreatures({classes, trees});
}

Ref<AIBehaviorTree_entity> AIBehaviorTree_entity::Create(int id) {
  static const TreeClasses trees = [] {
    EntityClasses bullets;
    TreeClasses all;
    ListCreatures({bullets, all});
    return all;
  }();
  const auto tree = trees.Make(id);
  return tree ? tree : Make<AIBehaviorTree_entity>();
}
