// The bar of a boss. It follows each hit at once, and a second bar follows it a moment later.
#pragma once

#include <optional>

#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class BattleBossHP_Panel : public Component {
 public:
  void OnShowBossHP(bool bShow, int bossID);  // it goes 2 s after him
  void OnBossHPChange(int64_t curHP, int64_t maxHP);
  void Hide();

 private:
  void Awake() override;
  void Update() override;
  void UpdateBossHP(double share);
  void Follow();

  Child<Node> child{this, "child"};  // all that one sees of it
  Child<Rectangle> BossHP_FGReduce{this, "child/BossHP_FGReduce"}, BossHP_FGReduce1{this, "child/BossHP_FGReduce1"},
      BossHP_FG{this, "child/BossHP_FG"}, Image_CrazyMark{this, "child/Image_CrazyMark"};
  Child<Text> TxtMonsName{this, "child/TxtMonsName"};
  Child<ClipPlayer> Ani_Boss{this, "child"};

  int BossHPWidth = 0;
  std::optional<double> hidesAt, reducesSince;  // s
  float mEndX = 0;                              // the width that the second bar shrinks to
};
