// What the main thread asks of the lock-step world. The handlers run before the world's update in the same pass, never
// in the middle of a logic frame. In a team battle, what changes a hero is queued for the next input frame: it must
// reach all clients alike.
#pragma once

#include "battle/forward.h"
#include "shell/nodes/bridge_listener.h"

// An entity has got its view. Its events name the kind of view that they are for, and the battle knows these by name
// alone: here it learns of which kind this one is.
void TakeView(BaseEntity& entity, const Ref<BaseEntityView>& view);

class LBattleLogic : public BridgeListener<X2LBridge> {
 public:
  LBattleLogic();

 private:
  static EventRows TownRows();  // l_battle_town.cpp
};
