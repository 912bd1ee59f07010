/*
 * Moves a monster to a goal along a path of room cells. In each frame, the FrameTick() of a walk
 * tests the distance and then calls WalkTowards(), which searches a path if there is none, lets
 * FollowPath() choose the direction, falls back to OnNoPath() and ends with WalkOn(). The path and
 * the direction last from frame to frame, so between two cells the monster keeps its heading
 * without a new search.
 */
#include "battle/ai/engine/grid_walk.h"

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

void WalkByCells::HeadForCell(Vector2Int from, Vector2Int to) {
  // From (3, 4) to (4, 5) this gives (1, 0, -1).
  if (from != to) direction = {to.x - from.x, 0, from.y - to.y};  // row numbers grow towards -z
}

void WalkByCells::WalkOn() {
  // The length of the heading is a factor of the speed. Without Normalized(), a goal 5 m away
  // would be approached at five times the speed.
  SetHeading(direction.Normalized());
  Walk();
}

void WalkByCells::OnNoPath(TSVector goal) { direction = goal - Entity->Position(); }

void WalkByCells::WalkTowards(TSVector goal, bool searchIfNoPath) {
  if (path.empty() && searchIfNoPath) path = FindPath(Entity->Position(), goal);
  if (!path.empty()) FollowPath(goal);
  // Tested again, since FollowPath() may just have used up the path.
  if (path.empty()) OnNoPath(goal);
  WalkOn();
}

void WalkByCells::FollowPath(TSVector goal) {
  const TSVector position = Entity->Position();
  const Vector2Int here = CMapMgr::Get()->GetCurRoomInstance()->GetRoomXY(position), next = path.front();
  const TSVector nextCenter = CellCenter(next);
  const bool isInNextCell = here == next;
  const bool isNearNextCenter =
      Abs(nextCenter.x - position.x) < ReachDistance() && Abs(nextCenter.z - position.z) < ReachDistance();
  if (!isInNextCell && !isNearNextCenter) return HeadForCell(here, next);

  // The next cell is reached. Search the rest of the way again.
  path = FindPath(isInNextCell ? position : nextCenter, goal);
  // The new path may begin with the cell just reached. Left in, it would give HeadForCell() two
  // equal cells, and the old direction would stay.
  if (!path.empty() && path.front() == next) path.erase(path.begin());
  if (!path.empty()) HeadForCell(next, path.front());
}

// --- to a target, to a place

WalkUpToTarget::WalkUpToTarget(::Entity& entity, FP nearDistance, EntityTargetType type)
    : WalkByCells(entity), nearDistance(Max(nearDistance, 1.8_fp)) {
  targetType = type;
}

EAIBehaviorState WalkUpToTarget::FrameTick(FP) {
  const ::Entity* const target = Target();
  if (!target || Entity->Position().DistanceTo(target->Position()) <= nearDistance) return SUCCESS;
  WalkTowards(target->Position());
  return RUNNING;
}

// Frees a monster that is stuck at a rock: puts it half a metre before the middle of the next cell on its way.
void WalkUpToTarget::SetBlockedState() {
  const ::Entity* const target = Target();
  if (!target) return;
  const TSVector position = Entity->Position();
  if (path.empty()) {
    path = FindPath(position, target->Position());
    return;
  }
  const TSVector middle = CellCenter(path.front());
  // With the middle at x = 10 and the monster at x = 12 in the same row, it lands at x = 10.5, on
  // the side it came from.
  Entity->SetPosition(middle + (position - middle).Normalized() * 0.5_fp);
  path.erase(path.begin());
  if (path.empty()) OnNoPath(target->Position());
}

EAIBehaviorState WalkToPlace::FrameTick(FP) {
  if (Entity->Position().DistanceTo(place) <= nearDistance) return SUCCESS;
  WalkTowards(place);
  return RUNNING;
}
