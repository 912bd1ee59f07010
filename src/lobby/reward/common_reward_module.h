// What the player has just received, shown in one window.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "lobby/module.h"
#include "platform/engine/assets.h"

struct CommonRewardItemInfo {
  int ItemType = 0, ItemId = 0, ItemCount = 0;  // of a hero the type is E_SERVER_ITEM_TYPE_ROLE

  struct Look {
    Ref<Sprite> icon;
    std::string name;
    int quality = 0;
  };
  bool IsHero() const;
  std::optional<Look> Find() const;  // none: the data don't know it
  std::string Number() const;        // one hero needs none
};

class CommonReward_Module : public Module<CommonReward_Module> {
 public:
  struct ModuleData {
    std::vector<CommonRewardItemInfo> ItemList;
  };
  static void ShowWindow(std::vector<CommonRewardItemInfo> items);  // in place of those before
};
