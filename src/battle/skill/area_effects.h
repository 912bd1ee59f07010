// Areas that hurt the entities in them, or give them buffs. Skills, melee swings, bullets and passive skills make them.
#pragma once

#include <memory>
#include <vector>

#include "battle/world/area_shape.h"
#include "battle/world/base_entity.h"

class CRoomInstance;
class BreakableBox;
struct TFx_fx;

// How often an area acts on the entities in it.
struct IntervalCheckData {
  bool Enable = false;  // false: only once. All that make these data set it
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

// An area with a body: a box or a capsule. It hurts enemies that touch it. The circle and the sector below have no
// body: they search for the entities in them when they are made, and then at intervals.
class EffectEntity : public BaseEntity {
 public:
  enum Target {  // bits of TargetMask
    Enemies = 1,
    Friends = 2,
    OnlyCaller = 4,  // whatever the other bits are
    Bullets = 16     // a circle or a sector removes enemy bullets. Without other bits, a body hurts nobody
  };

  // --- place
  Ref<Entity> Caller;  // who hurts, and gives the buffs. The area is on his side
  TSVector center;     // of the body, from the area's position
  // Box: width, height, depth. Capsule: radius in y, length in z. Circle: radius in z. Sector: radius in x, angle in y.
  TSVector size;
  ::ShapeType ShapeType{};
  bool FollowTarget = false;  // the area moves and turns with the caller
  TSVector FollowOffset;      // with FollowTarget: from the caller, right, up, forward

  // --- time
  FP FirstHurtDelay;                                // s
  std::shared_ptr<IntervalCheckData> IntervalData;  // null: the area acts only once
  bool AutoDeleteLogic = false;                     // the area ends after the time of SetAutoDeletTime()
  bool ThroughEntity = false;                       // false: the area ends when its body touches an enemy
  bool EnableThroughWall = true;                    // false: the area ends when its body touches a wall

  // --- what the area does
  int TargetMask = 0;                       // to whom
  std::shared_ptr<std::vector<int>> Buffs;  // what a circle or a sector gives instead of damage. Null: it hurts
  int ExtraHurt = 0;                        // more damage of these buffs
  int ExtraHurtMask = 0;                    // whom a sector hurts although it gives buffs. Only Enemies counts
  bool EnableHurt = true;                   // false: the area hurts nobody
  bool IsFromWeapon = false;                // the hits are melee attacks
  int DebuffID = 0, CritDebuffID = 0;       // buffs for entities that are hit, and that are hit critically. 0: none
  int HittedFxID = 0;                       // the effect on an entity that is hit. 0: the usual one
  int FxID = 0;                             // the effect that shows the area

  bool AutoRelease = false;  // only tests read it

  // --- found by the last search
  std::vector<Ref<Entity>> TargetEntList, ExtraHurtTargetList;
  std::vector<Ref<BreakableBox>> ExTargetEntList;  // boxes. Only areas of heroes break them

  void SetAutoDeletTime(FP dt) { _autoDeleteTime = _autoDeleteDT = dt; }  // ms
  void UpdateFollowTarget();
  void CheckResistBullets();
  void TrigBuff(Entity& target);

  virtual bool CheckDist(TSVector, TSVector) { return false; }  // true: an area at the first place has the second in it
  virtual void TrigEffects();                                   // searches for targets, and acts on them
  virtual void TrigHurt(Entity& target);
  virtual FP GetHurtFactor(Entity&, Entity&) { return 1; }  // multiplies the damage
  virtual void CheckTargets() {}                            // searches for targets

  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void CallAwake() override;
  void FrameTick() override;
  void OnDispose() override;
  void ReleaseRefs() override;

 protected:
  void OnBindPhysics(int id) override;
  // Fills TargetEntList by TargetMask. Monsters count only if they are in the given room. Also finds boxes within
  // reach.
  void FindTargets(const CRoomInstance* monstersRoom, FP reach);

  FP NextTrigTime = -1;  // when the area acts next, by the world's time. Below 0: never
  TimerSystem* mTimerSys = nullptr;
  FP _autoDeleteTime, _autoDeleteDT;  // ms: the area's whole life, and what is left of it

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
