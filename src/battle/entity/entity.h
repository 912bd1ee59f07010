// The living entity: heroes, monsters, assists, town people, traps. It has combat data, a bus of its own, controllers
// that take its hits and buffs, a target, and a weapon.
#pragma once

#include <map>

#include "battle/world/base_entity.h"
#include "battle/world/event_mgr.h"
#include "battle/world/hit.h"

struct TCharacter_Char;

// Why it stays where it is. Whoever holds it lets it go again, and nobody else does.
enum class Stays {
  Strikes,
  Shoots,
  Pushed,
  Jumps,
  Flashes,  // comes or goes in a flash
  Decides,  // while a window asks
  WalksIn,
  Watches,  // what the camera shows him
};

struct StepRules {
  bool throughEntity = false;  // heroes in its way don't stop it
  bool slipping = true;        // it slides along what stops it
};

class Entity : public BaseEntity, public IAttackable {
 public:
  Entity();
  ~Entity() override;

  // --- components. A hero has them all, the others only the first three.
  Ref<AnimatorComp> AnimComp;
  Ref<::PassiveSkillComp> PassiveSkillComp;
  Ref<::BuffComp> BuffComp;
  Ref<::MoveComp> MoveComp;
  Ref<CWeaponComp> WeaponComp;
  Ref<::SkillComp> SkillComp;
  Ref<::FoodBuffComp> FoodBuffComp;

  // --- combat
  bool IsOnHeroesSide() const { return TypeEntity == ETypeEntity::Hero || TypeEntity == ETypeEntity::Assist; }
  Ref<CEntityData> DataEntity;  // from the moment it wakes
  Row<TCharacter_Char> Data_table;
  int RowWeapon() const;  // 0: its row has none
  Ref<CSkillAgent> SkillAgent;
  Ref<WpObj_Base> Weapon;  // of monsters and traps; a hero's are in his WeaponComp
  Ref<CWalkCtrl> WalkCtrl;
  Ref<AttackControl> AttackCtrl;
  int64_t HPValue() const;
  void SetHPValue(int64_t value);
  int64_t HPMaxValue() const;

  // --- state
  bool IsSelf = false;  // the local player's hero
  bool AllowMove() const { return stays == 0; }
  void Stay(Stays why, bool on = true) { stays = on ? stays | 1u << int(why) : stays & ~(1u << int(why)); }
  bool AllowAttack = true;
  bool ForceHatredFlag = false;      // has no target, whatever is near
  bool ForceUpdateAtkTarget = true;  // searches its target anew at every reading
  bool CanBeHatred = true;           // may be a target
  bool EnableHittedAni = true;
  bool AnimInitOver = false;
  bool ableToMoveVertical = false, CanSlipping = true;
  bool playAttackWhenAniEnd = true;
  bool IsContinusAttackState = false;
  bool IsInCumulateState = false;  // charging
  FP CumulatedTime, LastCumulatedTime;
  bool IsInvisible = false, IsInvincible = false;
  FP invincibleTime;
  bool WeaponHolded = true;  // no boomerang is out
  FP HitBackRatio, ExtraBackRatio, CurBackRatio;
  static constexpr int HitBackFrameCnt = 6;
  Ref<BaseEntity> HittedSrc;
  TSVector HittedSrcPos;
  FP lastHittedTime;
  Ref<Entity> CallerEntity;  // who summoned it
  Ref<EffectEntity> HatredEff, OverShieldEff;
  std::vector<TSVector> OffsetBullet;  // muzzles of the weapon
  std::function<void()> Action_OnAttack;
  Ref<EntityView> EntView;
  std::vector<std::function<void()>> CacheViewFuncList;  // for the view, while EntView is none

  // --- whom it attacks (attack_target.cpp)
  Entity* AttackTarget();  // may search the world: read it once for each step
  void SetAttackTarget(Entity* target);

  // --- steps of a life
  void CallAwake() override;
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void OnBindView() override;
  void LetGo() override;
  void AddTo(StateHasher& hash) const override;
  void FillShown(ShownEntity& shown) const override;
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;

