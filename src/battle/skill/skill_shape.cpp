#include "battle/skill/skill_shape.h"

#include "core/log/diagnostic.h"

bool SkillShape::Intersect(TSVector point, TSVector center) const {
  if (shapeType != 1 && shapeType != 3) throw Failure("The method or operation is not implemented.");
  return point.DistanceTo(center) <= Radius;
}

TSVector SkillShape::RotateRound(TSVector direction, TSVector axis, FP degrees) {
  return (Rotation::Around(axis, degrees) * direction).Normalized();
}
