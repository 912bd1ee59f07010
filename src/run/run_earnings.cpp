#include "run/run_earnings.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "lobby/activity/active_moudle.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/bag/earnings.h"
#include "lobby/reward/common_reward_module.h"
#include "lobby/reward/game_over_module.h"
#include "net/session.h"
#include "shell/do.h"
#include "shell/events/battle.h"

// A run that is lost ends on a map that isn't finished, which brings no beans.
int BeansOf(const LMEvent_OnGameOver& run, int maps) {
  constexpr int beansPerMap = 30, goldPerBean = 4;
  const int beans = beansPerMap * maps + run.Golds / goldPerBean - (run.bWin ? 0 : beansPerMap);
  return run.CoinAddPercent > 0 ? (beans * (1 + run.CoinAddPercent)).Floor() : beans;
}

std::vector<PropData> StacksOf(const LMEvent_OnGameOver& run, int tickets) {
  constexpr int maxStack = BackPack_Module::maxStack, maxStacksPerItem = 30;
  std::vector<PropData> items = run.Items, stacks;
  if (tickets > 0) items.push_back({.Numebr = tickets, .IiD = adTickets.ItemId});
  for (PropData item : items) {
    // The player gets what is in OutBPItems. If it has three of the item for each one here, all three are shown.
    const auto isTripled = [&](const PropData& out) {
      return out.IiD == item.IiD && out.Numebr == int64_t(item.Numebr) * 3;
    };
    if (std::ranges::any_of(run.OutBPItems, isTripled)) item.Numebr *= 3;
    for (int i = 0, left = item.Numebr; i < maxStacksPerItem && left > 0; ++i, left -= maxStack) {
      item.Numebr = std::min(left, maxStack);
      stacks.push_back(item);
    }
  }
  return stacks;
}

std::vector<PropData> CollectedItems(std::vector<PropData> items, int beans, int beanTimes) {
  const int ratio = Active_Moudle::RewardRadio;  // 1, or more during an activity
  for (PropData& item : items) item.Numebr *= ratio;
  // The ad and the activity add up and don't multiply: if both double the beans, the player gets three times as many.
  items.push_back({.Numebr = beans * (beanTimes + ratio - 1), .IiD = int(CoinType::LumoBeans)});
  return items;
}

void StoreReward(const LMEvent_OnGameOver& run) {
  constexpr int once = 1;
  const int beans = BeansOf(run, battleStatus.curMapIndex);
  Earnings_Module::GetModule().StoreRunReward(CollectedItems(run.OutBPItems, beans, once), OrginType::Battle);
}

void StoreRewardOfLostRun() {
  DoOnLogicCore([] {
    Player* const hero = WorldMgr::Get() ? WorldMgr::Get()->EntHost() : nullptr;
    if (!hero) return;
    constexpr bool showsResult = false;
    DoOnMainCore([run = hero->BuildGameOverEvent(showsResult)] {
      // Friends may begin another fight after the run's end. And if the player has just been logged out, the reward
      // that was stored before belongs to his account.
      const bool isOver = GameOver_Module::gameoverEvt.has_value(), isLoggedOut = Session::Uin == 0;
      if (!isOver && !isLoggedOut) StoreReward(run);
    });
  });
}
