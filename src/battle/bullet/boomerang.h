// Bullets that come back.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class ReturningBullet : public BulletBaseEntity {  // turns back to its owner after a distance
 public:
  virtual FP InitDis() const { return 5; }  // this distance
  void OnInitialize() override;
  void OnDispose() override;
  void OnReturn() override;
};
using BulletMoveReturn = ReturningBullet;  // its name in the game

// A thrown weapon: the owner's hand is empty until it comes back.
class BoomerangBullet : public BulletBaseEntity {
 public:
  virtual FP InitDis() const { return 14; }         // it turns back after this distance
  virtual FP ReboundAfterDis() const { return 5; }  // or after this distance from a wall
  virtual bool SetHold() const { return true; }     // the thrower gets the weapon back when the bullet ends
  void MoveReturn();                                // gives the weapon back
  void OnInitialize() override;
  void OnReboundWall(TSVector reflectDir) override;
  void Dispose() override;

 private:
  Weak<Entity> thrower;  // gets the weapon back, even if an enemy has thrown the bullet back and owns it now
};
using BulletBoomerang = BoomerangBullet;  // its name in the game
