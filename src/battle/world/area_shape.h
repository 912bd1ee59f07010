// The shapes of areas that hurt, as the game's data number them.
#pragma once

#include <cstdint>

enum class ShapeType : int32_t { NONE, CIRCLE, BOX, SECTOR, TRIANGLE, Capsule };
