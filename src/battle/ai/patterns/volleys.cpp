#include "battle/ai/patterns/volleys.h"

#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/entity/facing.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "core/log/diagnostic.h"

using enum EAIBehaviorState;

// --- volley

void AIBehavior_move_MultipleBullets::Initialize() {
  AIBehavior_move::Initialize();
  curBulletCnt = 0;
  lastCreateTime = 0;
  if (weapon != 0) TakeUp(weapon);
}

EAIBehaviorState AIBehavior_move_MultipleBullets::FrameTick(FP) {
  if (!bIsCreateFinish()) {
    if (!bCreateBulletsPerFrame()) {
      if (IsExpire(lastCreateTime, createInterval)) CreateBulletOne(curBulletCnt);
    } else {
      while (!bIsCreateFinish()) CreateBulletOne(curBulletCnt);
    }
    return RUNNING;
  }
  LetFly();
  return SUCCESS;
}

void AIBehavior_move_MultipleBullets::CreateBulletOne(int index) {
  const auto [offset, angle] = GetBulletOffsetByIndex(index);
  const auto bullet = Shoot(offset, angle);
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
  if (weapon != 0) TakeUp(weapon);
}

EAIBehaviorState AIBehavior_MultiAttack::FrameTick(FP) {
  if (!isRotateFinish) {
    Rotate();
    return RUNNING;
  }
  if (curAttackCnt >= totalAttackCnt) return SUCCESS;
  if (isFollowTarget && target) Turning().RotateHero(target.Get());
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
  Turning().SetRotate((Turning().GetCurrentAngle() + rotateSpeed) % 360);
  Turning().RotateDir();
  return passTime > duration ? SUCCESS : RUNNING;
}

// --- the last one

// --- a burst

void AIBehavior_move15000602::Initialize() {
  AIBehavior_move::Initialize();
  bulletCount = shots;
  atkTime = Now() + atkCDTime;
  TakeUp(weapon);
  Turning().RotateHero(Target());
  PlayState("Skill02");
}

EAIBehaviorState AIBehavior_move15000602::FrameTick(FP) {
  if (!TurnOver()) return RUNNING;
  if (bulletCount <= 0) return SUCCESS;
  if (atkTime <= Now()) {
    atkTime = Now() + atkCDTime;
    Fire();
    --bulletCount;
  }
  return RUNNING;
}

// --- one shot

AIBehavior_move15000202::AIBehavior_move15000202(::Entity& entity, int weapon)
    : AIBehavior_move(entity), weapon(weapon), attackTime(AliveTime(weapon)) {}

void AIBehavior_move15000202::Initialize() {
  AIBehavior_move::Initialize();
  isAttacked = false;
  TakeUp(weapon);
}

EAIBehaviorState AIBehavior_move15000202::FrameTick(FP) {
  if (!isRotateFinish) {
    Rotate();
    if (isRotateFinish) OnTurned();
    return RUNNING;
  }
  if (!isAttacked && !Target()) return SUCCESS;
  if (!std::exchange(isAttacked, true)) Attack();
  return IsExpire(startAtkTime, attackTime) ? SUCCESS : RUNNING;
}

void AIBehavior_move15000202::OnTurned() { Machine().ChangeState("Skill02"); }

void AIBehavior_move15000202::Attack() {
  ShootAimed({}, 0, true);
  startAtkTime = Now();
}

// --- what shooters need

FP AliveTime(int bulletID) {
  if (const auto row = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(bulletID)) return FP(row->iAliveTime) / 1000;
  Diagnostic::Error("bullet {0} has no row", bulletID);
  return 0;
}

TSVector GetVerticalDir(TSVector vec) {
  if (vec.z == 0) return TSVector{0, vec.y, 1}.Normalized();
  const FP z = Abs(vec.z);  // no quotient: it would overflow where the way runs almost along x
  return TSVector{z, vec.y * z, vec.z < 0 ? vec.x : -vec.x}.Normalized();
}
