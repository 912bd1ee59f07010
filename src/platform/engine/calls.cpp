// Component::CallLater.
#include <algorithm>

#include "platform/engine/engine.h"
#include "platform/extract_if.h"

struct Engine::DelayedCall : Object {
  DelayedCall(Weak<Component> owner, std::string name, double due, double every, std::function<void()> action)
      : owner(owner), name(std::move(name)), due(due), every(every), action(std::move(action)) {}
  const Weak<Component> owner;
  const std::string name;
  double due;          // s of Time::Now
  const double every;  // s; 0: only once
  const std::function<void()> action;

  void Schedule() {  // behind calls that are due at the same time
    const auto byDue = [](const auto& call) { return call->due; };
    calls.insert(std::ranges::upper_bound(calls, due, {}, byDue), Ref(this));
  }
};

void Component::CallLater(std::string name, double seconds, std::function<void()> action, double every) {
  hasCalls = true;
  Make<Engine::DelayedCall>(this, std::move(name), Time::Now() + seconds, every, std::move(action))->Schedule();
}

void Component::CancelCalls(std::string_view name) {
  ExtractIf(Engine::calls, [&](const auto& call) { return call->owner.Get() == this && call->name == name; });
}

void Component::CancelAllCalls() {
  if (!std::exchange(hasCalls, false)) return;
  ExtractIf(Engine::calls, [&](const auto& call) { return call->owner.Get() == this; });
}

// One call may cancel another that is due in the same frame. A call that is added meanwhile waits for a later frame.
void Engine::RunDelayedCalls() {
  std::vector<Ref<DelayedCall>> due;
  for (const auto& call : calls) {
    if (call->due > Time::Now()) break;
    due.push_back(call);
  }
  for (const auto& call : due) {
    if (std::erase(calls, call) == 0) continue;  // cancelled meanwhile
    if (call->every > 0) {
      call->due += call->every;
      if (call->due <= Time::Now()) call->due = Time::Now() + call->every;  // a pause: missed calls aren't made up for
      call->Schedule();
    }
    try {
      call->action();
    } catch (...) { ReportUncaught(("call " + call->name).c_str()); }
  }
}
