#include "battle/ai/engine/a_star.h"

#include <algorithm>

#include "platform/fixed.h"

std::vector<Vector2Int> AStar::StratAStar(const std::vector<std::vector<int>>& map, Vector2Int startPosition,
                                          Vector2Int endPosition) {
  struct MapNode {
    Vector2Int cell;
    int parent = -1;     // index of the node before this one; -1: the start
    FP g = 0, h = 0;     // length of the best way from the start so far, and of the straight way to the end
    bool close = false;  // its neighbours have been looked at
    FP f() const { return g + h; }
  };
  constexpr Vector2Int nearArray[] = {{0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}};
  const auto distance = [](Vector2Int a, Vector2Int b) {
    const int x = a.x - b.x, y = a.y - b.y;
    return Sqrt(x * x + y * y);
  };
  std::vector<MapNode> nodes;
  // Indices of the nodes that are still to be looked at. The smallest f() comes first, and among equal ones the oldest.
  std::vector<int> openList;
  // The index of each cell's node; -1: the cell has none yet.
  std::vector<std::vector<int>> mapList(map.size(), std::vector<int>(map.empty() ? 0 : map[0].size(), -1));
  const auto isFree = [&](Vector2Int cell) {
    return cell.x >= 0 && cell.x < int(map.size()) && cell.y >= 0 && cell.y < int(map[std::size_t(cell.x)].size()) &&
           map[std::size_t(cell.x)][std::size_t(cell.y)] == 0;
  };
  const auto nodeAt = [&](Vector2Int cell) -> int& { return mapList[std::size_t(cell.x)][std::size_t(cell.y)]; };
  const auto pushNode = [&](int node) {
    const auto place = std::ranges::upper_bound(openList, nodes[std::size_t(node)].f(), {},
                                                [&](int other) { return nodes[std::size_t(other)].f(); });
    openList.insert(place, node);
  };
  const auto createNode = [&](Vector2Int cell, int parent, FP g) {
    nodes.push_back({cell, parent, g, distance(cell, endPosition), false});
    nodeAt(cell) = int(nodes.size()) - 1;
    pushNode(nodeAt(cell));
  };

  if (startPosition.x < 0 || startPosition.x >= int(mapList.size()) || startPosition.y < 0 ||
      startPosition.y >= int(mapList[0].size())) {
    return {};
  }
  createNode(startPosition, -1, 0);
  while (!openList.empty()) {
    const int current = openList.front();
    const Vector2Int cell = nodes[std::size_t(current)].cell;
    if (cell == endPosition) {
      std::vector<Vector2Int> way;
      for (int i = current; nodes[std::size_t(i)].parent >= 0; i = nodes[std::size_t(i)].parent)
        way.insert(way.begin(), nodes[std::size_t(i)].cell);
      return way;
    }
    nodes[std::size_t(current)].close = true;
    openList.erase(openList.begin());
    for (const Vector2Int offset : nearArray) {
      const Vector2Int next = cell - offset;
      if (!isFree(next)) continue;
      const FP g = nodes[std::size_t(current)].g + distance(cell, next);
      const int nextNode = nodeAt(next);
      if (nextNode < 0) {
        createNode(next, current, g);
      } else if (MapNode& node = nodes[std::size_t(nextNode)]; !node.close && g < node.g) {  // a shorter way
        node.g = g;
        node.parent = current;
        std::erase(openList, nextNode);
        pushNode(nextNode);
      }
    }
  }
  return {};
}
