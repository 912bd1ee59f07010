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

void AIBehavior_randomMove::Initialize() {
  AIBehavior_move::Initialize();
  isCollide = walksToCenter = isPathSearched = false;
  path.clear();
  endTime = Now() + moveDuration;
  if (!curRoom) curRoom = Ref<CRoomInstance>(CMapMgr::Get()->GetCurRoomInstance());
  if (!curRoom) return;
  dir = {};
  AniMachine().ChangeState("Run");
  UpdateMoveData();
  StartWalk();
}

void AIBehavior_randomMove::UpdateMoveData() {
  const Vector2Int cell = curRoom->GetRoomXY(Entity->Position());
  const int tick = worldMgr->CurTick;  // odd or even, it decides to which side the leg leads
  // The cell at the end of a leg on one axis, 4 cells from the walls at least.
  const auto leg = [](int from, int length, bool back, int size) {
    return Clamp(from + (back ? -length : length), 4, size - 4).Floor();
  };
  const int legX = RandomMgr::Get().Range(3, 7);
  const int x = leg(cell.x, legX, tick % 2 != 0, curRoom->RoomWidth());
  const int legY = RandomMgr::Get().Range(3, 7);
  const int y = leg(cell.y, legY, (legX + tick) % 2 != 0, curRoom->RoomHeight());
  targetPosition = CellCenter({x, y});
  walksToCenter = false;
}

EAIBehaviorState AIBehavior_randomMove::FrameTick(FP) {
  if (CheckEnd()) return SUCCESS;
  const TSVector position = Entity->Position();
  if (position.DistanceTo(targetPosition) <= 0.8_fp) {
    UpdateMoveData();
    return RUNNING;
  }
  if (!walksToCenter && !curRoom->IsPosInRoom(position, TSVector{2, 0, 2})) {  // within 2 units of the edge
    targetPosition = CellCenter(curRoom->RandomPosCenterVec(5));
    path.clear();
    isPathSearched = false;
    walksToCenter = true;
  }
  Moving(targetPosition, !std::exchange(isPathSearched, true));
  return RUNNING;
}

void AIBehavior_randomMove::OnNoPath(TSVector goal) {
  // Without a target, the monster keeps its direction, even if the leg ends somewhere else.
  if (Target() || dir == TSVector::zero) AIBehavior_gridWalk::OnNoPath(goal);
}

AIBehavior_entity::EntityEventHandles AIBehavior_randomMove::DicEntityEventNHandle() {
  auto handles = AIBehavior_gridWalk::DicEntityEventNHandle();
  handles.emplace_back(EntityEvent::Entity_OnCustomCollisionEnter,
                       EventHandle(this, &AIBehavior_randomMove::EventCollision));
  return handles;
}

void AIBehavior_randomMove::EventCollision(const std::string&, int, const EventArgs& args) {
  const auto* const other = args.empty() ? nullptr : args[0].Entity<LogicGo>();
  if (!other || (other->Layer() != CLayerMgr::MapOutWall && other->Layer() != CLayerMgr::Stone)) return;
  isCollide = isCollide || IsAhead(*other);
}

// A monster that only grazes a wall beside its way walks on.
bool AIBehavior_randomMove::IsAhead(const LogicGo& body) const {
  const auto hits = worldMgr->PhysicsMgr().RaycastAll(Entity->Position(), m_MoveData.direction.Normalized(),
                                                      Entity->GetRadius() + 1, 1u << body.Layer(), Entity);
  return std::ranges::any_of(hits, [&](const auto& hit) { return hit.gameObject.Get() == &body; });
}

AIBehavior_move100102::AIBehavior_move100102(::Entity& entity, int min, int max)
    : AIBehavior_routine(entity),
      Move_NextDurationTimeMin(FP(max == -1 ? min : std::min(min, max)) / 1000),
      Move_NextDurationTimeMax(FP(std::max(min, max)) / 1000) {}

Routine AIBehavior_move100102::Run() {
  const FP endTime = Now() + RandomMgr::Get().Range(Move_NextDurationTimeMin, Move_NextDurationTimeMax);
  const TSVector2 direction = RandomDirection(1).Normalized();
  for (; TurnControl().GetAttacking() || Now() < endTime; co_await NextFrame()) {
    if (TurnControl().GetAttacking()) continue;
    if (Entity->WalkCtrl->GetMoving()) {
      Walk();
    } else {
      SetHeading({direction.x, 0, direction.y});
      StartWalk();
    }
  }
}

// --- away from the edge

bool AIBehavior_move15000101_move::IsNearEdge(FP distance) const {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  // IsInsideWalls() adds up to 1.5 units itself.
  return room && !room->IsInsideWalls(Entity->Position(), distance - 1.5_fp);
}

Routine AIBehavior_move15000101_move::Run() {
  if (!IsNearEdge(distances.ifWithin)) co_return;
  const CRoomInstance& room = *CMapMgr::Get()->GetCurRoomInstance();
  SetHeading((CMapMgr::Get()->GetWorldPositionInRoom(room.RoomWidth() / 2, room.RoomHeight() / 2) - Entity->Position())
                 .Normalized());
  StartWalk();
  const FP startTime = Now();
  for (bool isClose = true; isClose && !IsExpire(startTime, 1); co_await NextFrame()) {
    isClose = IsNearEdge(distances.stopAt);
    Walk();
  }
}
