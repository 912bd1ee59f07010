// Bullets that split, or make other bullets on their way.
#pragma once

#include "battle/bullet/bullet_base_entity.h"

// Splits again and again: its owner hears the event DivideBullet and makes a second bullet. This bullet flies on.
class DividingBullet : public BulletBaseEntity {
 public:
  virtual FP MaxCount() const { return 3; }      // splits
  virtual FP Divide() const { return 0.5_fpf; }  // s between two splits
  FP offsetAngle = 10;                           // degrees from the old heading to each of the two new ones
  FP Count;                                      // splits so far, also those of the bullet that it came from
  void OnInitialize() override;
  void FrameTick() override;

 protected:
  virtual void Split();
  void RequestSplit();  // for a bullet at this place, with the present heading
  FP timmer = 0.5_fpf;  // when it splits next
};
using BulletDivide = DividingBullet;  // its name in the game

class SidewaysDividingBullet : public DividingBullet {  // makes a bullet to each side, and flies straight on
 public:
  void OnInitialize() override;
  void CallStart() override;

 protected:
  void Split() override;
};
using BulletDivideAside = SidewaysDividingBullet;  // its name in the game

class FanAtStartBullet : public BulletBaseEntity {  // makes a fan of bullets at its start
 public:
  void CallAwake() override;
};
using BulletPellet = FanAtStartBullet;  // its name in the game

// Where the bullets of a BulletEmitter go.
enum class MoveSeparateAngleType {
  RotateAverage = 1,  // each one DeltaAngle() further round
  DoubleAverage       // to the left and to the right in turn
};

// Makes bullets on its way: for EmitBulletNeedTime(), then not until it has flown IntervalDis(), and so on.
class BulletEmitter : public BulletBaseEntity {
 public:
  virtual FP Interval() const { return 0.02_fpf; }                    // s between two bullets; 0: all of them at once
  virtual FP DeltaAngle() const { return 30; }                        // degrees from one bullet to the next
  virtual bool DestroyOnCreateAllSubBullet() const { return false; }  // it ends when it has made all of them
  virtual MoveSeparateAngleType AngleType() const { return MoveSeparateAngleType::RotateAverage; }
  virtual FP IntervalDis() const { return 0; }
  virtual FP EmitBulletNeedTime() const { return 0; }  // s
  bool IsEmitAllSubBulletAtSameTime() const { return Interval() <= 0; }
  void CallAwake() override;
  void FrameTick() override;

 private:
  void CreateSubBulletsByTime();
  void CreateOneSubBullet();
  void GenerateSubBullet(int index);
  int LimitSubBulletNum = -1;  // bullets until it pauses; -1: no limit
  int Index = 0;               // bullets since the last pause
  FP m_nextTargetDis;          // it makes bullets again when it has flown this far
  FP m_emitBulletTimePast;     // s since the last pause
  FP TimePast;                 // s since the last bullet
};
using BulletMoveSeparate = BulletEmitter;  // its name in the game

// Becomes two bullets at the end of its range, or when a hero hits a target with it, but not at a wall.
class ForkingBullet : public BulletBaseEntity {
 public:
  virtual FP Angle() const { return 45; }  // degrees to each side
  void OnAwaked() override;
  void _OnOverDis() override { Separate(); }
  void OnReachWall(bool showDeadEff) override;

 private:
  void Separate();
  int SubBulletNum = 0;
  bool mSeparated = false;
};
using BulletSeparateY = ForkingBullet;  // its name in the game
