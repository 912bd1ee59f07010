// The bullets of boss 150006.
#pragma once

#include "battle/bullet/bullet_base_entity.h"
#include "battle/world/entity_classes.h"

void ListBullets150006(EntityClasses& classes);

// Hurts heroes only, and ends at every enemy. Walls stop it, whatever its row says.
class HeroBullet : public BulletBaseEntity {
 public:
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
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
