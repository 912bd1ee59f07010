#include "battle/ai/patterns/chases.h"

#include "battle/ai/patterns/wandering.h"
#include "battle/entity/ai_walk.h"
#include "battle/entity/animation_machine.h"
#include "battle/entity/entity.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

using enum EAIBehaviorState;

namespace {

FP LogicTime() { return TimerSystem::Get()->AliveTime(); }  // s since the world's first frame

// The direction to a target, along the ground and of length 1. If both stand in the same place, it is a random one.
// offset: from the target to the place that is meant, as x and z.
TSVector DirectionTo(const Entity& self, const Entity& target, TSVector2 offset = {}) {
  const TSVector way = target.Position() - self.Position();
  TSVector2 direction = (TSVector2{way.x, way.z} + offset).Normalized();
  if (direction == TSVector2{}) direction = RandomDirection(1).Normalized();
  return {direction.x, 0, direction.y};
}

}  // namespace

// --- runs

bool RunStraightAtTarget::HeadForTarget() {
  const ::Entity* const target = Entity->AttackTarget();
  if (target) SetHeading(DirectionTo(*Entity, *target));
  return target;
}

void RunStraightAtTarget::Initialize() {
  MonsterPattern::Initialize();
  if (HeadForTarget()) StartWalk();
}

EAIBehaviorState RunStraightAtTarget::FrameTick(FP) {
  if (!HeadForTarget()) return SUCCESS;
  Walk();
  return RUNNING;
}

// --- sprints

FP WalkThenSprint::SecondsSinceStart() const { return LogicTime() - startTime; }

bool WalkThenSprint::CanContinue() { return Entity->AttackTarget() && SecondsSinceStart() < plan.sprintEnd; }

void WalkThenSprint::SetRunClip(const char* clip, FP extraSpeed) {
  if (!plan.walkClip) return;
  SetClip("Run", clip);
  SetExtraClipSpeed("Run", extraSpeed);
}

Routine WalkThenSprint::Run() {
  startTime = LogicTime();
  const ::Entity* const target = Entity->AttackTarget();
  if (!target) co_return;
  const TSVector2 error = RandomDirection(2);  // it misses a target that stands still by up to 2 m on each axis
  const TSVector direction = DirectionTo(*Entity, *target, error);

  // Walks.
  for (; SecondsSinceStart() < plan.sprintStart; co_await NextFrame()) {
    if (Entity->WalkCtrl->GetMoving()) {
      Walk();
      continue;
    }
    // This is the first frame, or something has stopped the walk.
    SetHeading(direction * plan.walkStickLength);
    stick._moveDirection = plan.away ? -direction : direction;
    SetRunClip(plan.walkClip, -0.5_fp);
    StartWalk();
  }

  // Sprints the way it faces, until CanContinue() ends the run.
  stick.direction = direction * plan.sprintSpeed;
  stick._moveDirection = {};
  SetRunClip("Run", 0);
  const char* const sprintState = plan.walkClip ? "Run" : "SkillEnd";
  AniMachine().ForceState(sprintState);
  for (;; co_await NextFrame()) Walk();
}

// --- chases

void ChaseAroundObstacles::StartChase(FP seconds) {
  MonsterPattern::Initialize();
  secondsBetweenSearches = seconds;
  lastPosition.reset();
  SearchWay();
  HeadForNextCell();
  StartWalk();
}

void ChaseAroundObstacles::SearchWayIfDue() {
  if (LogicTime() - lastSearchTime > secondsBetweenSearches) SearchWay();
}

void ChaseAroundObstacles::SearchWay() {
  lastSearchTime = LogicTime();
  const ::Entity* const target = Target();
  if (!target) return;
  path = FindPath(Entity->Position(), target->Position());
  if (!path.empty()) HeadFor(CellCenter(path.front()));
}

void ChaseAroundObstacles::HeadForNextCell() {
  const ::Entity* const target = Target();
  if (!target) return;
  const TSVector position = Entity->Position();
  const auto positionBefore = std::exchange(lastPosition, position);
  TSVector place = path.empty() ? target->Position() : CellCenter(path.front());
  const FP distance = position.DistanceTo(place);
  // A wall beside the next cell keeps a fast monster away from the middle of that cell. Then it stands still, or runs
  // to and fro along the wall.
  const bool comesNearer = !positionBefore || distance < positionBefore->DistanceTo(place);
  const FP reachDistance = comesNearer ? cellChange.reachDistance : Max(cellChange.reachDistance, 1);
  if (!path.empty() && distance < reachDistance) {
    path.erase(path.begin());
    if (cellChange.turnAtOnce && !path.empty()) place = CellCenter(path.front());
  }
  HeadFor(place);
}

