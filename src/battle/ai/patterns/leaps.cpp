#include "battle/ai/patterns/leaps.h"

#include "battle/entity/ai_entity.h"
#include "battle/entity/ai_walk.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "shell/app/layers.h"

using enum EAIBehaviorState;

static constexpr TSVector aboveGround{0, 0.1_fp, 0};  // for effects on the floor

// --- arcs

void LeapAlongArc::Initialize() {
  startpos = Entity->Position();
  MonsterRoutine::Initialize();
}

bool LeapAlongArc::Fly(FP seconds) {
  if (!Entity->ableToMoveVertical) LeaveGround();
  if (seconds >= alltime) {
    Land();
    return true;
  }
  const FP t = seconds / alltime;                             // 0 to 1
  const FP height = g - g * 4 * (t - 0.5_fp) * (t - 0.5_fp);  // a parabola: 0 at both ends, and g in the middle
  Entity->SetPosition(startpos + leapOffset * t + TSVector{0, height, 0});
  return false;
}

void LeapAlongArc::AimAtFreeSpot() {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (!room) return;
  TSVector spot;
  constexpr int cellsAway = 5;
  room->RandomItem(*Entity, cellsAway, spot.x, spot.z);
  leapOffset = {spot.x - startpos.x, 0, spot.z - startpos.z};
}

Routine LeapAndStrike::Run() {
  Aim();
  const FP start = Now() + leapDelay;
  for (; Now() < start; co_await NextFrame()) ShowWarning();
  while (!Fly(Now() - start)) co_await NextFrame();
}

void LeapAndStrike::Aim() {
  AtEnd("warning", [this] { mWarning.Hide(); });
  const ::Entity* const target = Target();
  if (!target) return;  // leaps the same way as the last time
  const TSVector toTarget = target->Position() - startpos;
  if (toTarget.Length() < findrange) {
    const FP longest = maxJumpRange;
    leapOffset = {Clamp(toTarget.x, -longest, longest), 0, Clamp(toTarget.z, -longest, longest)};
  } else {
    AimAtFreeSpot();
  }
  TurnTo(startpos + leapOffset);
  disOffset = toTarget.Normalized() * 0.5_fp;
}

void LeapAndStrike::ShowWarning() { mWarning.Show(startpos + leapOffset + TSVector{0, 0.05_fp, 0} + disOffset); }

void LeapAndStrike::OnEndIfAlive() {
  if (Entity->Data_table) EquipWeapon(Entity->RowWeapon());
  AniMachine().ChangeState("AttackPrev");
  if (Entity->Weapon) Entity->WeaponAttack();
}

void LeapSlowlyAndStrike::Initialize() {
  SetExtraClipSpeed("Skill", -0.4_fp);
  LeapAndStrike::Initialize();
}

Routine LeapToFreeCell::Run() {
  constexpr FP delaytime = 0.3_fp;  // s before the leap, in which it turns
  AimAtFreeSpot();
  AniMachine().ChangeState("Skill");
  for (; ActingTime() < delaytime; co_await NextFrame()) SetHeading(leapOffset);
  AniMachine().ForceState("Call");  // the animation of the leap
  while (!Fly(ActingTime() - delaytime)) co_await NextFrame();
  const int weapon = Entity->RowWeapon();
  if (weapon != 0) {
    EquipWeapon(weapon);
  } else {
    Diagnostic::Error("weapon {0} weapon is 0", Entity->IDType);
  }
  if (Entity->Weapon) Entity->WeaponAttack();
}

// --- jumps along a curve

JumpAlongCurve::JumpAlongCurve(::Entity& entity, FP speed, int strikeBullet)
    : MonsterRoutine(entity),
      parabolaSpd(speed),
      maxDistance(entity.GetScoutRange()),
      mWarning(entity, strikeMarkEffect, AoeRange(strikeBullet, 1.5f)) {}

