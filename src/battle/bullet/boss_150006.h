// The bullets of boss 150006.
#pragma once

#include "battle/bullet/bullet_base_entity.h"
#include "battle/world/entity_classes.h"

void ListBullets150006(EntityClasses& classes);

// Hurts heroes only. It ends at whatever else it meets, like any other.
class HeroBullet : public BulletBaseEntity {
 public:
  void TrigHurt(IAttackable& target, FP extraCritRate = 0, int extraHurt = 0) override;
};

// One of a ring that forms around a place and then widens.
class Bullet15000605 : public HeroBullet {
 public:
  int Idx = -1;  // its place in the ring, 30 degrees each; whoever makes it sets this
  bool CanMove = false;

  void OnInitialize() override { liveTime = 20; }
  void OnMove() override {}
  void FrameTick() override;

 protected:
  void OnBindPhysics(int id) override;

 private:
  bool HasRotate = false;
  TSVector dir;
};
