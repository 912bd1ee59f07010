/*
 * Moves a monster through the air frame by frame, in routines that first aim, then leave the
 * ground, and then place it by the time since take-off. The arcs take their start from
 * Initialize() and their end from leapOffset, which has to be set before the first Fly(). The
 * curves are planned once in TakeOff() and followed until the monster is near the ground. The dive
 * has no such path: it steers the stick and walks through the air. What has to be undone, such as
 * a mark on the floor, is registered with AtEnd().
 */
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

// --- leaps along an arc

void LeapAlongArc::Initialize() {
  startPlace = Entity->Position();
  MonsterRoutine::Initialize();
}

// The time is tested before the move, so a late frame ends the flight and sets no position beyond
// the end.
bool LeapAlongArc::Fly(FP seconds) {
  if (!Entity->ableToMoveVertical) LeaveGround();
  if (seconds >= flightSeconds) {
    Land();
    return true;
  }
  const FP share = seconds / flightSeconds;  // of the flight, from 0 to 1
  const FP fromMiddle = share - 0.5_fp;
  // It is 0 at both ends and arcHeight in the middle. With arcHeight 3 and a share of 0.25,
  // fromMiddle is -0.25, and the height 3 - 12 * 0.0625 = 2.25.
  const FP height = arcHeight - arcHeight * 4 * fromMiddle * fromMiddle;  // a parabola
  // Counted from startPlace and not from the last position, so long and short frames follow the
  // same path.
  Entity->SetPosition(startPlace + leapOffset * share + TSVector{0, height, 0});
  return false;
}

void LeapAlongArc::AimAtFreeSpot() {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  // Without a room, leapOffset keeps its last value.
  if (!room) return;
  TSVector spot;
  constexpr int cellsAway = 5;
  room->RandomItem(*Entity, cellsAway, spot.x, spot.z);
  leapOffset = {spot.x - startPlace.x, 0, spot.z - startPlace.z};
}

Routine LeapAndStrike::Run() {
  Aim();
  const FP leapStart = Now() + leapDelay;
  for (; Now() < leapStart; co_await NextFrame()) ShowWarning();
  while (!Fly(Now() - leapStart)) co_await NextFrame();
}

void LeapAndStrike::Aim() {
  // Comes before the return below, since Run() shows the mark even without a target.
  AtEnd("warning", [this] { targetMark.Hide(); });
  const ::Entity* const target = Target();
  if (!target) return;  // leaps the same way as the last time
  const TSVector toTarget = target->Position() - startPlace;
  if (toTarget.Length() < findRange) {
    const FP longest = longestLeap;
    // Each axis is cut by itself, so a long leap can change its direction: with longest 8, (10, 0,
    // 3) becomes (8, 0, 3). The target's height is left out: the arc ends as high as it began.
    leapOffset = {Clamp(toTarget.x, -longest, longest), 0, Clamp(toTarget.z, -longest, longest)};
  } else {
    AimAtFreeSpot();
  }
  TurnTo(startPlace + leapOffset);
  markOffset = toTarget.Normalized() * 0.5_fp;
}

void LeapAndStrike::ShowWarning() { targetMark.Show(startPlace + leapOffset + TSVector{0, 0.05_fp, 0} + markOffset); }

void LeapAndStrike::OnEndIfAlive() {
  // Without a data row, it strikes with the weapon that it already has, if any.
  if (Entity->Data_table) EquipWeapon(Entity->RowWeapon());
  AniMachine().ChangeState("AttackPrev");
  if (Entity->Weapon) Entity->WeaponAttack();
}

void LeapSlowlyAndStrike::Initialize() {
  SetExtraClipSpeed("Skill", -0.4_fp);  // the clip plays 40 % slower
  LeapAndStrike::Initialize();
}

// The strike is a part of the run here, not of OnEndIfAlive(), so a leap that is cut short ends
// without it.
Routine LeapToFreeCell::Run() {
  constexpr FP leapStart = 0.3_fp;  // s of the run. It turns before
  AimAtFreeSpot();
  AniMachine().ChangeState("Skill");
  for (; ActingTime() < leapStart; co_await NextFrame()) SetHeading(leapOffset);
  AniMachine().ForceState("Call");  // the animation of the leap
  while (!Fly(ActingTime() - leapStart)) co_await NextFrame();

  // Strikes.
  const int weapon = Entity->RowWeapon();
  if (weapon != 0) {
    EquipWeapon(weapon);
  } else {
    Diagnostic::Error("weapon {0} weapon is 0", Entity->IDType);
  }
  // Also reached after the error above: then a weapon that the monster already holds strikes.
  if (Entity->Weapon) Entity->WeaponAttack();
}

// --- jumps along a curve

JumpAlongCurve::JumpAlongCurve(::Entity& entity, FP speed, int markedBullet)
    : MonsterRoutine(entity),
      maxDistance(entity.GetScoutRange()),
      speed(speed),
      targetMark(entity, strikeMarkEffect, StrikeMarkSize(markedBullet)) {}

