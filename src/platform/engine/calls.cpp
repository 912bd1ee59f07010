// Component::CallLater() and the functions that cancel its calls.
#include <algorithm>

#include "platform/engine/engine.h"
#include "platform/extract_if.h"

struct Engine::DelayedCall : Object {
  DelayedCall(Weak<Component> owner, std::string name, double dueTime, double interval, std::function<void()> action)
      : owner(owner), name(std::move(name)), dueTime(dueTime), interval(interval), action(std::move(action)) {}
  const Weak<Component> owner;
  const std::string name;
  double dueTime;         // s of Time::Now()
  const double interval;  // s; 0: only one call
  const std::function<void()> action;

  void Schedule() {  // adds this to Engine::calls, behind the calls that are due at the same time
    const auto dueTimeOf = [](const auto& call) { return call->dueTime; };
    calls.insert(std::ranges::upper_bound(calls, dueTime, {}, dueTimeOf), Ref(this));
  }
};

void Component::CallLater(std::string name, double seconds, std::function<void()> action, double interval) {
  hasCalls = true;
  Make<Engine::DelayedCall>(this, std::move(name), Time::Now() + seconds, interval, std::move(action))->Schedule();
}

// The next two functions use ExtractIf() instead of std::erase_if(), since an action may own an object whose destructor
// adds another call.
void Component::CancelCalls(std::string_view name) {
  ExtractIf(Engine::calls, [&](const auto& call) { return call->owner.Get() == this && call->name == name; });
}

void Component::CancelAllCalls() {
  if (!std::exchange(hasCalls, false)) return;
  ExtractIf(Engine::calls, [&](const auto& call) { return call->owner.Get() == this; });
}

// An action may cancel another call that is due in the same frame. A call that an action adds waits for a later frame.
void Engine::RunDelayedCalls() {
  std::vector<Ref<DelayedCall>> dueCalls;
  for (const auto& call : calls) {
    if (call->dueTime > Time::Now()) break;
    dueCalls.push_back(call);
  }
  for (const auto& call : dueCalls) {
    const bool wasCancelled = std::erase(calls, call) == 0;
    if (wasCancelled) continue;
    if (call->interval > 0) {
      call->dueTime += call->interval;
      // After a long frame, several calls may be overdue. Only one of them is made.
      if (call->dueTime <= Time::Now()) call->dueTime = Time::Now() + call->interval;
      call->Schedule();
    }
    try {
      call->action();
    } catch (...) { ReportUncaught(("call " + call->name).c_str()); }
  }
}
