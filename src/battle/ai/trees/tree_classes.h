// The behaviour trees, by the config id of whom they drive. Each list stands beside its trees.
#pragma once

#include "battle/ai/engine/behavior_tree.h"
#include "platform/classes.h"

using TreeClasses = Classes<AIBehaviorTree_entity>;

void ListTrees100100(TreeClasses& classes);  // to 105105
void ListTrees150006(TreeClasses& classes);
