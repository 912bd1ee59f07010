// Small services of the skills.
#pragma once

#include <string_view>
#include <vector>

#include "battle/forward.h"

struct GoodData;

struct CSkillUtil {
  // Changes of attributes from a cell: "Attack + 10|CritRate% - 5".
  static void AddAttrsToList(std::string_view sAttrs, std::vector<GoodData>& list);
  // An effect of the table that follows an entity. None without a row.
  static Ref<EffectEntity> CreateEffect(int fxID, Entity& entity, TSVector scale, bool followTarget);
};
