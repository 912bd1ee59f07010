// The patterns in which bullets leave monsters and traps. Offsets are metres to the right, up and forward of the owner.
// Angles are degrees to the right of the owner's heading.
#pragma once

#include "battle/forward.h"
#include "platform/fixed.h"

class CWeaponBulletCreater {
 public:
  explicit CWeaponBulletCreater(WpObj_Base& weapon) : mWp(&weapon) {}

  void CreateBullets();                                   // a volley: all of the next three, by the owner's attributes
  void BatchCreateBullets(int64_t count, FP rotaoffset);  // side by side, all in one direction
  void CreateSideBullets(int64_t count);                  // a fan of so many to the left, and one to the right
  void CreateLRBullets(int64_t count);                    // a row of so many to the left, and one to the right
  FP GetRectifiedAngle(FP angleOffset) const;             // a spread, narrowed by the owner's accuracy

  Ref<BulletBaseEntity> CreateBulletOne(TSVector offsetpos = {}, FP rota = 0);          // without spread and target
  Ref<BulletBaseEntity> CreateBulletOneInternal(TSVector offsetpos = {}, FP rota = 0);  // with both
  Ref<BulletBaseEntity> CreateBulletOneToWorldTs(TSVector pos, Rotation rot);           // from anywhere

 private:
  FP DrawSpread() const;                               // a random angle within the spread of the weapon's row
  void SetAttackData(BulletBaseEntity& bullet) const;  // the bullet hurts as the owner's attributes are now
  void Aim(const Ref<BulletBaseEntity>& bullet) const;
  WpObj_Base* const mWp;  // owns this
};
