// The living entity: the base class of heroes, monsters, bosses, summoned helpers ("assists"), townspeople, and traps
// that fight. On top of BaseEntity it has HP and attributes, an event bus of its own, buffs, a target and a weapon.
#pragma once

#include <map>

#include "battle/world/base_entity.h"
#include "battle/world/event_mgr.h"
#include "battle/world/hit.h"

struct TCharacter_Char;

// Why an entity may not walk. Several reasons can hold at once; each one ends without touching the others.
enum class BlockReason {
  MeleeStrike,  // a melee strike that allows no steps
  Shot,         // a charged shot, or the recovery after a shot
  KnockBack,    // a hit pushes the entity back
  Jump,         // a skill moves the hero
  Flash,        // SetFlashShow() lets the entity appear or vanish
  Dialog,       // a window asks the player
  TownEntry,    // a teammate enters the town
  Cutscene,     // the camera shows the player something else
};

struct StepRules {
  bool throughEntity = false;  // true: heroes and their helpers don't stop the step
  bool slipping = true;        // true: the entity slides along what stops the step
};

class Entity : public BaseEntity, public IAttackable {
 public:
  Entity();
  ~Entity() override;

  // --- components. Only heroes have the last four
  Ref<AnimatorComp> AnimComp;
  Ref<::PassiveSkillComp> PassiveSkillComp;  // empty in the game: passive skills are in SkillAgent
  Ref<::BuffComp> BuffComp;                  // empty in the game: buffs are in the controller CBuffMgr
  Ref<::MoveComp> MoveComp;
  Ref<CWeaponComp> WeaponComp;
  Ref<::SkillComp> SkillComp;
  Ref<::FoodBuffComp> FoodBuffComp;

  // --- combat
  bool IsOnHeroesSide() const { return TypeEntity == ETypeEntity::Hero || TypeEntity == ETypeEntity::Assist; }
  Ref<CEntityData> DataEntity;      // HP, energy ("MP") and attributes. null: CallAwake() hasn't run yet
  Row<TCharacter_Char> Data_table;  // null: the table lacks this entity's id
  int RowWeapon() const;            // the id of the weapon in Data_table. 0: none
  Ref<CSkillAgent> SkillAgent;      // its passive skills, and the ids of its active ones
  Ref<WpObj_Base> Weapon;           // of monsters and traps; a hero's weapons are in WeaponComp
  Ref<CWalkCtrl> WalkCtrl;          // null: a hero, who walks by MoveComp
  Ref<AttackControl> AttackCtrl;    // where it faces
  int64_t HPValue() const;
  void SetHPValue(int64_t value);
  int64_t HPMaxValue() const;

  // --- what the entity may do, and what may happen to it
  bool AllowMove() const { return moveBlocks == 0; }
  void BlockMove(BlockReason why, bool on = true) {
    moveBlocks = on ? moveBlocks | 1u << int(why) : moveBlocks & ~(1u << int(why));
  }
  bool AllowAttack = true;           // false: a hero starts no attack, as during a phase of a combo
  bool CanBeHatred = true;           // false: nobody aims at it, as at summoned helpers
  bool ForceHatredFlag = false;      // true: it has no target. Nothing here sets this
  bool ForceUpdateAtkTarget = true;  // false: a living target that can be seen is kept. Nothing here clears this
  bool EnableHittedAni = true;       // false: hits don't make it flinch
  bool ableToMoveVertical = false;   // true while it leaps
  bool CanSlipping = true;           // false: it doesn't slide along walls, as during a melee strike
  bool playAttackWhenAniEnd = true;  // false: PlayAttack() does nothing, since the behaviour tree fires the weapon

  // --- state
  bool IsSelf = false;                         // the hero of this device's player
  bool AnimInitOver = false;                   // CallAwake() is done. Before, the entity doesn't act
  bool IsContinusAttackState = false;          // a hero's laser beam is on
  bool IsInCumulateState = false;              // a hero charges his weapon, or prepares to
  FP CumulatedTime, LastCumulatedTime;         // s: of the charge that runs; of the one that the next shot releases
  bool IsInvisible = false;                    // monsters don't aim at it
  bool IsInvincible = false;                   // a hero who has just revived alone takes no damage
  FP invincibleTime;                           // s, how long IsInvincible lasts
  bool WeaponHolded = true;                    // false: a boomerang is still out
  Ref<Entity> CallerEntity;                    // of a summoned helper: its hero
  Ref<EffectEntity> HatredEff, OverShieldEff;  // shown while it is lured; while it has an over-shield
  std::vector<TSVector> OffsetBullet;          // a hero's muzzles, along his own axes (see GetOffsetPos)
  std::function<void()> Action_OnAttack;       // called at each attack but a hero's. Nothing here sets this
  Ref<EntityView> EntView;                     // null until a view is bound
  std::vector<std::function<void()>> CacheViewFuncList;  // messages for EntView that wait until it is bound

