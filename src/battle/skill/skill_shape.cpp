/*
 * Copies a shape record of the skill editor into a SkillShape, and has two geometry helpers: a
 * distance test for round shapes and a rotation of directions.
 */
#include "battle/skill/skill_shape.h"

#include "battle/skilldata/skill_records.h"
#include "core/log/diagnostic.h"

std::optional<SkillShape> SkillShape::CreateSkillShape(const QVSkillEditor::SkillShapeNew& record) {
  // Relies on the order of ShapeType: only values strictly between NONE and Capsule give a shape.
  if (record.shapeType <= ShapeType::NONE || record.shapeType >= ShapeType::Capsule) return std::nullopt;
  return SkillShape{record.shapeType, record.Width, record.Height, record.Radius, record.Angle};
}

// Ignores a sector's angle. Nothing here calls this.
bool SkillShape::Intersect(TSVector point, TSVector center) const {
  if (shapeType != ShapeType::CIRCLE && shapeType != ShapeType::SECTOR)
    throw Failure("The method or operation is not implemented.");
  return point.DistanceTo(center) <= Radius;
}

TSVector SkillShape::RotateRound(TSVector direction, TSVector axis, FP degrees) {
  return (Rotation::Around(axis, degrees) * direction).Normalized();
}
