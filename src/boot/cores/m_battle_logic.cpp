#include "boot/cores/m_battle_logic.h"

#include <vector>

#include "shell/events/hud.h"
#include "ui/framework/ui_frame.h"

std::span<const MBattleLogic::Row> MBattleLogic::Handlers() {
  static const auto all = [] {
    std::vector<Row> rows;
    for (const auto subject : {ViewRows(), ScreenRows(), LifeRows(), TownRows()}) {
      rows.insert(rows.end(), subject.begin(), subject.end());
    }
    return rows;
  }();
  return all;
}

std::span<const MUISys::Row> MUISys::Handlers() {
  static constexpr Row rows[] = {On<&MUISys::OnBattleGoldChange>()};
  return rows;
}

void MUISys::OnBattleGoldChange(const LMEvent_Battle_GetGold& evt) {
  if (evt.IsSelf) CUIFrame::SendNotification(N::BattleUI::BATTLE_GET_GOLD, evt.GoldTotal);
}
