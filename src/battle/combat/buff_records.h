// What the cells of a buff's row say, read.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/world/hit.h"

struct BuffOverType {  // what comes of a second one with the same id
  enum { StartsAgain, EachForItself, HasLevels };
};
constexpr int stunBuff = 1;  // an iBuffType
enum class BuffNewType { Positive = 1, Negative = 2, CannotRemove = 3 };
enum class BuffTargetType { Self = 1, Target = 2, Range = 3 };

// The steps of a buff that has levels.
struct BuffLevelData {
  int mMaxLev = 1, mIncLev = 1, mDecLev = 1;
  GameBattleElementEnum mElemType = GameBattleElementEnum::eNone;
  int NextBuffID = 0;  // takes its place at the highest level
  static BuffLevelData Read(std::string_view sOverTypeData);
};

// Other effects for the buffs of one id that an entity gives.
struct BuffFormuModifier {
  int mBuffID = 0;
  std::string mFormuStr;  // entries with '#' between
  void Init(const std::vector<std::string>& argArr);
  void Reset() { *this = {}; }
};

// A buff that is passed on.
struct BuffTargetData {
  BuffTargetType mTargetType{};
  int mBuffID = 0, mRange = 0;
  void Init(const std::vector<std::string>& args);
  void Apply(Entity& src, Entity* dst) const;
};
