// An area that hurts or buffs who is in it: a box or capsule that is touched, a circle or a sector that is searched.
#pragma once

#include <memory>
#include <vector>

#include "battle/world/area_shape.h"
#include "battle/world/base_entity.h"

class CRoomObjGoodEntity10300;
struct TFx_fx;

struct IntervalCheckData {
  bool Enable = false;
  FP Interval;  // s
};

// The shape columns of an effect's row as numbers.
struct EffectShapeData {
  explicit EffectShapeData(const TFx_fx& cfg);
  TSVector offsetPos, center;
  FP width, height, radius, angle;
  ShapeType shapeType{};
};

class EffectEntity : public BaseEntity {
 public:
  enum Target { Enemies = 1, Friends = 2, OnlyCaller = 4, Bullets = 16 };  // bits of TargetMask

  TSVector center, size;
  Ref<Entity> Caller;
  bool FollowTarget = false;
  TSVector FollowOffset;  // along the caller's right, up and forward
  bool AutoRelease = false, AutoDeleteLogic = false;
  int HittedFxID = 0, FxID = 0;
  ::ShapeType ShapeType{};
  std::shared_ptr<IntervalCheckData> IntervalData;
  std::shared_ptr<std::vector<int>> Buffs;  // when there are any it gives these and does not hurt
  int TargetMask = 0, ExtraHurtMask = 0;
  int DebuffID = 0, CritDebuffID = 0, ExtraHurt = 0;
  bool ResistBullet = false, EnableHurt = true, EnableThroughWall = true, IsFromWeapon = false, ThroughEntity = false;
  FP FirstHurtDelay, Duration;  // s
  std::vector<Ref<Entity>> TargetEntList, ExtraHurtTargetList;
  std::vector<Ref<CRoomObjGoodEntity10300>> ExTargetEntList;  // boxes, which break under the areas of heroes alone

  void SetAutoDeletTime(FP dt) { _autoDeleteTime = _autoDeleteDT = dt; }  // ms
  void UpdateFollowTarget();
  void CheckResistBullets();
  void TrigBuff(Entity& target);

  virtual bool CheckDist(TSVector, TSVector) { return false; }
  virtual void TrigEffects();
  virtual void TrigHurt(Entity& target);
  virtual FP GetHurtFactor(Entity&, Entity&) { return 1; }
  virtual void CheckTargets() {}

  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void CallAwake() override;
  void FrameTick() override;
  void OnDispose() override;
  void LetGo() override;

 protected:
  void OnBindPhysics(int id) override;
  void FindBoxes(FP reach);
  FP NextTrigTime = -1;  // below 0: never
  TimerSystem* mTimerSys = nullptr;
  FP _autoDeleteTime, _autoDeleteDT;

 private:
  bool TouchBody(BaseEntity* other, int layer);
};

// --- those without a body, which search for who is in them

class EffectEntityCircle : public EffectEntity {
 public:
  FP radius;

  bool CheckDist(TSVector posSrc, TSVector posDst) override;
  FP GetHurtFactor(Entity& caller, Entity& target) override;
  void CheckTargets() override;
  void CallAwake() override;

 protected:
  void OnBindPhysics(int) override {}
};

class EffectEntitySector : public EffectEntity {
 public:
  FP Radius, Angle;  // the whole opening, in degrees
  TSVector Forward;

  bool CheckDist(TSVector posSrc, TSVector posDst) override;
  void CheckTargets() override;
  void CallAwake() override;
  void FrameTick() override;

 protected:
  void OnBindPhysics(int) override {}
};
