// A bullet: each projectile, laser segment, thrown bomb and moving area that hurts. Its row of the weapon table says
// how it flies and what its hits do. Special bullets have a class for their id, which overrides the hooks below.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "battle/world/base_entity.h"
#include "battle/world/hit.h"

struct TWeapon_weapon;

// An area effect that a bullet leaves, such as a fire on the ground. Enemies inside get its buffs instead of a hit.
struct BulletArea {
  int FxID = 0;               // a row of the effect table; 0: no area
  int AutoDeleteTime = 3000;  // ms
  std::vector<int> BuffIDs;
  FP interval;               // s until they get the buffs again; 0: only once, at its start
  std::optional<FP> radius;  // none: the radius of the effect's row, which bonuses for explosions don't change
};

// Why a bullet ends. Removed: other code disposed it.
enum class BulletEnd { Removed, Hit, Range, Time, Map, Battle };

// Special bullets override the steps of a bullet's life. They come in this order:
//
//   OnBindPhysics     Makes the bullet's body. Its owner, weapon and place are known already. An override that makes
//                     another body calls OnBeforePhysics() first.
//   OnAwaked          Comes at once after that. The row's life time and range are set. ThroughEntity and ProtectTime
//                     aren't: the row's values replace what this step sets.
//   OnInitialize      The weapon, skill or bullet that fires this bullet has called Initialize().
//   OnAttrSet         The same code has called AttrSet(), which gives the bullet its attack. Before, it hurts nobody.
//   CallStart         Comes before the next round of ticks. The row's speed replaces an earlier MoveSpd. If a hero or a
//                     monster has fired the bullet in his own tick, its first tick comes even before this.
//
// In each logic frame:
//
//   OnCustomCollisionEnter, -Stay and -Exit: the bullet's body touches something. They come before all ticks.
//   FrameTick         Moves the bullet, mostly by OnMove(). Then it calls OnUpdateMove(), which ends the bullet after
//                     its life time or range, and OnTick(), which only special bullets use.
//
// At the end:
//
//   OnHitDelay        The bullet has hit a wall or a target, and waits there for the iDeadDelay of its row. Without an
//                     iDeadDelay, this step doesn't come.
//   OnReachWall       The bullet has hit, and its wait is over if it had one.
//   RemoveFromWorld   Marks the bullet for its end, for whatever reason. The next FrameTick() disposes it, but also
//                     calls OnTick() once more. DisposeAll() disposes it at once.
//   OnAttachToTarget  The bullet sticks in its target or in a wall if its row says so. Then it gets no more ticks, and
//                     the next steps come later.
//   OnDispose         The bullet has ended. This calls OnExplode() once, unless the map or the battle ends.
//   ReleaseRefs       Comes 10 s later, or when the battle ends. The bullet drops its references to other objects.
class BulletBaseEntity : public BaseEntity {
  // What each frame reads comes first. So it is together in memory: hundreds of bullets fly at once.
  Ref<BulletMover> _MoveMgr;
  Ref<BulletState> _DataMgr;
  Ref<BulletEffects> _ShowMgr;

 public:
  BulletBaseEntity();
  ~BulletBaseEntity() override;

  Row<TWeapon_weapon> WeaponCfg;
  Ref<Entity> EntityOwn;         // the shooter. A bullet that was thrown back belongs to the thrower, or to nobody
  Ref<::WeaponData> WeaponData;  // null: fired by a skill, a monster or a trap, or thrown back
  BulletMover& MoveMgr() { return *_MoveMgr.Get(); }
  BulletState& DataMgr() const { return *_DataMgr.Get(); }
  BulletEffects& ShowMgr() { return *_ShowMgr.Get(); }

  // --- its limits of time and range. CallAwake() takes them from the row
  FP liveTime;                         // s that it may live; 0: no limit
  FP aliveTime;                        // s that it has lived
  bool enableAliveTime = true;         // false: liveTime doesn't end it
  FP DistanceRange;                    // m that it may fly; below 0: no limit
  TSVector posBorn;                    // the range is measured from here
  bool enableOverDistance = true;      // false: its range doesn't end it, unless it flies by rays or in waves
  bool IgnoreDistanceDestroy = false;  // true: its range never ends it

