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

// --- dash

void RushAhead::SetRushDirection() { rushDir = Entity->transform->Forward(); }

void RushAhead::Initialize() {
  MonsterPattern::Initialize();
  SetRushDirection();
  rushStop = false;
  startTime = Now();
  endTime = startTime + rushDuration();
  if (!CheckEnd()) StartRush();
}

void RushAhead::StartRush() {
  if (playRunAnim()) {
    SetClipSpeed("Run", 3);
    AniMachine().ChangeState("Run");
  }
  SetSpeedFactor(FP(speedPercent) / 100);
  if (isStartMoveFirst) AIMoveStart();
  MakeEasyToHit();  // after a dive, it would still be hard to hit for 1.5 s
}

void RushAhead::AIMoveStart() {
  UpdateMoveData();
  playRunAnim() ? StartWalk() : StartWalkWithoutClip();
}

void RushAhead::UpdateMoveData() {
  SetHeading(rushDir.Normalized());
  m_MoveData._moveDirection = m_MoveData.direction;
}

EAIBehaviorState RushAhead::MoveNormal() {
  UpdateMoveData();
  Walk();
  return RUNNING;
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

EAIBehaviorState RushAhead::FrameTick(FP) { return CheckEnd() || rushStop ? SUCCESS : MoveNormal(); }

bool RushAhead::CheckEnd() { return IsCloseToBound() || Now() > endTime || !Entity->AttackTarget(); }

bool RushAhead::IsCloseToBound() {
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
  if (other && (other->Layer() == CLayerMgr::MapOutWall || other->Layer() == CLayerMgr::Stone)) rushStop = true;
}

void RushWithBulletAhead::Initialize() {
  RushAhead::Initialize();
  TurnTo(Entity->AttackTarget());
  m_SetDir = false;
}

EAIBehaviorState RushWithBulletAhead::FrameTick(FP) {
  if (!HasTurned()) return RUNNING;
  if (!std::exchange(m_SetDir, true)) {
    SetRushDirection();
    // If the monster faced the edge of the room before its turn, Initialize() hasn't begun the rush.
    if (!Entity->WalkCtrl->GetMoving()) StartRush();
    m_BaseEntity = DisposeAtEnd(Shoot({0, 0, BulletForward()}));
  }
  if (CheckEnd() || rushStop) return SUCCESS;
  if (!IsDeadOrRemoved(m_BaseEntity.Get())) {
    const CustomTSTransform& at = *Entity->transform;
    m_BaseEntity->SetPosition(at.Position() + at.Forward() * BulletForward());
    m_BaseEntity->transform->SetRotation(at.GetRotation());
  }
  return MoveNormal();
}

// --- dash along three points

void DashAlongThreePoints::Initialize() {
  MonsterPattern::Initialize();
  isMoving = isOnTargetPos = false;
  if (dash.carriedWeapon >= 1) EquipWeapon(dash.carriedWeapon);
  targetPosIndex = 0;
  ChangeDirection();
  DisposeAtEnd(Shoot());
  const FP length = targetPos[0].DistanceTo(targetPos[1]) + targetPos[1].DistanceTo(targetPos[2]) +
                    targetPos[0].DistanceTo(Entity->Position());
  startTime = Now();
  constexpr FP unitsPerSecond = 18;
  maxTime = length / unitsPerSecond + 0.08_fp;
  MakeHardToHit();
  ShowTrail();
  ResetTrailRenderer();
  AtEnd("trail", [this] { canying_Eff.Hide(); });
}

void DashAlongThreePoints::ShowTrail() { canying_Eff.Show(Entity->Position() + TSVector{0, 0.1_fp, 0}); }

// Begins a new trail. Without this call, the trail would begin at the end of the last dash.
void DashAlongThreePoints::ResetTrailRenderer() {
  PureEffectEntity* const trail = canying_Eff.Effect();
  if (!trail || !trail->BaseEntView) return;
  trail->SyncViewPos();
  X2MBridge::Post(LMEvent_ResetTrailRenderer{.View = trail->BaseEntView});
}

void DashAlongThreePoints::ChangeDirection() {
  constexpr std::size_t last = 2;
  const ::Entity* const target = targetPosIndex == last ? Entity->AttackTarget() : nullptr;
  if (target) targetPos[last] = target->Position();  // else it keeps the planned place
  SetHeading((targetPos[targetPosIndex] - Entity->Position()).Normalized());
  m_MoveData._moveDirection = m_MoveData.direction;
  ChangeSpeed(dash.speed);
}

EAIBehaviorState DashAlongThreePoints::FrameTick(FP) {
  if (!isMoving) {
    if (!IsExpire(startTime, startDelay())) return RUNNING;
    StartWalk();
    isMoving = true;
  }
  ShowTrail();
  if (isOnTargetPos) {
    constexpr FP restSeconds = 0.25_fp;
    if (IsExpire(arrivalTime, restSeconds)) ReStart();
  } else if (Entity->Position().DistanceTo(targetPos[targetPosIndex]) < dash.speed / 2 + 0.2_fp) {
    arrivalTime = Now();  // near the point is enough, since a fast dash might run past it
    if (++targetPosIndex == targetPos.size()) {
      End();
      return SUCCESS;
    }
    StopWalk();
    isOnTargetPos = true;
  }
  Walk();
  if (!IsExpire(startTime, maxTime)) return RUNNING;
  End();
  return SUCCESS;
}

void DashAlongThreePoints::ReStart() {
  ChangeDirection();
  isOnTargetPos = false;
  StartWalk();
}

void DashAlongThreePoints::End() {
  StopWalk();
  if (dash.strikeWeapon < 1) return;
  EquipWeapon(dash.strikeWeapon);
  Shoot();
}

void DashInvisibly::Initialize() {
  DashAlongThreePoints::Initialize();
  maxTime = 3;
  Vanish();
}

void DashInvisibly::ReStart() {
  DashAlongThreePoints::ReStart();
  Vanish();
}

void DashInvisibly::Vanish() {
  Hide();
  LaterInRun(0.05_fp, [this] {
    moveEff.ShowForMs(400, Entity->Position(), Entity->transform->GetRotation());
    if (PureEffectEntity* const flash = moveEff.Effect()) flash->SyncViewPos();
  });
}

// --- the three points of a dash

static constexpr int edgeMarginCells = 3;  // cells that a dash stays away from the walls

// Shortens the way between two places so that it ends in the inner part of the room, and returns its end.
static TSVector ClipToRoom(const CRoomInstance& room, TSVector from, TSVector to) {
  const Vector2Int start = room.GetRoomXY(from), end = room.GetRoomXY_NoClamp(to);
  // The inner part reaches from edgeMarginCells to these.
  const int right = room.RoomWidth() - edgeMarginCells, bottom = room.RoomHeight() - edgeMarginCells;
  const auto isOutside = [](int cell, int highEdge) { return cell <= edgeMarginCells || cell >= highEdge; };
  const auto edgeAt = [](int cell, int highEdge) { return cell <= edgeMarginCells ? edgeMarginCells : highEdge; };
  const auto shareUpTo = [](int edge, int startCell, int endCell) {  // of the way, on one axis
    return startCell == endCell ? FP(0) : FP(std::abs(startCell - edge)) / std::abs(startCell - endCell);
  };
  FP x, y;  // the cell where the way ends
  if (isOutside(end.x, right)) {
    x = edgeAt(end.x, right);
    y = start.y + shareUpTo(edgeAt(end.x, right), start.x, end.x) * (end.y - start.y);
    const bool isInCorner = y <= edgeMarginCells || y >= bottom;
    if (isInCorner) x += edgeAt(y.Floor(), bottom) - y;  // by as much as Clamp() changes y below
  } else if (isOutside(end.y, bottom)) {
    y = edgeAt(end.y, bottom);
    x = start.x + shareUpTo(edgeAt(end.y, bottom), start.y, end.y) * (end.x - start.x);
  } else {
    return to;
  }
  return CMapMgr::Get()->GetWorldPositionInRoom(Clamp(x, edgeMarginCells, right).Floor(),
                                                Clamp(y, edgeMarginCells, bottom).Floor());
}

std::optional<std::array<TSVector, 3>> GetDashPath(Entity& entity) {
  constexpr FP length = 13;  // of the first two parts of the way, before ClipToRoom() shortens them
  const Entity* const target = entity.AttackTarget();
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (!target || !room) return std::nullopt;
  // Returns the end of a part that leads from one place past another one. aside: degrees to the right of that place.
  const auto endOfPart = [&](TSVector from, TSVector toward, int aside) {
    const FP angle = MathUtils::getAngle(toward - from) + aside;
    return ClipToRoom(*room, from, from + TSVector{Sin(angle), 0, Cos(angle)} * length);
  };
  const TSVector self = entity.Position(), goal = target->Position();
  const int aside = RandomMgr::Get().Range(30, 90);
  const bool isToTheRight = aside % 2 == 0;
  const TSVector first = endOfPart(self, goal, isToTheRight ? aside : -aside);
  // The second part crosses the line to the target after 30 to 70 % of the line.
  const FP distance = self.DistanceTo(goal);
  const FP crossing = RandomMgr::Get().Range(0.3_fp * distance * 1000, 0.7_fp * distance * 1000) / 1000;
  const TSVector second = endOfPart(first, self + (goal - self).Normalized() * crossing, 0);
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
    if (path) targetPos = *path;
    return path.has_value();
  });
}

// --- run after a target

void RunAfterTargetAndStrike::Initialize() {
  MonsterPattern::Initialize();
  attackTarget = Entity->AttackTarget();
  startTime = Now();
  isAborted = false;
  StartWalkWithoutClip();
  SetSpeedFactor(dashSpd);
}

EAIBehaviorState RunAfterTargetAndStrike::FrameTick(FP) {
  if (IsDeadOrRemoved(attackTarget.Get())) return SUCCESS;
  if (Entity->Position().DistanceTo(attackTarget->Position()) > StopDistance()) {
    StartWalkWithoutClip();
    Moving();
  } else {
    StopWalk();
  }
  if (!IsExpire(startTime, dashDuration) && !isAborted) return RUNNING;
  Attack();
  return SUCCESS;
}

void RunAfterTargetAndStrike::Moving() {
  SetHeading((attackTarget->Position() - Entity->Position()).Normalized());
  Walk();
}