Routine JumpAlongCurve::Run() {
  target = Entity->AttackTarget();
  endPos = Entity->Position();  // where a strike comes if it never takes off
  if (!CanContinue()) co_return;
  for (Rotate(target.Get()); !isRotateFinish; Rotate(target.Get())) co_await NextFrame();
  TakeOff();
  co_await FlyUntilLanded();
}

bool JumpAlongCurve::CanContinue() { return !IsDeadOrRemoved(target.Get()); }

void JumpAlongCurve::TakeOff() {
  beginPos = Entity->Position() + TSVector{0, startHeight, 0};
  InitTotalDistance();
  constexpr FP maxHeight = 6;  // of the curve's control point
  const FP half = distance * 0.5_fp;
  totalDuration = Sqrt(half * half + maxHeight * maxHeight) / parabolaSpd;
  const FP angle = Entity->transform->GetAngle();
  endPos = {beginPos.x + Sin(angle) * distance, 0, beginPos.z + Cos(angle) * distance};
  bezierControlPos = (beginPos + endPos) * 0.5_fp + TSVector::up * maxHeight;
  isCloseToBound = false;
  LeaveGround();
  StartParabola();
}

void JumpAlongCurve::InitTotalDistance() {
  distance = Min(beginPos.DistanceTo(target->Position()), maxDistance);
  if (distance > 1) distance -= 0.5_fp;
}

void JumpAlongCurve::StartParabola() {
  mWarning.Show({endPos.x, 0.1_fp, endPos.z});
  AtEnd("warning", [this] { mWarning.Hide(); });
  startTime = Now();
}

Wait JumpAlongCurve::FlyUntilLanded() {
  return {[this] {
    const FP seconds = Now() - startTime;
    const bool isNearGround = Entity->Position().y < 0.5_fp;
    const bool isStuck = seconds > 10;  // something holds it in the air
    // In the first 0.8 s, the monster is still near the ground.
    if (seconds >= 0.8_fp && (isStuck || isNearGround)) return true;
    Fly();
    return false;
  }};
}

void JumpAlongCurve::Fly() {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (room && !room->IsInsideWalls(Entity->Position(), 0.8_fp)) isCloseToBound = true;
  if (isCloseToBound) {
    constexpr int sinkSpeed = 2;  // units a second
    const TSVector position = Entity->Position();
    if (position.y > 0) Entity->SetPosition(position - TSVector::up * (LogicFrameDeltaFP * sinkSpeed));
    return;
  }
  const FP t = Clamp((Now() - startTime) / totalDuration, 0, 1), rest = 1 - t;
  Entity->SetPosition(beginPos * (rest * rest) + bezierControlPos * (t * 2 * rest) + endPos * (t * t));
}

void JumpAndStrike::Rotate(::Entity* other) {
  JumpAlongCurve::Rotate(other);
  AniMachine().ChangeState("Run");
}

void JumpAndStrike::InitTotalDistance() {
  distance = Min(Entity->Position().DistanceTo(target->Position()) + distanceOffset, maxDistance);
  if (distance > 0) SetClipSpeed("Run", 1.5_fp / distance);
}

static constexpr int landingStrike = 12002301;  // a weapon

void JumpAndStrike::OnEndIfAlive() {
  EquipWeapon(landingStrike);
  ShootFrom(endPos, Rotation::identity);
  AniMachine().ChangeState("Idle");
}

void JumpShortAndStrike::OnEndIfAlive() {
  EquipWeapon(landingStrike);
  ShootFrom(endPos, Rotation::identity);
}

JumpOutOfBoss::JumpOutOfBoss(::Entity& entity) : JumpAlongCurve(entity, 1.6_fp), landingEff(entity, 4000185) {
  startHeight = 1.3_fpf;
}

