// What it costs to tell another core something.
#include <chrono>
#include <cstdio>
#include <thread>

#include "shell/events/events.h"
#include "shell/nodes/bridges.h"

namespace {

using Clock = std::chrono::steady_clock;
double Since(Clock::time_point start) { return std::chrono::duration<double>(Clock::now() - start).count(); }

struct Listener : ObjLogicNode, IGEventListener {
  bool HandleEvent(BaseEvent& event) override {
    sum += event.As<LMEvent_PlayerDead>().entityID;
    return true;
  }
  int64_t sum = 0;
};

void Loop(ObjLogicNode& core) {
  core.UpdateLogicTree();
  core.UpdateListenerTree();
  core.UpdateEvents();
  core.OnLogicNodeUpdate(0);
  core.SwapEventQueues();
}

}  // namespace

int main() {
  constexpr int count = 1'000'000;
  const auto core = Make<ObjLogicNode>();
  const auto listener = Make<Listener>();
  core->AttachNode(X2MBridge::InitStaticInstance());
  X2MBridge::Instance()->AttachListener(EventId::L2M_PlayerDead, listener.Get());

  auto start = Clock::now();
  for (int i = 0; i < count; ++i) {
    X2MBridge::Send_LMEvent_PlayerDead(1, true);
    if (i % 100 == 99) Loop(*core);
  }
  Loop(*core);
  std::printf("posted, delivered and freed on one thread: %.0f ns an event\n", Since(start) / count * 1e9);

  listener->sum = 0;
  start = Clock::now();
  std::thread poster([] {
    for (int i = 0; i < count; ++i) X2MBridge::Send_LMEvent_PlayerDead(1, true);
  });
  while (listener->sum < count) Loop(*core);
  std::printf("%d events from one thread to another: %.3f s\n", count, Since(start));
  poster.join();
  X2MBridge::ShutdownStaticInstance();
}
