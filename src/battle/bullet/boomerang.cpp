#include "battle/bullet/boomerang.h"

#include <algorithm>
#include <utility>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/entity.h"

void ReturningBullet::OnInitialize() {
  MoveMgr().ReturnLeftDist = InitDis();
  MoveMgr().IsWaitingReturn = true;
}

void ReturningBullet::OnReturn() {
  TraceTargetList.clear();
  TraceTarget = nullptr;
  MoveReverse();
}

void ReturningBullet::OnDispose() {
  MoveMgr().IsWaitingReturn = false;
  BulletBaseEntity::OnDispose();
}

void BoomerangBullet::OnInitialize() {
  MoveMgr().ReturnLeftDist = InitDis();
  MoveMgr().IsWaitingReturn = true;
  thrower = EntityOwn;
  if (thrower) thrower->AddNeedReturnBullet(IDType);
}

void BoomerangBullet::OnReboundWall(TSVector reflectDir) {
  BulletBaseEntity::OnReboundWall(reflectDir);
  MoveMgr().IsWaitingReturn = false;
  MoveMgr().LeftReboundDist = ReboundAfterDis();
  MoveMgr().IsRebounding = true;
}

void BoomerangBullet::MoveReturn() {
  const Weak<Entity> owner = std::exchange(thrower, {});
  if (owner && SetHold()) owner->RemoveNeedReturnBullet(IDType);
}

void BoomerangBullet::Dispose() {
  MoveReturn();
  BulletBaseEntity::Dispose();
}

// --- the way back

void BulletMover::TraceOwner() {
  Entity* const owner = mBullet->EntityOwn.Get();
  mBullet->TraceTarget = owner;
  mBullet->TraceTargetList.clear();
  if (owner) mBullet->TraceTargetList.push_back(owner);
}

// Counts the way until the bullet turns back to its owner: LeftReboundDist after a bounce off a wall, or ReturnLeftDist
// from its start.
void BulletMover::TickReturn(FP flown) {
  if (IsRebounding && (LeftReboundDist -= flown) < 0) {
    IsRebounding = false;
    TraceOwner();
  }
  if (IsWaitingReturn && (ReturnLeftDist -= flown) < 0) {
    IsWaitingReturn = false;
    mBullet->TraceTarget = mBullet->EntityOwn.Get();
    mBullet->EndTarget = nullptr;
    hurtTargets.clear();
    mBullet->Return();
    TraceOwner();
  }
}

// --- the owner's hand is empty while a weapon that he has thrown flies

void Entity::AddNeedReturnBullet(int bulletID) {
  NeedReturnBulletList.push_back(bulletID);
  WeaponHolded = false;
}
void Entity::RemoveNeedReturnBullet(int bulletID) {
  const auto found = std::ranges::find(NeedReturnBulletList, bulletID);
  if (found != NeedReturnBulletList.end()) NeedReturnBulletList.erase(found);
  if (NeedReturnBulletList.empty()) WeaponHolded = true;
}
