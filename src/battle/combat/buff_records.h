// Records for the cells of a buff's row.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/world/hit.h"

// The column iOverType: what happens if an entity gets a buff that it already has.
struct BuffOverType {
  enum {
    RestartsTime,  // the time of the old buff begins again
    Independent,   // both last their own time
    HasLevels      // the old buff rises by a level
  };
};
constexpr int stunBuffType = 1;  // in the column iBuffType
// The column iBuffNewType. CannotRemove: no battle command removes the buff, but CBuffMgr::RemoveBuffByID() does.
enum class BuffNewType { Positive = 1, Negative = 2, CannotRemove = 3 };
enum class BuffTargetType { Self = 1, Target = 2, Range = 3 };

// The levels of a buff: "5|1|1|0|9004" has the members in their order.
struct BuffLevelData {
  int mMaxLev = 1;                                                 // the highest level
  int mIncLev = 1;                                                 // levels that the buff rises each time it is given
  int mDecLev = 1;                                                 // levels that it falls with each of its own hits
  GameBattleElementEnum mElemType = GameBattleElementEnum::eNone;  // nothing reads it
  int NextBuffID = 0;  // the owner gets this buff at the highest level; 0: none
  static BuffLevelData Read(std::string_view sOverTypeData);
};

// Replaces the effects of one buff, if the entity with this modifier gives it. Nothing here sets a modifier.
struct BuffFormuModifier {
  int mBuffID = 0;        // 0: no buff
  std::string mFormuStr;  // "HP - 1000/50#HP - 500/5"
  void Init(const std::vector<std::string>& argArr);
  void Reset() { *this = {}; }
};

// If a buff lowers the maximum HP, its owner lacks fewer HP: with 100 of 800 he lacks 700, and with 100 of 400 only
// 300. The other 400 are hidden, and he lacks them again when the buff ends. Otherwise its end would heal him.
struct HiddenLosses {
  int64_t hp = 0, energy = 0;
};

// --- nothing here uses this
// A buff for an entity itself, for its target, or for all enemies in mRange metres.
struct BuffTargetData {
  BuffTargetType mTargetType{};
  int mBuffID = 0, mRange = 0;
  void Init(const std::vector<std::string>& args);  // {"1", "1001"}, or with a range {"3", "5", "1001"}
  void Apply(Entity& src, Entity* dst) const;
};
