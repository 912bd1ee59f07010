#include "battle/world/timer_system.h"

#include <algorithm>

#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"
#include "platform/failure.h"

TimerSystem* TimerSystem::Get() {
  const WorldMgr* const world = WorldMgr::Get();
  return world ? world->Timers() : nullptr;
}

void TimerSystem::AddToUpdater(Handler<FP> func) { OnFrameTick.push_back(func); }

void TimerSystem::RemoveFromUpdater(const Handler<FP>& func) {
  const auto last = std::find(OnFrameTick.rbegin(), OnFrameTick.rend(), func);
  if (last != OnFrameTick.rend()) OnFrameTick.erase(std::next(last).base());
}

uint64_t TimerSystem::AddDelayToTrrgger(Action actionTrig, FP delay) {
  delayToTriggers.push_back({.token = ++lastToken, .dalayTime = delay, .action = std::move(actionTrig)});
  return lastToken;
}

uint64_t TimerSystem::AddDelayToTrrgger(Handler<FP> actionTrig, FP delay) {
  delayToTriggers.push_back({.token = ++lastToken, .dalayTime = delay, .handler = actionTrig});
  return lastToken;
}

void TimerSystem::RemoveDelay(uint64_t token) {
  const auto found = std::ranges::find(delayToTriggers, token, &DelayToTrigger::token);
  if (found != delayToTriggers.end()) delayToTriggers.erase(found);
}

void TimerSystem::RemoveDelay(const Handler<FP>& actionTrig) {
  const auto found =
      std::ranges::find_if(delayToTriggers, [&](const auto& trigger) { return trigger.handler == actionTrig; });
  if (found != delayToTriggers.end()) delayToTriggers.erase(found);
}

TimerSystem::DelayToTrigger* TimerSystem::NewestUpTo(uint64_t token) {
  const auto newer = std::ranges::upper_bound(delayToTriggers, token, {}, &DelayToTrigger::token);
  return newer == delayToTriggers.begin() ? nullptr : &*std::prev(newer);
}

void TimerSystem::FrameTick() {
  _AliveTime += LogicFrameDeltaFP.raw;
  std::erase_if(OnFrameTick, [](const auto& updater) { return !updater; });  // their objects have ended
  // A copy: what an updater adds or removes counts from the next frame on.
  const std::vector<Handler<FP>> updaters = OnFrameTick;
  for (const auto& updater : updaters) {
    try {
      updater(LogicFrameDeltaFP);
    } catch (...) { ReportFailure("logic updater"); }
  }
  // From the newest token to the oldest, and never by position, since an action may remove others. What an action adds
  // has a higher token, and waits for the next frame.
  uint64_t token = lastToken;
  while (DelayToTrigger* const trigger = NewestUpTo(token)) {
    token = trigger->token - 1;
    trigger->passedTime += LogicFrameDeltaFP;
    if (trigger->passedTime < trigger->dalayTime) continue;
    const DelayToTrigger due = *trigger;  // a copy, since the action may change the list
    try {
      due.handler ? (*due.handler)(due.dalayTime) : due.action(due.dalayTime);
    } catch (...) { ReportFailure("logic timer"); }
    RemoveDelay(due.token);
  }
}

void TimerSystem::CallDestroy() {
  OnFrameTick.clear();
  delayToTriggers.clear();
}