Routine JumpOutOfBoss::Run() {
  target = Entity->AttackTarget();
  Entity->SetHide(false);
  // Takes over the boss's direction.
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (const MonsterEntity* const boss = room ? room->GetBossEntity() : nullptr) {
    const Rotation facing = boss->transform->GetRotation();
    curEuler = startEuler = facing.EulerAngles();
    Entity->transform->SetRotation(facing);
  }
  if (target) TakeOff();
  DisableTurning();
  AtEnd("spin", [this] {
    TurnControl().SetRotate(startEuler.y);
    Entity->transform->SetRotation(Rotation::Euler(startEuler.x, startEuler.y, startEuler.z));
  });
  if (!target) co_return;
  Fly();
  co_await FlyUntilLanded();
}

void JumpOutOfBoss::EachFrame() {
  constexpr FP degreesPerFrame = 15;
  curEuler.x = (curEuler.x + degreesPerFrame) % 360;
  Entity->transform->SetRotation(Rotation::Euler(curEuler.x, curEuler.y, curEuler.z));
}

void JumpOutOfBoss::OnEndIfAlive() {
  if (target) landingEff.ShowForMs(1500, Entity->Position() + aboveGround);
}

// --- a steered arc

FlyToTarget::FlyToTarget(::Entity& entity, FP maxRange, FP speed, int riseAngle, int fallAngle, FP startHeight,
                         int landingEffect)
    : MonsterPattern(entity),
      maxRange(maxRange),
      speed(speed),
      startHeight(startHeight),
      risingAngle(riseAngle),
      fallingAngle(std::min(fallAngle, 89)),  // straight down, the monster would never get to its target
      mWarning(entity, strikeMarkEffect),
      landingEff(entity, landingEffect) {}

void FlyToTarget::Initialize() {
  MonsterPattern::Initialize();
  target = Entity->AttackTarget();
  if (!target) return;
  InitTotalDistance();
  startAngle = -90;  // steep enough for Rising(), which sets the real angle in the first frame of the flight
  isRising = true;
  isStart = bIsCloseToBound = bFixedPos = false;
  LeaveGround();
  const TSVector position = Entity->Position();
  startPos = {position.x, 0, position.z};
  validPos = position + TSVector::up * startHeight;
  Entity->SetPosition(validPos);
  SetSpeedFactor(speed);
  bEnableBoundCheck = !IsInRoom(startPos + Entity->transform->Forward().Normalized() * totalDistance, 0.75_fp);
}

void FlyToTarget::InitTotalDistance() {
  totalDistance = Min(Entity->Position().DistanceTo(target->Position()), maxRange);
}

bool FlyToTarget::IsInRoom(TSVector position, FP margin) const {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  return !room || room->IsInsideWalls(position, margin);
}

EAIBehaviorState FlyToTarget::FrameTick(FP) {
  if (IsDeadOrRemoved(target.Get())) return SUCCESS;
  if (!isRotateFinish) {
    Rotate(target.Get());
    if (!isRotateFinish) return RUNNING;
    mWarning.Show(Entity->Position() + Entity->transform->Forward().Normalized() * totalDistance + aboveGround);
    AtEnd("warning", [this] { mWarning.Hide(); });
    return RUNNING;
  }
  if (bEnableBoundCheck) CheckBound();
  if (!isRising) return Falling() ? SUCCESS : RUNNING;
  Rising();
  return RUNNING;
}

void FlyToTarget::CheckBound() {
  bIsCloseToBound = !IsInRoom(Entity->Position(), 0.8_fp);
  if (!bIsCloseToBound) validPos = Entity->Position();
}

void FlyToTarget::Rising() {
  const TSVector position = Entity->Position();
  constexpr FP nearlyLevel = 2;  // degrees
  isRising = Abs(startAngle) > nearlyLevel;
  if (!isRising) return;
  constexpr FP maxHeight = 3;
  if (position.y > maxHeight) isRising = false;
  const FP half = totalDistance / 2, way = startPos.DistanceTo({position.x, 0, position.z});
  if (!bIsCloseToBound) startAngle = (half > 0 ? Clamp(way / half, 0, 1) - 1 : FP(0)) * risingAngle;
  Fly(startAngle, TSVector::up);
}

