/*
 * Fills buff records from text, and BuffTargetData::Apply() sends its buff to the chosen entities.
 */
#include "battle/combat/buff_records.h"

#include "battle/entity/entity.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "core/log/diagnostic.h"

BuffLevelData BuffLevelData::Read(std::string_view sOverTypeData) {
  const auto numbers = CellNumbers(sOverTypeData, '|');
  // A cell with fewer than five numbers gives the defaults: a single level and no buff after it.
  // This also covers a cell that can't be read as numbers.
  if (numbers.size() < 5) return {};
  return {.mMaxLev = numbers[0],
          .mIncLev = numbers[1],
          .mDecLev = numbers[2],
          .mElemType = GameBattleElementEnum(numbers[3]),
          .NextBuffID = numbers[4]};
}

void BuffFormuModifier::Init(const std::vector<std::string>& argArr) {
  if (argArr.size() < 2) {
    Diagnostic::Error("[BuffFormuModifier] Init argArr.Length < 2");
    return;
  }
  mBuffID = ParseInt(argArr[0]).value_or(0);
  mFormuStr = argArr[1];
}

void BuffTargetData::Init(const std::vector<std::string>& args) {
  // A missing argument or one that isn't a number counts as 0, so a short list is never read past
  // its end.
  const auto number = [&](std::size_t i) { return i < args.size() ? ParseInt(args[i]).value_or(0) : 0; };
  if (args.empty()) return;
  mTargetType = BuffTargetType(number(0));
  if (mTargetType == BuffTargetType::Range) {
    mRange = number(1);
    mBuffID = number(2);
  } else {
    mBuffID = number(1);
  }
}

void BuffTargetData::Apply(Entity& src, Entity* dst) const {
  WorldMgr& world = *WorldMgr::Get();
  switch (mTargetType) {
    // SendBuff() takes the receiver first and then the source.
    case BuffTargetType::Self: return world.SendBuff(&src, &src, mBuffID);
    case BuffTargetType::Target: return world.SendBuff(dst, &src, mBuffID);
    case BuffTargetType::Range:
      for (const auto& entity : world.GetRoundEntities(src, mRange)) world.SendBuff(entity.Get(), &src, mBuffID);
  }
}
