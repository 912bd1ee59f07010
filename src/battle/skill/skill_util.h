// Functions for several kinds of skills.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "platform/fixed.h"

struct GoodData;  // a change of an attribute, such as "Attack + 10"

struct CSkillUtil {
  // Part 0 of the cell "3|500" is "3". If the cell has no such part, this logs an error and returns an empty text.
  static std::string_view PartOf(std::string_view cell, std::size_t index);
  // Reads a cell such as "Attack + 10|CritRate% - 5", and adds its changes to the list.
  static void AddAttrsToList(std::string_view cell, std::vector<GoodData>& list);
  static std::string EffectPath(int fxID);  // empty: the table has no such effect

  // Show an effect for as long as its row says. Null: the table has no such effect. The first one follows the entity,
  // and the second one stays where the entity is now.
  static Ref<EffectEntity> CreateEffect(int fxID, Entity& entity, TSVector scale = TSVector::one);
  static Ref<EffectEntity> CreateStationaryEffect(int fxID, Entity& entity);
};
