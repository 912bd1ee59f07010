/*
 * Moves and attacks of monsters as nodes of a behaviour tree: a straight dash, a dash through
 * three points, a volley, a series of shots, a turning beam and a timed warning. In each,
 * Initialize() first runs that of the base and then sets up the state of this run, and FrameTick()
 * goes on from there, returning RUNNING until it ends with SUCCESS. None of these ticks reports a
 * failure, so a lost target or a wall just ends the dash early.
 */
#include "battle/ai/patterns/attack_patterns.h"

#include "battle/bullet/bullet_base_entity.h"
#include "battle/entity/animator.h"
#include "battle/entity/attack_control.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/effect_entity.h"
#include "battle/sync/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

using enum EAIBehaviorState;

// --- dash

void AIBehavior_impact::SetRushDirection() { rushDir = Entity->transform->Forward(); }

// The direction is fixed before CheckEnd() is asked. If the dash can't begin, because a wall is
// near or there is no target, this returns before the animation, speed and layer change, and
// FrameTick() then tests the end again.
void AIBehavior_impact::Initialize() {
  AIBehavior_move::Initialize();
  SetRushDirection();
  rushStop = false;
  startTime = Now();
  endTime = startTime + rushDuration();
  SetHatred();
  if (CheckEnd()) return;
  if (playRunAnim()) {
    SetClipSpeed("Run", 3);
    Machine().ChangeState("Run");
  }
  // max is in percent: 250 gives a factor of 2.5. The conversion to FP comes before the division,
  // so that no fraction is lost.
  SetSpeedFactor(FP(max) / 100);
  if (isStartMoveFirst) AIMoveStart();
  SetLayer(CLayerMgr::Monster);
}

void AIBehavior_impact::AIMoveStart() {
  UpdateMoveData();
  StartWalk(playRunAnim());
}

// Called before the walk starts and again in each moving frame, so a new rushDir takes effect at
// the next step.
void AIBehavior_impact::UpdateMoveData() {
  Head(rushDir.Normalized());
  m_MoveData._moveDirection = m_MoveData.direction;
}

EAIBehaviorState AIBehavior_impact::MoveNormal() {
  UpdateMoveData();
  Walk();
  return RUNNING;
}

EAIBehaviorState AIBehavior_impact::FrameTick(FP) { return CheckEnd() || rushStop ? SUCCESS : MoveNormal(); }

bool AIBehavior_impact::CheckEnd() {
  // Evaluated on its own line, so that it runs in each check, even when the time is over or the
  // target is gone.
  const bool atBound = IsCloseToBound();  // which subclasses also use to turn round
  return atBound || Now() > endTime || !Entity->AttackTarget();
}

bool AIBehavior_impact::IsCloseToBound() {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  // Looks 2 ahead along the facing, not along rushDir, so the dash ends before the entity reaches
  // the edge. Without a current room there is no edge.
  const TSVector ahead = Entity->Position() + Entity->transform->Forward() * 2;
  return room && !room->IsPosInRoom(ahead, 0.5_fp, 1.5_fp, 0.5_fp, 1.5_fp);
}

AIBehavior_entity::EntityEventHandles AIBehavior_impact::DicEntityEventNHandle() {
  // Starts from the handles of the base, so that its events go on being heard.
  auto handles = AIBehavior_move::DicEntityEventNHandle();
  handles.emplace_back(EntityEvent::Entity_OnCustomCollisionEnter, EventHandle(this, &AIBehavior_impact::OnCollision));
  return handles;
}

void AIBehavior_impact::OnCollision(const std::string&, int, const EventArgs& args) {
  const auto* const other = args.empty() ? nullptr : args[0].Entity<LogicGo>();
  // Only sets a flag: the dash ends in the next FrameTick(), not inside the collision event. Other
  // layers, such as those of monsters, don't stop it.
  if (other && (other->Layer() == CLayerMgr::MapOutWall || other->Layer() == CLayerMgr::Stone)) rushStop = true;
}

// --- dash along a way

void AIBehavior_move15000102_Dash::Initialize() {
  AIBehavior_move::Initialize();
  isMoving = isOnTargetPos = false;
  if (DashWeaponID >= 1) Entity->ChangeWeapon(DashWeaponID);
  targetPosIndex = 0;
  ChangeDirection();
  Carry(Shoot({}, 0, true));
  const FP length = targetPos[0].DistanceTo(targetPos[1]) + targetPos[1].DistanceTo(targetPos[2]) +
                    targetPos[0].DistanceTo(Entity->Position());
  startTime = Now();
  // A limit for the whole dash, counted from startTime: a way of 36 gives 2.08 s. When it is over,
  // the dash ends even if points are left.
  maxTime = length / 18 + 0.08_fp;
  SetLayer(CLayerMgr::Bullet);
  ShowTrail();
  // Show() has no time limit, so without this the trail would stay after the dash.
  AtEnd("trail", [this] { canying_Eff.Hide(); });
}

void AIBehavior_move15000102_Dash::ShowTrail() { canying_Eff.Show(Entity->Position() + TSVector{0, 0.1_fp, 0}); }

void AIBehavior_move15000102_Dash::ChangeDirection() {
  // Only the last leg aims at the target, at its position when that leg begins. The first two keep
  // to the planned points.
  const ::Entity* const target = targetPosIndex == 2 ? Entity->AttackTarget() : nullptr;
  if (target) targetPos[2] = target->Position();  // else where it was planned
  Head((targetPos[targetPosIndex] - Entity->Position()).Normalized());
  m_MoveData._moveDirection = m_MoveData.direction;
  ChangeSpeed(maxSpeed);
}

