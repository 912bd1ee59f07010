#include "battle/ai/patterns/volleys.h"

#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/entity/facing.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "core/log/diagnostic.h"

// --- volley

Routine AIBehavior_move_MultipleBullets::Run() {
  if (weapon != weaponInHand) EquipWeapon(weapon);
  for (int i = 0; i < totalBulletCnt; ++i) {
    if (i > 0 && !bCreateBulletsPerFrame()) co_await For(createInterval);
    CreateBulletOne(i);
  }
  co_await NextFrame();
  ReleaseBullets();
}

void AIBehavior_move_MultipleBullets::CreateBulletOne(int index) {
  const auto [offset, angle] = GetBulletOffsetByIndex(index);
  const auto bullet = Shoot(offset, angle);
  if (bLaunchAfterAllCreated() || !bVisibleDuringCreating()) {
    HoldBullet(bullet, {.still = bLaunchAfterAllCreated(), .visible = bVisibleDuringCreating()});
  }
}

// --- several shots

Routine AIBehavior_MultiAttack::Run() {
  const Weak<::Entity> target(Entity->AttackTarget());
  const auto follow = [this, target] {
    if (isFollowTarget) TurnTo(target.Get());
  };
  if (weapon != 0) EquipWeapon(weapon);
  co_await TurnToTarget();
  for (curAttackCnt = 0; curAttackCnt < totalAttackCnt; ++curAttackCnt) {
    if (curAttackCnt > 0) co_await For(attackInterval, follow);
    CreateBullet();
  }
  co_await NextFrame();
}

// --- beam

Routine AIBehavior_RoundLaser::Run() {
  co_await ForActingTime(1.2_fp);
  DisposeAtEnd(Shoot());
  for (;; co_await NextFrame()) {
    constexpr FP step = 1;  // degrees a frame
    TurnControl().SetRotate((TurnControl().GetCurrentAngle() + step) % 360);
    TurnControl().RotateDir();
    if (ActingTime() > 7.5_fp) co_return;  // with the warning
  }
}

// --- a burst

Routine AIBehavior_move15000602::Run() {
  EquipWeapon(weapon);
  TurnTo(Target());
  PlayState("Skill02");
  for (int shot = 0; shot < shotCount; ++shot) {
    co_await For(0.2_fp);
    while (!HasTurned()) co_await NextFrame();
    Fire();
  }
  co_await NextFrame();
}

// --- one shot

AIBehavior_move15000202::AIBehavior_move15000202(::Entity& entity, int weapon)
    : AIBehavior_routine(entity), weapon(weapon), attackTime(BulletLifetime(weapon)) {}

Routine AIBehavior_move15000202::Run() {
  EquipWeapon(weapon);
  for (Rotate(); !isRotateFinish; Rotate()) co_await NextFrame();
  OnTurned();
  co_await NextFrame();
  if (!Target()) co_return;
  Attack();
  while (!IsExpire(startAtkTime, attackTime)) co_await NextFrame();
}

void AIBehavior_move15000202::OnTurned() { AniMachine().ChangeState("Skill02"); }

void AIBehavior_move15000202::Attack() {
  ShootAimed();
  startAtkTime = Now();
}

// --- helpers

FP BulletLifetime(int bulletID) {
  if (const auto row = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(bulletID)) return FP(row->iAliveTime) / 1000;
  Diagnostic::Error("bullet {0} has no row", bulletID);
  return 0;
}

TSVector GetVerticalDir(TSVector vec) {
  if (vec.z == 0) return TSVector{0, vec.y, 1}.Normalized();  // neither of the two leads towards +x
  const FP z = Abs(vec.z);  // x / z would overflow for a way that leads almost along x
  return TSVector{z, vec.y * z, vec.z < 0 ? vec.x : -vec.x}.Normalized();
}
