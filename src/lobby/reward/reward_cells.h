// Rewards side by side in a window. Each has the frame and the shine of its quality.
#pragma once

#include <optional>
#include <string>

#include "lobby/reward/common_reward_module.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

struct RewardLook {
  Ref<Sprite> icon;
  std::string name, number;
  int quality = 0;
};
std::optional<RewardLook> LookOf(const CommonRewardItemInfo& reward);  // none: the data don't know it

class CommonRewardItem : public Component {  // a cell
 public:
  void Show(const RewardLook& look);
  void SetEff(int quality);

 private:
  Child<Image> frame{this, ""}, Icon{this, "Icon"};
  Child<Text> Number{this, "Number"}, Name{this, "Name"};
  Cells<Node> effects{this, "effect", 5};  // by quality, white to gold
};

class RewardCells : public Component {
 public:
  // As many as there is room for. What the data don't know is reported in these words, and its cell stays empty.
  void Show(const Rewards& rewards, const char* missing);

 private:
  Cells<CommonRewardItem> cells{this, "item", 10};
};
