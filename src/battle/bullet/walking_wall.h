// A wall that walks. The heroes near it keep their place beside it, as far as the room has one for them.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class Bullet11002201 : public BulletBaseEntity {
 public:
  Bullet11002201() { PassesShields = true; }
  void OnInitialize() override;
  void FrameTick() override;
  void OnMove() override {}

 protected:
  void OnBindPhysics(int id) override;

 private:
  FP m_Distance = 2;
  TSVector offset;  // from the wall to the first it caught: all are held there
  bool startPush = false;
};
