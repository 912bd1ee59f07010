#include "boot/cores/m_battle_logic.h"

#include "shell/events/hud.h"
#include "ui/framework/ui_frame.h"

MBattleLogic::MBattleLogic()
    : BridgeListener(ViewHandlers() + ScreenHandlers() + LifecycleHandlers() + TownHandlers()) {}

// Tells the HUD how much gold the own hero has.
static void OnBattleGoldChange(const LMEvent_Battle_GetGold& evt) {
  if (evt.IsSelf) CUIFrame::SendNotification(N::BattleUI::BATTLE_GET_GOLD, evt.GoldTotal);
}

MUISys::MUISys() : BridgeListener{Handlers<OnBattleGoldChange>()} {}
