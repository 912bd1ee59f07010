// What a bomb of an element does. The spell ElemBomb throws these bombs (element_spells.cpp).
#pragma once

#include "battle/world/hit.h"
#include "platform/fixed.h"

struct ElemBombData {
  // Of the spell's arguments. The last one is optional.
  enum ArgIndex { interval, count, speed, radius, element, buff, bullet, damage };

  FP mInterval;    // s between two throws
  int mNum = 0;    // bombs of a throw
  FP mSpeed;       // m a second
  FP mBombRadius;  // of the explosion, in m
  GameBattleElementEnum mElemType = GameBattleElementEnum::eNone;
  int mBuffID = 0;      // for those who are hit. 0: none
  int mBulletID = 0;    // the bomb itself
  FP mAttackRatio = 1;  // damage: a part of the target's maximum HP, or of the hero's if the target is a boss

  void InitArg(int idx, std::string_view argStr);  // reads the argument with this ArgIndex

  // --- nothing here calls these
  void Reset() { *this = {}; }
};
