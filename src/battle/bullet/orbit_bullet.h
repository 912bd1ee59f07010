// Bullets that circle around another one, or around a place that moves on by itself.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class Bullet12001101 : public BulletBaseEntity {
 public:
  // Whoever makes it sets these. Without a parent it needs parentPos and parentDir.
  bool isParent = false;  // the one in the middle, which flies straight on
  TSVector originPos;     // from the middle
  TSVector parentPos, parentDir;
  void SetParentBullet(Ref<BulletBaseEntity> parent);

  bool HitWall() const override { return false; }
  void CallStart() override;
  void OnTick() override;
  void LetGo() override;

 private:
  Ref<BulletBaseEntity> parentBullet;
  FP angle;
  TSVector dir;
};
