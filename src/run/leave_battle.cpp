/*
 * Posts the quit event first, then enters the lobby, with a callback that stops an existing UDP
 * client.
 */
#include "run/leave_battle.h"

#include "net/game_udp_client.h"
#include "shell/app/game_boot.h"
#include "shell/events/battle.h"
#include "shell/post.h"

void LeaveBattle() {
  X2LBridge::Post(MLEvent_Game_Quit{});
  CGameBoot::Instance()->EnterToLobby([] {
    if (const auto client = GameUdpClient::Get()) client->Stop();  // the connection of a team's battle
  });
}
