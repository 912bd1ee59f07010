#include "view/hud/buff_icons.h"

#include "config/tables.h"
#include "config/tables/skills.h"
#include "platform/text.h"
#include "view/marl_game_view_mgr.h"

// --- one icon

void BuffIconItem::Init(int buffId, int level) {
  bg->GetNode().SetActive(false);
  BuffId = buffId;
  if (const auto row = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(buffId)) {
    const std::string_view name = row->sShowOnHeadSprite;
    const bool isItemIcon = row->iShowOnHead < 1;
    buffIconItem->sprite = isItemIcon ? MarlGameViewMgr::GetItemIcon(name) : MarlGameViewMgr::GetSpriteBattleInUI(name);
  }
  buffIconItem->GetNode().name = Format("{0}_{1}", buffId, level);
}

void BuffIconItem::StartCountdown(int seconds) {
  Countdown = seconds;
  bShowCountdown = true;
  bg->GetNode().SetActive(true);
  untilNext = 0;
  watch.Restart();
}

void BuffIconItem::Reset(int seconds) {
  Update();  // counts down the time until now, so that it doesn't shorten the new countdown
  Countdown = seconds;
}

// A hidden icon gets no frames. When it is visible again, the loop counts down all the seconds that have passed.
void BuffIconItem::Update() {
  if (!bShowCountdown) return;
  for (untilNext -= watch.LapSeconds(); untilNext <= 0; untilNext += 1) {
    TxtCountdown->text = std::to_string(Countdown);
    if (Countdown > 0) --Countdown;
  }
}

// --- the row of icons

BuffIconItem* BuffIcons::Find(int buffID) const {
  for (std::size_t i = 0; i < IconItem.size(); ++i) {
    if (IconItem[i].BuffId == buffID) return &IconItem[i];
  }
  return nullptr;
}

void BuffIcons::OnAddFoodBuff(int buffID, int countdown) {
  if (BuffIconItem* const icon = Find(buffID)) return icon->Reset(countdown);
  constexpr int noLevel = 0;
  OnAddBuff(buffID, noLevel);
  Find(buffID)->StartCountdown(countdown);
}

void BuffIcons::OnRemoveBuff(int buffID) {
  while (const BuffIconItem* const icon = Find(buffID)) IconItem.Remove(*icon);
}
