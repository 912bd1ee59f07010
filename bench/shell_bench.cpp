// Events from core to core.
#include <benchmark/benchmark.h>

#include "boot/cores/cores.h"
#include "shell/events/screen.h"
#include "shell/nodes/bridges.h"

namespace {

// Times events on their way through a bridge to a listener, first within one thread, then to
// another. Each event carries the entity id 1 and the listener adds up the ids, so its sum is the
// number of events delivered. Both benchmarks check it against the number posted.
struct Listener : ObjLogicNode, IGEventListener {
  bool HandleEvent(BaseEvent& event) override {
    sum += event.As<LMEvent_PlayerDead>().entityID;
    return eventConsumed;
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
    X2MBridge::Send_LMEvent_PlayerDead(1, /*bDead=*/true, /*allDead=*/false);  // 1: the hero's id
    if (++posted % 100) continue;
    core->UpdateLogicTree();
    core->UpdateListenerTree();
    core->UpdateEvents();
    core->OnLogicNodeUpdate(0);
    core->SwapEventQueues();
  }
  X2MBridge::ShutdownStaticInstance();
  // Up to 99 events come after the last pass, and the 100 before it may still wait in the swapped
  // queue. With 1099 posted, a sum of 900 is fine.
  if (posted > 200 && listener->sum < posted - 200) state.SkipWithError("events were lost");
}
BENCHMARK(EventPostedDeliveredAndFreed);

// To the logic core on a thread of its own. Target: 500 ms.
void AMillionEventsToAnotherThread(benchmark::State& state) {
  struct ListenerOnLogicCore : Listener {
    void OnAttached(IGLogicNode&) override { X2LBridge::Instance()->AttachListener(EventId::L2M_PlayerDead, this); }
  };
  // Static, because the lambda below has no capture. So it must be released by hand at the end.
  static Ref<ListenerOnLogicCore> listener;
  listener = Make<ListenerOnLogicCore>();
  LLogicCore::MakeBattleNode = []() -> Ref<ObjLogicNode> { return listener; };
  DemoGameThread thread;
  thread.Start(Make<LLogicCore>());
  for (auto _ : state) {
    for (int i = 0; i < 1'000'000; ++i) X2LBridge::Post(LMEvent_PlayerDead{.entityID = 1});
    thread.LogicCore()->FinishPass();
  }
  thread.Stop();
  // Read only after Stop, as the listener adds to the sum on the other thread.
  if (listener->sum != int64_t(state.iterations()) * 1'000'000) state.SkipWithError("events were lost");
  listener = nullptr;
  LLogicCore::MakeBattleNode = nullptr;
}
BENCHMARK(AMillionEventsToAnotherThread)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
