// The living entity: the base class of heroes, monsters, bosses, summoned helpers ("assists"), townspeople, and traps
// that fight. On top of BaseEntity it has HP and attributes, an event bus of its own, buffs, a target and a weapon.
#pragma once

#include <map>

#include "battle/world/base_entity.h"
#include "battle/world/event_mgr.h"
#include "battle/world/hit.h"

struct TCharacter_Char;

// Why an entity may not walk. Several reasons can hold at once, and the entity walks again when all of them have ended.
enum class BlockReason {
  MeleeStrike,  // a combo with a weapon that allows no steps
  Shot,         // a charged shot, or the recovery after a shot
  KnockBack,    // a hit pushes the entity back
  Jump,         // a skill moves the hero
  Flash,        // the entity appears or vanishes: see SetFlashShow()
  Dialog,       // a window asks the player
  TownEntry,    // a teammate enters the town
  Cutscene,     // the camera shows the player something else
};

struct StepRules {
  bool throughEntity = false;  // true: heroes and their helpers don't stop the step
  bool slipping = true;        // true: slides along what stops the step, unless Entity::CanSlipping is false
};

class Entity : public BaseEntity, public IAttackable {
 public:
  Entity();
  ~Entity() override;

  // --- components
  Ref<AnimatorComp> AnimComp;
  Ref<::PassiveSkillComp> PassiveSkillComp;  // always empty: the game's passive skills are in SkillAgent
  Ref<::BuffComp> BuffComp;                  // always empty: the game's buffs are in the controller CBuffMgr

  // --- components of heroes. null: another entity
  Ref<::MoveComp> MoveComp;
  Ref<CWeaponComp> WeaponComp;
  Ref<::SkillComp> SkillComp;
  Ref<::FoodBuffComp> FoodBuffComp;

  // --- combat
  bool IsOnHeroesSide() const { return TypeEntity == ETypeEntity::Hero || TypeEntity == ETypeEntity::Assist; }
  Ref<CEntityData> DataEntity;      // HP, energy ("MP") and attributes. null: CallAwake() hasn't run yet
  Row<TCharacter_Char> Data_table;  // null: the table lacks this entity's id
  int RowWeapon() const;            // the id of the weapon in Data_table. 0: none
  Ref<CSkillAgent> SkillAgent;      // passive skills, and the ids of active ones
  Ref<MonsterWeapon> Weapon;        // of all but heroes, whose weapons are in WeaponComp
  Ref<CWalkCtrl> WalkCtrl;          // null: a hero, who walks by MoveComp
  Ref<AttackControl> AttackCtrl;    // where the entity faces
  int64_t HPValue() const;
  void SetHPValue(int64_t value);
  int64_t HPMaxValue() const;
  // A dead hero, or a hidden monster: it isn't really there. Nothing touches it, no ray hits it, searches by distance
  // leave it out, and bullets don't hurt it. Other hits still do, such as a fire that burns it already.
  bool IsGhost() const;

  // --- what the entity may do, and what may happen to it
  bool AllowMove() const { return moveBlocks == 0; }
  void BlockMove(BlockReason why) { moveBlocks |= 1u << int(why); }
  void UnblockMove(BlockReason why) { moveBlocks &= ~(1u << int(why)); }  // other reasons still hold
  bool AllowAttack = true;           // false: a hero starts no attack, as during a phase of a combo
  bool CanBeHatred = true;           // false: nobody aims at the entity, as at summoned helpers
  bool ForceHatredFlag = false;      // true: the entity has no target. Nothing here sets this
  bool ForceUpdateAtkTarget = true;  // false: a living, visible target is kept. Nothing here clears this
  bool EnableHittedAni = true;       // false: the entity doesn't flinch at hits
  bool ableToMoveVertical = false;   // true: steps may go up and down, as in a leap
  bool CanSlipping = true;           // false: the entity doesn't slide along walls, as during a melee strike
  bool playAttackWhenAniEnd = true;  // false: the end of a wind-up fires nothing. The behaviour tree fires the weapon

