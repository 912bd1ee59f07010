// What boss 150012 will do. He has no mind yet, so nothing here makes these: they are for whoever writes his tree.
#pragma once

#include <vector>

#include "battle/ai/engine/pattern.h"

// Marks places at random around itself, one after the other, and strikes each a moment later with the weapon in its
// hand.
class AIBehavior_move15001201 : public AIBehavior_move {
 public:
  AIBehavior_move15001201(::Entity& entity, FP range, int cnt, FP attackInterval, FP warnDura)
      : AIBehavior_move(entity),
        mRange(range),
        mAtkInterval(attackInterval),
        mWarnDuration(warnDura),
        mAtkDatas(std::size_t(cnt), AtkData15001201{Mark(entity, 4000163), {}, {}}) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  struct AtkData15001201 {
    Mark warnEff;
    TSVector atkPos;
    FP activeTime;
  };
  TSVector RandomPos() const;

  const FP mRange, mAtkInterval, mWarnDuration;  // mRange: to each side
  std::vector<AtkData15001201> mAtkDatas;
  std::size_t marked = 0, mCurAtkCnt = 0;  // how many have their mark, and how many of them were struck
};

// Strikes where its target stood at the last strike.
class AIBehavior_move15001205 : public AIBehavior_told {
 public:
  AIBehavior_move15001205(::Entity& entity, int cnt, FP delay)  // s before each
      : AIBehavior_told(entity), mTotalAtkCnt(cnt), mAtkDelay(delay) {}

 protected:
  bool GoesOn() override;
  Routine Run() override;

 private:
  const int mTotalAtkCnt;
  const FP mAtkDelay;
  Weak<::Entity> mTarget;
};
