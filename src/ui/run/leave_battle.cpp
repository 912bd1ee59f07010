/*
 * Posts the quit event, then enters the lobby with a callback that closes the windows of the run,
 * shows the one of the lobby and finally stops the network client, if there is one.
 */
#include "ui/run/leave_battle.h"

#include "net/game_udp_client.h"
#include "shell/app/game_boot.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "ui/framework/app_panel.h"

void LeaveBattle() {
  X2LBridge::Post(MLEvent_Game_Quit{});
  CGameBoot::Instance()->EnterToLobby([] {
    App_Panel& windows = App_Panel::Instance();
    for (const auto window : {PanelType::WindowID_Friend_Invite, PanelType::WindowID_Pause, PanelType::WindowID_Battle,
                              PanelType::WindowID_StageTitle, PanelType::WindowID_GameOver,
                              PanelType::WindowID_BackPack, PanelType::WindowID_IntensifyPower}) {
      windows.CloseWindow(window);
    }
    windows.ShowWindow(PanelType::WindowID_Lobby);
    if (const auto client = GameUdpClient::Get()) client->Stop();
  });
}