  // --- its own bus
  void AddEvent(std::string_view eventKey, EventHandle handle);
  void RemoveEvent(std::string_view eventKey, const EventHandle& handle);
  void RemoveEvent(std::string_view eventKey);
  void RemoveAllEvent();
  void DispatchEvent(std::string_view eventKey, int nType, const EventArgs& args = {});

  // --- commands and their controllers
  void BeHit(GameBattleActType action, const BattleCommand& data) override { ExeCmd(action, data); }
  void ExeCmd(GameBattleActType action, const BattleCommand& data);
  template <class T>
  T& AddController() {
    Ref<T> made = Make<T>();
    AddController(made);
    return *made.Get();
  }
  template <class T>
  T* GetController() const {
    for (const auto& controller : _AttackList) {
      if (auto* found = dynamic_cast<T*>(controller.Get())) return found;
    }
    return nullptr;
  }
  template <class T>
  void RemoveController() {  // the last one registered
    for (std::size_t i = _AttackList.size(); i-- > 0;) {
      if (dynamic_cast<T*>(_AttackList[i].Get())) return RemoveController(i);
    }
  }

  // --- stunned (combat/stuns.cpp): he breaks off what he does, starts nothing, and is neither moved nor turned until
  // the last stun ends
  bool IsDizzy() const;
  void OnDizzy(bool stunned);  // from CEntityData::UpdateDizzy, which counts the stuns

  // --- hits (hit_reaction.cpp)
  void BeHit(const HpChange& hit);  // a positive number is damage
  void BeHitAdd(HpChange change);   // a positive number is healing
  void ChangeHP(int64_t value);
  virtual void SendChangeHPView(int64_t deltaHP);
  bool GetCanHitted() const;
  CAttackedData GetHittedData();
  void SetHitted(const CAttackedData* data);
  bool SetHittedBack() { return SetHittedBack(HitBackRatio + ExtraBackRatio); }
  virtual bool SetHittedBack(FP backRatio);
  void UpdateHittedBack();
  virtual void BeDrag(TSVector destPos, FP magneticFactor);

  // --- over-shield: healing beyond the maximum (combat/shield.cpp)
  void OnOverHp();
  void AddOverShieldEffect(bool bAdd);
  Ref<EffectEntity> AddOverShieldEndEffect();

  // --- death
  void ExcuteDead(LogicGo* src);
  virtual void OnDead();  // he falls: whatever kills him ends here
  void OnKillSelf() {
    if (!IsDead()) OnDead();
  }
  bool GetIsDead() const { return IsDead(); }
  void DelayDisposeAll();
  void StartDissolve();

  // --- buffs and passive skills
  void AddBuffInternal(int buffID, std::vector<FP> args);
  void AddBuff(int buffID) { AddBuffInternal(buffID, {}); }
  void RemoveBuff(int buffID);
  CBuffEffect* GetBuffByID(int buffID) const;
  bool HasBuff(int buffID) const { return GetBuffByID(buffID); }
  std::vector<Ref<CBuffEffect>> GetBuffListByID(int buffID) const;
  bool RemoveBuffByID(int buffID);
  void RemoveAllBuffs();
  void AddDebuff(int id) { DebuffList.push_back(id); }
  void RemoveDebuff(int id);
  const std::vector<int>& GetDebuffList() const { return DebuffList; }
  void AddPassiveSkill(int skillID);
  void RemovePassiveSkill(int skillID);
  void DispatchPassiveSkillEvent(const std::string& eventType);

  // --- weapon object
  virtual void InitWeapon(int weaponID);
  void ChangeWeapon(int weaponID);
  void WeaponAttack();
  virtual void PlayAttack();
  FP GetAttackRange() const;
  FP GetScoutRange() const;

