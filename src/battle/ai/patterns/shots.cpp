/*
 * Makes monsters shoot: single bullets, fans, rings, circling squares and bullets that split. A
 * pattern equips a weapon first, since the shots that follow use it, and most often turns to the
 * target and plays the attack clip before it fires. Some fire at once in Initialize(), others wait
 * in a routine, and a few leave the shot or its flash to a callback that comes after the run. The
 * splitting bullets work by events instead: each split calls back into the pattern, which makes
 * the next bullet and starts its timer again.
 */
#include "battle/ai/patterns/shots.h"

#include "battle/bullet/formations.h"
#include "battle/bullet/orbit_bullet.h"
#include "battle/bullet/splitting_bullets.h"
#include "battle/entity/animator.h"
#include "battle/world/physics_objects.h"

using enum EAIBehaviorState;

Routine TurnAndShootLater::Run() {
  TurnTo(Entity->AttackTarget());
  while (!IsTurnOver()) co_await NextFrame();
  PlayAttackAnimation();
  // The run is over by the time this is called. The weapon is equipped only here, so it does not
  // matter what was equipped in between.
  LaterIfAlive(0.3_fp, [this] {
    EquipWeapon(weapon);
    Shoot({0, 1.1_fp, 0});
  });
}

Routine TurnBeforeEachShot::Run() {
  if (!CanContinue()) co_return;
  TurnToIfStanding(Target());
  PlayAttackAnimation();
  for (int shot = 0; shot < shots; ++shot) {
    // Taken before the turn, so the turn counts as part of the pause: with 0.5 s between shots and
    // a turn of 0.2 s, it waits 0.3 s more. After a longer turn, it shoots at once. The first shot
    // waits as well.
    const FP shotTime = ActingTime() + secondsApart;
    if (shot > 0) co_await NextFrame();
    co_await TurnToTarget();
    while (ActingTime() < shotTime) co_await NextFrame();
    CreateBullet();
  }
  co_await NextFrame();  // part of the monster's timing
}

void ShootWithoutTurning::Initialize() {
  MonsterPattern::Initialize();
  EquipWeapon(shot.weapon);
  Shoot({0, 0, shot.ahead});
}

WindUpThenStrike::WindUpThenStrike(::Entity& entity, WindUpStrike strike)
    : MonsterRoutine(entity), strike(strike), flash(entity, "Prefab/Monster/Bullet/Monster_110012") {
  entity.playAttackWhenAniEnd = false;  // the end of an attack's clip fires nothing: this pattern makes the bullet
}

Routine WindUpThenStrike::Run() {
  EquipWeapon(strike.weapon);
  PlayAttackAnimation({.windUpSpeed = strike.clipsPerSecond, .endSpeed = strike.clipsPerSecond});
  // Looks up the target again at each call, so the monster follows a target that moves or changes.
  co_await For(strike.windUpSeconds, [this] { TurnTo(Entity->AttackTarget()); });
  Shoot();
  LaterIfAlive(0.1_fp, [this] {
    // Read when the flash appears, not at the shot, so the flash is in front of where the monster
    // stands by then.
    const CustomTSTransform& at = *Entity->transform;
    flash.ShowForMs(800, at.Position() + at.Forward() * strike.flashAhead, at.GetRotation());
  });
}

Routine ShowAttackOnly::Run() {
  PlayAttackAnimation();
  co_await For(1);
}

Routine TurnThenFire::Run() {
  EquipWeapon(weapon);
  co_await TurnToTarget();
  Fire();
}

// --- figures

std::array<TSVector, 4> ShootCirclingSquare::Corners() const {
  const FP half = sizeOfSquare / 2;
  // Clockwise from the front left, seen from above. A size of 2 gives corners 1 m from the middle
  // along each axis.
  return {{{-half, 0, half}, {half, 0, half}, {half, 0, -half}, {-half, 0, -half}}};
}

void ShootCirclingSquare::ShootCircling(TSVector offset) {
  const auto made = Shoot();
  auto* const bullet = dynamic_cast<OrbitingBullet*>(made.Get());
  // A bullet of another kind flies on as it was shot.
  if (!bullet) return;
  const FP angle = Entity->transform->GetAngle();
  bullet->originPos = offset;
  // A copy of the place: this bullet has no parent to follow, unlike those of GenerateBullets().
  bullet->parentPos = Entity->Position();
  bullet->parentDir = {Sin(angle), 0, Cos(angle)};
  bullet->SetPosition(Entity->Position() + offset);
}

void ShootCirclingSquare::Initialize() {
  MonsterPattern::Initialize();
  GenerateBullets();
}

void ShootCirclingSquare::GenerateBullets() {
  constexpr int circlingBullet = 12001101;
  EquipWeapon(circlingBullet);
  // The middle has to exist before the corners, which are attached to it.
  const auto parent = Shoot();
  if (auto* const middle = dynamic_cast<OrbitingBullet*>(parent.Get())) middle->isParent = true;
  for (const TSVector corner : Corners()) {
    const auto made = Shoot();
    auto* const child = dynamic_cast<OrbitingBullet*>(made.Get());
    if (!child) continue;
    child->SetParentBullet(parent);
    child->originPos = corner;
  }
  PlayAttackAnimation();
}

Routine FireThreeWayFan::Run() {
  EquipWeapon(fan.weapon);
  while (!TurnTowardsTarget()) co_await NextFrame();
  PlayAttackAnimation();
  co_await For(fan.windUpSeconds);
  // With 30 degrees apart: -30, 0 and 30. All three start at the same point, a metre ahead.
  for (int i = -1; i <= 1; ++i) Shoot({0, 0, 1}, fan.degreesApart * i);
}

