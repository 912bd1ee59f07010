// Shows rewards side by side in a window, each with the frame and the glow of its quality.
#pragma once

#include <optional>
#include <string>

#include "lobby/reward/common_reward_module.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

struct RewardDisplay {
  Ref<Sprite> icon;  // null: can't be loaded
  std::string name, number;
  int quality = 0;  // 1: white, 2: green, 3: blue, 4: purple, 5: gold
};
std::optional<RewardDisplay> GetRewardDisplay(const CommonRewardItemInfo& reward);  // empty: the tables don't have it

class CommonRewardItem : public Component {  // one reward
 public:
  void Show(const RewardDisplay& reward);
  void SetEff(int quality);  // turns on the glow of this quality

 private:
  Child<Image> frame{this}, Icon{this, "Icon"};
  Child<Text> Number{this, "Number"}, Name{this, "Name"};
  ChildArray<Node> effects{this, "effect", 5};  // by quality, from 1
};

class RewardCells : public Component {
 public:
  // Shows as many rewards as there are cells. If the tables don't have an item or a hero, this logs an error with the
  // id, and the cell stays empty. `itemError` is the text for an item.
  void Show(const Rewards& rewards, const char* itemError);

 private:
  ChildArray<CommonRewardItem> cells{this, "item", 10};
};
