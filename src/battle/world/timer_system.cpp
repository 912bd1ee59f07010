#include "battle/world/timer_system.h"

#include <algorithm>

#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"
#include "platform/failure.h"

TimerSystem* TimerSystem::Get() {
  const WorldMgr* const world = WorldMgr::Get();
  return world ? world->Timers() : nullptr;
}

void TimerSystem::AddToUpdater(Handler<FP> func) { updaters.push_back(func); }

void TimerSystem::RemoveFromUpdater(const Handler<FP>& func) {
  const auto last = std::find(updaters.rbegin(), updaters.rend(), func);
  if (last != updaters.rend()) updaters.erase(std::next(last).base());
}

uint64_t TimerSystem::AddDelayToTrrgger(Action actionTrig, FP delay) {
  delayedActions.push_back({.token = ++lastToken, .delay = delay, .action = std::move(actionTrig)});
  return lastToken;
}

uint64_t TimerSystem::AddDelayToTrrgger(Handler<FP> actionTrig, FP delay) {
  delayedActions.push_back({.token = ++lastToken, .delay = delay, .handler = actionTrig});
  return lastToken;
}

void TimerSystem::RemoveDelay(uint64_t token) {
  const auto found = std::ranges::find(delayedActions, token, &DelayedAction::token);
  if (found != delayedActions.end()) delayedActions.erase(found);
}

void TimerSystem::RemoveDelay(const Handler<FP>& actionTrig) {
  const auto found =
      std::ranges::find_if(delayedActions, [&](const auto& delayed) { return delayed.handler == actionTrig; });
  if (found != delayedActions.end()) delayedActions.erase(found);
}

TimerSystem::DelayedAction* TimerSystem::NewestUpTo(uint64_t token) {
  const auto newer = std::ranges::upper_bound(delayedActions, token, {}, &DelayedAction::token);
  return newer == delayedActions.begin() ? nullptr : &*std::prev(newer);
}

void TimerSystem::FrameTick() {
  aliveTime += LogicFrameDeltaFP.raw;
  CallUpdaters();
  CallDueActions();
}

void TimerSystem::CallUpdaters() {
  std::erase_if(updaters, [](const auto& updater) { return !updater; });  // their objects have ended
  const auto current = updaters;  // a copy: what an updater adds or removes counts from the next frame on
  for (const auto& updater : current) {
    try {
      updater(LogicFrameDeltaFP);
    } catch (...) { ReportFailure("logic updater"); }
  }
}

// Walks from the newest action to the oldest, by their tokens and not by their positions in the list, since an action
// may remove others. What an action adds has a higher token, and waits for the next frame.
void TimerSystem::CallDueActions() {
  uint64_t token = lastToken;
  while (DelayedAction* const next = NewestUpTo(token)) {
    token = next->token - 1;
    next->passed += LogicFrameDeltaFP;
    if (next->passed < next->delay) continue;
    const DelayedAction due = *next;  // a copy, since the action may change the list
    try {
      if (due.handler) {
        (*due.handler)(due.delay);
      } else {
        due.action(due.delay);
      }
    } catch (...) { ReportFailure("logic timer"); }
    RemoveDelay(due.token);
  }
}

void TimerSystem::CallDestroy() {
  updaters.clear();
  delayedActions.clear();
}
