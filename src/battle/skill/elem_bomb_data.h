// What an element bomb does when it goes off. Its bullet carries one. Who fires them: element_spells.cpp.
#pragma once

#include "battle/world/hit.h"
#include "platform/fixed.h"

struct ElemBombData {
  FP mInterval;  // s between two volleys
  int mNum = 0;  // bombs of a volley
  FP mSpeed, mBombRadius;
  GameBattleElementEnum mElemType = GameBattleElementEnum::eNone;
  int mBuffID = 0, mBulletID = 0;
  FP mAttackRatio = 1;  // of the target's largest HP
  Ref<Entity> mSrc;

  void Reset() { *this = {}; }
  void InitArg(int idx, std::string_view argStr);
};
