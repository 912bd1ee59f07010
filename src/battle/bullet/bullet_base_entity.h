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

// The owner's bonus for the size of explosions.
struct BlastSizeBonus {
  bool IsAddRange = false;  // there is a bonus
  FP AddFactor;             // multiplies the size; 1: no bonus
  void Reset() { *this = {}; }
};
using BulletBlastRangeAddData = BlastSizeBonus;  // its name in the game

// An area effect that a bullet leaves, such as a fire on the ground.
struct BulletArea {
  int FxID = 0;                                  // a row of the effect table; 0: no area
  int AutoDeleteTime = 3000;                     // ms
  std::vector<int> BuffIDs;                      // given to enemies inside, in place of damage
  int DebuffID = 0;                              // given with its hits; 0: none
  std::shared_ptr<IntervalCheckData> CheckData;  // how often the area acts; null: once
  bool AutoRelease = false;                      // only tests read it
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
//   OnHitDelay        The bullet has hit a wall or a target, and stays there for a while if its row says so.
//   OnReachWall       The bullet has hit, and this wait is over.
//   SetIsDeleate      Marks the bullet for its end, for whatever reason. The next FrameTick() disposes it, but also
//                     calls OnTick() once more. DisposeAll() disposes it at once.
//   OnAttachToTarget  The bullet sticks in its target or in a wall if its row says so. Then it gets no more ticks, and
//                     the next steps come later.
//   OnDispose         The bullet has ended. This calls OnExplode() once, unless the map or the battle ends.
//   ReleaseRefs       Comes 10 s later, or when the battle ends. The bullet drops its references to other objects.
class BulletBaseEntity : public BaseEntity {
 public:
  BulletBaseEntity();
  ~BulletBaseEntity() override;

  Row<TWeapon_weapon> WeaponCfg;

  // --- what each frame reads. These members are together in memory, because hundreds of bullets fly at once.
  TSVector moveDir, posBorn;
  FP liveTime;       // s that the bullet may live; 0: no limit
  FP aliveTime;      // s that it has lived
  FP DistanceRange;  // units that it may fly; below 0: no limit
  FP ProtectTime;    // s after its start in which walls and targets can't end it
  bool enableToMove = true;
  bool needDel = false;                // the bullet ends in the tick DelTick. Nothing here sets it
  bool IgnoreDistanceDestroy = false;  // its range doesn't end it
  bool enableAliveTime = true, enableOverDistance = true, enableProtectTime = true;  // false: the limit above is off
  bool IsInProtecting = false;  // walls and targets can't end it now
  bool DelayEntered = false;    // it has hit, and waits for its end
  bool IsCached = false;        // it has ended and only sticks in its target or a wall

 private:
  Ref<BulletMover> _MoveMgr;
  Ref<BulletState> _DataMgr;

 public:
  Ref<Entity> EntityOwn;         // the shooter. A bullet that was thrown back belongs to the thrower, or to nobody
  Ref<::WeaponData> WeaponData;  // null: fired by a skill, a monster or a trap, or thrown back
  BulletMover& MoveMgr() { return *_MoveMgr.Get(); }
  BulletState& DataMgr() const { return *_DataMgr.Get(); }
  BulletEffects& ShowMgr() { return *_ShowMgr.Get(); }
  GameBattleElementEnum ElemType = GameBattleElementEnum::eNone;

  // --- flight
  TSVector direction, TargetPos, CenterPos;  // for the classes of special bullets
  bool EndPosSeted = false;                  // the bullet flies to a point: SetEndPos() was called
  TSVector EndPos, StartPos;                 // of this flight
  Rotation rotBorn;                          // at its creation
  FP scaleFactor = 1;                        // for the classes of special bullets, such as the width of lasers
  // Bullets with rays turn to the first target in TraceTargetList that is still there. TraceTarget is the target chosen
  // last, and OriginTraceTarget the weapon's choice for a bullet that begins to turn later.
  Weak<Entity> OriginTraceTarget, TraceTarget;
  std::vector<Weak<Entity>> TraceTargetList;

