#include "battle/ai/patterns/dashes.h"

#include <algorithm>
#include <cstdlib>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/entity/ai_walk.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

using enum EAIBehaviorState;

// --- a rush

void RushAhead::Initialize() {
  MonsterPattern::Initialize();
  SetRushDirection();
  hasTouchedWall = hasHitWall = false;
  lastPosition.reset();
  endTime = Now() + rushDuration();
  if (!CheckEnd()) StartRush();
}

void RushAhead::SetRushDirection() { rushDir = Entity->transform->Forward(); }

void RushAhead::StartRush() {
  if (PlaysRunClip()) {
    SetClipSpeed("Run", 3);  // the clip plays three times a second
    AniMachine().ChangeState("Run");
  }
  SetSpeedFactor(FP(speedPercent) / 100);
  if (setsOutAtOnce) SetOut();
  MakeEasyToHit();  // after a dive, it would still be hard to hit for 1.5 s
}

void RushAhead::HeadAlongRushDir() {
  SetHeading(rushDir.Normalized());
  stick._moveDirection = stick.direction;
}

void RushAhead::SetOut() {
  HeadAlongRushDir();
  PlaysRunClip() ? StartWalk() : StartWalkWithoutClip();
}

// A monster that only grazes a wall rushes on, unless it gets stuck there, as in a niche between two rocks.
bool RushAhead::IsOver() {
  const TSVector position = Entity->Position();
  const bool hasStopped = std::exchange(lastPosition, position) == position;
  return CheckEnd() || hasHitWall || (hasTouchedWall && hasStopped);
}

EAIBehaviorState RushAhead::FrameTick(FP) {
  if (IsOver()) return SUCCESS;
  RushOn();
  return RUNNING;
}

void RushAhead::RushOn() {
  HeadAlongRushDir();
  Walk();
}

bool RushAhead::CheckEnd() { return IsCloseToBound() || Now() > endTime || !Entity->AttackTarget(); }

bool RushAhead::IsCloseToBound() const {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  const TSVector ahead = Entity->Position() + Entity->transform->Forward() * 2;
  return room && !room->IsInsideWalls(ahead);
}

AIBehavior_entity::EntityEventHandles RushAhead::DicEntityEventNHandle() {
  auto handles = MonsterPattern::DicEntityEventNHandle();
  handles.emplace_back(EntityEvent::Entity_OnCustomCollisionEnter, EventHandle(this, &RushAhead::OnCollision));
  return handles;
}

void RushAhead::OnCollision(const std::string&, int, const EventArgs& args) {
  const auto* const other = args.empty() ? nullptr : args[0].Entity<LogicGo>();
  if (!other || (other->Layer() != CLayerMgr::MapOutWall && other->Layer() != CLayerMgr::Stone)) return;
  hasTouchedWall = true;
  hasHitWall = hasHitWall || IsAhead(*other);
}

void RushAhead::BorderFixing() {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (!room) return;
  TSVector position = Entity->Position();
  const auto [x, y] = room->GetRoomXY_NoClamp(position);
  const int nearestX = std::clamp(x, 0, room->RoomWidth()), nearestY = std::clamp(y, 0, room->RoomHeight());
  const TSVector nearest = CMapMgr::Get()->GetWorldPositionInRoom(nearestX, nearestY);
  if (nearestX != x) position.x = nearest.x;
  if (nearestY != y) position.z = nearest.z;
  if (nearestX != x || nearestY != y) Entity->SetPosition(position);
}

void RushWithBulletAhead::Initialize() {
  RushAhead::Initialize();
  TurnTo(Entity->AttackTarget());
  hasTurned = false;
}