Routine JumpAlongCurve::Run() {
  target = Entity->AttackTarget();
  endPos = Entity->Position();  // where a strike comes if it never takes off
  if (!CanContinue()) co_return;
  while (!TurnTowards(target.Get())) co_await NextFrame();
  TakeOff();
  co_await FlyUntilLanded();
}

bool JumpAlongCurve::CanContinue() { return !IsDeadOrRemoved(target.Get()); }

// Needs a target, whose position JumpLength() reads. The order matters: JumpLength() may measure
// from startPos, the curve needs distance, and OnTakeOff() needs both endPos and distance.
void JumpAlongCurve::TakeOff() {
  startPos = Entity->Position() + TSVector{0, startHeight, 0};
  distance = JumpLength();
  constexpr FP controlHeight = 6;
  const FP half = distance * 0.5_fp;
  // With a distance of 16 and a speed of 10: the root of 8 * 8 + 6 * 6 is 10, so the flight takes
  // 1 s.
  flightSeconds = Sqrt(half * half + controlHeight * controlHeight) / speed;
  const FP angle = Entity->transform->GetAngle();
  // The jump goes where the monster faces, not to its target, so it has to be turned before. Angle
  // 0 points along z.
  endPos = {startPos.x + Sin(angle) * distance, 0, startPos.z + Cos(angle) * distance};
  controlPos = (startPos + endPos) * 0.5_fp + TSVector::up * controlHeight;
  // An earlier run may have ended at a wall.
  isSinking = false;
  LeaveGround();
  OnTakeOff();
  flightStartTime = Now();
}

FP JumpAlongCurve::JumpLength() const {
  const FP length = Min(startPos.DistanceTo(target->Position()), maxDistance);
  // A target 4 m away gives 3.5. From 1 m down, nothing is taken off, so a short jump does not
  // shrink to almost nothing.
  return length > 1 ? length - 0.5_fp : length;
}

void JumpAlongCurve::OnTakeOff() {
  targetMark.Show({endPos.x, 0.1_fp, endPos.z});
  AtEnd("warning", [this] { targetMark.Hide(); });
}

