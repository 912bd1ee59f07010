// The shots of a hero's guns: the animation says when one leaves, and it waits until the last one has cooled.
#include "battle/entity/player.h"
#include "battle/weapon/hero_weapon.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/timer_system.h"

void CWeaponComp::OnAttack(const std::string&, int, const EventArgs& args) {
  PushAttackBullet(args.empty() ? nullptr : args[0].Entity<WeaponData>());
}

void CWeaponComp::PushAttackBullet(WeaponData* weapon) {
  if (!weapon || weapon->WpType != WeaponType::Gun || weapon->IsLaserWeapon() || IsInHandMode()) return;
  const auto& hero = weapon->HeroWeapon;
  // Fires at once, past the queue. MP is paid only if the attack condition holds.
  if (weapon->IsIgnoreCD()) {
    if (hero && hero->AttackCondition() && CostMP(weapon)) hero->Attack();
    return;
  }
  const bool boomerang = weapon->GetRemoteAttackType() == WeaponRemoteAttackType::Boomerang;
  if (boomerang && !EntSelf->WeaponHolded) return;
  const FP leastCharge = weapon->GetCumulateAttackMinTime();
  if (weapon->IsCumulateWeapon() && leastCharge > 0 && EntSelf->LastCumulatedTime < leastCharge) return;
  if (hero && !hero->AttackCondition()) return;
  // The Ref keeps the weapon alive while the shot waits. MP is paid when its turn comes, and
  // without enough the shot is dropped.
  ShootFuncList.push_back([this, weapon = Ref<WeaponData>(weapon)] {
    if (!CostMP(weapon.Get())) return;
    if (weapon->HeroWeapon) weapon->HeroWeapon->Attack();
    weapon->LastShootTime = mTimerSys->AliveTime();
  });
}

// At most one shot leaves per call: with a cooldown of 0.5 and the last shot at 10, the next waits
// until 10.5.
void CWeaponComp::TickShootList(WeaponData& weapon) {
  const FP now = mTimerSys->AliveTime();
  if (ShootFuncList.empty() || now - weapon.LastShootTime < GetCD(&weapon)) return;
  // Taken out before it runs, so the shot itself may change the list.
  const auto shoot = ShootFuncList.front();
  ShootFuncList.erase(ShootFuncList.begin());
  // Set before the MP is checked, so even a dropped shot uses up a cooldown.
  weapon.LastShootTime = now;
  shoot();
}