void ChaseAroundObstacles::HeadFor(TSVector place) {
  const TSVector position = Entity->Position();
  SetHeading(TSVector{place.x - position.x, 0, place.z - position.z}.Normalized());
}

static FP DrawSeconds(int minMs, int maxMs) {  // maxMs 0: exactly minMs
  return FP(RandomMgr::Get().Range(minMs, maxMs == 0 ? minMs : maxMs)) / 1000;
}

ChaseForTime::ChaseForTime(::Entity& entity, int minMs, int maxMs)
    : ChaseAroundObstacles(entity, {.reachDistance = 0.2_fp, .turnAtOnce = true}),
      duration(minMs < 1 ? forEver : DrawSeconds(minMs, maxMs)) {}

void ChaseForTime::Initialize() {
  startTime = LogicTime();
  StartChase(RandomMgr::Get().Range(0.5_fp, 0.7_fp));
}

EAIBehaviorState ChaseForTime::FrameTick(FP) {
  if (duration != forEver && LogicTime() - startTime >= duration) return SUCCESS;
  SearchWayIfDue();
  HeadForNextCell();
  Walk();
  return RUNNING;
}

ChaseUntilBesideTarget::ChaseUntilBesideTarget(::Entity& entity, int minMs, int maxMs)
    : ChaseAroundObstacles(entity, {.reachDistance = 0.2_fp, .turnAtOnce = true}), minMs(minMs), maxMs(maxMs) {
  DrawUnusedTime();
}

// Nothing reads this time. But without the draw, all later random numbers of the battle would be others.
void ChaseUntilBesideTarget::DrawUnusedTime() const {
  if (minMs >= 1) RandomMgr::Get().Range(FP(minMs) / 1000, FP(maxMs) / 1000);
}

void ChaseUntilBesideTarget::Initialize() {
  StartChase(0.4_fp);
  DrawUnusedTime();
}

EAIBehaviorState ChaseUntilBesideTarget::FrameTick(FP) {
  SearchWayIfDue();  // the monster only turns when this searches the way again
  Walk();
  const ::Entity* const target = Target();
  return !target || Entity->Position().DistanceTo(target->Position()) <= 1.5_fp ? SUCCESS : RUNNING;
}

void ChaseEverFaster::Initialize() {
  isResting = false;
  chaseSeconds = 0;
  SetExtraClipSpeed("Run", chase.extraClipSpeed);
  StartChase(RandomMgr::Get().Range(0.5_fp, 0.7_fp));
}

void ChaseEverFaster::HeadFor(TSVector place) {
  ChaseAroundObstacles::HeadFor(place);
  stick._moveDirection = stick.direction;
}

EAIBehaviorState ChaseEverFaster::FrameTick(FP deltaTime) {
  if (isResting) {
    restSecondsLeft -= deltaTime;
    return restSecondsLeft <= 0 ? SUCCESS : RUNNING;
  }
  if (HasArrived()) {
    SetExtraClipSpeed("Run", 0);
    StopWalk();
    isResting = true;
    restSecondsLeft = chase.restSeconds;
    return RUNNING;
  }
  chaseSeconds += LogicFrameDeltaFP;
  SearchWayIfDue();
  HeadForNextCell();
  const FP speedFactor = Min(1 + chaseSeconds * 0.3_fp, 2);  // 2 after 3.3 s
  stick._moveDirection = stick._moveDirection.Normalized() * speedFactor;
  Walk();
  return RUNNING;
}

bool ChaseEverFaster::HasArrived() const {
  const ::Entity* const target = Target();
  if (!target) return false;
  const TSVector position = Entity->Position(), way = target->Position() - position;
  if (way.Length() >= chase.stopWithin) return false;
  // Only the first body on the way counts: a rock behind the target isn't in the way.
  constexpr uint32_t allLayers = ~0u;
  const auto hits = worldMgr->PhysicsMgr().RaycastAll(position, way.Normalized(), chase.stopWithin, allLayers, Entity);
  if (hits.empty()) return true;
  const int firstLayer = hits.front().gameObject->Layer();
  return firstLayer != CLayerMgr::Stone && firstLayer != CLayerMgr::Waters;
}

// --- a walk that begins when a target comes near

void WaitForTargetAndWalkThere::Initialize() {
  MonsterPattern::Initialize();
  hasFoundTarget = false;
}

EAIBehaviorState WaitForTargetAndWalkThere::FrameTick(FP deltaTime) {
  if (hasFoundTarget) return walk->Tick(deltaTime);
  hasFoundTarget = worldMgr->FindTargetThroughWalls(*Entity, Entity->GetScoutRange());
  return RUNNING;
}
