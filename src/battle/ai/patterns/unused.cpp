// Patterns that no monster of the game uses.
#include "battle/ai/patterns/unused.h"

#include <algorithm>
#include <iterator>

#include "battle/entity/ai_walk.h"
#include "battle/entity/animation_machine.h"
#include "battle/entity/entity.h"
#include "battle/entity/facing.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "shell/events/effects.h"
#include "shell/post.h"

using enum EAIBehaviorState;

// --- walks

void WalkForEver::Initialize() {
  MonsterPattern::Initialize();
  StartWalk();
}

// The path is found once, here. FrameTick() uses up its cells one by one and doesn't search again.
void WalkToPlaceByOnePath::Initialize() {
  WalkByCells::Initialize();
  path = FindPath(Entity->Position(), place);
}

EAIBehaviorState WalkToPlaceByOnePath::FrameTick(FP) {
  const TSVector position = Entity->Position();
  // Nearness to the place itself ends the run, not the end of the path, so cells may be left over.
  if (position.DistanceTo(place) <= nearDistance) return SUCCESS;
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (path.empty() || !room) {
    // Also reached when every cell has been used up and the place is still farther than
    // nearDistance.
    OnNoPath(place);
  } else if (const Vector2Int here = room->GetRoomXY(position); path.front() != here) {
    HeadForCell(here, path.front());
  } else {
    path.erase(path.begin());  // the next frame turns to the next cell
  }
  WalkOn();
  return RUNNING;
}

void ChaseByOnePath::Initialize() {
  MonsterPattern::Initialize();
  AniMachine().ForceState("Run");
  // Nothing reads these numbers. But without the draws, all later ones of the battle would be others.
  if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) {
    RandomMgr::Get().Range(1, room->RoomWidth() - 1);
    RandomMgr::Get().Range(1, room->RoomHeight() - 1);
  }
  // The path leads to where the target stands now. It isn't updated when the target walks on.
  if (const ::Entity* const target = Target()) {
    path = FindPath(Entity->Position(), target->Position());
    HeadForNextCell(*target);
  }
  StartWalk();
}

EAIBehaviorState ChaseByOnePath::FrameTick(FP) {
  const ::Entity* const target = Target();
  if (!target || Entity->Position().DistanceTo(target->Position()) <= 1.5_fp) return SUCCESS;
  HeadForNextCell(*target);
  WalkOn();
  return RUNNING;
}

// Follows the cells of the old path first. When they are used up, OnNoPath() gets the target's
// present position instead. A cell is dropped in the frame in which the monster is found on it, so
// the next call heads for the one after it.
void ChaseByOnePath::HeadForNextCell(const ::Entity& target) {
  if (path.empty()) return OnNoPath(target.Position());
  const Vector2Int here = CMapMgr::Get()->GetCurRoomInstance()->GetRoomXY(Entity->Position()), next = path.front();
  HeadForCell(here, next);
  if (here == next) path.erase(path.begin());
}

void ArriveAtOnce::Initialize() {
  MonsterPattern::Initialize();
  hasArrived = false;
}

EAIBehaviorState ArriveAtOnce::FrameTick(FP) {
  if (!Target()) return SUCCESS;
  // The exchange returns the old value, so OnArrive() is called only in the first frame with a
  // target, and its result is that frame's result. If that is RUNNING, the run goes on until there
  // is no target.
  return std::exchange(hasArrived, true) ? RUNNING : OnArrive();
}

void RunAfterTargetAndStrike::Initialize() {
  MonsterPattern::Initialize();
  attackTarget = Entity->AttackTarget();
  startTime = Now();
  strikesNow = false;
  StartWalkWithoutClip();
  SetSpeedFactor(speedFactor);
}

EAIBehaviorState RunAfterTargetAndStrike::FrameTick(FP) {
  // A target that has died ends the run without a strike.
  if (IsDeadOrRemoved(attackTarget.Get())) return SUCCESS;
  // Being near only stops the walk; it doesn't start the strike. If the target gets away again,
  // the walk is started anew.
  if (Entity->Position().DistanceTo(attackTarget->Position()) > StopDistance()) {
    StartWalkWithoutClip();
    RunOn();
  } else {
    StopWalk();
  }
  // The strike comes when the time is over, or earlier once strikesNow is set, at whatever
  // distance the target is then.
  if (!IsExpire(startTime, seconds) && !strikesNow) return RUNNING;
  Attack();
  return SUCCESS;
}

