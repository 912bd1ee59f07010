// The shapes of areas that hurt, with the numbers of the effect table (iHurtShapeType). NONE and TRIANGLE count as BOX.
#pragma once

#include <cstdint>

enum class ShapeType : int32_t { NONE, CIRCLE, BOX, SECTOR, TRIANGLE, Capsule };
