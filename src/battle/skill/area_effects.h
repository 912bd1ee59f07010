// Areas that hurt the entities in them, or give them buffs. Skills, melee swings, bullets and passive skills make them.
#pragma once

#include <memory>
#include <vector>

#include "battle/world/area_shape.h"
#include "battle/world/base_entity.h"

class CRoomObjGoodEntity10300;
struct TFx_fx;

// How often an area acts on the entities in it.
struct IntervalCheckData {
  bool Enable = false;  // false: only once, when it is made
  FP Interval;          // s
};

// The shape of an area, from the row of its effect. Which of the numbers count depends on the shape's type.
struct EffectShapeData {
  explicit EffectShapeData(const TFx_fx& cfg);
  TSVector offsetPos;  // from the caller: right, up, forward
  TSVector center;     // of the body, from offsetPos
  FP width, height, radius;
  FP angle;  // degrees
  ShapeType shapeType{};
};

// An area with a body, a box or a capsule. It hurts enemies that touch it. The circle and the sector below have no
// body: they search for the entities in them when they are made, and then at intervals.
class EffectEntity : public BaseEntity {
 public:
  enum Target { Enemies = 1, Friends = 2, OnlyCaller = 4, Bullets = 16 };  // bits of TargetMask

  // --- place
  Ref<Entity> Caller;
  TSVector center;  // of the body
  TSVector size;  // box: width, height, depth; capsule: -, radius, length; circle: -, -, radius; sector: radius, angle
  ::ShapeType ShapeType{};
  bool FollowTarget = false;  // it moves and turns with the caller
  TSVector FollowOffset;      // while it does: from the caller, right, up, forward

  // --- time
  FP FirstHurtDelay;                                // s
  std::shared_ptr<IntervalCheckData> IntervalData;  // null: it acts only once
  bool AutoDeleteLogic = false;                     // it ends after the time of SetAutoDeletTime()
  bool ThroughEntity = false;                       // false: it ends when its body touches an enemy
  bool EnableThroughWall = true;                    // false: it ends when its body touches a wall

  // --- what it does
  int TargetMask = 0;                       // to whom. Only Bullets: it hurts nobody
  std::shared_ptr<std::vector<int>> Buffs;  // it gives these buffs, and doesn't hurt. Null: it hurts
  int ExtraHurt = 0;                        // more damage of its buffs
  int ExtraHurtMask = 0;                    // a sector also hurts these, beside its buffs
  bool EnableHurt = true;
  bool ResistBullet = false;           // it removes enemy bullets
  bool IsFromWeapon = false;           // its hits are melee attacks
  int DebuffID = 0, CritDebuffID = 0;  // buffs of its hits, and of critical ones. 0: none
  int HittedFxID = 0;                  // the effect on an entity that is hit
  int FxID = 0;                        // its own effect

  bool AutoRelease = false;  // only tests read it

  // --- found by the last search
  std::vector<Ref<Entity>> TargetEntList, ExtraHurtTargetList;
  std::vector<Ref<CRoomObjGoodEntity10300>> ExTargetEntList;  // boxes. Only areas of heroes break them

  void SetAutoDeletTime(FP dt) { _autoDeleteTime = _autoDeleteDT = dt; }  // ms
  void UpdateFollowTarget();
  void CheckResistBullets();
  void TrigBuff(Entity& target);

  virtual bool CheckDist(TSVector, TSVector) { return false; }  // true: the second place is in an area at the first
  virtual void TrigEffects();                                   // acts once
  virtual void TrigHurt(Entity& target);
  virtual FP GetHurtFactor(Entity&, Entity&) { return 1; }  // multiplies the damage
  virtual void CheckTargets() {}                            // searches

  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void CallAwake() override;
  void FrameTick() override;
  void OnDispose() override;
  void ReleaseRefs() override;

 protected:
  void OnBindPhysics(int id) override;
  void FindBoxes(FP reach);
  FP NextTrigTime = -1;  // when it acts next, by the world's time; below 0: never
  TimerSystem* mTimerSys = nullptr;
  FP _autoDeleteTime, _autoDeleteDT;  // ms: its life, and what is left of it

 private:
  bool HandleContact(BaseEntity* other, int layer);
};

// --- areas without a body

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
  FP Radius;
  FP Angle;          // the whole opening, in degrees
  TSVector Forward;  // its middle

  bool CheckDist(TSVector posSrc, TSVector posDst) override;
  void CheckTargets() override;
  void CallAwake() override;
  void FrameTick() override;

 protected:
  void OnBindPhysics(int) override {}
};