EAIBehaviorState RushWithBulletAhead::FrameTick(FP) {
  if (!IsTurnOver()) return RUNNING;
  const bool begins = !std::exchange(hasTurned, true);
  if (begins) {
    SetRushDirection();
    // If the monster faced the edge of the room before its turn, Initialize() hasn't begun the rush.
    if (!Entity->WalkCtrl->GetMoving()) StartRush();
    bullet = DisposeAtEnd(Shoot({0, 0, BulletForward()}));
  }
  // The rush takes a frame at least. So the bullet also hurts a hero between the monster and a wall.
  if (!begins && IsOver()) return SUCCESS;
  if (!IsDeadOrRemoved(bullet.Get())) {
    const CustomTSTransform& at = *Entity->transform;
    bullet->SetPosition(at.Position() + at.Forward() * BulletForward());
    bullet->transform->SetRotation(at.GetRotation());
  }
  RushOn();
  return RUNNING;
}

// --- a dash along three points

void DashAlongThreePoints::Initialize() {
  MonsterPattern::Initialize();
  phase = Phase::BeforeStart;
  if (dash.carriedWeapon >= 1) EquipWeapon(dash.carriedWeapon);
  pointIndex = 0;
  HeadForPoint();
  DisposeAtEnd(Shoot());
  const FP length =
      points[0].DistanceTo(points[1]) + points[1].DistanceTo(points[2]) + points[0].DistanceTo(Entity->Position());
  startTime = Now();
  constexpr FP usualSpeed = 18;  // m a second
  maxSeconds = length / usualSpeed + 0.08_fp;
  MakeHardToHit();
  ShowTrail();
  BeginTrail();
  AtEnd("trail", [this] { trail.Hide(); });
}

void DashAlongThreePoints::ShowTrail() { trail.Show(Entity->Position() + TSVector{0, 0.1_fp, 0}); }

// Without this call, the trail would begin at the end of the last dash.
void DashAlongThreePoints::BeginTrail() {
  PureEffectEntity* const effect = trail.Effect();
  if (!effect || !effect->BaseEntView) return;
  effect->SyncViewPos();
  X2MBridge::Post(LMEvent_ResetTrailRenderer{.View = effect->BaseEntView});
}

void DashAlongThreePoints::HeadForPoint() {
  constexpr std::size_t last = 2;
  const ::Entity* const target = pointIndex == last ? Entity->AttackTarget() : nullptr;
  if (target) points[last] = target->Position();  // else it keeps the planned place
  SetHeading((points[pointIndex] - Entity->Position()).Normalized());
  stick._moveDirection = stick.direction;
  ChangeSpeed(dash.speed);
}

EAIBehaviorState DashAlongThreePoints::FrameTick(FP) {
  if (phase == Phase::BeforeStart) {
    if (!IsExpire(startTime, startDelay())) return RUNNING;
    StartWalk();
    phase = Phase::Dash;
  }
  ShowTrail();
  if (phase == Phase::Rest) {
    constexpr FP restSeconds = 0.25_fp;
    if (IsExpire(restStartTime, restSeconds)) DashToNextPoint();
  } else if (Entity->Position().DistanceTo(points[pointIndex]) < dash.speed / 2 + 0.2_fp) {
    // The monster is near enough to the point. A fast dash might run past it.
    if (++pointIndex == points.size()) {
      StopAndStrike();
      return SUCCESS;
    }
    StopWalk();
    restStartTime = Now();
    phase = Phase::Rest;
  }
  Walk();  // does nothing during a rest
  if (!IsExpire(startTime, maxSeconds)) return RUNNING;
  StopAndStrike();
  return SUCCESS;
}

void DashAlongThreePoints::DashToNextPoint() {
  HeadForPoint();
  phase = Phase::Dash;
  StartWalk();
}

void DashAlongThreePoints::StopAndStrike() {
  StopWalk();
  if (dash.strikeWeapon < 1) return;
  EquipWeapon(dash.strikeWeapon);
  Shoot();
}

void DashInvisibly::Initialize() {
  DashAlongThreePoints::Initialize();
  maxSeconds = 3;
  Vanish();
}

void DashInvisibly::DashToNextPoint() {
  DashAlongThreePoints::DashToNextPoint();
  Vanish();
}

void DashInvisibly::Vanish() {
  Hide();
  LaterInRun(0.05_fp, [this] {
    flash.ShowForMs(400, Entity->Position(), Entity->transform->GetRotation());
    if (PureEffectEntity* const effect = flash.Effect()) effect->SyncViewPos();
  });
}

