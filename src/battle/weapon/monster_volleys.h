// The patterns in which bullets leave monsters and traps. Offsets are metres to the right, up and forward of the owner.
// Angles are degrees to the right of the owner's heading.
#pragma once

#include "battle/forward.h"
#include "platform/fixed.h"

class MonsterVolleys {
 public:
  explicit MonsterVolleys(MonsterWeapon& weapon) : mWp(&weapon) {}

  // A volley: the owner's attributes say how many bullets each of the next three functions makes.
  void CreateBullets();
  void BatchCreateBullets(int64_t count, FP angle);  // side by side, all in one direction
  void CreateSideBullets(int64_t count);             // a fan of so many to the left, and another to the right
  void CreateLRBullets(int64_t count);               // a row of so many to the left, and another to the right
  FP GetRectifiedAngle(FP spread) const;             // narrows the spread by the owner's accuracy

  // A single bullet. The first function makes it fly exactly along the angle. The second one adds a random spread, and
  // gives it the weapon's target.
  Ref<BulletBaseEntity> CreateBulletOne(TSVector offset = {}, FP angle = 0);
  Ref<BulletBaseEntity> CreateBulletOneInternal(TSVector offset = {}, FP angle = 0);
  Ref<BulletBaseEntity> CreateBulletOneToWorldTs(TSVector pos, Rotation rot);  // by place and rotation in the world

 private:
  FP DrawSpread() const;                                // a random angle within the spread of the weapon's row
  void SetAttackData(BulletBaseEntity& bullet) const;   // the bullet hurts as the owner's attributes are now
  void Aim(const Ref<BulletBaseEntity>& bullet) const;  // gives the bullet the weapon's target
  MonsterWeapon* const mWp;                             // owns this
};
using CWeaponBulletCreater = MonsterVolleys;  // old name
