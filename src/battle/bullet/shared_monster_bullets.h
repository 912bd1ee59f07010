// Bullets of the catalogue from which those of several monsters and bosses derive.
#pragma once

#include <array>
#include <map>
#include <string>

#include "battle/bullet/bombs.h"
#include "battle/bullet/lasers.h"
#include "battle/bullet/orbit_bullet.h"

// --- areas and riders

// Hurts whoever stays in it again and again, or gives him its debuff when it has no attack.
class Bullet1090101 : public BulletBaseEntity {
 public:
  void OnInitialize() override;
  void OnCustomCollisionStay(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;
  void TrigHurt(IAttackable& target, FP extraCritRate = 0, int extraHurt = 0) override;

 protected:
  void HurtTouched(IAttackable& target, const CustomTSCollision& col) override;

 private:
  FP m_AtkRate;                    // s between two hurts
  std::map<int, FP> m_AtkEntList;  // when each was hurt last
};

class BulletBlow : public BulletBaseEntity {  // a box that hurts whoever stands in it
 protected:
  virtual TSVector BodySize() const = 0;  // to its right, up and ahead
  virtual TSVector BodyCenter() const { return {}; }
  void OnBindPhysics(int id) override;
};

class Bullet11000601 : public BulletBlow {  // a blade that rides ahead of its owner, and ends with him
 public:
  virtual FP offset() const { return 1; }  // m
  virtual bool isFollowOwner() const { return true; }
  virtual bool isExistAfterDead() const { return false; }
  virtual bool TurnsWithOwner() const { return true; }
  void CallStart() override;
  void OnTick() override;

 protected:
  TSVector BodySize() const override { return {3.5_fp, 0.4_fp, 0.5_fp}; }
  void RideAhead();
};

class Bullet12000401 : public Bullet11000601 {
 public:
  FP offset() const override { return 2.75_fp; }
  void CallStart() override { BulletBaseEntity::CallStart(); }

 protected:
  TSVector BodySize() const override { return {2, 0.4_fp, 0.5_fp}; }
  void OnBindPhysics(int id) override;
};

class Bullet11001001 : public Bullet12000401 {  // hurts whoever stays in it, about once a second
 public:
  FP offset() const override { return 4.5_fp; }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void OnCustomCollisionStay(const CustomTSCollision& col) override;

 protected:
  TSVector BodySize() const override { return {1.5_fp, 1.5_fp, 8}; }
  FP triHurtTime, triHurtInterval = 1;  // s

 private:
  std::map<int, FP> hurtTimes;  // its own hurts: two areas over one target would take each other's for a stranger's
};

class Bullet15000102 : public Bullet11000601 {  // keeps the heading that it was made with
 public:
  FP offset() const override { return 1.4_fpf; }
  bool TurnsWithOwner() const override { return false; }
  void CallStart() override { BulletBaseEntity::CallStart(); }

 protected:
  TSVector BodySize() const override { return {2, 0.4_fp, 0.4_fp}; }
};

// A wall that walks. The heroes near it keep their place beside it, as far as the room has one for them.
class Bullet11002201 : public BulletBaseEntity {
 public:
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

// --- strikes

class Bullet12000301 : public BulletRangeBomb {  // strikes all around it at its start, not at its end
 public:
  FP Radius() const override;
  void CallStart() override;
  void TrigEffect() override {}
  void OnTick() override;
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void TrigEffectInStart();

 private:
  bool bTriggered = false;
};

class Bullet11000201 : public BulletRangeBomb {  // strikes its owner's target at its start, if that is near
 public:
  FP Radius() const override;
  void CallStart() override;
};

class Bullet15000302 : public Bullet11000201 {  // and nobody else
 public:
  void TrigEffect() override {}
};

// Strikes all heroes around it in its first frame, and has no body. Monsters are struck where it ends.
class Bullet12000101 : public BulletRangeBomb {
 public:
  FP Radius() const override;
  void CallStart() override;
  void OnTick() override;

 protected:
  void OnBindPhysics(int) override {}

 private:
  bool isTrig = false;
};

// --- flights

// Lobbed at its owner's target. It leaves a contact area where it lands.
class Bullet11002001 : public BulletBaseEntity {
 public:
  virtual FP m_ParabolaVertex() const { return 5; }  // m
  void FrameTick() override;                         // its row's life and distance begin to count when it has landed

