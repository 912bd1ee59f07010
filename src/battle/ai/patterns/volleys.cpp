#include "battle/ai/patterns/volleys.h"

#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/entity/facing.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "core/log/diagnostic.h"

// --- volley

Routine FireVolley::Run() {
  if (volley.weapon != weaponInHand) EquipWeapon(volley.weapon);
  for (int i = 0; i < volley.bullets; ++i) {
    if (i > 0) co_await For(volley.secondsApart);
    const auto [offset, angle] = GetBulletOffsetByIndex(i);
    HoldBullet(Shoot(offset, angle));
  }
  co_await NextFrame();
  ReleaseBullets();
}

// --- several shots

Routine ShootSeveralTimes::Run() {
  const Weak<::Entity> target(Entity->AttackTarget());
  const auto follow = [this, target] {
    if (series.followTarget) TurnTo(target.Get());
  };
  if (series.weapon != weaponInHand) EquipWeapon(series.weapon);
  co_await TurnToTarget();
  for (int shot = 0; shot < series.shots; ++shot) {
    if (shot > 0) co_await For(series.secondsApart, follow);
    CreateBullet();
  }
  co_await NextFrame();  // part of the monster's timing
}

// --- a burst

Routine ShootQuickly::Run() {
  EquipWeapon(burst.weapon);
  TurnTo(Target());
  PlayState("Skill02");
  for (int shot = 0; shot < burst.shots; ++shot) {
    co_await For(0.2_fp);
    while (!IsTurnOver()) co_await NextFrame();
    Fire();
  }
  co_await NextFrame();  // part of the monster's timing
}

// --- one shot

FireAndWaitForBullet::FireAndWaitForBullet(::Entity& entity, int weapon)
    : MonsterRoutine(entity), weapon(weapon), bulletSeconds(BulletLifetime(weapon)) {}

Routine FireAndWaitForBullet::Run() {
  EquipWeapon(weapon);
  while (!TurnTowardsTarget()) co_await NextFrame();
  AniMachine().ChangeState("Skill02");
  co_await NextFrame();
  if (!Target()) co_return;
  ShootAimed();
  co_await For(bulletSeconds);
}

// --- helpers

FP BulletLifetime(int bulletID) {
  if (const auto row = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(bulletID)) return FP(row->iAliveTime) / 1000;
  Diagnostic::Error("bullet {0} has no row", bulletID);
  return 0;
}

TSVector DirectionAcross(TSVector way) {
  if (way.z == 0) return TSVector{0, way.y, 1}.Normalized();  // the way leads along x: both directions have x = 0
  // (1, y, -x / z) times |z|. Without the factor, x / z could be larger than any number.
  const FP z = Abs(way.z);
  return TSVector{z, way.y * z, way.z < 0 ? way.x : -way.x}.Normalized();
}