// --- the three points of a dash

static constexpr int edgeMarginCells = 3;  // cells that a dash stays away from the walls

// Shortens the way between two places so that it ends in the inner part of the room, and returns its end.
static TSVector ClipToInnerRoom(const CRoomInstance& room, TSVector from, TSVector to) {
  const Vector2Int start = room.GetRoomXY(from), end = room.GetRoomXY_NoClamp(to);
  // The inner part of the room reaches from edgeMarginCells to these.
  const int right = room.RoomWidth() - edgeMarginCells, bottom = room.RoomHeight() - edgeMarginCells;
  const auto isOutside = [](int cell, int highEdge) { return cell <= edgeMarginCells || cell >= highEdge; };
  const auto nearestEdge = [](int cell, int highEdge) { return cell <= edgeMarginCells ? edgeMarginCells : highEdge; };
  const auto shareOfWay = [](int startCell, int edge, int endCell) {  // from the start to the edge, on one axis
    return startCell == endCell ? FP(0) : FP(std::abs(startCell - edge)) / std::abs(startCell - endCell);
  };
  FP x, y;  // the cell where the way ends
  if (isOutside(end.x, right)) {
    const int edge = nearestEdge(end.x, right);
    x = edge;
    y = start.y + shareOfWay(start.x, edge, end.x) * (end.y - start.y);
    // If Clamp() changes y below, x changes by as much.
    const bool isInCorner = y <= edgeMarginCells || y >= bottom;
    if (isInCorner) x += nearestEdge(y.Floor(), bottom) - y;
  } else if (isOutside(end.y, bottom)) {
    const int edge = nearestEdge(end.y, bottom);
    y = edge;
    x = start.x + shareOfWay(start.y, edge, end.y) * (end.x - start.x);
  } else {
    return to;
  }
  return CMapMgr::Get()->GetWorldPositionInRoom(Clamp(x, edgeMarginCells, right).Floor(),
                                                Clamp(y, edgeMarginCells, bottom).Floor());
}

std::optional<std::array<TSVector, 3>> GetDashPath(Entity& entity) {
  const Entity* const target = entity.AttackTarget();
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (!target || !room) return std::nullopt;
  const TSVector self = entity.Position(), goal = target->Position();
  // Returns the end of a part that leads from one place past another one. aside: degrees to the right of that place.
  const auto endOfPart = [&](TSVector from, TSVector toward, int aside) {
    constexpr FP length = 13;  // before ClipToInnerRoom() shortens it
    const FP angle = MathUtils::getAngle(toward - from) + aside;
    return ClipToInnerRoom(*room, from, from + TSVector{Sin(angle), 0, Cos(angle)} * length);
  };

  // The first part passes the target. Even angles lead to the right, and odd ones to the left.
  const int aside = RandomMgr::Get().Range(30, 90);
  const TSVector first = endOfPart(self, goal, aside % 2 == 0 ? aside : -aside);

  // The second part crosses the line to the target after 30 to 70 % of the line.
  const FP distance = self.DistanceTo(goal);
  const FP crossing = RandomMgr::Get().Range(0.3_fp * distance * 1000, 0.7_fp * distance * 1000) / 1000;
  const TSVector second = endOfPart(first, self + (goal - self).Normalized() * crossing, 0);

  // The third part ends at the target, or beside it if the target stands too near to a wall.
  const Vector2Int goalCell = room->GetRoomXY_NoClamp(goal);
  const auto innerCell = [](int cell, int size) {
    return std::min(std::max(cell, edgeMarginCells), size - edgeMarginCells);
  };
  const TSVector third = CMapMgr::Get()->GetWorldPositionInRoom(innerCell(goalCell.x, room->RoomWidth()),
                                                                innerCell(goalCell.y, room->RoomHeight()));
  return std::array{first, second, third};
}

BehaviorNode DashAlongThreePoints::PlanPath() {
  return Callback([this] {
    const auto path = GetDashPath(*Entity);
    if (path) points = *path;
    return path.has_value();
  });
}
