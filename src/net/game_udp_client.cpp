// Without the protocol there is nobody to talk to: what is sent goes nowhere, as before a handshake.
#include "net/game_udp_client.h"

Ref<GameUdpClient> GameUdpClient::RUdp() {
  if (Ref<GameUdpClient> client = Get()) return client;
  Ref<GameUdpClient> client = Make<GameUdpClient>();
  _rUdpClient.Set(client);
  return client;
}

void GameUdpClient::RudpConnect(const std::string&, int) { RUdp(); }
void GameUdpClient::RudpDisConnect() {}
void GameUdpClient::RudpDestroy() {
  if (const Ref<GameUdpClient> client = _rUdpClient.Exchange(nullptr)) client->Stop();
}

void RUdpTarsHandler::sendMsg(E_MSG_ID, Ref<TarsStruct>) {}
void RUdpTarsHandler::simuRecvMsg(int, Ref<TarsStruct>) {}
