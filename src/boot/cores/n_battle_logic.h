// What the main thread asks of the battle server's channel, done on the network core.
#pragma once

#include "shell/nodes/bridge_listener.h"

class NBattleLogic : public BridgeListener<X2NBridge> {
 public:
  NBattleLogic();
};