  // --- flight
  TSVector moveDir;  // of a bullet that finds its targets by rays
  bool enableToMove = true;
  // Bullets with rays turn to the first target in TraceTargetList that is still there. TraceTarget is the target chosen
  // last, and OriginTraceTarget the weapon's choice for a bullet that begins to turn later.
  Weak<Entity> OriginTraceTarget, TraceTarget;
  std::vector<Weak<Entity>> TraceTargetList;
  void SetDir(FP angle);  // degrees; holds from RefreshDir() or the next step on
  void RefreshDir();
  void SetEndPos(TSVector endPos);  // for bullets that fly to a point
  void SetEntTarg(Entity* entity);  // for bullets that fly in an arc
  void SetColliderEnable(bool enable);
  void EnableMoving(bool enable) { enableToMove = enable; }

  // --- what it touches
  bool enableCol = true;          // false: it ignores what its body touches. Rays still find targets
  bool ThroughEntity = false;     // it flies through all living targets
  bool CritThrough = false;       // the same for critical hits, but only if its rays find the targets
  bool PassesShields = false;     // things that stop only bullets don't stop this one
  bool IsInProtecting = false;    // walls and targets can't end it now
  FP ProtectTime;                 // s after its start in which this is so
  bool enableProtectTime = true;  // false: other code sets IsInProtecting

  // --- after its hit
  Weak<Entity> EndTarget;                  // the target that it hit last; its explosion spares this target
  Weak<BaseEntity> EndTargetNotEntity;     // or the wall or thing at which it ended
  bool DelayEntered = false;               // it waits there for its end
  bool hasShownEnd = false;                // it was stopped with sound and effect. So its explosion isn't shown
  bool AttachedToTarget = false;           // it sticks in its target or in a wall
  bool IsCached = false;                   // the same, and it isn't ticked any more
  BulletEnd EndedBy = BulletEnd::Removed;  // valid after its end

  // --- for special bullets. Their classes say what these are
  TSVector direction, TargetPos, CenterPos;
  FP scaleFactor = 1;

  // --- for its creator
  void Initialize(bool bShow);                      // bShow: with the effect at the muzzle
  virtual void AttrSet(Ref<BulletAttack> atkData);  // the bullet gets its attack
  FP KnockBack() const;                             // of its row
  int HitEffect() const;                            // of its row, shown on targets; 0: none

  // --- for those that it hits
  void AttachToTarget(BaseEntity& target) { OnAttachToTarget(target); }
  std::vector<FP> GetBuffArgs() const { return {}; }  // for the row's debuff

  // --- its end. Each of these only marks the bullet, and its next tick disposes it. DisposeAll() disposes it at once

  // A wall or a target stops the bullet. If its row has a delay, the bullet stays there for a while, and then ends.
  // showDeadEff: with the sound and the effect of its end.
  void CallReachWall(bool showDeadEff = true) { ReachWall(showDeadEff, Disposal::NextTick); }
  void ReachWallAndDispose() { ReachWall(true, Disposal::Now); }  // the same, but in the end it is disposed at once
  virtual void OnRangeFlown();  // it has flown its range: ends it, with sound and effect
  void End(BulletEnd why);      // without sound and effect, but an explosion is still shown. A second call does nothing
  void OnOver() { RemoveFromWorld(); }
  // These two only show the effect of its end.
  void ShowDeadEff();
  void ShowDeadEff(TSVector pos);

  // --- hooks: its life. For their order see above
  virtual void OnAwaked() {}
  virtual void OnInitialize() {}
  virtual void OnAttrSet() {}
  virtual void OnTick() {}
  virtual void OnWeaponPickUp() {}   // the hero has picked up the weapon of this bullet
  virtual void OnWeaponBeThrow() {}  // he throws it away
  // True: makes the bullets that its row names in iSubBulletID.
  virtual bool MakesBullets() const { return false; }
  virtual bool IsLaserSegment() const { return false; }
  virtual bool IsLaserBeam() const { return false; }
  virtual bool FollowsToNextMap() const { return false; }  // the bullet comes along into the next map

