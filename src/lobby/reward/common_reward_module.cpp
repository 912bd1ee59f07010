/*
 * Brings rewards from server messages and table cells into one form, and collects them for the
 * reward window. ShowWindow() adds to a list in the module's data, which the window reads when it
 * is filled. Claims that depend on an ad also pass through here.
 */
#include "lobby/reward/common_reward_module.h"

#include <algorithm>

#include "config/cells.h"
#include "lobby/services/ads.h"
#include "proto/enums.h"
#include "ui/framework/app_panel.h"

bool CommonRewardItemInfo::IsHero() const { return ItemType == E_SERVER_ITEM_TYPE_ROLE; }

Rewards RewardsOf(const Records<TItemInfo>& items) {
  Rewards rewards;
  for (const auto& item : items) rewards.push_back({item->iItemType, item->iItemId, item->iItemCount});
  return rewards;
}

Rewards RewardsOf(const Records<TItemParam>& items) {
  Rewards rewards;
  for (const auto& item : items) rewards.push_back({item->iItemType, item->iItemID, int(item->uItemCount)});
  return rewards;
}

Rewards RewardsOf(std::string_view cell) {
  Rewards rewards;
  for (const auto& [kind, id, count] : CellItems(cell)) rewards.push_back({kind, id, count});
  return rewards;
}

std::vector<PropData> TwiceAsMuch(const Rewards& rewards) {
  std::vector<PropData> items;
  // The item type is dropped: 50 of item 2 become 100 of item 2.
  for (const auto& reward : rewards) items.push_back({.Numebr = 2 * reward.ItemCount, .IiD = reward.ItemId});
  return items;
}

void ClaimAfterAd(AdSituationEnum situation, std::function<void()> claim, bool showsTickets) {
  const auto onAdEnd = [claim = std::move(claim)](AdPlayState result) {
    // With another result, nothing is claimed, and the caller isn't told.
    if (result == AdPlayState::Suc) claim();
  };
  RIZeRezeded::ShowAd(onAdEnd, QVAdTypeEnum::Reward, situation, showsTickets);
}

// The window has only a few cells, and the items of many mails may come together. So equal items share a cell.
void CommonReward_Module::ShowWindow(const Rewards& items) {
  Rewards& shownItems = GetModule().GetModuleData().ItemList;
  for (const CommonRewardItemInfo& item : items) {
    const auto sameItem = std::ranges::find_if(shownItems, [&](const CommonRewardItemInfo& shown) {
      // Heroes and items have ids from different tables, so hero 5 and item 5 must stay apart.
      // Other differences of type don't matter: 30 and 20 of the same item become 50 in one cell.
      return shown.ItemId == item.ItemId && shown.IsHero() == item.IsHero();
    });
    if (sameItem != shownItems.end())
      sameItem->ItemCount += item.ItemCount;
    else
      shownItems.push_back(item);
  }
  App_Panel::Instance().ShowWindow(PanelType::WindowID_CommonReward_Panel);
}
