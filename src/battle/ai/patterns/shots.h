// Patterns in which a monster shoots: single shots, fans, rings and other figures.
#pragma once

#include <array>
#include <functional>
#include <string>

#include "battle/ai/engine/pattern.h"
#include "battle/entity/entity.h"

// Turns to its target, and shoots once. The shot comes 0.3 s after the run has ended.
class TurnAndShootLater : public MonsterRoutine {
 public:
  TurnAndShootLater(::Entity& entity, int weapon) : MonsterRoutine(entity), weapon(weapon) {}

 private:
  Routine Run() override;
  const int weapon;
};
using AIBehvaior_Move110021 = TurnAndShootLater;  // old name

// Shoots several times, and turns to its target before each shot.
class TurnBeforeEachShot : public MonsterRoutine {
 public:
  TurnBeforeEachShot(::Entity& entity, int shots, FP secondsApart)
      : MonsterRoutine(entity), shots(shots), secondsApart(secondsApart) {}

 protected:
  Routine Run() override;
  bool CanContinue() override { return Target(); }
  virtual void CreateBullet() { Shoot({0, 1.6_fp, 1.4_fp}); }

 private:
  const int shots;
  const FP secondsApart;  // at least: a turn may take longer
};
using AIBehavior_move110021 = TurnBeforeEachShot;  // old name

struct SingleShot {
  int weapon;
  FP ahead = 0;  // m from the monster to where the bullet begins
};
// Shoots once, without turning.
class ShootWithoutTurning : public MonsterPattern {
 public:
  ShootWithoutTurning(::Entity& entity, SingleShot shot) : MonsterPattern(entity), shot(shot) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::SUCCESS; }

 private:
  const SingleShot shot;
};
using AIBehavior_move110028 = ShootWithoutTurning;  // old name

struct WindUpStrike {
  int weapon;
  FP windUpSeconds;   // from the start to the bullet
  FP clipsPerSecond;  // speed of the attack's clip
  FP flashAhead;      // m from the monster to the flash
};
// Winds up while it faces its target, and then fires one bullet. A flash in front of the monster follows.
class WindUpThenStrike : public MonsterRoutine {
 public:
  WindUpThenStrike(::Entity& entity, WindUpStrike strike);

 private:
  Routine Run() override;
  const WindUpStrike strike;
  ReusableEffect flash;
};
using AIBehavior_move110012 = WindUpThenStrike;  // old name

// Only shows an attack, for a second. Trees use it before patterns that make bullets without a clip.
class ShowAttackOnly : public MonsterRoutine {
 public:
  using MonsterRoutine::MonsterRoutine;

 private:
  Routine Run() override;
};
using AIBehavior_move120010_Anim = ShowAttackOnly;  // old name

// The base of patterns that take a weapon, turn to their target, and fire.
class TurnThenFire : public MonsterRoutine {
 public:
  TurnThenFire(::Entity& entity, int weapon) : MonsterRoutine(entity), weapon(weapon) {}

 protected:
  Routine Run() override;
  virtual void Fire() = 0;

 private:
  const int weapon;
};

// Fires a bullet with four others that circle around it. They begin at the corners of a square.
class ShootCirclingSquare : public MonsterPattern {
 public:
  ShootCirclingSquare(::Entity& entity, FP sizeOfSquare) : MonsterPattern(entity), sizeOfSquare(sizeOfSquare) {
    entity.playAttackWhenAniEnd = false;  // the end of an attack's clip fires nothing: this pattern makes the bullets
  }

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::SUCCESS; }
  virtual void GenerateBullets();
  std::array<TSVector, 4> Corners() const;  // of the square, from its middle
  // For subclasses: fires a bullet that circles around a moving point, without a bullet in the middle. offset: from the
  // monster.
  void ShootCircling(TSVector offset);

 private:
  const FP sizeOfSquare;  // length of a side
};
using AIBehavior_move120011 = ShootCirclingSquare;  // old name

struct ThreeWayFan {
  int weapon;
  int degreesApart;
  FP windUpSeconds;  // from the turn to the shots
};
// Turns to its target, winds up, and fires a fan of three bullets.
class FireThreeWayFan : public MonsterRoutine {
 public:
  FireThreeWayFan(::Entity& entity, ThreeWayFan fan) : MonsterRoutine(entity), fan(fan) {}

 private:
  Routine Run() override;
  const ThreeWayFan fan;
};
using AIBehavior_move12000801 = FireThreeWayFan;  // old name

// Turns to its target, and fires a fan with the weapon in its hand.
class FireFanAtTarget : public MonsterRoutine {
 public:
  FireFanAtTarget(::Entity& entity, int bullets) : MonsterRoutine(entity), bullets(bullets) {}

 protected:
  Routine Run() override;
  void FireFan();  // with 15 degrees between two bullets

 private:
  const int bullets;
};
using AIBehavior_move120029 = FireFanAtTarget;  // old name

// Fires a beam that runs ahead over the floor and leaves a hot line, and stands there for a second.
class FireBeamAndBurnFloor : public MonsterRoutine {
 public:
  using MonsterRoutine::MonsterRoutine;

 private:
  Routine Run() override;
};
using AIBehavior_move120025 = FireBeamAndBurnFloor;  // old name

struct BulletRing {
  int weapon;
  int bullets;
  std::function<void()> showClip = {};  // called before the shots. Empty: no clip
};
// Turns to its target, and fires a ring of bullets.
class TurnAndFireRing : public MonsterRoutine {
 public:
  TurnAndFireRing(::Entity& entity, BulletRing ring)
      : MonsterRoutine(entity), weapon(ring.weapon), bullets(ring.bullets), showClip(std::move(ring.showClip)) {}

 protected:
  Routine Run() override;
  void FireRing();

 private:
  const int weapon, bullets;
  const std::function<void()> showClip;
};
using AIBehavior_move14001002 = TurnAndFireRing;  // old name

struct SplittingBullet {
  int weapon;
  int maxBullets;  // in all, with the first one. Then no more bullets come from a split
};
// Fires a bullet that splits on its way, as the new bullets do, too. A bullet that splits raises an event on the
// monster, and this pattern makes the new bullet, even if its run has ended.
class FireBulletThatSplits : public MonsterPattern {
 public:
  FireBulletThatSplits(::Entity& entity, SplittingBullet bullet)
      : MonsterPattern(entity), weapon(bullet.weapon), maxBulletCount(bullet.maxBullets) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  EntityEventHandles DicEntityEventNHandle() override;
  virtual TSVector bulletOffset() const { return TSVector::up; }  // from the monster, along the axes of the world
  virtual Ref<BulletBaseEntity> ShootFirst();

  const int weapon, maxBulletCount;
  int bulletCount = 0;            // of this run so far
  bool hasFired = false;          // the first bullet
  FP secondsWithoutSplit;         // since the run began, or since the last split
  FP maxSecondsWithoutSplit = 1;  // then the run ends

 private:
  void OnDivideBullet(const std::string& eventString, int nType, const EventArgs& args);
};
using AIBehvaior_move13001501 = FireBulletThatSplits;  // old name

// Fires the bullets of a weapon as a formation: a polygon that flies as a whole.
class FireFormation : public MonsterPattern {
 public:
  FireFormation(::Entity& entity, int weapon) : MonsterPattern(entity), weapon(weapon) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP) override { return EAIBehaviorState::SUCCESS; }

 private:
  const int weapon;
};
using AIBehavior_move130020 = FireFormation;  // old name