void RunAfterTargetAndStrike::RunOn() {
  SetHeading((attackTarget->Position() - Entity->Position()).Normalized());
  Walk();
}

// --- flights

FlyToTarget::FlyToTarget(::Entity& entity, FP maxRange, FP speed, int riseAngle, int fallAngle, FP startHeight,
                         int landingEffectId)
    : MonsterPattern(entity),
      maxRange(maxRange),
      speed(speed),
      startHeight(startHeight),
      risingAngle(riseAngle),
      fallingAngle(std::min(fallAngle, 89)),  // straight down, the monster would never get to its target
      targetMark(entity, strikeMarkEffect),
      landingEffect(entity, landingEffectId) {}

void FlyToTarget::Initialize() {
  MonsterPattern::Initialize();
  target = Entity->AttackTarget();
  if (!target) return;
  // Length of the flight over the ground. With a target 9 m away and a maxRange of 6, it is 6: the
  // monster rises for the first 3 m, and falls for the rest.
  totalDistance = Min(Entity->Position().DistanceTo(target->Position()), maxRange);
  risingPitch = -90;  // steep enough for Rise(), which sets the real angle in the first frame of the flight
  isRising = true;
  hasTurned = hasTakenOff = isAtEdge = wasPutBackThere = false;
  LeaveGround();
  const TSVector position = Entity->Position();
  startPlace = {position.x, 0, position.z};
  lastPlaceFromEdge = position + TSVector::up * startHeight;
  Entity->SetPosition(lastPlaceFromEdge);
  SetSpeedFactor(speed);
  mayLeaveRoom = !IsInRoom(startPlace + Entity->transform->Forward().Normalized() * totalDistance, 0.75_fp);
}

bool FlyToTarget::IsInRoom(TSVector position, FP margin) const {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  // Without a room there are no walls, so every place counts as inside.
  return !room || room->IsInsideWalls(position, margin);
}

// Goes through the phases in order: turn, show the mark once, rise, fall. The mark doesn't follow
// a target that moves later.
EAIBehaviorState FlyToTarget::FrameTick(FP) {
  if (IsDeadOrRemoved(target.Get())) return SUCCESS;
  if (!hasTurned) {
    hasTurned = TurnTowards(target.Get());
    if (!hasTurned) return RUNNING;
    constexpr TSVector aboveFloor{0, 0.1_fp, 0};
    targetMark.Show(Entity->Position() + Entity->transform->Forward().Normalized() * totalDistance + aboveFloor);
    AtEnd("warning", [this] { targetMark.Hide(); });
    return RUNNING;
  }
  if (mayLeaveRoom) {
    isAtEdge = !IsInRoom(Entity->Position(), 0.8_fp);
    // Remembered in each frame away from the edge, so that Fly() has a place to put the monster
    // back to.
    if (!isAtEdge) lastPlaceFromEdge = Entity->Position();
  }
  if (!isRising) return Fall() ? SUCCESS : RUNNING;
  Rise();
  return RUNNING;
}

FP FlyToTarget::DistanceFlown() const {
  const TSVector position = Entity->Position();
  return startPlace.DistanceTo({position.x, 0, position.z});
}

// The pitch is negative on the way up, and flattens from -risingAngle at the start to 0 at half of
// the distance. With a risingAngle of 60 and 6 m in all, it is -30 after 1.5 m. The rise ends when
// the pitch is within 2 degrees of level, or above 3 m. At the edge the pitch stays as it is, so
// there the height ends the rise.
void FlyToTarget::Rise() {
  constexpr FP nearlyLevel = 2;  // degrees
  isRising = Abs(risingPitch) > nearlyLevel;
  if (!isRising) return;
  constexpr FP maxHeight = 3;
  if (Entity->Position().y > maxHeight) isRising = false;
  const FP half = totalDistance / 2;
  if (!isAtEdge) risingPitch = (half > 0 ? Clamp(DistanceFlown() / half, 0, 1) - 1 : FP(0)) * risingAngle;
  Fly(risingPitch, TSVector::up);
}

