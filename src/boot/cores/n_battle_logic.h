// Handles the main core's events for the connection to the battle server, on the network core.
#pragma once

#include "shell/nodes/bridge_listener.h"

class NBattleLogic : public BridgeListener<X2NBridge> {
 public:
  NBattleLogic();
};
