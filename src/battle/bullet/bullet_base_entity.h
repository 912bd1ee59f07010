// A bullet: every projectile, laser segment, thrown bomb and hurting shape. One config row drives it; the kinds and the
// bullets by id change it by overriding its hooks.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "battle/world/base_entity.h"
#include "battle/world/hit.h"

struct TWeapon_weapon;

struct BulletBlastRangeAddData {
  bool IsAddRange = false;
  FP AddFactor;
  void Reset() { *this = {}; }
};

// An area that a bullet lays where it ends.
struct BulletArea {
  int FxID = 0;
  int AutoDeleteTime = 3000;  // ms
  std::vector<int> BuffIDs;   // given to who is in it, in place of a hurt
  int DebuffID = 0;
  std::shared_ptr<IntervalCheckData> CheckData;
  bool AutoRelease = false;
  std::optional<FP> radius;  // none: the effect's own, which blast bonuses leave alone
};

// Why it ends.
enum class BulletEnd { Removed, Hit, Range, Time, Map, Battle };  // Removed: somebody took it away

class BulletBaseEntity : public BaseEntity {
 public:
  BulletBaseEntity();
  ~BulletBaseEntity() override;

  Row<TWeapon_weapon> WeaponCfg;

  // --- what each frame reads. It stands together: hundreds that fly wait for memory more than they compute.
  TSVector moveDir, posBorn;
  FP liveTime, aliveTime, DistanceRange, ProtectTime;
  bool enableToMove = true, needDel = false;
  bool IgnoreDistanceDestroy = false, enableAliveTime = true, enableOverDistance = true, enableProtectTime = true;
  bool IsInProtecting = false, DelayEntered = false, IsCached = false;

 private:
  Ref<CBulletMoveMgr> _MoveMgr;
  Ref<CBulletDataMgr> _DataMgr;

 public:
  Ref<Entity> EntityOwn;         // who fired it; a bullet thrown back may have none
  Ref<::WeaponData> WeaponData;  // none for skills, monsters, traps
  CBulletMoveMgr& MoveMgr() { return *_MoveMgr.Get(); }
  CBulletDataMgr& DataMgr() const { return *_DataMgr.Get(); }
  CBulletShowMgr& ShowMgr() { return *_ShowMgr.Get(); }
  GameBattleElementEnum ElemType = GameBattleElementEnum::eNone;

  // --- flight
  TSVector direction, TargetPos, CenterPos, EndPos, StartPos;
  Rotation rotBorn;
  FP scaleFactor = 1;
  bool EndPosSeted = false;
  Weak<Entity> OriginTraceTarget, TraceTarget;
  std::vector<Weak<Entity>> TraceTargetList;

  // --- what ends it
  bool ThroughEntity = false, CritThrough = false, enableCol = true;
  bool WallHitted = false, IsReachWall = false, AttachedToTarget = false;
  BulletEnd EndedBy = BulletEnd::Removed;  // holds from its end on
  int DelTick = 0;
  Weak<Entity> EndTarget;
  Weak<BaseEntity> EndTargetNotEntity;
  std::function<void()> DeadDelayCb;
  std::function<void(BulletBaseEntity&)> DisposeCb;

  // --- hits
  FP mCheckHitInterval = 0.1_fpf;
  bool IsElemBullet = false, IsDragMark = false;
  int CritThroughTimes = 0;
  std::vector<FP> _ArgArr;
  bool PassesShields = false;  // what only bullets end on does not stop it
  BulletBlastRangeAddData BlastRangeAddData;

