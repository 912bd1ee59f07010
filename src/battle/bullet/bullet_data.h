// What a bullet carries: the shooter's strength at the shot, its counts while it flies, and its effects.
#pragma once

#include <functional>
#include <vector>

#include "battle/combat/attributes.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/hit.h"

struct ElemBombData;

// The shooter as he was when he fired: what he gains or loses later does not change the hit.
class CBulletAtkData : public Object {
 public:
  struct Args {
    Entity* entity = nullptr;
    int bulletid = 0;
    FP critFac = 1;
    bool clear = false;  // only what his character row gives
    bool noneWeaponMode = false;
    int extraHurt = 0, hitEffectID = 0;
    bool isSkill = false;
  };
  explicit CBulletAtkData(const Args& args);

  Ref<CAttributeBase> attribute;  // shared with his other shots
  Ref<Entity> m_Entity;
  FP CritRate, CritSuperRate, CritFac = 1;
  int ExtraHurt = 0, HitEffectID = 0, CritDebuffID = 0;
  FP BackRatio;  // knock-back
  WeaponType SrcWeaponType = WeaponType::None;
  bool IsElem = false;
  int mThroughEnemy = 0, mHitCreate2 = 0, mHitSputter = 0;  // for a bullet's own class to ask for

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
  FP _attackPercent = 1, mThunderRatio = 1;
  std::vector<int> mDebuffList, mExtraDebuffList;
};

// Something that a bullet does every so often.
struct CBulletIntervalData {
  bool mEnable = true;
  FP mCheckInterval;  // s
  int mTickTimes = 0, mTickMaxTimes = 0;
  FP mPastTime;
  std::function<void(BulletBaseEntity&)> mAction;
};

class CBulletDataMgr : public Object {
 public:
  void Init(BulletBaseEntity& bullet) { mBullet = &bullet; }
  void InitByID(int id, int deadDelay);
  void InitAtkData(Ref<CBulletAtkData> data, std::string_view sAttr);
  void RefreshAttr();  // draws

  Ref<CBulletAtkData> RunningAtkData;  // none until the bullet is armed
  CAttackData TargHitData;
  int _BulletID = 0;
  int _ArrowEjectCnt = 0, _ArrowEjectCntMax = 0, _ReboundWallCnt = 0, _ReboundWallCntMax = 0, _EntThroughCnt = 0;
  int hittedTime = 0;
  bool mShowCreateEff = true;
  std::shared_ptr<ElemBombData> BombData;
  FP DeadDelay, DeadDelayLeftTime = -1;  // s; -1: it has not begun
  void SetShowEff(bool value) { mShowCreateEff = value; }

  void CheckIntervalIfEnable();
  void OnDataDispose();

  // --- nothing here calls these
  bool GetInit() const { return _BInit; }
  void SetInit(bool value) { _BInit = value; }
  bool CalcArrowEject() const { return _ArrowEjectCnt < _ArrowEjectCntMax; }
  void AddIntervalActionData(CBulletIntervalData data);

 private:
  bool _BInit = false;
  BulletBaseEntity* mBullet = nullptr;  // owns this
  std::vector<std::shared_ptr<CBulletIntervalData>> mIntervalDataList;
};

class CBulletShowMgr : public Object {
 public:
  void Init(BulletBaseEntity& bullet) { mBullet = &bullet; }
  FP HitEffectScale;  // 0: the effects' own

  void CheckBulletEffCreate();
  void BulletEffCreate();
  void ShowCreateEffect(TSVector offset);  // from the bullet
  void BulletDeadEffCreate();
  void BulletDeadEffCreate(Row<TWeapon_weapon> row, int fxId, TSVector pos, Rotation rot, FP scale);
  static void PlayEffect(int fxId, TSVector pos, Rotation rot, FP scale);

 private:
  BulletBaseEntity* mBullet = nullptr;
};
