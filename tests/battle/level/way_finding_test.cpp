#include "battle/level/way_finding.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "battle/level/drawn_room.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The way as a text of arrows, one for each step.
std::string PathAsArrows(CWayFinding& finding, Vector2Int from, Vector2Int to) {
  std::string way;
  for (const Vector2Int cell : finding.FindingPath(At(from.x, from.y), At(to.x, to.y))) {
    const Vector2Int step = cell - from;
    way += step == Vector2Int{-1, 0}   ? '<'
           : step == Vector2Int{1, 0}  ? '>'
           : step == Vector2Int{0, -1} ? '^'
           : step == Vector2Int{0, 1}  ? 'v'
                                       : '?';
    from = cell;
  }
  return way;
}

TEST(WayFinding, GoesAroundObstacles) {
  CWayFinding finding;
  EXPECT_EQ(PathAsArrows(finding, {1, 1}, {3, 3}), "");  // before any room
  finding.Init(DrawRoom({"########", "#  o   #", "#  o o #", "#    oo#", "#    o #", "########"}));
  EXPECT_EQ(PathAsArrows(finding, {1, 1}, {1, 4}), "vvv");
  EXPECT_EQ(PathAsArrows(finding, {1, 4}, {1, 1}), "^^^");
  EXPECT_EQ(PathAsArrows(finding, {2, 1}, {4, 1}), "vv>>^^");
  EXPECT_EQ(PathAsArrows(finding, {2, 2}, {2, 2}), "");
  EXPECT_EQ(PathAsArrows(finding, {1, 1}, {6, 4}), "");  // obstacles all around the goal
  EXPECT_EQ(PathAsArrows(finding, {1, 1}, {3, 1}), "");  // the goal is an obstacle
  EXPECT_EQ(PathAsArrows(finding, {1, 1}, {8, 2}), "");  // beyond the far edge
  EXPECT_EQ(PathAsArrows(finding, {6, 1}, {6, 2}), "v");
  // A start beyond the far edge counts as the cell (5, 0). All devices have to find the same way.
  EXPECT_THAT(finding.FindingPath(At(8, 6), At(4, 1)), ElementsAre(Vector2Int{5, 1}, Vector2Int{4, 1}));
}

// The outermost cells of a room are walls, whatever stands there. FindingPath() itself never leaves the room.
TEST(WayFinding, WallsAndObstaclesAreInTheWay) {
  const struct {
    int id;
    bool blocks;
  } objects[] = {{999, false},   {1000, true}, {10099, true},  // walls are the ids from 1000 to 10099
                 {10150, false},                               // a tile of the floor
                 {10200, true},                                // a rock
                 {10406, false},                               // mud
                 {13999, true}};                               // the last id of an obstacle
  CellGrid cells(9, 3);
  int x = 1;  // behind the left wall
  for (const auto& object : objects) cells(x++, 1) = object.id;
  const CRoomGrid grid(cells);
  x = 1;
  for (const auto& [id, blocks] : objects) EXPECT_EQ(grid.IsWallOrObstacle(x++, 1), blocks) << id;
  for (const Vector2Int wall : {Vector2Int{0, 1}, {8, 1}, {4, 0}, {4, 2}})
    EXPECT_TRUE(grid.IsWallOrObstacle(wall.x, wall.y));
  EXPECT_FALSE(grid.IsWallOrObstacle(9, 1));  // outside
}

// The same search with plain lists. This is slow, but the order in which the cells are tried is easy to see. The order
// is a rule, even where another one would find a shorter way: monsters have to take the same way on all devices.
std::vector<Vector2Int> PlainSearch(const CRoomGrid& grid, Vector2Int start, Vector2Int end) {
  struct Node {
    Vector2Int cell;
    int g, h;  // the cost from the start to this cell, and the least that remains
    Vector2Int parent;
  };
  constexpr int stepCost = 10;
  const auto rest = [](Vector2Int a, Vector2Int b) { return (std::abs(a.x - b.x) + std::abs(a.y - b.y)) * stepCost; };
  std::vector<Node> open{{start, 0, 0, start}}, closed;
  const auto find = [](auto& list, Vector2Int cell) { return std::ranges::find(list, cell, &Node::cell); };
  while (!open.empty()) {
    // Prefers a later cell if that one is nearer to the end, and the whole way through it isn't longer.
    std::size_t chosen = 0;
    for (std::size_t i = 0; i < open.size(); ++i) {
      if (open[i].g + open[i].h <= open[chosen].g + open[chosen].h && open[i].h < open[chosen].h) chosen = i;
    }
    const Node node = open[chosen];
    open.erase(open.begin() + std::ptrdiff_t(chosen));
    closed.push_back(node);
    if (node.cell == end) {
      std::vector<Vector2Int> path;
      for (Vector2Int cell = end; !(cell == start); cell = find(closed, cell)->parent) path.insert(path.begin(), cell);
      return path;
    }
    for (const Vector2Int offset : {Vector2Int{-1, 0}, {0, -1}, {0, 1}, {1, 0}}) {
      const Vector2Int next = node.cell + offset;
      if (!grid.Contains(next.x, next.y) || grid.IsWallOrObstacle(next.x, next.y) || find(closed, next) != closed.end())
        continue;
      const int g = node.g + stepCost;
      const auto openNode = find(open, next);
      if (openNode == open.end())
        open.push_back({next, g, rest(next, end), node.cell});
      else if (g < openNode->g)
        *openNode = {next, g, rest(next, end), node.cell};
    }
  }
  return {};
}

TEST(WayFinding, FindsTheWayOfThePlainSearchInRandomRooms) {
  std::mt19937 random(1);
  CWayFinding finding;
  constexpr int width = 20, height = 14;  // cells
  int found = 0;
  for (int i = 0; i < 400; ++i) {
    std::vector<std::string> rows(height, std::string(width, ' '));
    for (auto& row : rows) {
      for (char& sign : row) sign = random() % 4 == 0 ? 'o' : ' ';
    }
    finding.Init(DrawRoom(rows));
    const auto cell = [&] { return Vector2Int{int(random() % width), int(random() % height)}; };
    const Vector2Int start = cell(), end = cell();
    const auto path = finding.FindingPath(At(start.x, start.y), At(end.x, end.y));
    EXPECT_EQ(path, PlainSearch(finding.GetRoomGrid(), start, end));
    found += !path.empty();
  }
  EXPECT_GT(found, 50);  // of 400: otherwise the test compares little more than empty ways
}

}  // namespace
