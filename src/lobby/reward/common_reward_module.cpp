#include "lobby/reward/common_reward_module.h"

#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/items.h"
#include "core/framework/resource_mgr.h"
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

void CommonReward_Module::ShowWindow(std::vector<CommonRewardItemInfo> items) {
  GetModule().GetModuleData().ItemList = std::move(items);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_CommonReward_Panel);
}
