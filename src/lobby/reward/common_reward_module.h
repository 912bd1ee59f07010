// What the player has just received, shown in one window.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "core/framework/module.h"
#include "proto/bag.h"

enum class AdSituationEnum;

struct CommonRewardItemInfo {
  int ItemType = 0, ItemId = 0, ItemCount = 0;  // of a hero the type is E_SERVER_ITEM_TYPE_ROLE
  bool IsHero() const;
};

using Rewards = std::vector<CommonRewardItemInfo>;
inline constexpr CommonRewardItemInfo adTickets{1, 12, 2};  // what an ad brings besides
Rewards RewardsOf(const Records<TItemInfo>& items);
Rewards RewardsOf(const Records<TItemParam>& items);
Rewards RewardsOf(std::string_view cell);  // "type;id;count|…"; what can't be read is reported and left out

// Shows an ad, for which the player gets what he claims. That may come long after he has pressed: the connection may
// have been lost meanwhile, and something else be chosen.
void ClaimForAd(AdSituationEnum why, std::function<void()> claim, bool showsTickets = false);

class CommonReward_Module : public Module<CommonReward_Module> {
 public:
  struct ModuleData {
    Rewards ItemList;  // that he has not seen yet
  };
  static void ShowWindow(const Rewards& items);
};
