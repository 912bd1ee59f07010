#include "battle/creatures/creatures.h"

static void RegisterCreatures(const CreatureClasses& all) {
#define CREATURES(name) Register##name(all);
#include "battle/creatures/creatures.inc"
#undef CREATURES
}

// Each source lists its bullets, parts and trees in one function. These three keep one kind, and drop the others.

void RegisterCreatureBullets(EntityClasses& classes) {
  EntityClasses parts;
  TreeClasses trees;
  RegisterCreatures({classes, parts, trees});
}

void RegisterBossParts(EntityClasses& classes) {
  EntityClasses bullets;
  TreeClasses trees;
  RegisterCreatures({bullets, classes, trees});
}

Ref<AIBehaviorTree_entity> AIBehaviorTree_entity::Create(int id) {
  static const TreeClasses trees = [] {
    EntityClasses bullets, parts;
    TreeClasses all;
    RegisterCreatures({bullets, parts, all});
    return all;
  }();
  const auto tree = trees.Make(id);
  return tree ? tree : Make<AIBehaviorTree_entity>();
}
