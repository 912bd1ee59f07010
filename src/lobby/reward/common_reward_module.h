// What the player has just received, shown in one window.
#pragma once

#include <vector>

#include "lobby/requests.h"
#include "platform/text.h"

struct CommonRewardItemInfo {
  int ItemType = 0, ItemId = 0, ItemCount = 0;  // of a hero the type is E_SERVER_ITEM_TYPE_ROLE
};

struct CommonReward_Module {
  static void ShowWindow(const std::vector<CommonRewardItemInfo>& items) {
    std::string shown;
    for (const auto& item : items) shown += Format(" {0};{1};{2}", item.ItemType, item.ItemId, item.ItemCount);
    Requests::Make("CommonReward_Module.ShowWindow" + shown);
  }
};
