#include "run/run_earnings.h"

#include <algorithm>

#include "lobby/activity/active_moudle.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/reward/common_reward_module.h"
#include "shell/events/battle.h"

// 30 beans for each finished map, and one for each 4 gold. A run that is lost ends on a map that isn't finished.
int BeansOf(const LMEvent_OnGameOver& run, int maps) {
  const int count = 30 * maps + run.Golds / 4 - (run.bWin ? 0 : 30);
  return run.CoinAddPercent > 0 ? (count * (1 + run.CoinAddPercent)).Floor() : count;
}

std::vector<PropData> StacksOf(const LMEvent_OnGameOver& run, int tickets) {
  constexpr int largest = BackPack_Module::maxStack, most = 30;
  std::vector<PropData> items = run.Items, stacks;
  if (tickets > 0) items.push_back({.Numebr = tickets, .IiD = adTickets.ItemId});
  for (PropData item : items) {
    const auto isTripled = [&](const PropData& out) {
      return out.IiD == item.IiD && out.Numebr == int64_t(item.Numebr) * 3;
    };
    if (std::ranges::any_of(run.OutBPItems, isTripled)) item.Numebr *= 3;  // shows what he really gets
    for (int i = 0, left = item.Numebr; i < most && left > 0; ++i, left -= largest) {
      item.Numebr = std::min(left, largest);
      stacks.push_back(item);
    }
  }
  return stacks;
}

std::vector<PropData> CollectedItems(std::vector<PropData> items, int beans, int beanTimes) {
  constexpr int bean = 10;  // item id
  const int ratio = Active_Moudle::RewardRadio;
  for (PropData& item : items) item.Numebr *= ratio;
  items.push_back({.Numebr = beans * (beanTimes + ratio - 1), .IiD = bean});
  return items;
}
