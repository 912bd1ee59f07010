// Handles the main core's events for the connection to the battle server, on the network core.
#include "boot/cores/n_battle_logic.h"

#include "net/game_udp_client.h"
#include "shell/events/network.h"

static void OnStartUDPConnect(const MNEvent_StartUDPConnect& evt) { GameUdpClient::RudpConnect(evt.Addr, evt.Port); }

static void OnStopConnect(const MNEvent_StopUDP&) { GameUdpClient::RUdp()->Stop(); }

static void OnDisConnect(const MNEvent_DisConnect&) { GameUdpClient::RudpDisConnect(); }

static void OnSendData(const NMEvent_SendData& evt) { RUdpTarsHandler::sendMsg(evt.msgID, evt.msgBody); }

NBattleLogic::NBattleLogic()
    : BridgeListener{ConsumingHandlers<OnStartUDPConnect, OnStopConnect, OnDisConnect, OnSendData>()} {}
