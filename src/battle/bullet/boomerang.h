// Bullets that come back.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class BulletMoveReturn : public BulletBaseEntity {  // turns round after a while
 public:
  virtual FP InitDis() const { return 5; }
  void OnInitialize() override;
  void OnDispose() override;
  void OnReturn() override;
};

class BulletBoomerang : public BulletBaseEntity {  // comes back to its owner, whose weapon it is
 public:
  virtual FP InitDis() const { return 14; }
  virtual FP ReboundAfterDis() const { return 5; }  // from a wall
  virtual bool SetHold() const { return true; }     // then he holds it again
  void MoveReturn();
  void OnInitialize() override;
  void OnReboundWall(TSVector reflectDir) override;
  void Dispose() override;

 private:
  Weak<Entity> thrower;  // who throws it back does not get the weapon
};
