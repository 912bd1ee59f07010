// The size of an area, as the skill editor writes it.
#pragma once

#include <optional>

#include "battle/world/area_shape.h"
#include "platform/fixed.h"

namespace QVSkillEditor {
struct SkillShapeNew;
}

struct SkillShape {
  ShapeType shapeType{};
  FP Width, Height, Radius, Angle;

  static std::optional<SkillShape> CreateSkillShape(const QVSkillEditor::SkillShapeNew& record);  // none for capsules

  // --- nothing here calls these
  bool Intersect(TSVector point, TSVector center) const;  // of circles and sectors, whatever the angle; others fail
  static TSVector RotateRound(TSVector direction, TSVector axis, FP degrees);  // of length 1
};
