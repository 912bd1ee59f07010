#include "boot/cores/n_battle_logic.h"

#include "net/game_udp_client.h"
#include "shell/events/network.h"

std::span<const NBattleLogic::Row> NBattleLogic::Handlers() {
  static constexpr Row rows[] = {On<&NBattleLogic::OnStartUDPConnect>(), On<&NBattleLogic::OnStopConnect>(),
                                 On<&NBattleLogic::OnDisConnect>(), On<&NBattleLogic::OnSendData>()};
  return rows;
}

bool NBattleLogic::OnStartUDPConnect(const MNEvent_StartUDPConnect& evt) {
  GameUdpClient::RudpConnect(evt.Addr, evt.Port);
  return true;
}

bool NBattleLogic::OnStopConnect(const MNEvent_StopUDP&) {
  GameUdpClient::RUdp()->Stop();
  return true;
}

bool NBattleLogic::OnDisConnect(const MNEvent_DisConnect&) {
  GameUdpClient::RudpDisConnect();
  return true;
}

bool NBattleLogic::OnSendData(const NMEvent_SendData& evt) {
  RUdpTarsHandler::sendMsg(evt.msgID, evt.msgBody);
  return true;
}
