// The size of an area, as the skill editor writes it.
#pragma once

#include "platform/fixed.h"

struct SkillShape {
  int shapeType = 0;  // 1 circle, 2 box, 3 sector, 4 triangle, 5 capsule
  FP Width, Height, Radius, Angle;

  bool Intersect(TSVector point, TSVector center) const;  // of circles and sectors, whatever the angle; others fail
  static TSVector RotateRound(TSVector direction, TSVector axis, FP degrees);  // of length 1
};
