#include "lobby/reward/common_reward_module.h"

#include "battle/combat/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/items.h"
#include "core/framework/resource_mgr.h"
#include "lobby/services/ads.h"
#include "lobby/shop/shop_module.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "ui/framework/app_panel.h"
#include "view/marl_game_view_mgr.h"

bool CommonRewardItemInfo::IsHero() const { return ItemType == E_SERVER_ITEM_TYPE_ROLE; }

std::optional<CommonRewardItemInfo::Look> CommonRewardItemInfo::Find() const {
  if (IsHero()) {
    constexpr int gold = 5;
    const auto hero = CDTMgr::Instance().DT_Character_Char.GetItemByID(ItemId);
    if (!hero) return std::nullopt;
    return Look{ResourceMgr::LoadRes<Sprite>(Format("Images/RoleIcon/{0}", hero->sIcon)), std::string(hero->sName),
                gold};
  }
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(ItemId);
  if (!item) return std::nullopt;
  return Look{MarlGameViewMgr::GetItemIcon(item->sIcon), std::string(item->sName), item->iQuality};
}

std::string CommonRewardItemInfo::Number() const { return IsHero() && ItemCount < 2 ? "" : std::to_string(ItemCount); }

Rewards RewardsOf(const Records<TItemInfo>& items) {
  Rewards rewards;
  for (const auto& item : items) {
    if (item) rewards.push_back({item->iItemType, item->iItemId, item->iItemCount});
  }
  return rewards;
}

Rewards RewardsOf(const Records<TItemParam>& items) {
  Rewards rewards;
  for (const auto& item : items) {
    if (item) rewards.push_back({item->iItemType, item->iItemID, int(item->uItemCount)});
  }
  return rewards;
}

Rewards RewardsOf(std::string_view cell) {
  Rewards rewards;
  for (const std::string_view entry : Split(cell, '|')) {
    const auto numbers = CellNumbers(entry, ';');
    if (numbers.size() > 2)
      rewards.push_back({numbers[0], numbers[1], numbers[2]});
    else if (!numbers.empty())
      ReportOnce(cell, "no reward");
  }
  return rewards;
}

void ClaimForAd(AdSituationEnum why, std::function<void()> claim) {
  const auto onEnd = [claim = std::move(claim)](AdPlayState end) {
    if (end != AdPlayState::Suc) return;
    Shop_Module::GetModule().SendBuyAdTicketByWatchAdReq(false);
    claim();
  };
  RIZeRezeded::ShowAd(onEnd, QVAdTypeEnum::Reward, why);
}

void CommonReward_Module::ShowWindow(Rewards items) {
  GetModule().GetModuleData().ItemList = std::move(items);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_CommonReward_Panel);
}
