#include "battle/ai/patterns/chases.h"

#include "battle/ai/patterns/wandering.h"
#include "battle/entity/ai_walk.h"
#include "battle/entity/animation_machine.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

using enum EAIBehaviorState;

namespace {

FP LogicTime() { return TimerSystem::Get()->AliveTime(); }  // s since the world's first frame

TSVector Ground(TSVector2 v) { return {v.x, 0, v.y}; }

// The direction to a target, along the ground and of length 1. If both stand in the same place, it is a random one.
// offset: from the target to the place that is meant.
TSVector2 DirectionTo(const Entity& self, const Entity& target, TSVector2 offset = {}) {
  const TSVector way = target.Position() - self.Position();
  const TSVector2 direction = (TSVector2{way.x, way.z} + offset).Normalized();
  return direction == TSVector2{} ? RandomDirection(1).Normalized() : direction;
}

}  // namespace

// --- runs

void RunStraightAtTarget::Initialize() {
  MonsterPattern::Initialize();
  SetHatred();
  const ::Entity* const target = Entity->AttackTarget();
  if (!target) return;
  SetHeading(Ground(DirectionTo(*Entity, *target)));
  StartWalk();
}

EAIBehaviorState RunStraightAtTarget::FrameTick(FP) {
  const ::Entity* const target = Entity->AttackTarget();
  if (!target) return SUCCESS;
  SetHeading(Ground(DirectionTo(*Entity, *target)));
  Walk();
  return RUNNING;
}

void WalkForEver::Initialize() {
  MonsterPattern::Initialize();
  StartWalk();
}

// --- sprints

void WalkThenSprint::SetRunClip(const char* clip, FP extraSpeed) {
  if (!plan.walkClip) return;
  SetClip("Run", clip);
  SetExtraClipSpeed("Run", extraSpeed);
}

bool WalkThenSprint::CanContinue() { return Entity->AttackTarget() && LogicTime() - starttime < plan.sprintEnd; }

Routine WalkThenSprint::Run() {
  starttime = LogicTime();
  const ::Entity* const target = Entity->AttackTarget();
  if (!target) co_return;
  const TSVector2 error = RandomDirection(2);  // it misses a target that stands still by up to 2 units on each axis
  const TSVector direction = Ground(DirectionTo(*Entity, *target, error));
  for (; LogicTime() - starttime < plan.sprintStart; co_await NextFrame()) {
    if (Entity->WalkCtrl->GetMoving()) {
      Walk();
      continue;
    }
    // This is the first frame, or something has stopped the walk.
    SetHeading(direction * plan.walkStickLength);
    m_MoveData._moveDirection = direction * (plan.away ? -1 : 1);
    SetRunClip(plan.walkClip, -0.5_fp);
    StartWalk();
  }
  m_MoveData.direction = direction * plan.moveRatio;
  m_MoveData._moveDirection = {};  // the way it faces
  SetRunClip("Run", 0);
  AniMachine().ForceState(plan.walkClip ? "Run" : "SkillEnd");  // the clip of the sprint
  for (;; co_await NextFrame()) Walk();                         // until CanContinue() ends it
}

// --- chases

void ChaseAroundObstacles::StartChase(FP secondsBetweenSearches) {
  MonsterPattern::Initialize();
  findDelay = secondsBetweenSearches;
  Find();
  findTime = LogicTime();
  UpdateMoveData();
  StartWalk();
}

void ChaseAroundObstacles::Find() {
  const ::Entity* const target = Target();
  if (!target) return;
  path = FindPath(Entity->Position(), target->Position());
  if (path.empty()) return;
  nextpos = CellCenter(path.front());
  UpdateDirection();
}

void ChaseAroundObstacles::UpdateFindPath() {
  if (LogicTime() - findTime <= findDelay) return;
  findTime = LogicTime();
  Find();
}

void ChaseAroundObstacles::UpdateDirection() {
  const TSVector position = Entity->Position();
  SetHeading(TSVector{nextpos.x - position.x, 0, nextpos.z - position.z}.Normalized());
}

void ChaseAroundObstacles::UpdateMoveData() {
  const ::Entity* const target = Target();
  if (!target) return;
  nextpos = path.empty() ? target->Position() : CellCenter(path.front());
  if (!path.empty() && Entity->Position().DistanceTo(nextpos) < cellChange.reachDistance) {
    path.erase(path.begin());
    if (cellChange.turnAtOnce && !path.empty()) nextpos = CellCenter(path.front());
  }
  UpdateDirection();
}

ChaseForTime::ChaseForTime(::Entity& entity, int minMs, int maxMs)
    : ChaseAroundObstacles(entity, {.reachDistance = 0.2_fp, .turnAtOnce = true}) {
  if (minMs >= 1) updatetime = FP(RandomMgr::Get().Range(minMs, maxMs == 0 ? minMs : maxMs)) / 1000;
}

void ChaseForTime::Initialize() {
  StartChase(RandomMgr::Get().Range(0.5_fp, 0.7_fp));
  starttime = findTime;
}

EAIBehaviorState ChaseForTime::FrameTick(FP) {
  if (updatetime >= 0 && LogicTime() - starttime >= updatetime) return SUCCESS;
  UpdateFindPath();
  UpdateMoveData();
  Walk();
  return RUNNING;
}

