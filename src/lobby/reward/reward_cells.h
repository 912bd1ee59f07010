// Shows rewards side by side in a window, each with the frame and the glow of its quality.
#pragma once

#include <optional>
#include <string>

#include "lobby/reward/common_reward_module.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

struct RewardDisplay {
  Ref<Sprite> icon;
  std::string name, number;
  int quality = 0;
};
std::optional<RewardDisplay> GetRewardDisplay(const CommonRewardItemInfo& reward);  // empty: the tables don't have it

class CommonRewardItem : public Component {  // one reward
 public:
  void Show(const RewardDisplay& look);
  void SetEff(int quality);  // the glow. 1: white, 5: gold

 private:
  Child<Image> frame{this, ""}, Icon{this, "Icon"};
  Child<Text> Number{this, "Number"}, Name{this, "Name"};
  ChildArray<Node> effects{this, "effect", 5};  // by quality, from 1
};

class RewardCells : public Component {
 public:
  // Shows as many as there are cells. An item that the tables don't have is logged as `missing` and its id, and its
  // cell stays empty.
  void Show(const Rewards& rewards, const char* missing);

 private:
  ChildArray<CommonRewardItem> cells{this, "item", 10};
};
