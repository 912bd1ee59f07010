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
    buffIconItem->sprite = row->iShowOnHead < 1 ? MarlGameViewMgr::GetItemIcon(row->sShowOnHeadSprite)
                                                : MarlGameViewMgr::GetSpriteBattleInUI(row->sShowOnHeadSprite);
  }
  buffIconItem->GetNode().name = Format("{0}_{1}", buffId, level);
}

void BuffIconItem::StartCountdown(int seconds) {
  Countdown = seconds;
  bShowCountdown = true;
  bg->GetNode().SetActive(true);
  untilNext = 0;
  watch.LapSeconds();
}

void BuffIconItem::Reset(int seconds) {
  Update();  // uses up the time that has passed, so that it doesn't shorten the new countdown
  Countdown = seconds;
}

// A hidden icon gets no frames. When it is visible again, the loop counts down all the seconds that it missed.
void BuffIconItem::Update() {
  if (!bShowCountdown) return;
  for (untilNext -= watch.LapSeconds(); untilNext <= 0; untilNext += 1) {
    TxtCountdown->text = std::to_string(Countdown);
    if (Countdown > 0) --Countdown;
  }
}

// --- the row

BuffIconItem* BuffIcons::Find(int buffID) const {
  for (std::size_t i = 0; i < IconItem.size(); ++i) {
    if (IconItem[i].BuffId == buffID) return &IconItem[i];
  }
  return nullptr;
}

void BuffIcons::OnAddFoodBuff(int buffID, int countdown) {
  if (BuffIconItem* const known = Find(buffID)) return known->Reset(countdown);
  OnAddBuff(buffID, 0);
  Find(buffID)->StartCountdown(countdown);
}

void BuffIcons::OnRemoveBuff(int buffID) {
  while (const BuffIconItem* const icon = Find(buffID)) IconItem.Remove(*icon);
}
