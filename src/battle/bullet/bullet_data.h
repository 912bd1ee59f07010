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
    bool clear = false;  // true: only the attributes of the shooter's row, without his bonuses. Nothing sets it
    bool noneWeaponMode = false;  // he fights with bare hands
    int extraHurt = 0, hitEffectID = 0;
    bool isSkill = false;  // a hero's skill: its attack is that of the bullet's row, plus extraHurt
  };
  explicit BulletAttack(const Args& args);

  Ref<CAttributeBase> attribute;  // shared with other bullets of the shooter: copy it before a change
  Ref<Entity> m_Entity;           // the shooter
  FP CritRate, CritSuperRate;     // chances of critical hits: 0.2 is 20 %
  FP CritFac = 1;                 // multiplies the damage of critical hits
  int ExtraHurt = 0;
  int HitEffectID = 0;   // 0: that of the bullet's row, or none if it flies by rays
  int CritDebuffID = 0;  // a buff for targets that are hit critically; 0: none
  FP BackRatio;          // knock-back
  WeaponType SrcWeaponType = WeaponType::None;
  bool IsElem = false;  // its hits give a debuff. Then CritFac counts only if the shooter has EnableElemCrit
  int mThroughEnemy = 0, mHitCreate2 = 0, mHitSputter = 0;  // nothing sets these

  void SetBackRatio(FP value) { BackRatio = value; }
  void SetAttack(int64_t value) { _attackValue = value; }
  void AddAttack(int64_t value) { _attackValue += value; }
  void AddAttackRatio(FP value) { _attackPercent *= value; }
  void AddDebuff(int id) { mExtraDebuffList.push_back(id); }
  void SetIsElem(bool value) { IsElem = value; }
  CAttackData GetAttackStruct() const;
  void AddDebuffsToTarget(Entity& target) const;

  // --- nothing here calls these
  bool GetThroughEnemy() const { return mThroughEnemy > 0; }
  bool GetHitCreate2() const { return mHitCreate2 > 0; }
  bool GetHitSputter() const { return mHitSputter > 0; }
  int64_t GetAttack() const { return _attackValue; }
  void ArrowEjectAction(FP value) { mThunderRatio *= value; }

 private:
  int64_t _attackValue = 0;
  FP _attackPercent = 1;  // a factor of the damage
  FP mThunderRatio = 1;   // the argument of the debuffs, which multiplies the effects of some of them
  std::vector<int> mDebuffList, mExtraDebuffList;  // buffs for hit targets: of the shooter, and of this bullet
};
using CBulletAtkData = BulletAttack;  // its name in the game

// An action that a bullet repeats. Only tests add one, by AddIntervalActionData().
struct CBulletIntervalData {
  bool mEnable = true;
  FP mCheckInterval;                      // s
  int mTickTimes = 0, mTickMaxTimes = 0;  // how often it has run, and how often it may
  FP mPastTime;                           // s since the last time
  std::function<void(BulletBaseEntity&)> mAction;
};

class BulletState : public Object {
 public:
  void Init(BulletBaseEntity& bullet) { mBullet = &bullet; }
  void InitByID(int id, int deadDelay);  // ms
  // sAttr: changes of the attributes for this bullet alone, "ReboundWall + 2".
  void InitAtkData(Ref<BulletAttack> data, std::string_view sAttr);
  void RefreshAttr();  // reads the limits below from the attack. Makes a random draw if it has ArrowEject

  Ref<BulletAttack> RunningAtkData;  // null: the bullet has no attack yet
  CAttackData TargHitData;           // of the last hit
  int _BulletID = 0;
  int _ReboundWallCnt = 0, _ReboundWallCntMax = 0;  // bounces off walls: so far, and allowed
  int _ArrowEjectCnt = 0, _ArrowEjectCntMax = 0;    // the same of leaps from one enemy to the next. Nothing counts them
  int _EntThroughCnt = 0;                           // enemies that it flew through. Nothing counts them
  int hittedTime = 0;                               // a count, not a time: how often it has hurt living targets
  bool mShowCreateEff = true;
  std::shared_ptr<ElemBombData> BombData;
  FP DeadDelay;               // s that the bullet stays after its hit; 0: it ends at once
  FP DeadDelayLeftTime = -1;  // s; -1: it hasn't hit
  void SetShowEff(bool value) { mShowCreateEff = value; }

  void CheckIntervalIfEnable();
  void OnDataDispose();

  // --- nothing here calls these
  bool GetInit() const { return _BInit; }
  void SetInit(bool value) { _BInit = value; }
  bool CalcArrowEject() const { return _ArrowEjectCnt < _ArrowEjectCntMax; }  // another leap is left
  void AddIntervalActionData(CBulletIntervalData data);

 private:
  bool _BInit = false;
  BulletBaseEntity* mBullet = nullptr;  // owns this
  std::vector<std::shared_ptr<CBulletIntervalData>> mIntervalDataList;
};
using CBulletDataMgr = BulletState;  // its name in the game

// Shows the effects of a bullet.
class BulletEffects : public Object {
 public:
  void Init(BulletBaseEntity& bullet) { mBullet = &bullet; }
  FP HitEffectScale;  // 0: the effects keep their size

  void CheckBulletEffCreate();
  void BulletEffCreate();
  void ShowCreateEffect(TSVector offset);  // from the bullet
  void BulletDeadEffCreate();
  void BulletDeadEffCreate(Row<TWeapon_weapon> row, int fxId, TSVector pos, Rotation rot, FP scale);
  static void PlayEffect(int fxId, TSVector pos, Rotation rot, FP scale);

 private:
  BulletBaseEntity* mBullet = nullptr;
};
using CBulletShowMgr = BulletEffects;  // its name in the game
