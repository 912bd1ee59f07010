/*
 * Keeps events in a list sorted by time and calls them from a routine that wakes once a second.
 * GlobalTimerSystem puts the timer on a node that survives scene changes and passes new events on
 * to it. Both the check for late events and the routine use the timer's own clock, not a fresh
 * server time.
 */
#include "lobby/global_timer.h"

#include <algorithm>

#include "core/log/diagnostic.h"
#include "lobby/login/login_module.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"

int64_t GlobalTimer::GetGlobalTimeStamp() { return Login_Module::ServerTime(); }

bool GlobalTimer::AddGlobalTimerEvent(int eventID, int64_t timeStamp, Handler handler, bool repeatable) {
  if (timeStamp < m_globalTimeStamp) {
    Diagnostic::Error("[GlobalTimer] target TimeStamp:{0} < globalTimeStamp:{1}", timeStamp, m_globalTimeStamp);
    return false;
  }
  // "repeatable" means that there may be several events with this id. No event comes twice by itself.
  if (!repeatable) std::erase_if(GlobalTimerEvents, [&](const auto& event) { return event.eventID == eventID; });
  // Goes behind events of the same time: with 100, 105 and 105 in the list, a new 105 becomes the
  // fourth. The routine relies on this order, as it looks only at the front.
  const auto later = std::ranges::upper_bound(GlobalTimerEvents, timeStamp, {}, &GlobalTimerEvent::timeStamp);
  GlobalTimerEvents.insert(later, {eventID, timeStamp, std::move(handler)});
  return true;
}

Routine GlobalTimer::StartGlobalTimer() {
  const int64_t start = m_globalTimeStamp;
  const double realStart = Time::RealNow();
  for (;;) {
    // An event for 100 is called once the clock shows 101 or more. If three are due together, they
    // take three passes.
    const bool isEventDue = !GlobalTimerEvents.empty() && GlobalTimerEvents.front().timeStamp < m_globalTimeStamp;
    if (isEventDue) {
      const Handler handler = std::move(GlobalTimerEvents.front().eventHandler);
      GlobalTimerEvents.erase(GlobalTimerEvents.begin());  // before the call: the handler may add an event
      try {
        handler();
      } catch (...) { ReportFailure("GlobalTimer"); }
    }
    // Adds a second, or several at once if the game stood still, for instance while the phone slept.
    const int64_t now = start + int64_t(Time::RealNow() - realStart);
    // Started at 1000, the first pass gives 1001. If the next comes 61 seconds after the start, it
    // gives 1062. The maximum keeps the clock rising when a pass comes a little early.
    m_globalTimeStamp = std::max(m_globalTimeStamp, now) + 1;
    co_await Seconds(1);
  }
}

void GlobalTimerSystem::CreateTimer() {
  if (globalTimer) return;
  Node& timerObj = Node::Create("GlobalTimer");
  timerObj.KeepAcrossScenes();
  globalTimer = &timerObj.Add<GlobalTimer>();
}

void GlobalTimerSystem::DestroyTimer() {
  if (globalTimer) globalTimer->GetNode().Destroy();
}

bool GlobalTimerSystem::AddTimerEvent(int eventID, int64_t timeStamp, GlobalTimer::Handler handler, bool repeatable) {
  if (handler && globalTimer)
    return globalTimer->AddGlobalTimerEvent(eventID, timeStamp, std::move(handler), repeatable);
  Diagnostic::Error("add return");
  return false;
}

bool GlobalTimerSystem::AddTimerEventInTime(int eventID, int64_t seconds, GlobalTimer::Handler handler,
                                            bool repeatable) {
  // Without a timer the 0 has no effect, since AddTimerEvent() then refuses the event.
  const int64_t now = globalTimer ? globalTimer->GlobalTimeStamp() : 0;
  return AddTimerEvent(eventID, now + seconds, std::move(handler), repeatable);
}
