// The data of a bullet: its attack, its counts while it flies, and its effects.
#pragma once

#include <functional>
#include <vector>

#include "battle/combat/attributes.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/hit.h"

struct ElemBombData;

// The attack of a bullet. The attack value, the chances of critical hits and the debuffs are the shooter's at the shot.
// The damage formulas read his other bonuses only when the bullet hits.
class BulletAttack : public Object {
 public:
  struct Args {
    Entity* entity = nullptr;
    int bulletid = 0;
    FP critFac = 1;
    bool noneWeaponMode = false;  // he fights with bare hands
    int extraHurt = 0, hitEffectID = 0;
    bool isSkill = false;  // a hero's skill: its attack is that of the bullet's row, plus extraHurt
  };
  explicit BulletAttack(const Args& args);

  Ref<CAttributeBase> attribute;  // shared with other bullets of the shooter: copy it before a change
  Ref<Entity> m_Entity;           // the shooter
  FP CritRate, CritSuperRate;     // chances of critical hits: 0.2 is 20 %
  FP CritFac = 1;                 // multiplies the damage of critical hits
  int HitEffectID = 0;            // 0: that of the bullet's row, or none if it flies by rays
  int CritDebuffID = 0;           // a buff for targets that are hit critically; 0: none
  FP BackRatio;                   // knock-back
  WeaponType SrcWeaponType = WeaponType::None;
  bool IsElem = false;  // each hit gives a debuff. Then CritFac counts only if the shooter has EnableElemCrit

  void SetBackRatio(FP value) { BackRatio = value; }
  int64_t GetAttack() const { return attack; }
  void SetAttack(int64_t value) { attack = value; }
  void AddAttack(int64_t value) { attack += value; }
  void AddAttackRatio(FP value) { damageFactor *= value; }
  void AddDebuff(int id) { extraDebuffs.push_back(id); }
  void SetIsElem(bool value) { IsElem = value; }
  CAttackData GetAttackStruct() const;
  void AddDebuffsToTarget(Entity& target) const;

 private:
  int64_t attack = 0;
  FP damageFactor = 1;
  std::vector<int> shootersDebuffs, extraDebuffs;  // buffs for hit targets. The second ones are only of this bullet
};
using CBulletAtkData = BulletAttack;  // old name

// An action that a bullet repeats. Only tests add one, by AddIntervalActionData().
struct CBulletIntervalData {
  bool mEnable = true;
  FP mCheckInterval;                      // s
  int mTickTimes = 0, mTickMaxTimes = 0;  // how often it has run, and how often it may
  FP mPastTime;                           // s since the last time
  std::function<void(BulletBaseEntity&)> mAction;
};

// The attack of a flying bullet, and what it has done so far.
class BulletState : public Object {
 public:
  void Init(BulletBaseEntity& bullet) { mBullet = &bullet; }
  // sAttr: changes of the attributes for this bullet alone, "ReboundWall + 2".
  void InitAtkData(Ref<BulletAttack> data, std::string_view sAttr);

  Ref<BulletAttack> RunningAtkData;                 // null: the bullet has no attack yet
  CAttackData TargHitData;                          // of the last hit
  FP DeadDelay;                                     // s that the bullet stays after its hit; 0: it ends at once
  int hittedTime = 0;                               // a count, not a time: how often it has hurt living targets
  int _ReboundWallCnt = 0, _ReboundWallCntMax = 0;  // bounces off walls: so far, and allowed
  std::shared_ptr<ElemBombData> BombData;           // null: the bullet is no bomb of an element
  bool mShowCreateEff = true;                       // an effect at the muzzle
  void SetShowEff(bool value) { mShowCreateEff = value; }

  // Enemies that the bullet flew through, and its leaps from one enemy to the next. The damage formulas read these, but
  // nothing counts them.
  int _EntThroughCnt = 0, _ArrowEjectCnt = 0;

  void CheckIntervalIfEnable();
  void OnDataDispose();

  // --- nothing here calls this
  void AddIntervalActionData(CBulletIntervalData data);

 private:
  BulletBaseEntity* mBullet = nullptr;  // owns this
  std::vector<std::shared_ptr<CBulletIntervalData>> mIntervalDataList;
};
using CBulletDataMgr = BulletState;  // old name

// Shows the effects of a bullet.
class BulletEffects : public Object {
 public:
  void Init(BulletBaseEntity& bullet) { mBullet = &bullet; }
  FP HitEffectScale;  // 0: the effects keep their size

  void PlayMuzzleEffect();
  void PlayEndEffect(TSVector pos, FP scale);  // 0: in its own size
  static void PlayEffect(int fxId, TSVector pos, Rotation rot, FP scale);

 private:
  BulletBaseEntity* mBullet = nullptr;
};
using CBulletShowMgr = BulletEffects;  // old name
