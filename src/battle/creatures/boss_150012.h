// Two skills of boss 150012. The boss has no behaviour tree yet, so it only stands there, and nothing but tests uses
// these.
#pragma once

#include <vector>

#include "battle/ai/engine/pattern.h"

// Marks random places around the boss, one after the other, and strikes each a moment later with the weapon in its
// hand. range: as far along x and z. attackInterval: s between two marks. warnDura: s between a mark and its strike.
class AIBehavior_move15001201 : public AIBehavior_move {
 public:
  AIBehavior_move15001201(::Entity& entity, FP range, int cnt, FP attackInterval, FP warnDura)
      : AIBehavior_move(entity),
        mRange(range),
        mAtkInterval(attackInterval),
        mWarnDuration(warnDura),
        mAtkDatas(std::size_t(cnt), AtkData15001201{ReusableEffect(entity, 4000163), {}, {}}) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  struct AtkData15001201 {
    ReusableEffect warnEff;
    TSVector atkPos;
    FP activeTime;  // the world time at which the mark appeared
  };
  TSVector RandomPos() const;

  const FP mRange, mAtkInterval, mWarnDuration;
  std::vector<AtkData15001201> mAtkDatas;       // one for each place
  std::size_t markedCount = 0, mCurAtkCnt = 0;  // how many places were marked, and how many of those were struck
};

// Strikes several times, each time at the place where its target stood at the strike before.
class AIBehavior_move15001205 : public AIBehavior_routine {
 public:
  AIBehavior_move15001205(::Entity& entity, int cnt, FP delay)  // delay: s before each strike
      : AIBehavior_routine(entity), mTotalAtkCnt(cnt), mAtkDelay(delay) {}

 protected:
  bool CanContinue() override;
  Routine Run() override;

 private:
  const int mTotalAtkCnt;
  const FP mAtkDelay;
  Weak<::Entity> mTarget;
};