Routine FireFanAtTarget::Run() {
  TurnTo(Entity->AttackTarget());
  // The clip already plays during the turn, so a long turn delays only the bullets.
  PlayAttackAnimation();
  while (!IsTurnOver()) co_await NextFrame();
  FireFan();
}

void FireFanAtTarget::FireFan() {
  constexpr int degreesApart = 15;
  // Each bullet starts a metre away in its own direction and a metre up: angle 0 gives (0, 1, 1).
  const auto fire = [this](int angle) { Shoot({Sin(angle), 1, Cos(angle)}, angle); };
  // 5 bullets give half 2 and the angles -30 to 30. 4 bullets also give half 2, but the angles 7,
  // -7, 22 and -22.
  const int half = bullets / 2;
  const bool hasMiddle = bullets % 2 != 0;
  if (hasMiddle) {
    for (int i = -half; i <= half; ++i) fire(i * degreesApart);  // from left to right
    return;
  }
  // From the middle outward.
  for (int i = 0; i < half; ++i) {
    const int angle = i * degreesApart + degreesApart / 2;  // 7, 22, ...: whole degrees
    fire(angle);
    fire(-angle);
  }
}

Routine FireBeamAndBurnFloor::Run() {
  constexpr int beam = 12002501, hotLine = 12002502;
  EquipWeapon(beam);
  Shoot({0, 0, -0.5_fp});
  EquipWeapon(hotLine);
  Shoot({0, 0.5_fp, -0.5_fp});
  co_await For(1);
}

Routine TurnAndFireRing::Run() {
  TurnTo(Entity->AttackTarget());
  EquipWeapon(weapon);
  if (showClip) showClip();
  // Fires after half a second or when the turn is over, whichever comes later.
  co_await ForActingTime(0.5_fp);
  while (!IsTurnOver()) co_await NextFrame();
  FireRing();
}

void TurnAndFireRing::FireRing() {
  constexpr TSVector offset{0, 1, 1};  // of the first bullet: a metre up and ahead
  for (int i = 0; i < bullets; ++i) {
    // Multiplies before it divides, so the rounding does not add up: of 7 bullets, the last is at
    // 2160 / 7 = 308 degrees, where 6 steps of 51 would give 306.
    const int angle = i * 360 / bullets;
    Shoot(Rotation::Euler(0, angle, 0) * offset, angle);
  }
}

// --- splitting bullets

AIBehavior_entity::EntityEventHandles FireBulletThatSplits::DicEntityEventNHandle() {
  // The stun that the base class listens to would only stop a walk, and this pattern has none.
  return {{EntityEvent::DivideBullet, {this, &FireBulletThatSplits::OnDivideBullet}}};
}

void FireBulletThatSplits::Initialize() {
  MonsterPattern::Initialize();
  TurnTo(Entity->AttackTarget());
  EquipWeapon(weapon);
  // The node can run more than once, so the counters start again.
  hasFired = false;
  secondsWithoutSplit = 0;
  bulletCount = 0;
  PlayAttackAnimation();
}

EAIBehaviorState FireBulletThatSplits::FrameTick(FP deltaTime) {
  secondsWithoutSplit += deltaTime;
  // Tested before the shot, so the turn has to fit into this time too. Once splits stop coming,
  // this is also how the pattern ends.
  if (secondsWithoutSplit > maxSecondsWithoutSplit) return SUCCESS;
  if (hasFired || !IsTurnOver()) return RUNNING;
  PlayAttackAnimation();  // from its beginning again
  const auto bullet = ShootFirst();
  if (const auto* const first = dynamic_cast<const DividingBullet*>(bullet.Get())) {
    // The limit follows the bullet: if Divide() gives 1, it is 1.5 s. A bullet of another kind
    // leaves it as it was.
    maxSecondsWithoutSplit = first->Divide() + 0.5_fp;
  }
  hasFired = true;
  ++bulletCount;
  return RUNNING;
}

Ref<BulletBaseEntity> FireBulletThatSplits::ShootFirst() {
  return ShootFrom(Entity->Position() + bulletOffset(), Entity->transform->GetRotation());
}

// args: position and rotation of the new bullet, and how often the old one has split before.
void FireBulletThatSplits::OnDivideBullet(const std::string&, int, const EventArgs& args) {
  // At the limit, a split makes no new bullet and does not reset the timer, so the pattern runs
  // out soon after.
  if (bulletCount >= maxBulletCount || Entity->IsRemoved()) return;
  const auto position = args[0].As<TSVector>();
  const auto rotation = args[1].As<Rotation>();
  const auto splitsBefore = args[2].As<FP>();
  const auto bullet = ShootFrom(position, rotation);
  // The new bullet carries the count on: the children of a bullet that has not split before get 1.
  if (auto* const child = dynamic_cast<DividingBullet*>(bullet.Get())) child->Count = splitsBefore + 1;
  secondsWithoutSplit = 0;
  ++bulletCount;
}

void FireFormation::Initialize() {
  MonsterPattern::Initialize();
  const CustomTSTransform& at = *Entity->transform;
  // The weapon is passed on directly, so this pattern does not equip it. The formation starts 2 m
  // ahead.
  FormationBullet::CreatePolygonFormBullets(*Entity, weapon, at.Position() + at.Forward() * 2, at.GetRotation());
}