ChaseUntilBesideTarget::ChaseUntilBesideTarget(::Entity& entity, int minMs, int maxMs)
    : ChaseAroundObstacles(entity, {.reachDistance = 0.2_fp, .turnAtOnce = true}), nMin(minMs), nMax(maxMs) {
  DrawUnusedTime();
}

// Nothing reads this time. But without the draw, all later random numbers of the battle would be others.
void ChaseUntilBesideTarget::DrawUnusedTime() const {
  if (nMin >= 1) RandomMgr::Get().Range(FP(nMin) / 1000, FP(nMax) / 1000);
}

void ChaseUntilBesideTarget::Initialize() {
  StartChase(0.4_fp);
  DrawUnusedTime();
}

EAIBehaviorState ChaseUntilBesideTarget::FrameTick(FP) {
  UpdateFindPath();  // the monster only turns when this searches the way again
  Walk();
  const ::Entity* const target = Target();
  return !target || Entity->Position().DistanceTo(target->Position()) <= 1.5_fp ? SUCCESS : RUNNING;
}

void ChaseEverFaster::Initialize() {
  bNear = false;
  movetime = 0;
  neardelaytime = chase.restSeconds;
  SetExtraClipSpeed("Run", chase.extraClipSpeed);
  StartChase(RandomMgr::Get().Range(0.5_fp, 0.7_fp));
}

void ChaseEverFaster::UpdateDirection() {
  ChaseAroundObstacles::UpdateDirection();
  m_MoveData._moveDirection = m_MoveData.direction;
}

EAIBehaviorState ChaseEverFaster::FrameTick(FP deltaTime) {
  if (bNear) {
    neardelaytime -= deltaTime;
    return neardelaytime <= 0 ? SUCCESS : RUNNING;
  }
  if (IsNear()) {
    AIMoveEnd();
    bNear = true;
    return RUNNING;
  }
  movetime += LogicFrameDeltaFP;
  UpdateFindPath();
  UpdateMoveData();
  const FP speedFactor = Min(1 + movetime * 0.3_fp, 2);  // 2 after 3.3 s
  m_MoveData._moveDirection = m_MoveData._moveDirection.Normalized() * speedFactor;
  Walk();
  return RUNNING;
}

bool ChaseEverFaster::IsNear() const {
  const ::Entity* const target = Target();
  if (!target) return false;
  const TSVector position = Entity->Position(), way = target->Position() - position;
  if (way.Length() >= chase.stopWithin) return false;
  // Only the first body on the way counts: a rock behind the target isn't in the way.
  const auto hits = worldMgr->PhysicsMgr().RaycastAll(position, way.Normalized(), chase.stopWithin, ~0u, Entity);
  if (hits.empty()) return true;
  const int firstLayer = hits.front().gameObject->Layer();
  return firstLayer != CLayerMgr::Stone && firstLayer != CLayerMgr::Waters;
}

void ChaseEverFaster::AIMoveEnd() {
  SetExtraClipSpeed("Run", 0);
  StopWalk();
}

void ChaseByOnePath::Initialize() {
  MonsterPattern::Initialize();
  AniMachine().ForceState("Run");
  // Nothing reads these numbers. But without the draws, all later ones of the battle would be others.
  if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) {
    RandomMgr::Get().Range(1, room->RoomWidth() - 1);
    RandomMgr::Get().Range(1, room->RoomHeight() - 1);
  }
  if (const ::Entity* const target = Target()) {
    path = FindPath(Entity->Position(), target->Position());
    UpdateDir(*target);
  }
  StartWalk();
}

EAIBehaviorState ChaseByOnePath::FrameTick(FP) {
  const ::Entity* const target = Target();
  if (!target || Entity->Position().DistanceTo(target->Position()) <= 1.5_fp) return SUCCESS;
  UpdateDir(*target);
  WalkAlongDir();
  return RUNNING;
}

void ChaseByOnePath::UpdateDir(const ::Entity& target) {
  if (path.empty()) return OnNoPath(target.Position());
  const Vector2Int here = CMapMgr::Get()->GetCurRoomInstance()->GetRoomXY(Entity->Position()), next = path.front();
  nextpos = CellCenter(next);
  SetDirToCell(here, next);
  if (here == next) path.erase(path.begin());
}

void ArriveAtOnce::Initialize() {
  MonsterPattern::Initialize();
  _isArrive = false;
}

EAIBehaviorState ArriveAtOnce::FrameTick(FP) {
  if (!Target()) return SUCCESS;
  return std::exchange(_isArrive, true) ? RUNNING : OnArrive();
}

void WaitForTargetAndWalkThere::Initialize() {
  MonsterPattern::Initialize();
  _bActiveChasingState = false;
}

EAIBehaviorState WaitForTargetAndWalkThere::FrameTick(FP deltaTime) {
  if (_bActiveChasingState) return behavior_moveToTarget->Tick(deltaTime);
  _bActiveChasingState = worldMgr->FindTargetThroughWalls(*Entity, Entity->GetScoutRange());
  return RUNNING;
}
