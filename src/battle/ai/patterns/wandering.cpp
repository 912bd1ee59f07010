#include "battle/ai/patterns/wandering.h"

#include "battle/entity/ai_walk.h"
#include "battle/entity/animation_machine.h"
#include "battle/entity/entity.h"
#include "battle/entity/facing.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

using enum EAIBehaviorState;

TSVector2 RandomDirection(FP bound) {
  const FP x = RandomMgr::Get().Range(-bound, bound);
  const FP z = RandomMgr::Get().Range(-bound, bound);
  return {x, z};
}

// --- about the room

void WanderAboutRoom::Initialize() {
  MonsterPattern::Initialize();
  hasCollided = walksToCenter = isPathSearched = false;
  blockedFrames = 0;
  path.clear();
  endTime = Now() + seconds;
  if (!homeRoom) homeRoom = Ref<CRoomInstance>(CMapMgr::Get()->GetCurRoomInstance());
  if (!homeRoom) return;
  direction = {};
  AniMachine().ChangeState("Run");
  DrawNextLeg();
  StartWalk();
}

void WanderAboutRoom::DrawNextLeg() {
  const Vector2Int cell = homeRoom->GetRoomXY(Entity->Position());
  // Returns the cell at the end of the leg on one axis, at least 4 cells from the walls.
  const auto endCell = [](int from, int length, bool isBackward, int size) {
    return Clamp(from + (isBackward ? -length : length), 4, size - 4).Floor();
  };
  // The lengths are random. The direction along x is not: it depends on whether the number of this frame is odd. The
  // one along y also depends on lengthX.
  const int tick = worldMgr->CurTick;
  const int lengthX = RandomMgr::Get().Range(3, 7);
  const int x = endCell(cell.x, lengthX, tick % 2 != 0, homeRoom->RoomWidth());
  const int lengthY = RandomMgr::Get().Range(3, 7);
  const int y = endCell(cell.y, lengthY, (lengthX + tick) % 2 != 0, homeRoom->RoomHeight());
  targetPosition = homeRoom->NearestFree(CellCenter({x, y}));  // no way leads into a rock
  walksToCenter = false;
}

EAIBehaviorState WanderAboutRoom::FrameTick(FP) {
  if (!homeRoom || hasCollided || Now() > endTime) return SUCCESS;
  const TSVector position = Entity->Position();
  if (position.DistanceTo(targetPosition) <= 0.8_fp) {
    DrawNextLeg();
    return RUNNING;
  }
  const bool isNearEdge = !homeRoom->IsPosInRoom(position, TSVector{2, 0, 2});  // nearer than 2 m
  if (!walksToCenter && isNearEdge) {
    constexpr int cellsAround = 1;  // a larger square begins near a wall again
    targetPosition = CellCenter(homeRoom->RandomPosCenterVec(cellsAround));
    path.clear();
    isPathSearched = false;
    walksToCenter = true;
  }
  // If a hero or another monster stands in its way, it heads straight for its goal, and slides past them.
  const bool isBlocked = std::exchange(lastPosition, position) == position && Entity->WalkCtrl->GetMoving();
  blockedFrames = isBlocked ? blockedFrames + 1 : 0;
  constexpr int untilTurn = 3;  // the turn around a rock may also stop it for a frame
  if (blockedFrames > untilTurn) {
    path.clear();
    direction = targetPosition - position;
  }
  const bool searchIfNoPath = !std::exchange(isPathSearched, true);
  WalkTowards(targetPosition, searchIfNoPath);
  return RUNNING;
}

void WanderAboutRoom::OnNoPath(TSVector goal) {
  // Without a target, a walking monster keeps its direction, even if the leg ends somewhere else.
  const bool isWalking = direction != TSVector::zero;
  if (Target() || !isWalking) WalkByCells::OnNoPath(goal);
}

AIBehavior_entity::EntityEventHandles WanderAboutRoom::DicEntityEventNHandle() {
  auto handles = WalkByCells::DicEntityEventNHandle();
  handles.emplace_back(EntityEvent::Entity_OnCustomCollisionEnter, EventHandle(this, &WanderAboutRoom::OnCollision));
  return handles;
}

void WanderAboutRoom::OnCollision(const std::string&, int, const EventArgs& args) {
  const auto* const other = args.empty() ? nullptr : args[0].Entity<LogicGo>();
  if (!other || (other->Layer() != CLayerMgr::MapOutWall && other->Layer() != CLayerMgr::Stone)) return;
  hasCollided = hasCollided || IsAhead(*other);
}

Routine WalkInRandomDirection::Run() {
  const FP endTime = Now() + RandomMgr::Get().Range(minSeconds, maxSeconds);
  const TSVector2 way = RandomDirection(1).Normalized();
  const auto isAttacking = [this] { return TurnControl().GetAttacking(); };
  for (; isAttacking() || Now() < endTime; co_await NextFrame()) {
    if (isAttacking()) continue;
    if (Entity->WalkCtrl->GetMoving()) {
      Walk();
    } else {
      SetHeading({way.x, 0, way.y});
      StartWalk();
    }
  }
}

// --- away from the edge

bool WalkAwayFromEdge::IsNearEdge(FP distance) const {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  // IsInsideWalls() adds up to 1.5 m itself.
  return room && !room->IsInsideWalls(Entity->Position(), distance - 1.5_fp);
}

Routine WalkAwayFromEdge::Run() {
  if (!IsNearEdge(distances.ifWithin)) co_return;
  const CRoomInstance& room = *CMapMgr::Get()->GetCurRoomInstance();
  const TSVector center = CMapMgr::Get()->GetWorldPositionInRoom(room.RoomWidth() / 2, room.RoomHeight() / 2);
  SetHeading((center - Entity->Position()).Normalized());
  StartWalk();
  const FP startTime = Now();
  for (bool isClose = true; isClose && !IsExpire(startTime, 1); co_await NextFrame()) {
    isClose = IsNearEdge(distances.stopAt);
    Walk();
  }
}
