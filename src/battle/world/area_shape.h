// The shapes of areas that hurt, with the numbers of the effect table (iHurtShapeType).
#pragma once

#include <cstdint>

enum class ShapeType : int32_t { NONE, CIRCLE, BOX, SECTOR, TRIANGLE, Capsule };