bool FlyToTarget::Falling() {
  const TSVector position = Entity->Position();
  const FP half = totalDistance / 2, way = startPos.DistanceTo({position.x, 0, position.z});
  const bool isAboveTarget = half <= 0 || Abs(way - totalDistance) < 0.7_fp;
  constexpr FP nearlyVertical = 89;  // degrees
  Fly(isAboveTarget ? nearlyVertical : Clamp((way - half) / half, 0, 1) * fallingAngle, -TSVector::up);
  const FP height = Entity->Position().y;
  return height < 0 || Abs(height) < speed * 0.2_fp;
}

void FlyToTarget::Fly(FP pitch, TSVector atEdge) {
  if (bIsCloseToBound && !std::exchange(bFixedPos, true)) Entity->SetPosition(validPos);
  const TSVector way =
      bIsCloseToBound ? atEdge : Rotation::Euler(pitch, Entity->transform->GetAngle(), 0) * TSVector::forward;
  m_MoveData.angle = MathUtils::getAngle(way);
  m_MoveData.direction = m_MoveData._moveDirection = way.Normalized();
  if (!std::exchange(isStart, true)) StartWalk();
  Entity->WalkCtrl->AIMoving(m_MoveData, false);
}

void FlyToTarget::OnEndIfAlive() {
  if (target) landingEff.ShowForMs(1500, Entity->Position() + aboveGround);
}

// --- a dive

Routine RiseAndDive::Run() {
  constexpr int strike = 15000302;
  EquipWeapon(strike);
  LeaveGround();
  SetSpeedFactor(riseSpeed);
  m_MoveData.direction = m_MoveData._moveDirection = TSVector::up;
  m_MoveData.angle = 90;
  StartWalk();
  if (Entity->Body()) {  // MakeHardToHit() isn't enough: it ends with the run
    Entity->Body()->SetLayer(CLayerMgr::Bullet);
    AtEnd("layer", [this] { IsAlive() ? MakeEasyToHitLater(1.5_fp) : Entity->Body()->SetLayer(CLayerMgr::Monster); });
  }

  // Rises, with its face to its target.
  for (;; co_await NextFrame()) {
    if (const ::Entity* const target = Entity->AttackTarget()) {
      m_MoveData.angle = MathUtils::getAngle(target->Position() - Entity->Position());
    }
    Walk();
    if (Entity->Position().y > hoverHeight) break;
  }

  // Hovers.
  StopWalk();
  const FP hoverStart = Now();
  constexpr FP hoverSeconds = 1;
  co_await For(hoverSeconds - 0.5_fp);
  SetClipSpeed(diveState, 2);
  AniMachine().ChangeState(diveState);
  while (!IsExpire(hoverStart, hoverSeconds)) co_await NextFrame();

  // Dives, until it is on the ground or something holds it.
  StartDive();
  for (FP lastHeight = Entity->Position().y + 1;;) {
    co_await NextFrame();
    const FP height = Entity->Position().y;
    if (height < 1 || height >= std::exchange(lastHeight, height)) break;
    Walk();
  }
  StopWalk();
  Land();
}

void RiseAndDive::MakeEasyToHitLater(FP delay) {
  LaterIfAlive(delay, [this] {
    constexpr FP untilNextTest = 0.1_fp;
    Entity->IsActive ? Entity->Body()->SetLayer(CLayerMgr::Monster) : MakeEasyToHitLater(untilNextTest);
  });
}

void RiseAndDive::StartDive() {
  const TSVector position = Entity->Position(), ground{position.x, 0, position.z};
  const ::Entity* const target = Entity->AttackTarget();
  constexpr FP besideTarget = 1.25_fp;  // units
  // Without a target, it dives straight down.
  const TSVector goal =
      target ? target->Position() + (ground - target->Position()).Normalized() * besideTarget : ground;
  SetSpeedFactor(4);
  SetHeading((goal - position).Normalized());
  m_MoveData._moveDirection = m_MoveData.direction;
  StartWalkWithoutClip();
}