  // --- effects (entity_effects.cpp)
  void PlayEffect(int fxID);                                                     // where it stands, and turned like it
  void PlayEffect(int fxID, TSVector pos, Rotation rot, float effectScale = 0);  // scale 0: the effect's own
  void PlayEffectAhead(int fxID, FP distance);  // in front of the body, wherever its view stands by then
  void PlayHittedEffect(TSVector pos, Rotation rot, int hittedFxID, FP effectScale);
  Ref<EffectEntity> CreateEffectAutoRelease(int fxID, Rotation rot, TSVector offset, int autoDeleateTime);
  Ref<PureEffectEntity> CreatePureEffectByID(int fxID, Rotation rot, TSVector offset);
  Ref<EffectEntity> CreatePhysicEffectByID(int fxID, Rotation rot);
  Ref<EffectEntity> CreatePhysicEffectByID(int fxID);
  void DisposeEffectList(const std::vector<Ref<EffectEntity>>& effs);
  void DisposeEffect(EffectEntity* eff);

  // --- places and moves
  void SelfMoveBy(TSVector pos, const StepRules& rules = {});  // by a step, which walls stop
  void MoveStart() { OnMoveStart(); }
  virtual bool GetMoving();
  FP GetRadius() const;
  TSVector GetOffsetPos(TSVector offset) const;
  TSVector GetBulletCreatePos(TSVector originPos, int index) const;
  TSVector GetBulletRelativeCreatePos(TSVector originPos, TSVector right, TSVector up, TSVector forward,
                                      TSVector offsetBullet2, int index) const;
  void OnMoveSpeedUpdate();

  // --- charge, invisibility, guided moves, attention, blink, boomerangs
  void UpdateCumulateTime(FP deltaTime);
  void OnCumulateTimeUpdate();
  void SetInvisible();
  void ResumeVisible();
  void SetViewInvisible();
  void ResumeViewVisible();
  void GuideMove(TSVector delta, FP duration, std::function<void()> finishCb);
  void SetHatred(TSVector targetPos, int effID) { OnSetHatred(targetPos, effID); }
  void CancelHatred() { OnCancelHatred(); }
  // It comes or goes in a flash. waitTime, in seconds, passes before it is seen, or until it counts as gone.
  void SetFlashShow(bool bShow, FP waitTime, std::function<void()> finishCb = {});

  // --- a thrown weapon is in no hand until its last bullet is back (bullet/boomerang.cpp)

  void AddNeedReturnBullet(int bulletID);
  void RemoveNeedReturnBullet(int bulletID);

  // --- nothing here calls these
  void ChangeMP(int64_t value);
  void MarkDead() { SetIsDead(true); }
  FP GetWeaponSpeed() const;
  Ref<PureEffectEntity> CreatePureEffectByPath(const std::string& fxPath, Rotation rot, TSVector offset);
  void SetAniObjOver() { OnSetAniObjOver(); }
  void SetHatredEffectScale(FP scale);

 protected:
  void OnBindComps() override;
  void BindPhysicsByCfg(int id, const CustomColliderData& data);
  void OnBeHit();
  virtual CAttackedData OnHittedData(CAttackedData data) { return data; }
  virtual void OnHpChange(int64_t before, int64_t after, int64_t current);
  virtual void OnMoveStart() {}
  virtual void OnSetAniObjOver();
  virtual void OnSetHatred(TSVector, int) {}
  virtual void OnCancelHatred() {}
  void ForgetView() override;

  Weak<Entity> _AttackTarget;
  TimerSystem* mTimerSys = nullptr;
  Ref<EventMgr> mEventMgr;

 private:
  void AddController(Ref<CAttackedBase> controller);
  void RemoveController(std::size_t index);
  void RemoveControllers();
  void OnMaxHpChange(const std::string& eventString, int nType, const EventArgs& args);
  void OnMaxMpChange(const std::string& eventString, int nType, const EventArgs& args);
  void TickGuideMove();
  bool IsBusy() const;
  void Flinch();
  TSVector Muzzle(int index) const;

  unsigned stays = 0;  // a bit for each reason
  bool isPushed = false;
  std::vector<Ref<CAttackedBase>> _AttackList;
  std::vector<int> DebuffList, NeedReturnBulletList;
  int HitBackCurIndex = 0;
  bool IsGuideMoving = false;
  FP GuideMoveSpd, GuideMoveDuration, GuideMovePastTime;
  TSVector GuideMoveDir;
  std::function<void()> GuideFinishCb;
};
