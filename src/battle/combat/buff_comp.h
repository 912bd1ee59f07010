// Buffs that are configured in code, and an entity's component for them. Nothing here creates such a buff: all buffs of
// the game are in the buff table, and belong to CBuffMgr.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "battle/world/component.h"
#include "battle/world/life_cycle.h"
#include "platform/fixed.h"

class BuffEffect;

// The two enums are only stored. The name given to CreateBuff() decides what a buff does.
enum class BuffOverlayType { NotOver_Refresh, NotOver_NotRefresh, Over_Refresh, Over_NotRefresh, OverLevel };
enum class BuffEffectType {
  Dizzy,
  Invincible,
  IntervalAddBuff,
  ModifyAttrOnce,
  ModifyAttr,
  ImmuneDamage,
  AddBuff,
  CreateMirror
};

struct BuffEffectCfgBase {
  int mCfgID = 0, mMaxOverlayCnt = 0, mFxID = 0;  // only mCfgID is read
  bool mShowUI = false;                           // nothing reads it
  int mDuration = 0;                              // ms; below 0: for ever
  BuffOverlayType mOverlayType = BuffOverlayType::NotOver_NotRefresh;
  BuffEffectType mEffectType{};
  std::vector<int> mIntervals;     // ms; only the first is used
  std::vector<std::string> mArgs;  // for "IntervalAddBuff": ids of the buff table
};

class BuffComp : public BaseComponent {
 public:
  void RemoveBuff(BuffEffect& buff);
  void RemoveBuff(int buffID);
  BuffEffect* GetBuffByID(int buffID) const;
  void FrameTick() override;
  void CallDestroy() override;

  // --- nothing here calls these
  // Starts a buff: "Dizzy", "Invincible", "Interval" or "IntervalAddBuff". null: unknown name. buffID is a
  // configuration of ConfigMgr.
  Ref<BuffEffect> CreateBuff(std::string_view typeStr, int buffID);

 private:
  std::vector<Ref<BuffEffect>> mBuffList;
};

class BuffEffect : public BaseLifeCycle {
 public:
  const BuffEffectCfgBase& Cfg() const { return mCfg; }
  bool NeedRemove() const { return needRemove; }
  void Init(int id, Entity& entity);
  void CallAwake() override;
  virtual void FrameTick();

 protected:
  FP DurationFP() const { return FP(mCfg.mDuration) / 1000; }
  bool IsForever() const { return mCfg.mDuration < 0; }
  BuffEffectCfgBase mCfg;
  FP mPastTime;  // s since the start
  FP mEndTime;   // on the battle's clock
  bool needRemove = false;
  Entity* EntSelf = nullptr;  // owns this
};
