#include "battle/ai/engine/grid_walk.h"

#include <algorithm>
#include <cmath>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/world/world_mgr.h"

using enum EAIBehaviorState;

// --- cell by cell

void WalkByCells::Initialize() {
  MonsterPattern::Initialize();
  StartWalk();
}

void WalkByCells::Terminate() {
  path.clear();
  MonsterPattern::Terminate();
}

std::vector<Vector2Int> WalkByCells::FindPath(TSVector from, TSVector goal) const {
  CMapMgr& map = *CMapMgr::Get();
  if (!map.GetCurRoomInstance()) return {};  // the town has no rooms
  return map.WayFinding().FindingPath(from, goal);
}

TSVector WalkByCells::CellCenter(Vector2Int cell) { return CMapMgr::Get()->GetWorldPositionInRoom(cell.x, cell.y); }

void WalkByCells::SetDirToCell(Vector2Int from, Vector2Int to) {
  if (from != to) dir = {to.x - from.x, 0, from.y - to.y};  // row numbers grow towards -z
}

void WalkByCells::WalkAlongDir() {
  SetHeading(dir.Normalized());
  Walk();
}

void WalkByCells::OnNoPath(TSVector goal) {
  nextpos = goal;
  dir = nextpos - Entity->Position();
}

void WalkByCells::Moving(TSVector goal, bool searchIfNoPath) {
  const TSVector position = Entity->Position();
  if (path.empty() && searchIfNoPath) path = FindPath(position, goal);
  if (!path.empty()) {
    Vector2Int here = CMapMgr::Get()->GetCurRoomInstance()->GetRoomXY(position);
    const Vector2Int nextCell = path.front();
    nextpos = CellCenter(nextCell);
    const bool isInCell = here == nextCell;
    const bool isNear = Abs(nextpos.x - position.x) < ReachDistance() && Abs(nextpos.z - position.z) < ReachDistance();
    if (isInCell || isNear) {  // searches the rest of the way again
      here = nextCell;
      path = FindPath(isInCell ? position : nextpos, goal);
      if (!path.empty() && path.front() == here) path.erase(path.begin());
    }
    if (!path.empty()) {
      nextpos = CellCenter(path.front());
      SetDirToCell(here, path.front());
      return WalkAlongDir();
    }
  }
  OnNoPath(goal);
  WalkAlongDir();
}

// --- to a target, to a place

WalkUpToTarget::WalkUpToTarget(::Entity& entity, FP nearDistance, EntityTargetType type)
    : WalkByCells(entity), nearDistance(Max(nearDistance, 1.8_fp)) {
  targetType = type;
}

EAIBehaviorState WalkUpToTarget::FrameTick(FP) {
  const ::Entity* const target = Target();
  if (!target || Entity->Position().DistanceTo(target->Position()) <= nearDistance) return SUCCESS;
  Moving(target->Position());
  return RUNNING;
}

void WalkUpToTarget::SetBlockedState() {
  const ::Entity* const target = Target();
  if (!target) return;
  const TSVector position = Entity->Position();
  if (path.empty()) {
    path = FindPath(position, target->Position());
    return;
  }
  const TSVector middle = CellCenter(path.front());
  Entity->SetPosition(middle + (position - middle).Normalized() * 0.5_fp);
  path.erase(path.begin());
  if (path.empty()) OnNoPath(target->Position());
}

EAIBehaviorState WalkToPlace::FrameTick(FP) {
  if (Entity->Position().DistanceTo(targetPos) <= nearDistance) return SUCCESS;
  Moving(targetPos);
  return RUNNING;
}

void WalkToPlaceByOnePath::Initialize() {
  WalkByCells::Initialize();
  path = FindPath(Entity->Position(), targetPosition);
}

EAIBehaviorState WalkToPlaceByOnePath::FrameTick(FP) {
  const TSVector position = Entity->Position();
  if (position.DistanceTo(targetPosition) <= nearDistance) return SUCCESS;
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (path.empty() || !room) {
    OnNoPath(targetPosition);
  } else if (const Vector2Int here = room->GetRoomXY(position); path.front() != here) {
    SetDirToCell(here, path.front());
  } else {
    path.erase(path.begin());  // the next frame turns to the next cell
  }
  WalkAlongDir();
  return RUNNING;
}

// --- a search on any grid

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

// --- a walk that is blocked

// Frees a monster that got stuck on its way to its target, at most four times a second.
void AIBehaviorTree_entity::OnEntityEvent_MoveIsBlocked(const std::string&, int, const EventArgs&) {
  const FP now = WorldMgr::Get()->CurTime();
  if (now < lastSetBlockedTime + 0.25_fp) return;
  AIBehavior_base* node = GetRoot();
  // Finds the leaf that runs. Composites other than sequences and selectors return their first child, which may not
  // run.
  while (const auto* const composite = dynamic_cast<AIBehavior_composite*>(node)) node = composite->CurChild();
  if (auto* const walk = dynamic_cast<WalkUpToTarget*>(node)) {
    walk->SetBlockedState();
    lastSetBlockedTime = now;
  }
}
