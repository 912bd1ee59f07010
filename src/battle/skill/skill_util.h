// Functions for several kinds of skills.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "platform/fixed.h"

struct GoodData;  // a change of an attribute, such as "Attack + 10"

struct CSkillUtil {
  // A part of a cell such as "3|500". If the cell has no such part, this logs an error and returns an empty text.
  static std::string_view PartOf(std::string_view cell, std::size_t index);
  // Adds the changes of attributes in a cell such as "Attack + 10|CritRate% - 5".
  static void AddAttrsToList(std::string_view sAttrs, std::vector<GoodData>& list);
  static std::string EffectPath(int fxID);  // empty: the table has no such effect
  // An effect that follows the entity. Null: the table has no such effect.
  static Ref<EffectEntity> CreateEffect(int fxID, Entity& entity, TSVector scale = TSVector::one);
  // The same, but it stays where the entity stands now.
  static Ref<EffectEntity> CreateStationaryEffect(int fxID, Entity& entity);
};