  // --- hooks: its flight
  virtual void OnMove();                            // a step of a bullet that flies straight, weaves or tracks
  virtual void OnUpdateMove();                      // after each step: the limits of time and range
  virtual void MoveReverse();                       // it is thrown back, or turns back
  virtual void OnReturn() {}                        // it begins its way back to its owner
  virtual void OnReboundWall(TSVector reflectDir);  // it bounces off a wall (rebounds.cpp)

  // --- hooks: what it touches
  virtual bool HitWall() const { return true; }  // false: walls don't stop bullets of this class
  virtual void TrigHurt(IAttackable& target, int extraHurt = 0);
  virtual void OnThroughEntity(Entity&) {}  // the bullet flies on through this target

  // --- hooks: its end
  virtual bool HitWallDispose() const { return true; }  // false: a hit only stops the bullet
  virtual void OnHitDelay();         // it has hit, and begins to wait for its end. Only with an iDeadDelay
  virtual void OnReachWall(bool) {}  // it has hit, and any wait is over. true: with the sound and the effect of its end
  virtual void OnAttachToTarget(BaseEntity&) { AttachedToTarget = true; }
  virtual void OnExplode() {}  // once, at any end except that of the map or the battle

  void OnCustomCollisionEnter(const CustomTSCollision& col) override;  // bullet_contacts.cpp
  void CallAwake() override;
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void DisposeAll() override;
  void Dispose() override;
  void OnDispose() override;
  void ReleaseRefs() override;

  // --- only tests read these
  Rotation rotBorn;                                  // at its creation
  std::function<void(BulletBaseEntity&)> DisposeCb;  // called when it is disposed

 protected:
  void OnBindPhysics(int id) override;
  // Reads the row. False: the bullet gets no collider, since its rays find the targets, or since it has no row.
  bool OnBeforePhysics(int id);
  void OnSetScale(FP scale) override;

  // --- for overrides of what it touches
  virtual void HurtOnCollision(IAttackable& target, const CustomTSCollision& col);  // its body touches an enemy
  bool CanCollide() const;
  void EndOrFlyThrough(Entity& target);  // what a hit target does to the bullet
  bool EndsAtThing(BaseEntity* thing);   // the bullet has touched a wall or another thing that it can't hurt
  void PlayHitEffect(Entity& target);

  // --- for overrides of its end
  bool IsEndedByMap();   // true: it ends because its map or its battle ends. Then EndedBy says so, too
  void PlayEnd();        // the sound and the effect of its end
  void TickDeadDelay();  // counts the wait after the hit. A class with its own FrameTick() has to call it, too

  // --- values of its row and its owner
  FP AoeRadius() const;                          // of an explosion or an area, in m
  const CAttributeBase* OwnerAttribute() const;  // null: no owner
  // The owner's bonuses for explosions: of their size (0.2: 20 %), the same for staffs, and of their damage in HP.
  FP BlastRangeAdd() const;  // old name: BulletBlastRangeAddData
  FP StaffBlastRangeAdd() const;
  int GetBlastAttackAdd() const;

  // --- what it makes
  void AddEffect(const BulletArea& area, TSVector pos);
  // How many bullets this bullet makes. 0 if the row has fewer than "least". Also 0, with an error in the log, if the
  // row is damaged: the bullets would make each other without end, or there are more than 1000.
  int ChildCount(int least = 1) const;
  Ref<BulletBaseEntity> CreateBullet(int bulletID, TSVector startPos, Rotation rot, Entity* owner);
  // Fires a bullet of another weapon for the owner, from any place. null: no owner, or he has been removed. A dying
  // owner still fires.
  Ref<BulletBaseEntity> FireForOwner(int weaponID, TSVector pos, Rotation rot);

  TimerSystem* mTimerSys = nullptr;

 private:
  enum class Disposal { NextTick, Now };
  struct WaitAfterHit {
    FP left;  // s
    bool showDeadEff;
    Disposal disposal;
  };
  void ReachWall(bool showDeadEff, Disposal disposal);
  void EndAtWall(bool showDeadEff, Disposal disposal);
  bool HandleCollision(const CustomTSCollision& col);
  bool ShowsItsEnd() const;
  bool IsFromStaff() const;
  std::optional<WaitAfterHit> waitAfterHit;
  bool wasStopped = false;  // by a wall or a target
  bool hasExploded = false;
};

// --- nothing here uses this
class BulletNTBaseEntity : public BulletBaseEntity {};
