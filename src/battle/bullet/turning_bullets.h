// Bullets that turn while they fly, or become several. Those that come back to their owner are in boomerang.cpp, those
// that hop in hopping_bullet.cpp.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

class CurveGroup;

class BulletTracker : public BulletBaseEntity {  // turns to its owner's target, a quarter turn at a time
 public:
  virtual FP mChangeDirInterval() const { return 0.2_fpf; }
  virtual FP mStopTrackDistance() const { return 3; }
  void CallStart() override;
  void OnTick() override;

 protected:
  static FP QuarterTurn(FP from, FP to);  // toward a heading, by 90 degrees at most where both lie behind each other
  void Rotate(FP angle);
  FP launchTime, targetAngle;
  bool ableToTrack = false;
  Weak<Entity> target;
};

class BulletDivide : public BulletBaseEntity {  // asks its owner to split it
 public:
  virtual FP MaxCount() const { return 3; }
  virtual FP Divide() const { return 0.5_fpf; }  // s
  FP offsetAngle = 10;
  FP Count;  // its splits, and those of whom it came from
  void OnInitialize() override;
  void FrameTick() override;

 protected:
  virtual void Split();
  void AskForSplit();  // at its place, along its heading
  FP timmer = 0.5_fpf;
};

class BulletPellet : public BulletBaseEntity {  // a fan
 public:
  void CallAwake() override;
};

// Passes through an enemy, swings round, and makes for the next one. The enemy after the last ends it.
class BulletThroughTrace : public BulletBaseEntity {
 public:
  virtual FP TotalAngle() const { return 180; }  // of a swing
  virtual int MaxTraceTime() const { return 3; }
  virtual bool IsOpenInCurveAni() const { return true; }          // else it turns at once
  virtual bool IsIgnoreHasAttackTarget() const { return false; }  // prefers whom it has not chosen before
  void OnTick() override;
  void OnThroughEntity(Entity& entity, bool) override;
  void LetGo() override;

 private:
  void Reset();
  void ChooseTarget();
  bool InCurveState = false;
  FP CurveTotalTime = 2, CurvePastTime, AngleStart, AngleDest, RangeRadius;  // s, degrees
  int ThroughedTimes = 0;
  std::vector<Weak<Entity>> RecorderAttackEntities;
};

enum class MoveSeparateAngleType { RotateAverage = 1, DoubleAverage };  // round and round, or to both sides in turn

class BulletMoveSeparate : public BulletBaseEntity {  // makes bullets on its way, in windows of time
 public:
  virtual FP Interval() const { return 0.02_fp; }  // s between two. 0: all at once
  virtual FP DeltaAngle() const { return 30; }
  virtual bool DestroyOnCreateAllSubBullet() const { return false; }
  virtual MoveSeparateAngleType AngleType() const { return MoveSeparateAngleType::RotateAverage; }
  virtual FP IntervalDis() const { return 0; }         // from the end of a window to the next
  virtual FP EmitBulletNeedTime() const { return 0; }  // s that a window stays open
  bool IsEmitAllSubBulletAtSameTime() const { return Interval() <= 0; }
  void CallAwake() override;
  void FrameTick() override;

 private:
  void CreateSubBulletsByTime();
  void CreateOneSubBullet();
  void GenerateSubBullet(int index);
  int LimitSubBulletNum = -1, Index = 0;  // below 0: without end
  FP TimePast, m_nextTargetDis, m_emitBulletTimePast;
};

class BulletSeparateY : public BulletBaseEntity {  // becomes two where its way ends, or at a wall
 public:
  virtual FP Angle() const { return 45; }  // to either side
  void OnAwaked() override;
  void _OnOverDis() override { Separate(); }
  void OnReachWall(bool showDeadEff) override;

 private:
  void Separate();
  int SubBulletNum = 0;
  bool mSeparated = false;
};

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

class BulletJumpBase : public BulletBaseEntity {  // hops along its way, which no distance ends
 public:
  virtual int NUM_JUMP() const { return 2; }
  virtual FP MAX_Y() const { return 3; }  // by which the curve of a hop is multiplied
  virtual bool NeedReboundWall() const { return true; }
  void OverJump() { canJump = false; }
  void OnAwaked() override;
  void OnTick() override;
  void OnUpdateMove() override;
  void OverDis() override;
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;

 private:
  const CurveGroup* jumpCurve = nullptr;
  bool canJump = false;  // it is in the air
  int jumpCount = 0, reboundCount = 0;
  FP originY, jumpStartTime;
};

class BulletNTBaseEntity : public BulletBaseEntity {};
