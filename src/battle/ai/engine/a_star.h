// A search for the shortest way on any grid. Monsters use CWayFinding instead, which knows the rooms.
#pragma once

#include <vector>

#include "battle/level/vector2_int.h"

class AStar {
 public:
  // --- nothing here calls these

  // The shortest way, without the start and with the end. Empty: there is no way. map[x][y] is 0 where a cell is free.
  static std::vector<Vector2Int> StratAStar(const std::vector<std::vector<int>>& map, Vector2Int startPosition,
                                            Vector2Int endPosition);
};
