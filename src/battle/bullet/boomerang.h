// Bullets that come back, and thrown weapons.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class ReturningBullet : public BulletBaseEntity {  // turns back to its owner after a distance
 public:
  virtual FP InitDis() const { return 5; }  // this distance
  void OnInitialize() override;
  void OnReturn() override { MoveReverse(); }
};
using BulletMoveReturn = ReturningBullet;  // old name

// The hand from which a weapon was thrown. It stays empty until the weapon is back, and all others that were thrown.
class ThrowersHand {
 public:
  void Throw(Entity* thrower, int bulletID);
  void TakeBack();  // a second call does nothing

 private:
  Weak<Entity> owner;  // may differ from the bullet's owner: an enemy throws the bullet back, and owns it from then on
  int bullet = 0;
};

class BoomerangBullet : public BulletBaseEntity {  // a thrown weapon that turns back to its owner
 public:
  void OnInitialize() override;
  void OnReboundWall(TSVector reflectDir) override;
  void Dispose() override;

 private:
  ThrowersHand hand;
};
using BulletBoomerang = BoomerangBullet;  // old name
