#include "battle/town/merchant.h"

#include "battle/entity/player.h"
#include "battle/town/ad_offer.h"
#include "battle/town/town_run.h"
#include "battle/world/battle_run.h"
#include "proto/npc.h"
#include "proto/task.h"
#include "shell/events/windows.h"
#include "shell/post.h"

// Whom he doesn't like, or meets in a run, he only talks to.
static bool TradesWith(const BattleRun& run) {
  constexpr int merchant = 2005;
  return run.InTown() &&
         std::ranges::any_of(run.npcs, [](const auto& npc) { return npc->iNpcID == merchant && npc->iLvl > 0; });
}

void NPCEntity2005::OnButton(Player& player, bool gets) {
  X2MBridge::Send_LMEvent_MapItemShowName(ID, gets, gets && BattleRun::Get().InTown() ? "商店" : "", player.IsSelf);
  if (!gets) return;
  SetNullOnOprate = false;
  operateCount = TradesWith(BattleRun::Get()) ? 2 : 1;
}

void NPCEntity2005::TriggerOprate(Player& player) {
  constexpr int running = 1, handedIn = 3;
  if (--operateCount <= 0) {
    SetNullOnOprate = true;
    return NPCEntity::TriggerOprate(player);
  }
  const auto task = FilterTaskInfo(IDType);
  const bool isFree = !task || task->bTaskState == running || task->bTaskState == handedIn;
  const TownRun& town = TownRun::Get();
  if (!isFree || !town.store || !town.CanPlayAd(ShowTypeEnum::DIQIFreeRefresh)) return NPCEntity::TriggerOprate(player);
  OfferAd(player, *this, {.ShowType = ShowTypeEnum::DIQIFreeRefresh, .Count = town.store->refreshCost});
}
