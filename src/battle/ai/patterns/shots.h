// Shots, fans and rings that several monsters fire.
#pragma once

#include <array>
#include <functional>
#include <string>

#include "battle/ai/engine/pattern.h"
#include "battle/entity/entity.h"

// Turns to its target. Its shot comes 0.3 s after this has ended.
class AIBehvaior_Move110021 : public AIBehavior_told {
 public:
  AIBehvaior_Move110021(::Entity& entity, int weaponID) : AIBehavior_told(entity), m_WeaponID(weaponID) {}

 private:
  Routine Run() override;
  const int m_WeaponID;
};

// Shots one after the other. It aims anew before each.
class AIBehavior_move110021 : public AIBehavior_told {
 public:
  AIBehavior_move110021(::Entity& entity, int shots, FP wareTimeRate)
      : AIBehavior_told(entity), shots(shots), m_WareTimeRate(wareTimeRate) {}

 protected:
  Routine Run() override;
  bool GoesOn() override { return Target(); }
  virtual void CreateBullet() { Shoot({0, 1.6_fp, 1.4_fp}); }

 private:
  const int shots;
  const FP m_WareTimeRate;  // s between two at least
};

// One shot at once.
class AIBehavior_move110028 : public AIBehavior_move {
 public:
  AIBehavior_move110028(::Entity& entity, int weapon, TSVector offset = {})
      : AIBehavior_move(entity), weapon(weapon), offset(offset) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::SUCCESS; }

 private:
  const int weapon;
  const TSVector offset;
};

// Faces its target while it winds up, and fires one bullet. A flash follows ahead of it.
class AIBehavior_move110012 : public AIBehavior_told {
 public:
  AIBehavior_move110012(::Entity& entity, FP interval, int bulletid, FP atkAnimSpd, FP attackDis,
                        std::string effect_path = "Prefab/Monster/Bullet/Monster_110012");

 protected:
  Routine Run() override;
  virtual FP effPlayInterval() const { return 0.1_fp; }  // s from the shot to the flash
  virtual void CreateBullet() { Shoot(); }

 private:
  const FP attackInterval, attackAnimSpd, attackDistance;  // s; runs a second; units
  const int bulletID;
  Mark attackEff;
};

// Shows an attack for a second, for patterns that only make bullets.
class AIBehavior_move120010_Anim : public AIBehavior_told {
 public:
  using AIBehavior_told::AIBehavior_told;

 private:
  Routine Run() override;
};

// Draws a weapon, turns to its target, and fires all at once.
class AIBehavior_aimedShots : public AIBehavior_told {
 public:
  AIBehavior_aimedShots(::Entity& entity, int weapon) : AIBehavior_told(entity), weapon(weapon) {}

 protected:
  Routine Run() override;
  virtual void Fire() = 0;

 private:
  const int weapon;
};

// Four bullets that circle around a fifth.
class AIBehavior_move120011 : public AIBehavior_move {
 public:
  AIBehavior_move120011(::Entity& entity, FP size) : AIBehavior_move(entity), sizeOfSquare(size) {
    entity.playAttackWhenAniEnd = false;
  }

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::SUCCESS; }
  virtual void GenerateBullets();
  std::array<TSVector, 4> Corners() const;  // of the square around itself
  void SendOut(TSVector offset);            // a bullet that circles around nobody: its middle flies on by itself

  const FP sizeOfSquare;
};

// Turns, winds up, and fires three bullets side by side.
class AIBehavior_move12000801 : public AIBehavior_told {
 public:
  AIBehavior_move12000801(::Entity& entity, FP offsetangle, FP attackinterval, int weapon)
      : AIBehavior_told(entity), offsetAngle(offsetangle), attackInterval(attackinterval), weapon(weapon) {}

 private:
  Routine Run() override;
  const FP offsetAngle, attackInterval;  // degrees; s
  const int weapon;
};

// Turns, and fires a fan of the weapon in its hand.
class AIBehavior_move120029 : public AIBehavior_told {
 public:
  AIBehavior_move120029(::Entity& entity, int bulletCount) : AIBehavior_told(entity), m_BulletCount(bulletCount) {}

 protected:
  Routine Run() override;
  void FireFan();

  const int m_BulletCount;
};

// Leaves two bullets behind itself, and stays with them for a second.
class AIBehavior_move120025 : public AIBehavior_told {
 public:
  using AIBehavior_told::AIBehavior_told;

 private:
  Routine Run() override;
};

// A ring. playAni: what it shows meanwhile.
class AIBehavior_move14001002 : public AIBehavior_told {
 public:
  AIBehavior_move14001002(::Entity& entity, int bulletCount, int weaponId, std::function<void()> playAni)
      : AIBehavior_told(entity), m_BulletCount(bulletCount), mWeaponId(weaponId), m_PlayAni(std::move(playAni)) {}

 protected:
  Routine Run() override;
  void FireRing();

  const int m_BulletCount, mWeaponId;
  const std::function<void()> m_PlayAni;
};

// Fires a bullet that splits on its way, and makes those that it splits into, also after this has ended.
class AIBehvaior_move13001501 : public AIBehavior_move {
 public:
  AIBehvaior_move13001501(::Entity& entity, int weaponid, int maxBulletCount)
      : AIBehavior_move(entity), weaponID(weaponid), maxBulletCount(maxBulletCount) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  EntityEventHandles DicEntityEventNHandle() override;
  virtual TSVector bulletOffset() const { return TSVector::up; }  // in the world
  virtual Ref<BulletBaseEntity> ShootFirst();
  virtual void OnDivideBullet(const std::string& eventString, int nType, const EventArgs& args);

  const int weaponID, maxBulletCount;  // in all, of a run
  int bulletCount = 0;
  bool HasAtk = false;
  FP m_Timmer, m_DivideMaxTime = 1;  // s: since the last bullet was made, and how long it waits for the next
};

// Sends out a formation of bullets.
class AIBehavior_move130020 : public AIBehavior_move {
 public:
  AIBehavior_move130020(::Entity& entity, int weaponid) : AIBehavior_move(entity), weaponID(weaponid) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::SUCCESS; }

 private:
  const int weaponID;
};
