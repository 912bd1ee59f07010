// Bullets that become several, or make others on their way.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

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

class BulletDivideAside : public BulletDivide {  // asks for a bullet on each side of it, and flies on
 public:
  void OnInitialize() override;
  void CallStart() override;

 protected:
  void Split() override;
};

class BulletPellet : public BulletBaseEntity {  // a fan
 public:
  void CallAwake() override;
};

enum class MoveSeparateAngleType { RotateAverage = 1, DoubleAverage };  // round and round, or to both sides in turn

class BulletMoveSeparate : public BulletBaseEntity {  // makes bullets on its way, in windows of time
 public:
  virtual FP Interval() const { return 0.02_fpf; }  // s between two. 0: all at once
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
