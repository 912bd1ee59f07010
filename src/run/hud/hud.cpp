/*
 * Registers two windows, each with a control name, a path and the notifications that it listens
 * to.
 */
#include "run/hud/hud.h"

#include "run/hud/battle_panel.h"
#include "run/hud/dps.h"
#include "ui/framework/windows.h"

void RegisterHudWindows(Windows& windows) {
  using Notifications = N::BattleUI;
  windows.Add<Battle_Panel>(
      "Battle_Control", "Battle/Battle_Panel",
      {Notifications::BATTLE_GET_GOLD, Notifications::BATTLE_GAME_QUIT_BATTLE, Notifications::BATTLE_ROOM_STATE_CHANGE,
       Notifications::BATTLEUI_HIDE_PAUSE, Notifications::BATTLEUI_SHOW_PAUSE, N::Mode_BagItem::UpdateDataDes,
       N::Mode_Voice_Sdk::On_Voice_State_Chane, N::Mode_Voice_Sdk::On_SomeBody_Speak_Start,
       N::Mode_Voice_Sdk::On_SomeBody_Speak_End});
  // DPS_Moudle::OnHit() sends DPSUpdate after each hit that counts, and the panel then redraws its
  // rows.
  windows.Add<DPS_Panel>("DPS_Control", "DPS/DPS_Panel", {N::Mode_DPS::DPSUpdate});
}