Wait JumpAlongCurve::FlyUntilLanded() {
  return {[this] {
    const FP seconds = Now() - flightStartTime;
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
  // Stays set for the rest of the flight, even if the monster is inside again. Without a room,
  // there are no walls to test.
  if (room && !room->IsInsideWalls(Entity->Position(), 0.8_fp)) isSinking = true;
  if (isSinking) {
    constexpr int sinkSpeed = 2;  // m a second
    const TSVector position = Entity->Position();
    // From 3 m up, it takes 1.25 s to sink to the half metre at which FlyUntilLanded() ends.
    if (position.y > 0) Entity->SetPosition(position - TSVector::up * (LogicFrameDeltaFP * sinkSpeed));
    return;
  }
  // A quadratic Bezier curve.
  const FP t = Clamp((Now() - flightStartTime) / flightSeconds, 0, 1), rest = 1 - t;
  // Halfway, the weights are 0.25, 0.5 and 0.25, so the curve passes 3 m above the middle of the
  // straight line, half as high as the control point. After the flight time, t stays at 1, which
  // is endPos.
  Entity->SetPosition(startPos * (rest * rest) + controlPos * (t * 2 * rest) + endPos * (t * t));
}

bool JumpAndStrike::TurnTowards(::Entity* other) {
  const bool hasTurned = JumpAlongCurve::TurnTowards(other);
  AniMachine().ChangeState("Run");
  return hasTurned;
}

FP JumpAndStrike::JumpLength() const {
  // The limit comes last: 4 m to the target and 1 m beyond it give 4.5 if maxDistance is 4.5.
  return Min(Entity->Position().DistanceTo(target->Position()) + beyondTarget, maxDistance);
}

void JumpAndStrike::OnTakeOff() {
  JumpAlongCurve::OnTakeOff();
  // A distance of 3 gives 0.5, one of 6 gives 0.25. With beyondTarget below 0, the distance can be
  // 0 or less, and the speed then stays as it is.
  if (distance > 0) SetClipSpeed("Run", 1.5_fp / distance);
}

void JumpAndStrike::OnEndIfAlive() {
  constexpr int landingStrike = 12002301;
  EquipWeapon(landingStrike);
  // Strikes at the planned end of the curve, even if the monster came down somewhere else.
  ShootFrom(endPos, Rotation::identity);
  AniMachine().ChangeState("Idle");
}

// 1.6 is the speed of the jump, and 4000185 the id of the effect.
JumpOutOfBoss::JumpOutOfBoss(::Entity& entity) : JumpAlongCurve(entity, 1.6_fp), landingEffect(entity, 4000185) {
  startHeight = 1.3_fpf;
}

Routine JumpOutOfBoss::Run() {
  target = Entity->AttackTarget();
  Entity->SetHide(false);

  // Faces as the boss does.
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (const MonsterEntity* const boss = room ? room->GetBossEntity() : nullptr) {
    const Rotation rotation = boss->transform->GetRotation();
    facing = rotation.EulerAngles();
    spinPitch = facing.x;
    Entity->transform->SetRotation(rotation);
  }

  // Has to come after the boss's rotation is taken over and before the spin: TakeOff() reads the
  // direction of the jump from the transform.
  if (target) TakeOff();
  DisableTurning();
  // Registered before the return below, so the monster is upright again and the turn control
  // agrees with it even if there was no jump.
  AtEnd("spin", [this] {
    TurnControl().SetRotate(facing.y);
    Entity->transform->SetRotation(Rotation::Euler(facing.x, facing.y, facing.z));
  });
  if (!target) co_return;
  Fly();
  co_await FlyUntilLanded();
}

void JumpOutOfBoss::EachFrame() {
  constexpr FP degreesPerFrame = 15;
  // A full turn takes 24 frames. 350 becomes 5, not 365.
  spinPitch = (spinPitch + degreesPerFrame) % 360;
  Entity->transform->SetRotation(Rotation::Euler(spinPitch, facing.y, facing.z));
}

void JumpOutOfBoss::OnEndIfAlive() {
  // Without a target it did not jump, so nothing lands.
  if (target) landingEffect.ShowForMs(1500, Entity->Position() + TSVector{0, 0.1_fp, 0});
}

// --- a dive

Routine RiseAndDive::Run() {
  constexpr int strike = 15000302;
  EquipWeapon(strike);
  LeaveGround();
  SetSpeedFactor(riseSpeed);
  stick.direction = stick._moveDirection = TSVector::up;
  stick.angle = 90;  // until it has a target
  StartWalk();
  MakeHardToHitForLonger();

  // Rises, with its face to its target.
  for (;; co_await NextFrame()) {
    if (const ::Entity* const target = Entity->AttackTarget()) {
      // If the target is lost on the way up, the last angle stays.
      stick.angle = MathUtils::getAngle(target->Position() - Entity->Position());
    }
    Walk();
    if (Entity->Position().y > hoverHeight) break;
  }

  // Hovers. The clip of the dive begins before the dive.
  StopWalk();
  // Both waits count from here, so the hover lasts a second in all, whatever the frames in between
  // add.
  const FP hoverStart = Now();
  constexpr FP hoverSeconds = 1, clipSeconds = 0.5_fp;
  co_await For(hoverSeconds - clipSeconds);
  SetClipSpeed(diveState, 2);  // the clip plays twice a second
  AniMachine().ChangeState(diveState);
  while (!IsExpire(hoverStart, hoverSeconds)) co_await NextFrame();

  // Dives, until it is on the ground or something holds it.
  StartDive();
  for (FP lastHeight = Entity->Position().y + 1;;) {
    co_await NextFrame();
    const FP height = Entity->Position().y;
    // Compares with the height of the frame before and stores the new one: from 5 to 4.8 it goes
    // on, from 4.8 to 4.8 it stops. The first lastHeight is a metre too high, so that the first
    // test cannot end the dive by itself.
    if (height < 1 || height >= std::exchange(lastHeight, height)) break;
    Walk();
  }
  StopWalk();
  Land();
}

// MakeHardToHit() would end with the run.
void RiseAndDive::MakeHardToHitForLonger() {
  if (!Entity->Body()) return;
  Entity->Body()->SetLayer(CLayerMgr::Bullet);
  AtEnd("layer", [this] {
    // A dead monster gets its layer back at once, because LaterIfAlive() would do nothing for it.
    if (IsAlive()) {
      MakeEasyToHitLater(1.5_fp);
    } else {
      Entity->Body()->SetLayer(CLayerMgr::Monster);
    }
  });
}

void RiseAndDive::MakeEasyToHitLater(FP delay) {
  LaterIfAlive(delay, [this] {
    constexpr FP untilNextTest = 0.1_fp;
    if (!Entity->IsActive) return MakeEasyToHitLater(untilNextTest);  // hidden: tries again
    // Body() is not tested here: only a monster with a body gets this far.
    Entity->Body()->SetLayer(CLayerMgr::Monster);
  });
}

// The goal is on the side from which the monster comes: above (0, 0, 0), with its target at (5, 0,
// 0), it dives to (3.75, 0, 0).
void RiseAndDive::StartDive() {
  const TSVector position = Entity->Position(), ground{position.x, 0, position.z};
  const ::Entity* const target = Entity->AttackTarget();
  constexpr FP besideTarget = 1.25_fp;  // m
  // Without a target, it dives straight down.
  const TSVector goal =
      target ? target->Position() + (ground - target->Position()).Normalized() * besideTarget : ground;
  SetSpeedFactor(4);
  SetHeading((goal - position).Normalized());
  stick._moveDirection = stick.direction;
  StartWalkWithoutClip();
}
