// The shape of an area, from a record of the skill editor.
#pragma once

#include <optional>

#include "battle/world/area_shape.h"
#include "platform/fixed.h"

namespace QVSkillEditor {
struct SkillShapeNew;
}

// A sector has its radius in Width, and its angle in Height, since an area gets {Width, Height, Radius} as its size.
struct SkillShape {
  ShapeType shapeType{};
  FP Width, Height, Radius;
  FP Angle;  // nothing reads it

  // Empty for a capsule, and for a record without a shape.
  static std::optional<SkillShape> CreateSkillShape(const QVSkillEditor::SkillShapeNew& record);

  // --- nothing here calls these
  bool Intersect(TSVector point, TSVector center) const;  // ignores a sector's angle. Throws for boxes and triangles
  static TSVector RotateRound(TSVector direction, TSVector axis, FP degrees);  // returns a direction of length 1
};
