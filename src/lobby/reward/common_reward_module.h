// The window that shows what the player has just received.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "core/framework/module.h"
#include "proto/bag.h"
#include "shell/events/prop_data.h"

enum class AdSituationEnum;

struct CommonRewardItemInfo {
  int ItemType = 0, ItemId = 0, ItemCount = 0;
  bool IsHero() const;  // then ItemId is a row of the character table, and not of the item table
};

using Rewards = std::vector<CommonRewardItemInfo>;
// The player gets them for each ad.
inline constexpr CommonRewardItemInfo adTickets{.ItemType = 1, .ItemId = 12, .ItemCount = 2};
Rewards RewardsOf(const Records<TItemInfo>& items);
Rewards RewardsOf(const Records<TItemParam>& items);
// Reads a cell "type;id;count|…", such as "1;2;50". Entries with errors are logged and left out.
Rewards RewardsOf(std::string_view cell);
std::vector<PropData> TwiceAsMuch(const Rewards& rewards);  // what an ad brings, for Earnings_Module::RequestItems()

// Shows an ad, and calls `claim` if the player has watched it to its end. That may be minutes later: `claim` has to
// check whether its window is still open and still shows the same thing. showsTickets: see
// RIZeRezeded::ShowAd().
void ClaimAfterAd(AdSituationEnum situation, std::function<void()> claim, bool showsTickets = false);

class CommonReward_Module : public Module<CommonReward_Module> {
 public:
  struct ModuleData {
    Rewards ItemList;  // what the window shows. Cleared when it closes
  };
  // Opens the window. If it is open already, or waits for the town, the new items are added to the earlier ones.
  static void ShowWindow(const Rewards& items);
};