  // --- what ends it
  bool ThroughEntity = false;              // the bullet flies through all living targets
  bool CritThrough = false;                // it flies through targets that it hits critically, and ends on others
  bool enableCol = true;                   // false: it ignores what its body touches. Rays still find targets
  bool WallHitted = false;                 // a wall or a target has stopped it once
  bool IsReachWall = false;                // it has shown its end there. So its explosion doesn't show it again
  bool AttachedToTarget = false;           // it sticks in its target or in a wall
  BulletEnd EndedBy = BulletEnd::Removed;  // valid after its end
  int DelTick = 0;                         // see needDel
  Weak<Entity> EndTarget;                  // the target that it hit last; its explosion spares this target
  Weak<BaseEntity> EndTargetNotEntity;     // or the wall or thing at which it ended
  std::function<void()> DeadDelayCb;       // runs when the wait after the hit is over
  std::function<void(BulletBaseEntity&)> DisposeCb;  // runs when it is disposed

  // --- hits
  FP mCheckHitInterval = 0.1_fpf;                 // s between two hits by a laser segment
  bool IsElemBullet = false, IsDragMark = false;  // nothing reads these
  int CritThroughTimes = 0;                       // critical hits in a row; nothing reads it
  std::vector<FP> _ArgArr;
  bool PassesShields = false;  // things that stop only bullets don't stop this one
  BlastSizeBonus BlastRangeAddData;

  void Initialize(bool bShow);  // the creator calls it; bShow: with the effect at the muzzle
  void SetDir(FP angle);        // degrees; holds from RefreshDir() or the next step on
  void RefreshDir();
  void CallMove() {
    if (enableToMove) OnMove();
  }
  void EnableMoving(bool enable) { enableToMove = enable; }
  void AttachToTarget(BaseEntity& target) { OnAttachToTarget(target); }  // the target calls it
  void Return() { OnReturn(); }                                          // the bullet turns back
  void ReboundWall(TSVector reflectDir) { OnReboundWall(reflectDir); }
  void SetEndPos(TSVector endPos);
  std::vector<FP> GetBuffArgs() { return OnGetBuffArg(); }
  bool CheckHitWall(BaseEntity* entity);  // true: this thing stops the bullet
  void AddEffect(const BulletArea& area, TSVector pos);
  Ref<BulletBaseEntity> CreateBullet(int bulletID, TSVector startPos, Rotation rot, Entity* owner);
  bool IsFazhangBullet() const;  // from a staff

  // --- its end. A bullet that ends is only marked, and its next tick disposes it. DisposeAll() disposes it at once.

  // A wall or a target stops the bullet. If its row has a delay, the bullet stays there for a while, and then ends.
  // showDeadEff: with the sound and the effect of its end.
  void CallReachWall(bool showDeadEff = true) { ReachWall(showDeadEff, Disposal::NextTick); }
  void ReachWallAndDispose() { ReachWall(true, Disposal::Now); }  // the same, but its end disposes it at once
  void CallOverDis() { OverDis(); }                               // the bullet has used up its range
  // These three only mark it, without sound and effect.
  void End(BulletEnd why);  // a second call is ignored
  void MarkDel();           // it also stops
  void OnOver() { RemoveFromWorld(); }
  // These two only show the effect of its end.
  void ShowDeadEff();
  void ShowDeadEff(TSVector pos);

  // --- values of its row
  FP KnockBack() const;
  FP AoeRadius() const;      // of an explosion or an area, in units
  int HitEffect() const;     // shown on targets; 0: none
  bool ThroughWall() const;  // walls don't stop bullets with this row. For a class, HitWall() tells it
  bool CanBlast() const;     // the owner's bonuses for explosions count
  // How many bullets this bullet makes. 0 if the row has fewer than "least". Also 0, with an error in the log, if the
  // row is damaged: the bullets would make each other without end, or there are more than 1000.
  int ChildCount(int least = 1) const;
  const BlastSizeBonus& CheckBlastRangeAdd();
  int GetBlastAttackAdd() const;  // the owner's bonus for the damage of explosions, in HP