  // --- state
  bool IsSelf = false;                    // the hero of this device's player
  bool AnimInitOver = false;              // CallAwake() is done. Before, the entity doesn't act
  bool IsContinusAttackState = false;     // a hero's laser beam is on
  bool IsInCumulateState = false;         // a hero charges his weapon, or prepares to
  FP CumulatedTime;                       // s that the hero has been charging. 0: he isn't
  FP LastCumulatedTime;                   // s that he has charged for the next shot. 0: a plain shot
  bool IsInvisible = false;               // monsters don't aim at the entity
  bool IsInvincible = false;              // true: no damage, for invincibleTime after a revival without a team
  FP invincibleTime;                      // s without damage after each revival. Never counts down
  bool IsMovedBySkill = false;            // in this logic frame, also by an enemy's. Only a hero's view reads it
  bool WeaponHolded = true;               // false: the entity has thrown a boomerang, and it isn't back yet
  Ref<Entity> CallerEntity;               // the hero who has summoned this helper. null: not a helper
  Ref<EffectEntity> HatredEff;            // shown while a monster is lured
  Ref<EffectEntity> OverShieldEff;        // shown while there is an over-shield
  std::vector<TSVector> OffsetBullet;     // a hero's muzzles, along his own axes (see GetOffsetPos)
  std::function<void()> Action_OnAttack;  // called at each attack, except a hero's. Nothing here sets this
  Ref<EntityView> EntView;                // null until a view is bound
  std::vector<std::function<void()>> CacheViewFuncList;  // messages for EntView that wait until it is bound

  // --- the last hit, and the push that it starts. A "back ratio" is the speed of a push in m a second
  Ref<BaseEntity> HittedSrc;                 // the attacker. null: the hit had none
  TSVector HittedSrcPos;                     // where HittedSrc stood
  FP lastHittedTime;                         // s, by the world's clock
  FP HitBackRatio;                           // of each push, from the entity's row
  FP ExtraBackRatio;                         // what the last hit adds to HitBackRatio
  FP CurBackRatio;                           // of the present push
  static constexpr int HitBackFrameCnt = 6;  // logic frames that a push lasts

  // --- its target (attack_target.cpp)
  Entity* AttackTarget();  // null: none. May search the whole world, so call this once for each step
  void SetAttackTarget(Entity* target);

  // --- overrides of BaseEntity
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
  void BeHit(const HpChange& hit);                 // a positive number is damage, a negative one heals
  void BeHitAdd(HpChange change);                  // the other way round: a positive number heals
  void ChangeHP(int64_t damage);                   // below 0: heals. Skips shields, and doesn't kill: 0 HP may be left
  virtual void SendChangeHPView(int64_t deltaHP);  // plays the sound of a change that has happened, and shows the HP
  bool GetCanHitted() const;                       // false: the entity is invincible
  CAttackedData GetHittedData();                   // how the entity takes a hit that is about to land
  void SetHitted(const CAttackedData* data);  // a bullet makes the entity flinch, unless data forbids it. null: allowed
  bool SetHittedBack() { return SetHittedBack(HitBackRatio + ExtraBackRatio); }
  virtual bool SetHittedBack(FP speed);             // starts a push away from HittedSrcPos. false: none starts
  void UpdateHittedBack();                          // one logic frame of the push
  virtual void BeDrag(TSVector destPos, FP speed);  // one logic frame of a magnet's pull. speed: m a second

  // --- over-shield (combat/shield.cpp): healing beyond the maximum of HP saves the entity from one hit, if a passive
  // skill allows it
  void OnOverHp();
  void AddOverShieldEffect(bool bAdd);         // false: ends the effect
  Ref<EffectEntity> AddOverShieldEndEffect();  // shown when the over-shield has stopped a hit. null: no such effect

