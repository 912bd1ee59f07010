// The bar with a boss's hit points. It changes with each hit at once. A second bar behind it shrinks a moment later,
// and so shows how much the hit has cost.
#pragma once

#include <optional>

#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class BattleBossHP_Panel : public Component {
 public:
  void OnShowBossHP(bool bShow, int bossID);  // false: hides the bar 2 s later
  void OnBossHPChange(int64_t curHP, int64_t maxHP);
  void Hide();

 private:
  void Awake() override;
  void Update() override;
  void UpdateBossHP(double share);
  void Follow();

  Child<Node> child{this, "child"};  // the visible parts
  // The second bar consists of BossHP_FGReduce1 and of BossHP_FGReduce, which is 6 units higher. BossHP_FG is the first
  // bar. The mark shows at which share of his hit points the boss gets wild.
  Child<Rectangle> BossHP_FGReduce{this, "child/BossHP_FGReduce"}, BossHP_FGReduce1{this, "child/BossHP_FGReduce1"},
      BossHP_FG{this, "child/BossHP_FG"}, Image_CrazyMark{this, "child/Image_CrazyMark"};
  Child<Text> TxtMonsName{this, "child/TxtMonsName"};
  Child<ClipPlayer> Ani_Boss{this, "child"};

  int BossHPWidth = 0;  // of a full bar
  // s: when the bars will be hidden, and when a hit came. The second bar begins to shrink 0.2 s after the hit.
  std::optional<double> hideTime, hitTime;
  float mEndX = 0;  // the width that the second bar shrinks to
};
