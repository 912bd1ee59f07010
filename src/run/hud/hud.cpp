#include "run/hud/hud.h"

#include "run/hud/battle_panel.h"
#include "run/hud/dps.h"
#include "ui/framework/windows.h"

void ListHudWindows(Windows& windows) {
  using News = N::BattleUI;
  windows.Add<Battle_Panel>(
      "Battle_Control", "Battle/Battle_Panel",
      {News::BATTLE_GET_GOLD, News::BATTLE_GAME_QUIT_BATTLE, News::BATTLE_ROOM_STATE_CHANGE, News::BATTLEUI_HIDE_PAUSE,
       News::BATTLEUI_SHOW_PAUSE, N::Mode_BagItem::UpdateDataDes, N::Mode_Voice_Sdk::On_Voice_State_Chane,
       N::Mode_Voice_Sdk::On_SomeBody_Speak_Start, N::Mode_Voice_Sdk::On_SomeBody_Speak_End});
  windows.Add<DPS_Panel>("DPS_Control", "DPS/DPS_Panel", {N::Mode_DPS::DPSUpdate});
}