  // --- death. The entity is disposed some seconds later, and a hero can be revived
  void ExcuteDead(LogicGo* src);  // a hit kills: raises events, and calls OnDead(). src: the killer's body, or null
  virtual void OnDead();          // every death ends here
  void OnKillSelf() {             // dies without the events of a kill
    if (!IsDead()) OnDead();
  }
  bool GetIsDead() const { return IsDead(); }
  void DelayDisposeAll();  // calls DisposeAll() in 2 s
  void StartDissolve();    // the view lets the body dissolve

  // --- buffs and passive skills
  void AddBuffInternal(int buffID, std::vector<FP> args);  // args: numbers for the formulas of some buffs
  void AddBuff(int buffID) { AddBuffInternal(buffID, {}); }
  void RemoveBuff(int buffID);
  CBuffEffect* GetBuffByID(int buffID) const;
  bool HasBuff(int buffID) const { return GetBuffByID(buffID); }
  std::vector<Ref<CBuffEffect>> GetBuffListByID(int buffID) const;
  bool RemoveBuffByID(int buffID);  // false: the entity doesn't have this buff
  void RemoveAllBuffs();
  void AddDebuff(int id) { DebuffList.push_back(id); }  // bullets of this entity give the buff to those they hit
  void RemoveDebuff(int id);
  const std::vector<int>& GetDebuffList() const { return DebuffList; }
  void AddPassiveSkill(int skillID);
  void RemovePassiveSkill(int skillID);
  void DispatchPassiveSkillEvent(const std::string& eventType);  // to PassiveSkillComp, not to SkillAgent

  // --- Weapon: not for heroes
  virtual void InitWeapon(int weaponID);  // replaces the weapon
  void ChangeWeapon(int weaponID);        // does the same
  void WeaponAttack();
  virtual void PlayAttack();  // fires at the end of the wind-up "AttackPrev"
  FP GetAttackRange() const;
  FP GetScoutRange() const;  // how far the entity sees

  // --- effects (entity_effects.cpp)
  void PlayEffect(int fxID);  // at the entity's place, turned like the entity
  void PlayEffect(int fxID, TSVector pos, Rotation rot, float effectScale = 0);       // scale 0: the effect's own
  void PlayEffectAhead(int fxID, FP distance);                                        // in front of the entity's view
  void PlayHittedEffect(TSVector pos, Rotation rot, int hittedFxID, FP effectScale);  // hittedFxID 0: no effect
  // These effects follow the entity. null: no such row. Only the "physic" ones have a size, and can hit.
  Ref<EffectEntity> CreateEffectAutoRelease(int fxID, Rotation rot, TSVector offset, int lifeMs);
  Ref<PureEffectEntity> CreatePureEffectByID(int fxID, Rotation rot, TSVector offset);
  Ref<EffectEntity> CreatePhysicEffectByID(int fxID, Rotation rot);
  Ref<EffectEntity> CreatePhysicEffectByID(int fxID);
  void DisposeEffectList(const std::vector<Ref<EffectEntity>>& effs);
  void DisposeEffect(EffectEntity* eff);

  // --- places and moves
  void SelfMoveBy(TSVector step, const StepRules& rules = {});  // walls stop the step
  void MoveStart() { OnMoveStart(); }
  virtual bool GetMoving();  // the entity walks
  FP GetRadius() const;
  // Turns an offset along the entity's axes (x right, y up, z forward) into an offset in the world.
  TSVector GetOffsetPos(TSVector offset) const;
  // Where a bullet appears if the entity is at originPos. index: of the muzzle. An unknown index means the first one.
  TSVector GetBulletCreatePos(TSVector originPos, int index) const;
  // The same along other axes than the entity's. extraOffset is added to the muzzle's offset.
  TSVector GetBulletRelativeCreatePos(TSVector originPos, TSVector right, TSVector up, TSVector forward,
                                      TSVector extraOffset, int index) const;
  void OnMoveSpeedUpdate();  // to be called when the attributes for the speed have changed
  // Moves the entity by delta in duration seconds, through everything.
  void GuideMove(TSVector delta, FP duration, std::function<void()> onArrival);
  // bShow true: the entity appears after waitTime + 0.2 seconds. bShow false: it vanishes at once, and onDone is called
  // after waitTime seconds. Meanwhile it can't walk.
  void SetFlashShow(bool bShow, FP waitTime, std::function<void()> onDone = {});

