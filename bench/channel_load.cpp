// Sends 10,000 messages a second each way through the battle channel on this machine, and measures how long each takes.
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

constexpr int perSecond = 10'000, count = 3 * perSecond;
constexpr E_MSG_ID asks = E_MSG_ID::E_MSG_UDP_ID_REQ_FRAME, pushes = E_MSG_ID::E_MSG_UDP_ID_NOTIFY_SYNC;

using Time = std::chrono::steady_clock;
double Since(Time::time_point start) { return std::chrono::duration<double, std::milli>(Time::now() - start).count(); }

struct Main : ObjLogicNode, IGEventListener {
  bool HandleEvent(BaseEvent& event) override {
    const auto& push = dynamic_cast<TNotifySync&>(*event.As<NMEvent_UDPPacket>().msgBody);
    delays.push_back(Since(sent[std::size_t(push.MaxFrameID)]));
    return true;
  }
  std::vector<Time::time_point> sent = std::vector<Time::time_point>(count);
  std::vector<double> delays;
};

bool Report(const char* way, std::vector<double>& delays) {
  std::ranges::sort(delays);
  const bool met = delays.size() == count && delays[delays.size() / 2] < 1;
  std::printf("%s: %zu of %d came, median delay %.3f ms, 99%% within %.3f ms, target all and < 1 ms: %s\n", way,
              delays.size(), count, delays.empty() ? 0 : delays[delays.size() / 2],
              delays.empty() ? 0 : delays[delays.size() * 99 / 100], met ? "met" : "MISSED");
  return met;
}

}  // namespace

int main() {
  BattleServer server;
  const auto main = Make<Main>();
  main->AttachNode(X2MBridge::InitStaticInstance());
  X2MBridge::Instance()->AttachListener(EventId::N2M_UDPPacket, main.Get());
  NLogicCore::MakeBattleNode = []() -> Ref<ObjLogicNode> { return Make<NBattleLogic>(); };
  DemoGameThread network;
  network.Start(Make<NLogicCore>());
  X2NBridge::Send_MNEvent_StartUDPConnect("127.0.0.1", server.Port());
  while (!server.HasClient()) server.Poll();

  std::vector<Time::time_point> asked(count);
  std::vector<double> delays;
  const auto start = Time::now();
  for (int sent = 0; (delays.size() < count || main->delays.size() < count) && Since(start) < 10'000;) {
    for (; sent < count && sent < int(Since(start) * perSecond / 1000); ++sent) {
      const auto ask = Make<TMsgReqFrame>();
      ask->iBeginFrameID = sent;
      const auto push = Make<TNotifySync>();
      push->MaxFrameID = sent;
      asked[std::size_t(sent)] = main->sent[std::size_t(sent)] = Time::now();
      X2NBridge::Send_NMEvent_SendData(asks, ask);
      server.Send(server.Client(), pushes, push->Encoded());
    }
    server.Poll();
    for (const auto& message : std::exchange(server.Client().received, {})) {
      const auto ask = Make<TMsgReqFrame>();
      ask->ReadFrom(message.record);
      delays.push_back(Since(asked[std::size_t(ask->iBeginFrameID)]));
    }
    main->UpdateLogicTree(), main->UpdateListenerTree(), main->UpdateEvents(), main->SwapEventQueues();
  }
  bool met = Report("to the server", delays);
  met &= Report("to the client", main->delays);
  network.Stop();
  GameUdpClient::RudpDestroy();
  X2MBridge::ShutdownStaticInstance();
  return met ? 0 : 1;
}