EAIBehaviorState AIBehavior_move15000102_Dash::FrameTick(FP) {
  if (!isMoving) {
    if (!IsExpire(startTime, startDelay())) return RUNNING;
    StartWalk();
    isMoving = true;
  }
  ShowTrail();
  if (isOnTargetPos) {
    // The distance that counts as arrival grows with the speed: with maxSpeed 2 it is 1.2. After
    // an arrival the entity waits 0.25 s, then ReStart() heads for the next point, whose index is
    // already set here.
    if (IsExpire(arrivalTime, 0.25_fp)) ReStart();
  } else if (Entity->Position().DistanceTo(targetPos[targetPosIndex]) < maxSpeed / 2 + 0.2_fp) {
    arrivalTime = Now();
    if (++targetPosIndex == targetPos.size()) {
      End();
      return SUCCESS;
    }
    EndWalk();
    isOnTargetPos = true;
  }
  Walk();
  if (!IsExpire(startTime, maxTime)) return RUNNING;
  End();
  return SUCCESS;
}

void AIBehavior_move15000102_Dash::ReStart() {
  ChangeDirection();
  isOnTargetPos = false;
  StartWalk();
}

// Reached both by the last arrival and by the time limit. Without an EndWeaponID there is neither
// a change of weapon nor a closing shot.
void AIBehavior_move15000102_Dash::End() {
  EndWalk();
  if (EndWeaponID < 1) return;
  Entity->ChangeWeapon(EndWeaponID);
  Shoot({}, 0, true);
}

// --- volley

void AIBehavior_move_MultipleBullets::Initialize() {
  AIBehavior_move::Initialize();
  curBulletCnt = 0;
  lastCreateTime = 0;
}

EAIBehaviorState AIBehavior_move_MultipleBullets::FrameTick(FP) {
  if (!bIsCreateFinish()) {
    if (!bCreateBulletsPerFrame()) {
      if (IsExpire(lastCreateTime, createInterval)) CreateBulletOne(curBulletCnt);
    } else {
      while (!bIsCreateFinish()) CreateBulletOne(curBulletCnt);
    }
    // Also returned in the frame that creates the last bullet, so LetFly() comes one frame later.
    return RUNNING;
  }
  LetFly();
  return SUCCESS;
}

void AIBehavior_move_MultipleBullets::CreateBulletOne(int index) {
  const auto [offset, angle] = GetBulletOffsetByIndex(index);
  const auto bullet = Shoot(offset, angle);
  // A bullet is held if it has to wait for the others or must stay unseen for now. Otherwise it is
  // left alone after the shot.
  if (bLaunchAfterAllCreated() || !bVisibleDuringCreating()) {
    Hold(bullet, bLaunchAfterAllCreated(), bVisibleDuringCreating());
  }
  lastCreateTime = Now();
  ++curBulletCnt;
}

// --- several shots

void AIBehavior_MultiAttack::Initialize() {
  AIBehavior_move::Initialize();
  curAttackCnt = 0;
  target = Entity->AttackTarget();
}

EAIBehaviorState AIBehavior_MultiAttack::FrameTick(FP) {
  if (!isRotateFinish) {
    Rotate();
    return RUNNING;
  }
  if (curAttackCnt >= totalAttackCnt) return SUCCESS;
  if (isFollowTarget && target) Turning().RotateHero(target.Get());
  // The first shot needs no waiting. With 3 shots and an interval of 0.5 s, they come at about 0,
  // 0.5 and 1 s, and the tick after the last one returns SUCCESS.
  if (curAttackCnt == 0) Attack();
  if (IsExpire(startAtkTime, attackInterval)) Attack();
  return RUNNING;
}

void AIBehavior_MultiAttack::Attack() {
  startAtkTime = Now();
  CreateBullet();
  ++curAttackCnt;
}

// --- beam

void AIBehavior_RoundLaser::Initialize() {
  AIBehavior_move::Initialize();
  passTime = 0;
  started = false;
}

EAIBehaviorState AIBehavior_RoundLaser::FrameTick(FP deltaTime) {
  passTime += deltaTime;
  if (passTime < warningTime) return RUNNING;
  if (!std::exchange(started, true)) Carry(Shoot({}));
  // The step is per frame and doesn't depend on deltaTime; from 359 degrees a step of 2 leads to
  // 1. The beam exists from the end of warningTime, but duration also includes the warning.
  Turning().SetRotate((Turning().GetCurrentAngle() + rotateSpeed) % 360);
  Turning().RotateDir();
  return passTime > duration ? SUCCESS : RUNNING;
}

// --- warnings

void AIBehavior_EarlyWarning::Initialize() {
  AIBehavior_move::Initialize();
  fTimePassed = 0;
  for (const auto& marker : AWarning) {
    if (marker) X2MBridge::Post(LMEvent_Warning{.awrning = marker->BaseEntView, .isTrue = isTrue});
  }
}

EAIBehaviorState AIBehavior_EarlyWarning::FrameTick(FP) {
  // Counts fixed logic frames instead of the deltaTime passed in. The markers were told once, in
  // Initialize(), so this only waits.
  fTimePassed += LogicFrameDeltaFP;
  return fTimePassed > fTimeMax ? SUCCESS : RUNNING;
}
