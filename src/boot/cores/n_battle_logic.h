// What the main thread asks of the battle server's channel, done on the network core.
#pragma once

#include "shell/events/network.h"
#include "shell/nodes/bridge_listener.h"

class NBattleLogic : public BridgeListener<NBattleLogic, X2NBridge> {
 public:
  static std::span<const Row> Handlers();

 private:
  bool OnStartUDPConnect(const MNEvent_StartUDPConnect& evt);
  bool OnStopConnect(const MNEvent_StopUDP& evt);
  bool OnDisConnect(const MNEvent_DisConnect& evt);
  bool OnSendData(const NMEvent_SendData& evt);
};
