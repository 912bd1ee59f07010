// Sends 10,000 messages a second in each direction through the battle channel on this machine, and measures how long
// each takes.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <thread>
#include <vector>

#include "app/battle_server.h"
#include "boot/cores/cores.h"
#include "boot/cores/n_battle_logic.h"
#include "net/game_udp_client.h"
#include "proto/frame_sync.h"
#include "shell/events/network.h"
#include "shell/nodes/bridges.h"

namespace {

// The main thread plays both the battle server and the client's main core, while the client's
// network core is handed to a DemoGameThread. Each message carries its index as its frame number,
// and whoever receives it looks up the time of sending under that index. Messages to the server
// are read in the loop of main, and those to the client reach MainCore as events. The exit code is
// 0 if both directions meet the target.
constexpr int perSecond = 10'000, count = 3 * perSecond;
constexpr E_MSG_ID requestId = E_MSG_ID::E_MSG_UDP_ID_REQ_FRAME, pushId = E_MSG_ID::E_MSG_UDP_ID_NOTIFY_SYNC;

using Time = std::chrono::steady_clock;
double MsSince(Time::time_point start) {
  return std::chrono::duration<double, std::milli>(Time::now() - start).count();
}

// Receives the messages of the battle server, as the main core of a client does.
struct MainCore : ObjLogicNode, IGEventListener {
  bool HandleEvent(BaseEvent& event) override {
    const auto& push = dynamic_cast<TNotifySync&>(*event.As<NMEvent_UDPPacket>().msgBody);
    // The delay ends when the event is handled, so it includes the wait in the main core's queues.
    delays.push_back(MsSince(pushTimes[std::size_t(push.MaxFrameID)]));
    return eventConsumed;
  }
  // Has a slot for each index from the start, because pushes are stamped by index and not
  // appended.
  std::vector<Time::time_point> pushTimes = std::vector<Time::time_point>(count);
  std::vector<double> delays;  // ms
};

bool Report(const char* direction, std::vector<double>& delays) {
  std::ranges::sort(delays);
  // With all 30,000 delays the median is element 15,000. The size is compared first, so an empty
  // list is not indexed.
  const bool isTargetMet = delays.size() == count && delays[delays.size() / 2] < 1;
  std::printf("%s: %zu of %d came, median delay %.3f ms, 99%% within %.3f ms, target all and < 1 ms: %s\n", direction,
              delays.size(), count, delays.empty() ? 0 : delays[delays.size() / 2],
              delays.empty() ? 0 : delays[delays.size() * 99 / 100], isTargetMet ? "met" : "MISSED");
  return isTargetMet;
}

}  // namespace

int main() {
  BattleServer server;
  const auto mainCore = Make<MainCore>();
  mainCore->AttachNode(X2MBridge::InitStaticInstance());
  X2MBridge::Instance()->AttachListener(EventId::N2M_UDPPacket, mainCore.Get());
  NLogicCore::MakeBattleNode = []() -> Ref<ObjLogicNode> { return Make<NBattleLogic>(); };
  DemoGameThread network;
  network.Start(Make<NLogicCore>());
  X2NBridge::Send_MNEvent_StartUDPConnect("127.0.0.1", server.Port());
  while (!server.HasClient()) server.Poll();

  std::vector<Time::time_point> requestTimes(count);
  std::vector<double> delays;  // ms, of the messages to the server
  const auto start = Time::now();
  // The limit of 10 s ends the run when messages are lost, and the report then shows a missed
  // target.
  for (int sent = 0; (delays.size() < count || mainCore->delays.size() < count) && MsSince(start) < 10'000;) {
    // The clock decides how many are due: after 250 ms it is 250 * 10,000 / 1000 = 2,500. A slow
    // pass is made up for by a burst in the next.
    for (; sent < count && sent < int(MsSince(start) * perSecond / 1000); ++sent) {
      const auto request = Make<TMsgReqFrame>();
      request->iBeginFrameID = sent;
      const auto push = Make<TNotifySync>();
      push->MaxFrameID = sent;
      requestTimes[std::size_t(sent)] = mainCore->pushTimes[std::size_t(sent)] = Time::now();
      X2NBridge::Send_NMEvent_SendData(requestId, request);
      server.Send(server.Client(), pushId, push->Encoded());
    }
    server.Poll();
    // Taking the whole list leaves an empty one behind, so each message is counted once.
    for (const auto& message : std::exchange(server.Client().received, {})) {
      const auto request = Make<TMsgReqFrame>();
      request->ReadFrom(message.record);
      delays.push_back(MsSince(requestTimes[std::size_t(request->iBeginFrameID)]));
    }
    mainCore->UpdateLogicTree(), mainCore->UpdateListenerTree(), mainCore->UpdateEvents(), mainCore->SwapEventQueues();
  }
  bool isTargetMet = Report("to the server", delays);
  // With &= the second report is printed even if the first target was missed, which && would skip.
  isTargetMet &= Report("to the client", mainCore->delays);
  network.Stop();
  GameUdpClient::RudpDestroy();
  X2MBridge::ShutdownStaticInstance();
  return isTargetMet ? 0 : 1;
}
