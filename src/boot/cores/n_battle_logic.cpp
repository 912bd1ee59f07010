#include "boot/cores/n_battle_logic.h"

#include "net/game_udp_client.h"
#include "shell/events/network.h"

static bool OnStartUDPConnect(const MNEvent_StartUDPConnect& evt) {
  GameUdpClient::RudpConnect(evt.Addr, evt.Port);
  return true;
}

static bool OnStopConnect(const MNEvent_StopUDP&) {
  GameUdpClient::RUdp()->Stop();
  return true;
}

static bool OnDisConnect(const MNEvent_DisConnect&) {
  GameUdpClient::RudpDisConnect();
  return true;
}

static bool OnSendData(const NMEvent_SendData& evt) {
  RUdpTarsHandler::sendMsg(evt.msgID, evt.msgBody);
  return true;
}

NBattleLogic::NBattleLogic() : BridgeListener{Handlers<OnStartUDPConnect, OnStopConnect, OnDisConnect, OnSendData>()} {}
