/*
 * Makes the tree listed for a config id, or a plain base tree without one.
 */
#include "battle/ai/trees/tree_classes.h"

Ref<AIBehaviorTree_entity> AIBehaviorTree_entity::Create(int id) {
  static const TreeClasses trees = [] {
    TreeClasses all;
    ListTrees100100(all);
    ListTrees150006(all);
    return all;
  }();
  const auto tree = trees.Make(id);
  return tree ? tree : Make<AIBehaviorTree_entity>();
}
