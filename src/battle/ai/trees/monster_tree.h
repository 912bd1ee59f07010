// What the trees of ordinary monsters ask and do.
#pragma once

#include <functional>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/ai/patterns/shared_moves.h"
#include "battle/entity/entity.h"
#include "config/tables.h"

class MonsterTree : public AIBehaviorTree_entity {
 protected:
  using Util = AIBehaviorUtility;  // patterns that it lacks are made by Leaf
  int RowWeapon() const { return Entity->Data_table ? Entity->Data_table->iWeaponID : 0; }

  // --- conditions
  using Asks = std::function<bool()>;
  Asks Alive() {
    return [this] { return IsEntityAlive(); };
  }
  Asks TargetPresent() {
    return [this] { return HasTarget(); };
  }
  Asks Ready() {
    return [this] { return GetConditions(); };
  }
  Asks Apart() {
    return [this] { return GetCanMoveToHatred(); };
  }

  // Its target stands in another place than itself.
  bool GetCanMoveToHatred() const {
    const ::Entity* const target = Entity->AttackTarget();
    return target && target->Position().DistanceTo(Entity->Position()) > 0.5_fp;
  }
};
