// Areas that hurt the entities in them, or give them buffs. Skills, melee swings, bullets and passive skills make them
// by WorldMgr::CreateEffect(), which chooses the class by the shape:
//
//   EffectEntity            a box or a capsule. It has a body, and hurts the enemies that touch it
//     SearchingArea         has no body, and searches for the entities in it
//       EffectEntityCircle
//       EffectEntitySector  a part of a circle
//     PureEffectEntity      is only seen (pure_effect_entity.h)
#pragma once

#include <memory>
#include <vector>

#include "battle/world/area_shape.h"
#include "battle/world/base_entity.h"

class CRoomInstance;
class BreakableBox;
struct TFx_fx;

// How often a SearchingArea acts on the entities in it.
struct IntervalCheckData {
  bool Enable = false;  // false: only once. All code here sets it to true
  FP Interval;          // s
};

// The shape of an area, from the row of its effect.
struct EffectShapeData {
  explicit EffectShapeData(const TFx_fx& cfg);
  TSVector offsetPos;        // from the caller: right, up, forward
  TSVector center;           // of the body, from offsetPos
  FP width, height, radius;  // most areas get these three as their size, even sectors: see EffectEntity::size
  FP angle;                  // of a sector, in degrees
  ShapeType shapeType{};
};

class EffectEntity : public BaseEntity {
 public:
  enum Target {
    Enemies = 1,
    Friends = 2,
    OnlyCaller = 4,  // whatever the other bits are
    Bullets = 16     // removes enemy bullets
  };

  // --- place
  Ref<Entity> Caller;  // who hurts, and gives the buffs. The area is on his side
  TSVector center;     // of the body, from the area's position
  // Box: width, height, depth. Capsule: radius in y, length in z. Circle: radius in z. Sector: radius in x, angle in y.
  TSVector size;
  ::ShapeType ShapeType{};
  bool FollowTarget = false;  // the area moves and turns with the caller
  TSVector FollowOffset;      // with FollowTarget: from the caller, right, up, forward

  // --- end. The code that has made the area may also end it
  bool AutoDeleteLogic = false;  // the area ends after the time of the next function
  void SetAutoDeletTime(FP ms) { lifeTime = timeLeft = ms; }
  bool ThroughEntity = false;     // false: the area ends when it touches an enemy
  bool EnableThroughWall = true;  // false: the area ends when it touches a wall. Always true here

  // --- whom the area hurts, and how
  int TargetMask = 0;         // bits of Target. An area with a body hurts each enemy, unless this is just Bullets
  bool EnableHurt = true;     // false: the area hurts nobody
  bool IsFromWeapon = false;  // the hits are melee attacks
  int DebuffID = 0;           // a buff for entities that are hit. 0: none
  int CritDebuffID = 0;       // a buff for entities that a touch hurts critically. 0: none
  int HittedFxID = 0;         // the effect on an entity that is hit. 0: the usual one
  int FxID = 0;               // the effect that shows the area

  // --- only for a SearchingArea
  FP FirstHurtDelay;                                // s
  std::shared_ptr<IntervalCheckData> IntervalData;  // null: the area acts only once
  std::shared_ptr<std::vector<int>> Buffs;          // what the area gives instead of damage. Null: it hurts
  int ExtraHurt = 0;                                // more damage of these buffs
  int ExtraHurtMask = 0;                            // whom a sector hurts although it gives buffs. Only Enemies counts

  bool AutoRelease = false;  // only tests read it

  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void CallAwake() override;
  void FrameTick() override;
  void OnDispose() override;
  void ReleaseRefs() override;

 protected:
  void OnBindPhysics(int id) override;
  void UpdateFollowTarget();  // moves the area to its caller, if it follows him

  TimerSystem* mTimerSys = nullptr;
  FP lifeTime, timeLeft;  // ms

 private:
  void ThrowBack(BulletBaseEntity& bullet);
  void HurtByTouch(Entity& enemy);
};

// --- areas without a body

// Searches for targets and acts on them: first when the area is made, or after FirstHurtDelay, and then at intervals.
class SearchingArea : public EffectEntity {
 public:
  // Whether this area, moved to areaPosition, would contain the place.
  virtual bool Contains(TSVector areaPosition, TSVector place) const = 0;

  void CallAwake() override;
  void FrameTick() override;
  void ReleaseRefs() override;

 protected:
  void OnBindPhysics(int) override {}
  virtual void Search() = 0;  // fills the lists below
  // Adds the targets of TargetMask, but no monsters of other rooms. Also finds the boxes within reach.
  void AddTargets(const CRoomInstance* monstersRoom, FP reach);
  virtual FP GetHurtFactor(const Entity&) const { return 1; }  // multiplies the damage to this target

  std::vector<Ref<Entity>> targets;       // get the buffs. Without buffs, they are hurt
  std::vector<Ref<Entity>> extraTargets;  // are hurt in any case

 private:
  void Act();  // on all that it finds now
  void GiveBuffs(Entity& target);
  void Hurt(Entity& target);
  void RemoveBullets();

  std::vector<Ref<BreakableBox>> boxes;  // only areas of heroes break them
  FP nextSearch = -1;                    // by the world's time. Below 0: never
};

class EffectEntityCircle : public SearchingArea {
 public:
  bool Contains(TSVector areaPosition, TSVector place) const override;

 protected:
  void Search() override;
  FP GetHurtFactor(const Entity& target) const override;

 private:
  FP Radius() const { return size.z; }
};

class EffectEntitySector : public SearchingArea {
 public:
  bool Contains(TSVector areaPosition, TSVector place) const override;
  void CallAwake() override;
  void FrameTick() override;

 protected:
  void Search() override;

 private:
  FP Radius() const { return size.x; }
  FP Angle() const { return size.y; }  // the whole opening, in degrees
  TSVector Forward;                    // the middle of the opening. Turns one frame later than the area itself
};
