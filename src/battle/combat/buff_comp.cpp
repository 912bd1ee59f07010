// Buffs that are configured in code. Nothing here creates such a buff: all buffs of the game are in the buff table, and
// belong to CBuffMgr.
#include "battle/combat/buff_comp.h"

#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/world/config_mgr.h"
#include "battle/world/frame_time.h"
#include "battle/world/timer_system.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

// Runs timed effects on an entity: stuns, invincibility, and further buffs added at intervals. A
// name picks the class from a table, and a configuration id supplies the numbers.
// BuffComp::CreateBuff() calls Init(), then CallStart(), and only then lists the buff. In each
// frame the component first removes the buffs marked earlier, then ticks the others, which may
// mark themselves. RemoveBuff() takes the start back through CallDestroy().
void BuffEffect::Init(int id, Entity& entity) {
  EntSelf = &entity;
  mCfg = ConfigMgr::GetBuffCfgByID(id);
  // Must follow the reading of mCfg, whose duration sets the end: 10000 ms end 10 s from now.
  CallAwake();
}

void BuffEffect::CallAwake() {
  if (!IsForever()) mEndTime = TimerSystem::Get()->AliveTime() + DurationFP();
}

void BuffEffect::FrameTick() {
  mPastTime += LogicFrameDeltaFP;
  // Only marks the buff; the component removes it in its next frame. An unknown id has the
  // duration 0, so its first tick marks it.
  if (!IsForever()) needRemove = TimerSystem::Get()->AliveTime() >= mEndTime;
}

// --- kinds

namespace {

class BuffEffectDizzy : public BuffEffect {
  void CallStart() override { EntSelf->DataEntity->UpdateDizzy(1); }
  void CallDestroy() override { EntSelf->DataEntity->UpdateDizzy(-1); }
};

class BuffEffectInvincible : public BuffEffect {
  void CallStart() override { EntSelf->DataEntity->UpdateInvincible(true); }
  void CallDestroy() override { EntSelf->DataEntity->UpdateInvincible(false); }
};

class BuffEffectInterval : public BuffEffect {
 public:
  void CallStart() override {
    if (mCfg.mIntervals.empty()) {
      return Diagnostic::Error("[BuffEffectInterval] CallStart IntervalCfg == null error");
    }
    Interval = FP(mCfg.mIntervals[0]) / 1000;
    // The first trigger comes a full interval after the start: 5000 ms give 5 s.
    NextTrigTime = Interval;
  }
  void FrameTick() override {
    BuffEffect::FrameTick();
    // The base has just updated both values, so a buff whose time ends in this frame doesn't
    // trigger any more.
    if (!needRemove && !mCfg.mIntervals.empty() && mPastTime >= NextTrigTime) Execute();
  }

 protected:
  // Counts from the frame that triggered: if 5 s are reached at 5.02 s, the next trigger is due at
  // 10.02 s.
  virtual void Execute() { NextTrigTime = mPastTime + Interval; }
  FP Interval, NextTrigTime;  // s; NextTrigTime is compared with mPastTime
};

class BuffEffectIntervalAddBuff : public BuffEffectInterval {
  void Execute() override {
    BuffEffectInterval::Execute();
    for (const std::string& buff : mCfg.mArgs) EntSelf->AddBuff(ParseInt(buff).value_or(0));
  }
};

template <class T>
Ref<BuffEffect> Construct() {
  return Make<T>();
}
constexpr struct {
  std::string_view typeStr;
  Ref<BuffEffect> (*make)();
} kinds[] = {{"Dizzy", Construct<BuffEffectDizzy>},
             {"Invincible", Construct<BuffEffectInvincible>},
             {"Interval", Construct<BuffEffectInterval>},
             {"IntervalAddBuff", Construct<BuffEffectIntervalAddBuff>}};

}  // namespace

// --- the component

Ref<BuffEffect> BuffComp::CreateBuff(std::string_view typeStr, int buffID) {
  const auto* const kind = std::ranges::find(kinds, typeStr, [](const auto& k) { return k.typeStr; });
  auto* const owner = dynamic_cast<Entity*>(mEntity);
  if (kind == std::end(kinds) || !owner) return nullptr;
  const auto buff = kind->make();
  buff->Init(buffID, *owner);
  buff->CallStart();
  mBuffList.push_back(buff);
  return buff;
}

void BuffComp::RemoveBuff(BuffEffect& buff) {
  // The list may hold the last other reference, and CallDestroy() still needs the object.
  const Ref<BuffEffect> keep(&buff);
  // A buff that has already left the list isn't ended again, so a stun is taken back only once.
  if (std::erase(mBuffList, keep) > 0) buff.CallDestroy();
}

void BuffComp::RemoveBuff(int buffID) {
  // Removal changes mBuffList, so this walks a copy, newest first, and ends all buffs with the id.
  const auto buffs = mBuffList;
  for (std::size_t i = buffs.size(); i-- > 0;) {
    if (buffs[i]->Cfg().mCfgID == buffID) RemoveBuff(*buffs[i]);
  }
}

BuffEffect* BuffComp::GetBuffByID(int buffID) const {
  // Of several buffs with the same id, finds the oldest.
  const auto found = std::ranges::find(mBuffList, buffID, [](const auto& buff) { return buff->Cfg().mCfgID; });
  return found == mBuffList.end() ? nullptr : found->Get();
}

void BuffComp::FrameTick() {
  const auto buffs = mBuffList;
  for (std::size_t i = buffs.size(); i-- > 0;) {
    if (buffs[i]->NeedRemove()) RemoveBuff(*buffs[i]);
  }
  // Ticks a copy, so that the list may change meanwhile.
  for (const auto& buff : std::vector(mBuffList)) buff->FrameTick();
}

void BuffComp::CallDestroy() { mBuffList.clear(); }

BuffEffectCfgBase ConfigMgr::GetBuffCfgByID(int buffID) {
  using enum BuffOverlayType;
  using enum BuffEffectType;
  switch (buffID) {
    case 1: return {.mCfgID = 1, .mDuration = 10000, .mOverlayType = NotOver_Refresh, .mEffectType = Dizzy};
    case 2: return {.mCfgID = 2, .mDuration = -1, .mEffectType = IntervalAddBuff, .mIntervals = {5000}, .mArgs = {"3"}};
    case 3: return {.mCfgID = 3, .mDuration = 3000, .mOverlayType = NotOver_Refresh, .mEffectType = Invincible};
    default: return {.mCfgID = buffID};
  }
}