  // --- the last hit
  Ref<BaseEntity> HittedSrc;  // null: nobody's
  TSVector HittedSrcPos;      // where HittedSrc stood
  FP lastHittedTime;          // s, by the world's clock
  // How fast hits push the entity back, in units a second: its row's value, what the last hit adds, the push that runs.
  FP HitBackRatio, ExtraBackRatio, CurBackRatio;
  static constexpr int HitBackFrameCnt = 6;  // logic frames that a push lasts

  // --- its target (attack_target.cpp)
  Entity* AttackTarget();  // null: none. May search the whole world, so read it once for each step
  void SetAttackTarget(Entity* target);

  // --- the steps of its life: see BaseEntity
  void CallAwake() override;
  void CallStart() override;
  void CallDestroy() override;
  void FrameTick() override;
  void OnBindView() override;
  void ReleaseRefs() override;
  void AddTo(StateHasher& hash) const override;
  void FillViewState(EntityViewState& shown) const override;
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;

  // --- its own event bus
  void AddEvent(std::string_view eventKey, EventHandle handle);
  void RemoveEvent(std::string_view eventKey, const EventHandle& handle);
  void DispatchEvent(std::string_view eventKey, int nType, const EventArgs& args = {});

  // --- commands: hits and buffs. Each controller picks those that it handles: CAttackedControl hits, CBuffMgr buffs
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

  // --- stuns (combat/stuns.cpp): a stunned entity breaks off its attack, starts nothing, and is neither pushed nor
  // turned
  bool IsDizzy() const;
  void OnDizzy(bool stunned);  // CEntityData::UpdateDizzy tells that the first stun began, or the last one ended

  // --- hits after the damage formulas (hit_reaction.cpp)
  void BeHit(const HpChange& hit);  // a positive number is damage, a negative one heals
  void BeHitAdd(HpChange change);   // the other way round: a positive number heals
  void ChangeHP(int64_t value);     // takes value HP away, or heals below 0. Skips shields, and never kills
  virtual void SendChangeHPView(int64_t deltaHP);  // shows and plays a change of HP that has happened
  bool GetCanHitted() const;
  CAttackedData GetHittedData();              // how the entity takes a hit that is about to land
  void SetHitted(const CAttackedData* data);  // lets the entity flinch from a bullet. null: without asking data
  bool SetHittedBack() { return SetHittedBack(HitBackRatio + ExtraBackRatio); }
  virtual bool SetHittedBack(FP backRatio);  // starts a push away from HittedSrcPos. Nothing reads the result
  void UpdateHittedBack();                   // one logic frame of the push
  virtual void BeDrag(TSVector destPos, FP magneticFactor);  // one frame of a magnet's pull, in units a second

  // --- over-shield (combat/shield.cpp): healing beyond the maximum of HP saves the entity from one hit, if a passive
  // skill allows it
  void OnOverHp();
  void AddOverShieldEffect(bool bAdd);
  Ref<EffectEntity> AddOverShieldEndEffect();

  // --- death
  void ExcuteDead(LogicGo* src);  // by a hit: tells everybody, and then calls OnDead(). src: the killer's body, or null
  virtual void OnDead();          // every death ends here
  void OnKillSelf() {             // without the events of a kill
    if (!IsDead()) OnDead();
  }
  bool GetIsDead() const { return IsDead(); }
  void DelayDisposeAll();  // in 2 s
  void StartDissolve();    // the view lets the body dissolve

  // --- buffs and passive skills
  void AddBuffInternal(int buffID, std::vector<FP> args);  // args: numbers that some buffs are computed with
  void AddBuff(int buffID) { AddBuffInternal(buffID, {}); }
  void RemoveBuff(int buffID);
  CBuffEffect* GetBuffByID(int buffID) const;
  bool HasBuff(int buffID) const { return GetBuffByID(buffID); }
  std::vector<Ref<CBuffEffect>> GetBuffListByID(int buffID) const;
  bool RemoveBuffByID(int buffID);  // false: the entity doesn't have this buff
  void RemoveAllBuffs();
  void AddDebuff(int id) { DebuffList.push_back(id); }  // its bullets give this buff to those they hit
  void RemoveDebuff(int id);
  const std::vector<int>& GetDebuffList() const { return DebuffList; }
  void AddPassiveSkill(int skillID);
  void RemovePassiveSkill(int skillID);
  void DispatchPassiveSkillEvent(const std::string& eventType);  // to PassiveSkillComp, not to SkillAgent

  // --- Weapon
  virtual void InitWeapon(int weaponID);  // in place of the one before
  void ChangeWeapon(int weaponID);        // the same
  void WeaponAttack();
  virtual void PlayAttack();  // at the end of the wind-up "AttackPrev". Heroes' weapons fire by themselves
  FP GetAttackRange() const;
  FP GetScoutRange() const;  // how far it sees

