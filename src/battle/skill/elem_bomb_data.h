// What a bomb of an element does. The spell ElemBomb throws these bombs (element_spells.cpp).
#pragma once

#include "battle/world/hit.h"
#include "platform/fixed.h"

struct ElemBombData {
  FP mInterval;  // s between two throws
  int mNum = 0;  // bombs of a throw
  FP mSpeed, mBombRadius;
  GameBattleElementEnum mElemType = GameBattleElementEnum::eNone;
  int mBuffID = 0, mBulletID = 0;
  FP mAttackRatio = 1;  // damage; 1: the target's maximum HP, or the hero's if the target is a boss

  void InitArg(int idx, std::string_view argStr);  // the index is that of the spell's argument

  // --- nothing here calls these
  void Reset() { *this = {}; }
};
