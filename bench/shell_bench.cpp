// What it costs to tell another core something.
#include <benchmark/benchmark.h>

#include "shell/events/events.h"
#include "shell/nodes/bridges.h"

namespace {

struct Listener : ObjLogicNode, IGEventListener {
  bool HandleEvent(BaseEvent& event) override {
    sum += event.As<LMEvent_PlayerDead>().entityID;
    return true;
  }
  int64_t sum = 0;
};

void EventPostedDeliveredAndFreed(benchmark::State& state) {
  const auto core = Make<ObjLogicNode>();
  const auto listener = Make<Listener>();
  core->AttachNode(X2MBridge::InitStaticInstance());
  X2MBridge::Instance()->AttachListener(EventId::L2M_PlayerDead, listener.Get());
  int64_t posted = 0;
  for (auto _ : state) {
    X2MBridge::Send_LMEvent_PlayerDead(1, true);
    if (++posted % 100) continue;
    core->UpdateLogicTree();
    core->UpdateListenerTree();
    core->UpdateEvents();
    core->OnLogicNodeUpdate(0);
    core->SwapEventQueues();
  }
  X2MBridge::ShutdownStaticInstance();
  if (posted > 200 && listener->sum < posted - 200) state.SkipWithError("events were lost");
}
BENCHMARK(EventPostedDeliveredAndFreed);

}  // namespace
