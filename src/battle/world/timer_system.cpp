#include "battle/world/timer_system.h"

#include <algorithm>

#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"
#include "platform/failure.h"

TimerSystem* TimerSystem::Get() {
  WorldMgr* const world = WorldMgr::Get();
  return world ? world->GetSystem<TimerSystem>() : nullptr;
}

void TimerSystem::AddToUpdater(std::string_view, Handler<FP> func) { OnFrameTick.push_back(func); }

void TimerSystem::RemoveFromUpdater(std::string_view, const Handler<FP>& func) {
  const auto last = std::find(OnFrameTick.rbegin(), OnFrameTick.rend(), func);
  if (last != OnFrameTick.rend()) OnFrameTick.erase(std::next(last).base());
}

uint64_t TimerSystem::AddDelayToTrrgger(Action actionTrig, FP delay) {
  delayToTriggers.push_back({++lastToken, delay, 0, {}, std::move(actionTrig)});
  return lastToken;
}

uint64_t TimerSystem::AddDelayToTrrgger(Handler<FP> actionTrig, FP delay) {
  delayToTriggers.push_back({++lastToken, delay, 0, actionTrig, {}});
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

void TimerSystem::FrameTick() {
  _AliveTime += LogicFrameDeltaFP.raw;
  // A change during the pass counts from the next frame on.
  const std::vector<Handler<FP>> updaters = OnFrameTick;
  for (const auto& updater : updaters) {
    try {
      updater(LogicFrameDeltaFP);
    } catch (...) { ReportFailure("logic updater"); }
  }
  for (std::size_t i = delayToTriggers.size(); i-- > 0;) {
    if (i >= delayToTriggers.size()) continue;  // an action took others back
    delayToTriggers[i].passedTime += LogicFrameDeltaFP;
    if (delayToTriggers[i].passedTime < delayToTriggers[i].dalayTime) continue;
    const DelayToTrigger due = delayToTriggers[i];
    try {
      due.handler ? (*due.handler)(due.dalayTime) : due.action(due.dalayTime);
    } catch (...) { ReportFailure("logic timer"); }
    RemoveDelay(due.token);  // by itself: its place may have changed meanwhile
  }
}

void TimerSystem::CallDestroy() {
  OnFrameTick.clear();
  delayToTriggers.clear();
}
