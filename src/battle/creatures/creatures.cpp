#include "battle/creatures/creatures.h"

static void RegisterCreatures(const CreatureClasses& all) {  // calls RegisterBoss150001() and all others
#define CREATURES(name) Register##name(all);
#include "battle/creatures/creatures.inc"
#undef CREATURES
}

// The functions below need a single kind of class each, and drop the others.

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

static TreeClasses AllTrees() {
  EntityClasses bullets, parts;
  TreeClasses trees;
  RegisterCreatures({bullets, parts, trees});
  return trees;
}

Ref<AIBehaviorTree_entity> AIBehaviorTree_entity::Create(int id) {
  static const TreeClasses trees = AllTrees();
  const auto tree = trees.Make(id);
  return tree ? tree : Make<AIBehaviorTree_entity>();
}