  // --- hooks: its life. For their order see above
  virtual void OnAwaked() {}
  virtual void OnInitialize() {}
  virtual void AttrSet(Ref<BulletAttack> atkData);  // the bullet gets its attack
  virtual void OnAttrSet() {}
  virtual void _OnSetPara() {}  // by SetParas(), which nothing calls
  virtual void OnTick() {}
  virtual void OnWeaponBeThrow() {}  // the hero throws the weapon of this bullet away
  virtual void OnWeaponPickUp() {}
  virtual bool IsLaserSegment() const { return false; }
  virtual bool IsLaserBeam() const { return false; }
  virtual bool FollowsToNextMap() const { return false; }  // the bullet comes along into the next map

  // --- hooks: its flight
  virtual void OnMove();        // a step of a bullet that flies straight, weaves or tracks
  virtual void OnUpdateMove();  // after each step: the limits of time and range
  virtual void SetEntTarg(Entity* entity);
  virtual void OnReboundWall(TSVector reflectDir);  // rebounds.cpp
  virtual void MoveReverse();
  virtual void OnReturn() {}

  // --- hooks: what it touches
  virtual bool HitWall() const { return true; }  // false: walls don't stop bullets of this class
  virtual void SetColliderEnable(bool enable);
  virtual void TrigHurt(IAttackable& target, int extraHurt = 0);
  virtual std::vector<FP> OnGetBuffArg() { return {}; }  // arguments for the row's debuff
  virtual void OnThroughEntity(Entity&) {}               // the bullet flies on through this target
  virtual void OnAttachToTarget(BaseEntity&) { AttachedToTarget = true; }

  // --- hooks: its end
  virtual bool HitWallDispose() const { return true; }  // false: a wall or a target only stops the bullet
  virtual void OnHitDelay();                            // the wait after the hit begins
  virtual void OnReachWall(bool) {}  // the wait is over. true: with the sound and the effect of its end
  virtual void OverDis();            // ends the bullet after its range
  virtual void _OnOverDis() {}       // called by OverDis()
  virtual void OverAct();            // plays the sound and the effect of its end
  virtual void OnExplode() {}        // comes once, at any end except that of the map or the battle

  void OnCustomCollisionEnter(const CustomTSCollision& col) override;  // bullet_contacts.cpp
  void CallAwake() override;
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void DisposeAll() override;
  void Dispose() override;
  void OnDispose() override;
  void ReleaseRefs() override;

  // --- nothing here calls these
  void SetParas(std::vector<FP> args);
  bool GetInit() const;

 protected:
  void OnBindPhysics(int id) override;
  virtual void HurtOnCollision(IAttackable& target, const CustomTSCollision& col);  // its body touches an enemy
  void EndOrFlyThrough(Entity& target);                                             // or flies on through the target
  void PlayHitEffect(Entity& target);
  bool CanCollide() const;
  bool EndsAtThing(BaseEntity* thing);  // the bullet has touched a wall or another thing that it can't hurt
  bool IsEndedByMap();                  // true: it ends because its map or its battle ends. Then EndedBy says so, too
  void TickDeadDelay();  // counts the wait after the hit. A class with its own FrameTick() has to call it, too
  // Fires a bullet of another weapon for the owner, from any place. null: no owner, or he has been removed. A dying
  // owner still fires.
  Ref<BulletBaseEntity> FireForOwner(int weaponID, TSVector pos, Rotation rot);
  // Reads the row. False: the bullet gets no collider, since its rays find the targets, or since it has no row.
  bool OnBeforePhysics(int id);
  FP StaffBlastRangeAdd() const;                 // the bonus for explosions of a staff; 0.2: 20 %
  const CAttributeBase* OwnerAttribute() const;  // null: no owner
  void OnSetScale(FP scale) override;
  TimerSystem* mTimerSys = nullptr;

 private:
  enum class Disposal { NextTick, Now };
  void ReachWall(bool showDeadEff, Disposal disposal);
  void EndAtWall(bool showDeadEff, Disposal disposal);
  bool HandleCollision(const CustomTSCollision& col);
  bool ShowsItsEnd() const;
  bool mExploded = false;
  Ref<BulletEffects> _ShowMgr;
};

// --- nothing here uses this
class BulletNTBaseEntity : public BulletBaseEntity {};