 protected:
  void OnBindPhysics(int id) override;
  void Aim();
  virtual void OnLanded();
  void ComputerAB(TSVector2 point1, TSVector2 point2);
  FP ComputerY(FP x) const { return m_A * x * x + m_B * x; }

 private:
  void Land();
  TSVector2 m_StartPos, m_TargetPos;
  TSVector m_Dir;
  FP m_A, m_B;  // of the height over the way flown
  bool m_AllowMove = true;
  FP m_StopY = 0.2_fp, m_LiveTime;
};

// A quadratic curve over the ground, which is flown at height 1.
struct BezierCurve {
  std::array<TSVector2, 3> m_Points;
  BezierCurve() = default;
  // The middle lies aside of the way by as much. Who has no way to go bends off his own.
  BezierCurve(TSVector2 start, TSVector2 end, FP aside, TSVector forward);
  FP Length() const;  // of its two straight legs
  TSVector GetPointFromBezierCurve(FP t) const;
};

// Curves to its owner's target, and flies straight on from there.
class Bullet11002101 : public BulletBaseEntity {
 public:
  void OnInitialize() override;
  void FrameTick() override;
  void OnMove() override;
  void MoveReverse() override;

 private:
  BezierCurve curve;
  FP m_CurRang = 10, m_Timer, m_MaxMoveTime;
  TSVector m_MoveDir;
  bool m_MoveReverse = false;
};

class Bullet15000303 : public BulletBaseEntity {  // weaves around the heading that it was made with
 public:
  int rotPositive = 0;                           // 1, -1, or 0: it does not weave. Whoever makes it sets this
  virtual FP offsetAngle() const { return 70; }  // to either side
  virtual FP deltaAngle() const { return 3; }    // a frame
  void OnAwaked() override;
  void OnTick() override;
  void MoveReverse() override;

 private:
  void Rotate(FP angle);
  FP curAngle, targetAngle, midAngle, actualAngle;
  bool MoveCurve = true;
};

class Bullet13002401 : public BulletBaseEntity {  // a wide box that turns round where it is thrown back
 public:
  void MoveReverse() override;

 protected:
  void OnBindPhysics(int id) override;
};

// --- beams of bosses

// A beam that meets the ground at a chosen distance, with its effects there.
class BulletGroundBeam : public BulletLaser {
 public:
  bool enableToRotate() const override { return true; }
  int MaxReachWallCnt() const override { return 1; }
  int MaxSubBulletCnt() const override { return 1; }
  void OnDispose() override;
  void LetGo() override;

 protected:
  FP PitchTo(FP reach) const;  // degrees
  TSVector GroundPoint(FP yaw, FP length, FP lift) const;
  void Point(FP pitch, FP yaw);
  void PlaceEffects(TSVector end, FP beforeWall);  // there, or as far before the wall that stops the beam
  Ref<PureEffectEntity> CreateEffect(std::string path);
  Ref<PureEffectEntity> sparkEffect, markEffect;  // the mark stays a while longer
};

class Bullet15000201 : public BulletGroundBeam {  // runs from its owner to just behind his target
 public:
  TSVector offset() const override { return {0, 0, 1}; }
  FP LaunchHeight() const override { return 2.5_fp; }
  virtual void LoadEffect();
  void OnAwaked() override;
  void OnTick() override;

 private:
  FP startAngle = 60, deltaAngle, curAngle, targetAngle;  // pitches; the second a second
  TSVector endPos;
};

// Swings round in front of its owner, as far to either side, and meets the ground beyond his target.
class BulletSweepingBeam : public BulletGroundBeam {
 public:
  void OnAwaked() override;
  void OnTick() override;

 protected:
  struct Sweep {
    FP offsetAngle;  // degrees to either side
    FP beyond;       // the target
    FP beforeWall;   // where its effects stand
  };
  explicit BulletSweepingBeam(const Sweep& sweep) : sweep(sweep) {}

 private:
  const Sweep sweep;
  FP deltaAngle = 1, midAngle, targetAngle, angle, distance;  // yaws but for targetAngle; the first a second
};

// A bullet that is meant for heroes, though a hero may throw one back: it hurts heroes only, or a hero's enemies, and
// ends at every enemy. Walls stop it, whatever its row says.
class HeroBullet : public BulletBaseEntity {
 public:
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
};
