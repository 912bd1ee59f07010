#include "lobby/reward/common_reward_module.h"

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
  for (const auto& reward : rewards) items.push_back({.Numebr = 2 * reward.ItemCount, .IiD = reward.ItemId});
  return items;
}

void ClaimAfterAd(AdSituationEnum situation, std::function<void()> claim, bool showsTickets) {
  const auto onAdEnd = [claim = std::move(claim)](AdPlayState result) {
    if (result == AdPlayState::Suc) claim();
  };
  RIZeRezeded::ShowAd(onAdEnd, QVAdTypeEnum::Reward, situation, showsTickets);
}

void CommonReward_Module::ShowWindow(const Rewards& items) {
  Rewards& shownItems = GetModule().GetModuleData().ItemList;
  shownItems.insert(shownItems.end(), items.begin(), items.end());
  App_Panel::Instance().ShowWindow(PanelType::WindowID_CommonReward_Panel);
}
