// The window that shows what the player has just received.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "core/framework/module.h"
#include "proto/bag.h"

enum class AdSituationEnum;

struct CommonRewardItemInfo {
  int ItemType = 0, ItemId = 0, ItemCount = 0;  // a hero has the type E_SERVER_ITEM_TYPE_ROLE
  bool IsHero() const;
};

using Rewards = std::vector<CommonRewardItemInfo>;
inline constexpr CommonRewardItemInfo adTickets{1, 12, 2};  // come with each ad: two tickets
Rewards RewardsOf(const Records<TItemInfo>& items);
Rewards RewardsOf(const Records<TItemParam>& items);
// Of a cell "type;id;count|…", such as "1;2;50". Entries with errors are logged and left out.
Rewards RewardsOf(std::string_view cell);

// Shows an ad, and calls `claim` if the player has watched it to its end. That may be minutes later: `claim` has to
// check whether its window is still open and still shows the same thing.
void ClaimAfterAd(AdSituationEnum why, std::function<void()> claim, bool showsTickets = false);

class CommonReward_Module : public Module<CommonReward_Module> {
 public:
  struct ModuleData {
    Rewards ItemList;  // until the window closes
  };
  static void ShowWindow(const Rewards& items);
};
