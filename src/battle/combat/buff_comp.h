// Timed buffs that are configured in code, and the component that holds them. The buffs of the buff table are not among
// them: those belong to the buff manager.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "battle/world/component.h"
#include "battle/world/life_cycle.h"
#include "platform/fixed.h"

class BuffEffect;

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
  int mCfgID = 0, mMaxOverlayCnt = 0, mFxID = 0;
  bool mShowUI = false;
  int mDuration = 0;  // ms; below 0: for ever
  BuffOverlayType mOverlayType = BuffOverlayType::NotOver_NotRefresh;
  BuffEffectType mEffectType{};
  std::vector<int> mIntervals;  // ms; effects that come back look at the first
  std::vector<std::string> mArgs;
};

class BuffComp : public BaseComponent {
 public:
  void RemoveBuff(BuffEffect& buff);
  void RemoveBuff(int buffID);
  BuffEffect* GetBuffByID(int buffID) const;
  void FrameTick() override;
  void CallDestroy() override;

  // --- nothing here calls these
  Ref<BuffEffect> CreateBuff(std::string_view typeStr, int buffID);  // starts at once; none for an unknown kind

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
  FP mPastTime, mEndTime;  // since its start, and on the battle's clock; s
  bool needRemove = false;
  Entity* EntSelf = nullptr;  // owns this
};