  // --- charge
  void UpdateCumulateTime(FP deltaTime);  // one logic frame of the charge
  void OnCumulateTimeUpdate();            // a melee weapon is shown larger while it charges

  // --- invisibility (attack_target.cpp)
  void SetInvisible();  // monsters don't aim at the entity until ResumeVisible()
  void ResumeVisible();
  void SetViewInvisible();  // changes only the picture, until ResumeViewVisible()
  void ResumeViewVisible();

  // --- "Hatred" is a lure here (skill/lure.cpp): a monster walks to targetPos. Others ignore it
  void SetHatred(TSVector targetPos, int effID) { OnSetHatred(targetPos, effID); }  // effID 0: no effect is shown
  void CancelHatred() { OnCancelHatred(); }

  // --- boomerangs (bullet/boomerang.cpp): WeaponHolded is false until the last one is back
  void AddNeedReturnBullet(int bulletID);
  void RemoveNeedReturnBullet(int bulletID);

  // --- nothing here calls these
  void ChangeMP(int64_t cost);  // takes energy away
  void MarkDead() { SetIsDead(true); }
  FP GetWeaponSpeed() const;
  Ref<PureEffectEntity> CreatePureEffectByPath(const std::string& fxPath, Rotation rot, TSVector offset);
  void SetAniObjOver() { OnSetAniObjOver(); }  // the view has another model: the animation states begin anew
  void SetHatredEffectScale(FP scale);
  void RemoveEvent(std::string_view eventKey);  // with all its handlers
  void RemoveAllEvent();
  template <class T>
  void RemoveController() {  // the last added controller of this type
    for (std::size_t i = _AttackList.size(); i-- > 0;) {
      if (dynamic_cast<T*>(_AttackList[i].Get())) return RemoveController(i);
    }
  }

 protected:
  void OnBindComps() override;
  void BindPhysicsByCfg(int id, const CustomColliderData& data);  // the body, from its file in ColliderCfg
  void OnBeHit();
  virtual CAttackedData OnHittedData(CAttackedData data) { return data; }  // no class overrides this
  virtual void OnHpChange(int64_t oldMax, int64_t newMax, int64_t hp);     // the maximum of HP has changed
  virtual void OnMoveStart() {}                                            // no class overrides this
  virtual void OnSetAniObjOver();
  virtual void OnSetHatred(TSVector, int) {}
  virtual void OnCancelHatred() {}
  void ClearView() override;

  Weak<Entity> _AttackTarget;  // of heroes and traps. Other entities search anew with each AttackTarget()
  TimerSystem* mTimerSys = nullptr;
  Ref<EventMgr> mEventMgr;

 private:
  void AddController(Ref<CAttackedBase> controller);
  void RemoveController(std::size_t index);
  void RemoveControllers();
  void OnMaxHpChange(const std::string& eventString, int nType, const EventArgs& args);
  void OnMaxMpChange(const std::string& eventString, int nType, const EventArgs& args);
  void TickGuideMove();
  int ApplyDefence(int damage);
  bool IsBusy() const;
  void Flinch();
  TSVector MuzzleOffset(int index) const;

  unsigned moveBlocks = 0;                      // a bit for each BlockReason that holds
  std::vector<Ref<CAttackedBase>> _AttackList;  // the controllers
  std::vector<int> DebuffList;                  // ids of buffs
  std::vector<int> NeedReturnBulletList;        // config ids of the boomerangs that are out

  // --- the push that runs
  bool isPushed = false;
  int HitBackCurIndex = 0;  // logic frames that it has lasted

  // --- GuideMove()
  bool IsGuideMoving = false;
  TSVector GuideMoveDir;
  FP GuideMoveSpd;                          // m a second
  FP GuideMoveDuration, GuideMovePastTime;  // s
  std::function<void()> GuideFinishCb;
};
