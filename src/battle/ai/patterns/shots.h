// Shots, fans and rings that several monsters fire.
#pragma once

#include <array>
#include <functional>

#include "battle/ai/engine/entity_behavior.h"
#include "battle/entity/entity.h"

// Turns to its target. Its shot comes 0.3 s after this has ended.
class AIBehvaior_Move110021 : public AIBehavior_move {
 public:
  AIBehvaior_Move110021(::Entity& entity, int weaponID) : AIBehavior_move(entity), m_WeaponID(weaponID) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const int m_WeaponID;
};

// Shows an attack for a second, for patterns that only make bullets.
class AIBehavior_move120010_Anim : public AIBehavior_move {
 public:
  using AIBehavior_move::AIBehavior_move;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP) override {
    return IsExpire(startRotateTime, 1) ? EAIBehaviorState::SUCCESS : EAIBehaviorState::RUNNING;
  }
};

// Four bullets that circle around a fifth.
class AIBehavior_move120011 : public AIBehavior_move {
 public:
  AIBehavior_move120011(::Entity& entity, FP size, FP) : AIBehavior_move(entity), sizeOfSquare(size) {
    entity.playAttackWhenAniEnd = false;
  }

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::SUCCESS; }
  virtual void GenerateBullets();
  std::array<TSVector, 4> Corners() const;  // of the square around itself

  const FP sizeOfSquare;
};

// Turns, winds up, and fires three bullets side by side.
class AIBehavior_move12000801 : public AIBehavior_move {
 public:
  AIBehavior_move12000801(::Entity& entity, FP offsetangle, FP attackinterval, int weapon = 12000801)
      : AIBehavior_move(entity), offsetAngle(offsetangle), attackInterval(attackinterval), weapon(weapon) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  const FP offsetAngle, attackInterval;  // degrees; s
  const int weapon;
  FP startTime;  // when it had turned
};

// A ring. playAni: what it shows meanwhile.
class AIBehavior_move14001002 : public AIBehavior_move {
 public:
  AIBehavior_move14001002(::Entity& entity, int bulletCount, int weaponId, std::function<void()> playAni)
      : AIBehavior_move(entity), m_BulletCount(bulletCount), mWeaponId(weaponId), m_PlayAni(std::move(playAni)) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void FireRing();

  const int m_BulletCount, mWeaponId;
  const std::function<void()> m_PlayAni;
  FP m_Timmer;  // s
};

// Eight shots, none quite straight.
class AIBehavior_move14001003 : public AIBehavior_move {
 public:
  using AIBehavior_move::AIBehavior_move;

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  int bulletCount = 0;
  FP atkTime;  // of the next one
};