  // --- effects (entity_effects.cpp)
  void PlayEffect(int fxID);  // at the entity's place, turned like the entity
  void PlayEffect(int fxID, TSVector pos, Rotation rot, float effectScale = 0);       // scale 0: the effect's own
  void PlayEffectAhead(int fxID, FP distance);                                        // in front of the entity's view
  void PlayHittedEffect(TSVector pos, Rotation rot, int hittedFxID, FP effectScale);  // hittedFxID 0: none
  // These effects follow the entity. null: no such row. Only the "physic" ones have a size, and can hit.
  Ref<EffectEntity> CreateEffectAutoRelease(int fxID, Rotation rot, TSVector offset, int autoDeleateTime);  // ms
  Ref<PureEffectEntity> CreatePureEffectByID(int fxID, Rotation rot, TSVector offset);
  Ref<EffectEntity> CreatePhysicEffectByID(int fxID, Rotation rot);
  Ref<EffectEntity> CreatePhysicEffectByID(int fxID);
  void DisposeEffectList(const std::vector<Ref<EffectEntity>>& effs);
  void DisposeEffect(EffectEntity* eff);

  // --- places and moves
  void SelfMoveBy(TSVector pos, const StepRules& rules = {});  // by a step, which walls stop
  void MoveStart() { OnMoveStart(); }
  virtual bool GetMoving();  // it walks
  FP GetRadius() const;
  // Turns an offset along the entity's axes (x right, y up, z forward) into one of the world.
  TSVector GetOffsetPos(TSVector offset) const;
  // Where a bullet of the muzzle index appears if the entity is at originPos. An unknown index means the first muzzle.
  TSVector GetBulletCreatePos(TSVector originPos, int index) const;
  // The same along other axes, and moved by offsetBullet2.
  TSVector GetBulletRelativeCreatePos(TSVector originPos, TSVector right, TSVector up, TSVector forward,
                                      TSVector offsetBullet2, int index) const;
  void OnMoveSpeedUpdate();  // its attributes have changed
  // Moves the entity by delta in duration seconds, through everything. It stops up to one frame's step short.
  void GuideMove(TSVector delta, FP duration, std::function<void()> finishCb);
  // bShow: the entity appears waitTime + 0.2 seconds later. Otherwise it vanishes at once, and finishCb comes after
  // waitTime seconds. It can't walk meanwhile.
  void SetFlashShow(bool bShow, FP waitTime, std::function<void()> finishCb = {});

  // --- charge
  void UpdateCumulateTime(FP deltaTime);
  void OnCumulateTimeUpdate();

  // --- invisibility. The last two change only the picture, and not whether monsters find the entity
  void SetInvisible();
  void ResumeVisible();
  void SetViewInvisible();
  void ResumeViewVisible();

  // --- lures (skill/lure.cpp). Only monsters follow them
  void SetHatred(TSVector targetPos, int effID) { OnSetHatred(targetPos, effID); }  // effID 0: no effect is shown
  void CancelHatred() { OnCancelHatred(); }

  // --- boomerangs (bullet/boomerang.cpp): WeaponHolded is false until the last one is back
  void AddNeedReturnBullet(int bulletID);
  void RemoveNeedReturnBullet(int bulletID);

  // --- nothing here calls these
  void ChangeMP(int64_t value);  // takes energy away
  void MarkDead() { SetIsDead(true); }
  FP GetWeaponSpeed() const;
  Ref<PureEffectEntity> CreatePureEffectByPath(const std::string& fxPath, Rotation rot, TSVector offset);
  void SetAniObjOver() { OnSetAniObjOver(); }  // the view has another model: the animations begin anew
  void SetHatredEffectScale(FP scale);
  void RemoveEvent(std::string_view eventKey);  // with all its handlers
  void RemoveAllEvent();
  template <class T>
  void RemoveController() {  // the one that was added last
    for (std::size_t i = _AttackList.size(); i-- > 0;) {
      if (dynamic_cast<T*>(_AttackList[i].Get())) return RemoveController(i);
    }
  }

 protected:
  void OnBindComps() override;
  void BindPhysicsByCfg(int id, const CustomColliderData& data);  // the body, from its file in ColliderCfg
  void OnBeHit();
  virtual CAttackedData OnHittedData(CAttackedData data) { return data; }   // no class changes the data
  virtual void OnHpChange(int64_t before, int64_t after, int64_t current);  // before, after: the maximum of HP
  virtual void OnMoveStart() {}                                             // no class needs it
  virtual void OnSetAniObjOver();
  virtual void OnSetHatred(TSVector, int) {}
  virtual void OnCancelHatred() {}
  void ClearView() override;

  Weak<Entity> _AttackTarget;  // read only for heroes and traps: the others search anew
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
  TSVector MuzzleOffset(int index) const;

  unsigned moveBlocks = 0;  // a bit for each of Stays
  bool isPushed = false;
  std::vector<Ref<CAttackedBase>> _AttackList;  // the controllers
  std::vector<int> DebuffList;
  std::vector<int> NeedReturnBulletList;  // the boomerangs that are out, by their config ids
  int HitBackCurIndex = 0;                // frames that the push has lasted
  bool IsGuideMoving = false;
  FP GuideMoveSpd, GuideMoveDuration, GuideMovePastTime;  // units a second; s
  TSVector GuideMoveDir;
  std::function<void()> GuideFinishCb;
};
