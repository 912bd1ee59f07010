#include "battle/level/way_finding.h"

#include <algorithm>

#include "battle/level/object_ids.h"
#include "battle/level/room_instance.h"

// A place on the right or lower edge of a room is on none of its cells. A way may begin there, and goes on from this
// cell in the upper wall. All devices do the same.
static constexpr Vector2Int outsideCell{5, 0};
static constexpr int stepCost = 10;
// In the order in which they are tried.
static constexpr Vector2Int neighbours[] = {{-1, 0}, {0, -1}, {0, 1}, {1, 0}};

CRoomGrid::CRoomGrid(const CellGrid& objectIds) : _fW(objectIds.Width()), _fH(objectIds.Height()) {
  constexpr IdRange walls{1000, 10099}, things{10200, 13999};
  nodes.reserve(std::size_t(_fW) * std::size_t(_fH));
  for (int y = 0; y < _fH; ++y) {
    for (int x = 0; x < _fW; ++x) {
      const int id = objectIds(x, y);
      const bool isBorder = x == 0 || y == 0 || x == _fW - 1 || y == _fH - 1;
      const bool isFlat = ObjectIds::mud.Contains(id) || id == ObjectIds::water;
      nodes.push_back({.isWall = isBorder || walls.Contains(id),
                       .isObstacle = things.Contains(id) && !isFlat,
                       .MapX = x,
                       .MapY = y});
    }
  }
}

void CWayFinding::Init(Ref<CRoomInstance> newRoom) {
  room = std::move(newRoom);
  const RoomLayerInfo* const base = room ? room->TmxInfo()->GetBaseLayerInfo() : nullptr;
  grid = base ? CRoomGrid(base->RoomLayerMap) : CRoomGrid();
}

int CWayFinding::IndexOf(TSVector pos) const {
  const Vector2Int cell = room ? room->GetRoomXY(pos) : Vector2Int{};
  return grid.Contains(cell.x, cell.y) ? cell.y * grid.Width() + cell.x : grid.Width() * grid.Height();
}
Vector2Int CWayFinding::CellOf(int index) const {
  return index < grid.Width() * grid.Height() ? Vector2Int{index % grid.Width(), index / grid.Width()} : outsideCell;
}
CRoomNode CWayFinding::GetRoomNodeByPos(TSVector pos) const {
  const int index = IndexOf(pos);
  const Vector2Int cell = CellOf(index);
  return index < grid.Width() * grid.Height() ? grid.At(cell.x, cell.y) : CRoomNode{.MapX = cell.x, .MapY = cell.y};
}

// A search of the kind A*.
std::vector<Vector2Int> CWayFinding::FindingPath(TSVector start, TSVector goal) {
  const int startIndex = IndexOf(start), goalIndex = IndexOf(goal), outside = grid.Width() * grid.Height();
  const Vector2Int goalCell = CellOf(goalIndex);
  if (startIndex == goalIndex || goalIndex == outside || grid.At(goalCell.x, goalCell.y).IsBlocked()) return {};
  const auto costToGoal = [&](Vector2Int cell) {
    return (std::abs(goalCell.x - cell.x) + std::abs(goalCell.y - cell.y)) * stepCost;
  };
  const auto nodeAt = [&](int index) -> SearchNode& { return searchNodes[std::size_t(index)]; };

  searchNodes.assign(std::size_t(outside) + 1, {});
  open.assign(1, startIndex);
  while (!open.empty() && nodeAt(goalIndex).state != SearchNode::eClosed) {
    // Choose the next cell. It isn't simply the cheapest one: a later cell of the list is only taken if it is nearer to
    // the goal, and costs no more.
    auto chosen = open.begin();
    for (auto other = open.begin(); other != open.end(); ++other) {
      const SearchNode &node = nodeAt(*other), &best = nodeAt(*chosen);
      const bool isNearer = node.hCost < best.hCost;
      if (isNearer && node.gCost + node.hCost <= best.gCost + best.hCost) chosen = other;
    }
    const int current = *chosen;
    open.erase(chosen);
    nodeAt(current).state = SearchNode::eClosed;

    // Note its free neighbours, unless there is a way to them that is as short.
    const Vector2Int cell = CellOf(current);
    for (const Vector2Int offset : neighbours) {
      const Vector2Int next = cell + offset;
      if (!grid.Contains(next.x, next.y) || grid.At(next.x, next.y).IsBlocked()) continue;
      const int index = next.y * grid.Width() + next.x, gCost = nodeAt(current).gCost + stepCost;
      SearchNode& node = nodeAt(index);
      if (node.state == SearchNode::eClosed || (node.state == SearchNode::eOpen && gCost >= node.gCost)) continue;
      if (node.state == SearchNode::eNew) open.push_back(index);
      node = {gCost, costToGoal(next), current, SearchNode::eOpen};
    }
  }
  if (nodeAt(goalIndex).state != SearchNode::eClosed) return {};
  std::vector<Vector2Int> path;
  for (int index = goalIndex; index != startIndex; index = nodeAt(index).parent) path.push_back(CellOf(index));
  std::ranges::reverse(path);
  return path;
}

void CWayFinding::SetWall(Vector2Int cell, int radius, bool isWall) {
  for (int x = std::max(cell.x - radius, 0); x <= std::min(cell.x + radius, grid.Width() - 1); ++x) {
    for (int y = std::max(cell.y - radius, 0); y <= std::min(cell.y + radius, grid.Height() - 1); ++y)
      grid.At(x, y).isWall = isWall;
  }
}
// Returns (0, 0) if the cell is outside of the room, or if all its neighbours are walls. Outside of the room, IsWall()
// is true.
Vector2Int CWayFinding::GetNeighborNotWall(Vector2Int cell) const {
  for (const Vector2Int offset : neighbours) {
    if (const Vector2Int next = cell + offset; grid.Contains(cell.x, cell.y) && !IsWall(next)) return next;
  }
  return {};
}
