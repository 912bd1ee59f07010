// The patterns in which bullets leave monsters and traps: rows, fans and single ones, each with its spread. Offsets go
// right, up and forward of the owner, angles turn from where he faces.
#pragma once

#include "battle/forward.h"
#include "platform/fixed.h"

class CWeaponBulletCreater {
 public:
  explicit CWeaponBulletCreater(WpObj_Base& weapon) : mWp(&weapon) {}

  void CreateBullets();  // a volley, as wide as his bullet attributes make it
  void BatchCreateBullets(int64_t count, FP rotaoffset);
  void CreateSideBullets(int64_t count);
  void CreateLRBullets(int64_t count);
  FP GetRectifiedAngle(FP angleOffset) const;
  Ref<BulletBaseEntity> CreateBulletOne(TSVector offsetpos = {}, FP rota = 0);
  Ref<BulletBaseEntity> CreateBulletOneInternal(TSVector offsetpos = {}, FP rota = 0);  // spread and aimed
  Ref<BulletBaseEntity> CreateBulletOneToWorldTs(TSVector pos, Rotation rot);

 private:
  FP DrawSpread() const;
  void Arm(BulletBaseEntity& bullet) const;
  void Aim(const Ref<BulletBaseEntity>& bullet) const;
  WpObj_Base* const mWp;  // owns this
};