  void Initialize(bool bShow);
  void SetDir(FP angle);
  void RefreshDir();
  void CallMove() {
    if (enableToMove) OnMove();
  }
  void EnableMoving(bool enable) { enableToMove = enable; }
  void CallOverDis() { OverDis(); }
  // It ends on what it has hit. Some bullets wait there first (CBulletDataMgr::DeadDelay).
  void CallReachWall(bool showDeadEff = true) { ReachWall(showDeadEff, &BulletBaseEntity::MarkDel); }
  // The same, but it is disposed right then, and not by its next tick.
  void ReachWallAtOnce() { ReachWall(true, &BulletBaseEntity::DisposeAll); }
  void MarkDel();
  void End(BulletEnd why);  // marked; the first reason holds
  void OnOver() { SetIsDeleate(true); }
  void AttachToTarget(BaseEntity& target) { OnAttachToTarget(target); }
  void Return() { OnReturn(); }
  void ReboundWall(TSVector reflectDir) { OnReboundWall(reflectDir); }
  void SetEndPos(TSVector endPos);
  std::vector<FP> GetBuffArgs() { return OnGetBuffArg(); }
  void ShowDeadEff();
  void ShowDeadEff(TSVector pos);
  bool CheckHitWall(BaseEntity* entity);
  void AddEffect(const BulletArea& area, TSVector pos);
  Ref<BulletBaseEntity> CreateBullet(int bulletID, TSVector startPos, Rotation rot, Entity* owner);
  bool IsFazhangBullet() const;
  // What its row says.
  FP KnockBack() const;
  FP RowRange() const;
  int HitEffect() const;
  bool ThroughWall() const;
  bool CanBlast() const;
  // By its row. None for a row that leads back to itself, or asks for absurdly many.
  int ChildCount(int least = 1) const;  // below it: none
  const BulletBlastRangeAddData& CheckBlastRangeAdd();
  int GetBlastAttackAdd() const;

  // --- hooks
  virtual bool HitWall() const { return true; }         // walls stop it
  virtual bool HitWallDispose() const { return true; }  // and end it
  virtual bool IsLaserSegment() const { return false; }
  virtual bool IsLaserBeam() const { return false; }
  virtual bool StaysWithOwner() const { return false; }  // also into the next map
  virtual void OnWeaponBeThrow() {}
  virtual void OnWeaponPickUp() {}
  virtual void OnMove();
  virtual void OnUpdateMove();
  virtual void TrigHurt(IAttackable& target, int extraHurt = 0);
  virtual void SetEntTarg(Entity* entity);
  virtual void OnAwaked() {}
  virtual void OnInitialize() {}
  virtual void OnTick() {}
  virtual void _OnSetPara() {}
  virtual void OverDis();
  virtual void OverAct();
  virtual void _OnOverDis() {}
  virtual void GoOff() {}  // once, where it ends. What its map or its battle takes away does not go off
  virtual void SetColliderEnable(bool enable);
  virtual std::vector<FP> OnGetBuffArg() { return {}; }
  virtual void OnHitDelay();
  virtual void OnReachWall(bool) {}
  virtual void AttrSet(Ref<CBulletAtkData> atkData);
  virtual void OnAttrSet() {}
  virtual void OnAttachToTarget(BaseEntity&) { AttachedToTarget = true; }
  virtual void OnReboundWall(TSVector reflectDir);  // rebounds.cpp
  virtual void MoveReverse();
  virtual void OnReturn() {}
  virtual void OnThroughEntity(Entity&) {}

  void OnCustomCollisionEnter(const CustomTSCollision& col) override;  // bullet_contacts.cpp
  void CallAwake() override;
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void DisposeAll() override;
  void Dispose() override;
  void OnDispose() override;
  void LetGo() override;

  // --- nothing here calls these
  void SetParas(std::vector<FP> args);
  bool GetInit() const;

 protected:
  void OnBindPhysics(int id) override;
  virtual void HurtTouched(IAttackable& target, const CustomTSCollision& col);  // an enemy that its body meets
  void EndOnTouched(Entity& target);                                            // or pass through him
  void PlayHitEffect(Entity& target);
  bool CanTouch() const;
  bool IsTakenAway();    // with its map or its battle
  void TickDeadDelay();  // whoever replaces the tick still ends with it
  // A bullet of another weapon, as if its owner had fired it from a place in the world. None without an owner, and from
  // one who is gone; who lies dying still fires.
  Ref<BulletBaseEntity> FireOfOwner(int weaponID, TSVector pos, Rotation rot);
  bool OnBeforePhysics(int id);  // false: it gets no body
  FP StaffBlastAdd() const;
  const CAttributeBase* OwnerAttribute() const;  // none for a bullet without an owner
  void OnSetScale(FP scale) override;
  TimerSystem* mTimerSys = nullptr;

 private:
  using Leave = void (BulletBaseEntity::*)();
  void ReachWall(bool showDeadEff, Leave leave);
  void EndAtWall(bool showDeadEff, Leave leave);
  bool Touch(const CustomTSCollision& col);
  bool ShowsItsEnd() const;
  bool mWentOff = false;
  Ref<CBulletShowMgr> _ShowMgr;
};

class BulletNTBaseEntity : public BulletBaseEntity {};
