#include "battle/level/way_finding.h"

#include <algorithm>

#include "battle/level/room_instance.h"

// A place on the right or lower edge of a room is on none of its cells. A way may begin there, and goes on from this
// cell in the upper wall. All devices do the same.
static constexpr Vector2Int outsideCell{5, 0};
// In the order in which they are tried.
static constexpr Vector2Int neighbours[] = {{-1, 0}, {0, -1}, {0, 1}, {1, 0}};

CRoomGrid::CRoomGrid(const CellGrid& rects) : _fW(rects.Width()), _fH(rects.Height()) {
  nodes.reserve(std::size_t(_fW) * std::size_t(_fH));
  for (int y = 0; y < _fH; ++y) {
    for (int x = 0; x < _fW; ++x) {
      const int id = rects(x, y);
      const bool isBorder = x == 0 || y == 0 || x == _fW - 1 || y == _fH - 1;
      const bool isFlat = id == 10406 || id == 10407 || id == 10600;  // mud and water
      // Walls have ids below 10100, and things from 10200 on.
      nodes.push_back({isBorder || (id >= 1000 && id < 10100), id >= 10200 && id <= 13999 && !isFlat, x, y});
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
CRoomNode CWayFinding::GetRoomNodeByPos(TSVector s) const {
  const int index = IndexOf(s);
  const Vector2Int cell = CellOf(index);
  return index < grid.Width() * grid.Height() ? grid.At(cell.x, cell.y) : CRoomNode{false, false, cell.x, cell.y};
}

std::vector<Vector2Int> CWayFinding::FindingPath(TSVector s, TSVector e) {
  const int start = IndexOf(s), end = IndexOf(e), outside = grid.Width() * grid.Height();
  const Vector2Int goal = CellOf(end);
  if (start == end || end == outside || grid.At(goal.x, goal.y).IsBlocked()) return {};
  const auto distanceToGoal = [&](Vector2Int cell) {
    return (std::abs(goal.x - cell.x) + std::abs(goal.y - cell.y)) * 10;
  };
  const auto at = [&](int index) -> SearchNode& { return searchNodes[std::size_t(index)]; };

  searchNodes.assign(std::size_t(outside) + 1, {});
  open.assign(1, start);
  while (!open.empty() && at(end).state != SearchNode::eClosed) {
    // Not simply the cheapest cell: a later one is only taken if it is nearer to the goal, and costs no more.
    auto chosen = open.begin();
    int cost = at(*chosen).gCost + at(*chosen).hCost, rest = at(*chosen).hCost;
    for (auto other = open.begin(); other != open.end(); ++other) {
      const SearchNode& step = at(*other);
      if (step.hCost < rest && step.gCost + step.hCost <= cost) {
        chosen = other, cost = step.gCost + step.hCost, rest = step.hCost;
      }
    }
    const int current = *chosen;
    open.erase(chosen);
    at(current).state = SearchNode::eClosed;

    const Vector2Int cell = CellOf(current);
    for (const Vector2Int offset : neighbours) {
      const Vector2Int next = cell + offset;
      if (!grid.Contains(next.x, next.y) || grid.At(next.x, next.y).IsBlocked()) continue;
      const int index = next.y * grid.Width() + next.x, gCost = at(current).gCost + 10;
      SearchNode& step = at(index);
      if (step.state == SearchNode::eClosed || (step.state == SearchNode::eOpen && gCost >= step.gCost)) continue;
      if (step.state == SearchNode::eNew) open.push_back(index);
      step = {gCost, distanceToGoal(next), current, SearchNode::eOpen};
    }
  }
  if (at(end).state != SearchNode::eClosed) return {};
  std::vector<Vector2Int> path;
  for (int index = end; index != start; index = at(index).parent) path.push_back(CellOf(index));
  std::ranges::reverse(path);
  return path;
}

void CWayFinding::SetWall(Vector2Int cell, int radius, bool isWall) {
  for (int x = std::max(cell.x - radius, 0); x <= std::min(cell.x + radius, grid.Width() - 1); ++x) {
    for (int y = std::max(cell.y - radius, 0); y <= std::min(cell.y + radius, grid.Height() - 1); ++y)
      grid.At(x, y).isWall = isWall;
  }
}
Vector2Int CWayFinding::GetNeighborNotWall(Vector2Int cell) const {
  for (const Vector2Int offset : neighbours) {
    if (const Vector2Int next = cell + offset; grid.Contains(cell.x, cell.y) && !IsWall(next)) return next;
  }
  return {};
}
