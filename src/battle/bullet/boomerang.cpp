/*
 * Counts down a bullet's way out, then gives it its owner as the target to fly to. The bullet
 * classes start the count with TurnBackAfter(), and TickReturn() ends it once. A thrown weapon is
 * also entered in its thrower's list until Dispose(), which is how the thrower's hand stays empty.
 */
#include "battle/bullet/boomerang.h"

#include <algorithm>
#include <utility>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/entity.h"

void ReturningBullet::OnInitialize() { MoveMgr().TurnBackAfter(InitDis(), BulletMover::WayOut::FromOwner); }

void BoomerangBullet::OnInitialize() {
  constexpr int range = 14;
  MoveMgr().TurnBackAfter(range, BulletMover::WayOut::FromOwner);
  hand.Throw(EntityOwn.Get(), IDType);
}

void BoomerangBullet::OnReboundWall(TSVector reflectDir) {
  BulletBaseEntity::OnReboundWall(reflectDir);
  constexpr int range = 5;
  // Replaces whatever was left of the first count. After a way from a wall, the targets already
  // hurt aren't forgotten.
  MoveMgr().TurnBackAfter(range, BulletMover::WayOut::FromWall);
}

void BoomerangBullet::Dispose() {
  hand.TakeBack();
  BulletBaseEntity::Dispose();
}

// --- the way back

void BulletMover::TurnBackAfter(FP distance, WayOut way) {
  wayOut = way;
  wayOutLeft = distance;
}

void BulletMover::TickReturn(FP step) {
  if (wayOut == WayOut::None) return;
  wayOutLeft -= step;
  // At exactly 0 it still flies on: with steps of 0.5 m, a way of 5 m ends in the 11th frame.
  if (wayOutLeft >= 0) return;
  const WayOut ended = std::exchange(wayOut, WayOut::None);
  if (ended == WayOut::FromOwner) {  // it can hurt the same targets again on its way back
    mBullet->EndTarget = nullptr;
    hurtTargets.clear();
    mBullet->OnReturn();
  }
  Entity* const owner = mBullet->EntityOwn.Get();
  mBullet->TraceTarget = owner;
  mBullet->TraceTargetList.clear();
  if (owner) mBullet->TraceTargetList.push_back(owner);
}

// --- the thrower's hand

void ThrowersHand::Throw(Entity* thrower, int bulletID) {
  owner = thrower;
  bullet = bulletID;
  if (owner) owner->AddNeedReturnBullet(bullet);
}

void ThrowersHand::TakeBack() {
  const Weak<Entity> thrower = std::exchange(owner, {});
  if (thrower) thrower->RemoveNeedReturnBullet(bullet);
}

void Entity::AddNeedReturnBullet(int bulletID) {
  NeedReturnBulletList.push_back(bulletID);
  WeaponHolded = false;
}
void Entity::RemoveNeedReturnBullet(int bulletID) {
  // Takes out one entry per call: with two weapons of id 7 in the air, the first return leaves
  // {7}, and WeaponHolded stays false.
  const auto found = std::ranges::find(NeedReturnBulletList, bulletID);
  if (found != NeedReturnBulletList.end()) NeedReturnBulletList.erase(found);
  if (NeedReturnBulletList.empty()) WeaponHolded = true;
}
