// Handles the main core's events for the battle and the town, on the logic core. The handlers run before the world's
// update in the same pass, never in the middle of a logic frame. In a team's battle, changes of a hero are queued for
// his next input: so all devices make them in the same logic frame.
#pragma once

#include "battle/forward.h"
#include "shell/nodes/bridge_listener.h"

// Gives an entity its view. The battle's own sources only know the names of the view classes, so they can't cast to
// them. That is done here.
void AttachView(BaseEntity& entity, const Ref<BaseEntityView>& view);

class LBattleLogic : public BridgeListener<X2LBridge> {
 public:
  LBattleLogic();

 private:
  static EventHandlers TownHandlers();  // l_battle_town.cpp
};
