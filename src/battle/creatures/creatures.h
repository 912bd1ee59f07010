// Who fights by himself. One source for each boss or family of monsters holds its bullets, patterns and trees, and ends
// with the function that lists them by id:
//   void ListBoss150006(const CreatureClasses& all) {
//     all.bullets.Add<Bullet15000601>(15000601);
//     all.trees.Add<AIBehaviorTree_150006>(150006);
//   }
// creatures.inc has a line for each source. A boss has his name in the sample game in that of his source.
#pragma once

#include "battle/ai/engine/behavior_tree.h"
#include "battle/world/entity_classes.h"

using TreeClasses = Classes<AIBehaviorTree_entity>;

struct CreatureClasses {
  EntityClasses& bullets;  // those that differ from the plain one
  EntityClasses& parts;    // of bosses, which can be hit on their own
  TreeClasses& trees;      // by the config id of whom they drive
};

#define CREATURES(name) void List##name(const CreatureClasses& all);
#include "battle/creatures/creatures.inc"
#undef CREATURES