// The pitch grows from 0 at half of the distance to fallingAngle at its end. With a fallingAngle
// of 60 and 6 m in all, it is 30 after 4.5 m. Within 0.7 m of the end, the monster dives almost
// straight down. A distance of 0 counts as above the target, which also avoids a division by zero.
bool FlyToTarget::Fall() {
  const FP half = totalDistance / 2, flown = DistanceFlown();
  const bool isAboveTarget = half <= 0 || Abs(flown - totalDistance) < 0.7_fp;
  constexpr FP nearlyVertical = 89;  // degrees
  Fly(isAboveTarget ? nearlyVertical : Clamp((flown - half) / half, 0, 1) * fallingAngle, -TSVector::up);
  const FP height = Entity->Position().y;
  // The limit grows with the speed: at a speed of 2, the flight ends below 0.4 m.
  return height < 0 || Abs(height) < speed * 0.2_fp;
}

// Moves along the pitch, or along atEdge while the monster is at the edge: up in Rise(), down in
// Fall(). It is put back from the edge only once a run.
void FlyToTarget::Fly(FP pitch, TSVector atEdge) {
  if (isAtEdge && !std::exchange(wasPutBackThere, true)) Entity->SetPosition(lastPlaceFromEdge);
  const TSVector way = isAtEdge ? atEdge : Rotation::Euler(pitch, Entity->transform->GetAngle(), 0) * TSVector::forward;
  stick.angle = MathUtils::getAngle(way);
  stick.direction = stick._moveDirection = way.Normalized();
  if (!std::exchange(hasTakenOff, true)) StartWalk();
  Entity->WalkCtrl->AIMoving(stick, false);
}

void FlyToTarget::OnEndIfAlive() {
  // Without a target, Initialize() began no flight, so there is no landing to show.
  if (target) landingEffect.ShowForMs(1500, Entity->Position() + TSVector{0, 0.1_fp, 0});
}

void JumpShortAndStrike::OnEndIfAlive() {
  constexpr int landingStrike = 12002301;
  // Has to come before the shot, as ShootFrom() isn't told which weapon to use.
  EquipWeapon(landingStrike);
  ShootFrom(endPos, Rotation::identity);
}

// --- shots and warnings

Routine TurnWithBeam::Run() {
  constexpr FP warningSeconds = 1.2_fp, totalSeconds = 7.5_fp;
  constexpr FP degreesPerFrame = 1;
  co_await ForActingTime(warningSeconds);
  // The beam belongs to the run, and goes when the run ends.
  DisposeAtEnd(Shoot());
  for (;; co_await NextFrame()) {
    // One degree a frame, so the speed of the turn depends on the frame rate. After 359 comes 0.
    TurnControl().SetRotate((TurnControl().GetCurrentAngle() + degreesPerFrame) % 360);
    TurnControl().RotateDir();
    if (ActingTime() > totalSeconds) co_return;
  }
}

void OpenOrCloseMarkers::Initialize() {
  ActAndWait::Initialize();
  for (const auto& marker : markers) {
    if (marker) X2MBridge::Post(LMEvent_Warning{.awrning = marker->BaseEntView, .isTrue = open});
  }
}

// Doesn't open the markers, but moves them and makes them visible.
void MarkThreePlaces::Initialize() {
  ActAndWait::Initialize();
  const ::Entity* const target = Target();
  if (!target) return;
  const TSVector here = Entity->Position(), way = target->Position() - here;
  // With a range of 6 and a target 10 m away, the share is 0.6, so the first place is 6 m ahead. A
  // target in reach gives 1, its own place. The lower limit of the length avoids a division by
  // zero.
  const FP shareInReach = Min(Entity->GetAttackRange() / Max(way.Length(), 0.01_fp), 1);
  TSVector first = here + way * shareInReach;
  first.y = 0.05_fp;  // just above the floor
  // The other two places lie 20 degrees to either side, at the target's full distance: the range
  // doesn't shorten them.
  const TSVector places[] = {first, here + Rotation::Euler(0, -20, 0) * way, here + Rotation::Euler(0, 20, 0) * way};
  for (std::size_t i = 0; i < std::min(markers.size(), std::size(places)); ++i) {
    if (!markers[i]) continue;
    // Moved before it is made visible, so that it doesn't appear at its old place.
    markers[i]->SetPosition(places[i]);
    markers[i]->SetActive(true);
  }
}
