// The battle channel on links that lose datagrams, compared with an established library for games on the same links.
// The benchmark moves the clock itself. So a minute takes only a moment, and each run gives the same result.
#include <benchmark/benchmark.h>
#include <enet/enet.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "app/battle_server.h"
#include "app/udp_relay.h"
#include "net/game_udp_client.h"
#include "platform/clock.h"
#include "platform/date_time.h"
#include "proto/frame_sync.h"
#include "shell/events/network.h"
#include "shell/nodes/bridges.h"

namespace {

constexpr int64_t millisecond = 1'000'000;

constexpr E_MSG_ID requestId = E_MSG_ID::E_MSG_UDP_ID_REQ_FRAME, pushId = E_MSG_ID::E_MSG_UDP_ID_NOTIFY_SYNC;

// A client and a server that are connected through a relay. Their messages are numbers.
class OurChannel {
 public:
  using Numbers = std::vector<int>;
  OurChannel(double lost) : relay(server.Port(), {.lossRate = lost}) {
    Clock::Set(&clock);
    mainCore->AttachNode(X2MBridge::InitStaticInstance());
    X2MBridge::Instance()->AttachListener(EventId::N2M_UDPPacket, mainCore.Get());
    while (!server.HasClient()) {
      GameUdpClient::RUdp()->Stop();
      GameUdpClient::RudpConnect("127.0.0.1", relay.port);
      for (int i = 0; i < 2000 && !server.HasClient(); ++i) Step();
    }
  }
  ~OurChannel() {
    GameUdpClient::RudpDestroy();
    X2MBridge::ShutdownStaticInstance();
    Clock::Set(nullptr);
  }
  void ToServer(int number) {
    const auto request = Make<TMsgReqFrame>();
    request->iBeginFrameID = number;
    RUdpTarsHandler::sendMsg(requestId, request);
  }
  void ToClient(int number) {
    const auto push = Make<TNotifySync>();
    push->MaxFrameID = number;
    server.Send(server.Client(), pushId, push->Encoded());
  }
  Numbers AtServer() {
    Numbers numbers;
    for (const auto& message : std::exchange(server.Client().received, {})) {
      const auto request = Make<TMsgReqFrame>();
      request->ReadFrom(message.record);
      numbers.push_back(int(request->iBeginFrameID));
    }
    return numbers;
  }
  Numbers AtClient() { return std::exchange(mainCore->numbers, {}); }
  void Step() {
    for (int pass = 0; pass < 4; ++pass) {
      GameUdpClient::RUdp()->RunReciveSync();
      GameUdpClient::RUdp()->RunSenderSync();
    }
    server.Poll();
    relay.Poll(clock.MonotonicNs());
    mainCore->SwapEventQueues(), mainCore->UpdateEvents();
    clock.AdvanceNs(millisecond);
  }

 private:
  struct MainCore : ObjLogicNode, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      numbers.push_back(int(dynamic_cast<TNotifySync&>(*event.As<NMEvent_UDPPacket>().msgBody).MaxFrameID));
      return eventConsumed;
    }
    Numbers numbers;
  };
  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};
  BattleServer server;
  const Ref<MainCore> mainCore = Make<MainCore>();

 public:
  UdpRelay relay;
};

// The same with the established library.
class OtherLibrary {
 public:
  using Numbers = std::vector<int>;
  OtherLibrary(double lost)
      : server(CreateServer()), client(CreateClient()), relay(server->address.port, {.lossRate = lost}) {
    ENetAddress address{.host = htonl(INADDR_LOOPBACK), .port = uint16_t(relay.port)};
    constexpr enet_uint32 noData = 0;  // for the server, with the request to connect
    peerOfClient = enet_host_connect(client, &address, channelCount, noData);
    while (peerOfClient->state != ENET_PEER_STATE_CONNECTED || !peerOfServer) Step();
  }
  ~OtherLibrary() { enet_host_destroy(client), enet_host_destroy(server); }
  void ToServer(int number) { Send(peerOfClient, number); }
  void ToClient(int number) { Send(peerOfServer, number); }
  Numbers AtServer() { return std::exchange(atServer, {}); }
  Numbers AtClient() { return std::exchange(atClient, {}); }
  void Step() {
    enet_time_set(enet_uint32((now += millisecond) / millisecond));
    Serve(client, atClient);
    Serve(server, atServer);
    relay.Poll(now);
  }

 private:
  static constexpr std::size_t channelCount = 1;
  static ENetHost* CreateServer() {
    const ENetAddress address{.host = htonl(INADDR_LOOPBACK), .port = ENET_PORT_ANY};
    return CreateHost(&address);
  }
  static ENetHost* CreateClient() { return CreateHost(nullptr); }
  static ENetHost* CreateHost(const ENetAddress* address) {  // null: nobody can connect to it
    constexpr std::size_t maxPeers = 4;
    constexpr enet_uint32 anyBandwidth = 0;
    ENetHost* const host = enet_host_create(address, maxPeers, channelCount, anyBandwidth, anyBandwidth);
    if (!host) throw Failure("no host");
    return host;
  }
  static void Send(ENetPeer* peer, int number) {
    char record[20] = {};  // as long as ours
    std::memcpy(record, &number, sizeof number);
    enet_peer_send(peer, 0, enet_packet_create(record, sizeof record, ENET_PACKET_FLAG_RELIABLE));
  }
  void Serve(ENetHost* host, Numbers& numbers) {
    for (ENetEvent event; enet_host_service(host, &event, 0) > 0;) {
      if (event.type == ENET_EVENT_TYPE_CONNECT && host == server) peerOfServer = event.peer;
      if (event.type != ENET_EVENT_TYPE_RECEIVE) continue;
      int number;
      std::memcpy(&number, event.packet->data, sizeof number);
      numbers.push_back(number);
      enet_packet_destroy(event.packet);
    }
  }
  ENetHost *const server, *const client;
  // The connection, as each end sees it. peerOfServer is null until the client has connected.
  ENetPeer *peerOfClient = nullptr, *peerOfServer = nullptr;
  Numbers atServer, atClient;  // not fetched yet
  int64_t now = 0;             // ns

 public:
  UdpRelay relay;
};

// A link with its load, and the targets.
struct Row {
  double lost;                     // the part of the datagrams that the link loses
  int up, down;                    // messages a second
  bool measuresUp;                 // true: measures the messages to the server; false: those to the client
  double median, late, kilobytes;  // targets: ms for half of the messages, ms for 99 % of them, kB a second
};

template <class Ends>
void Measure(benchmark::State& state, const Row& row) {
  const int seconds = row.up > 100 ? 20 : 120;  // less time for crowds, which send more messages
  for (auto _ : state) {
    Ends ends(row.lost);
    ends.relay.bytesOnTheWire = 0;
    std::vector<int> sentUp, sentDown;  // the time of each message, in ms
    const std::vector<int>& sent = row.measuresUp ? sentUp : sentDown;
    std::vector<double> delays;
    for (int now = 0; now < (seconds + 1) * 1000; ++now) {  // late messages arrive in the last second
      const int until = std::min(now, seconds * 1000);
      for (; int(sentUp.size()) < until * row.up / 1000; sentUp.push_back(now)) ends.ToServer(int(sentUp.size()));
      for (; int(sentDown.size()) < until * row.down / 1000; sentDown.push_back(now))
        ends.ToClient(int(sentDown.size()));
      ends.Step();
      const auto up = ends.AtServer(), down = ends.AtClient();
      for (const int number : row.measuresUp ? up : down) delays.push_back(now - sent[std::size_t(number)]);
    }
    const std::size_t count = sent.size();
    delays.resize(count, INFINITY);  // messages that haven't arrived
    std::ranges::sort(delays);
    const double median = delays[count / 2], late = delays[count * 99 / 100];
    const double kilobytes = double(ends.relay.bytesOnTheWire) / seconds / 1000;
    state.counters["median"] = median;
    state.counters["late"] = late;
    state.counters["kB/s"] = kilobytes;
    state.SetLabel(median <= row.median && late <= row.late && kilobytes <= row.kilobytes ? "met" : "MISSED");
  }
}
void Channel(benchmark::State& state, const Row& row) { Measure<OurChannel>(state, row); }
void OtherChannel(benchmark::State& state, const Row& row) { Measure<OtherLibrary>(state, row); }

#define ROW(name, ...)                                                                              \
  BENCHMARK_CAPTURE(Channel, name, Row{__VA_ARGS__})->Iterations(1)->Unit(benchmark::kMillisecond); \
  BENCHMARK_CAPTURE(OtherChannel, name, Row{__VA_ARGS__})->Iterations(1)->Unit(benchmark::kMillisecond)
ROW(inputs, .lost = 0.2, .up = 15, .down = 0, .measuresUp = true, .median = 45, .late = 150, .kilobytes = 9);
ROW(pushes, .lost = 0.2, .up = 15, .down = 15, .measuresUp = false, .median = 50, .late = 300, .kilobytes = 9);
ROW(goodLink, .lost = 0.01, .up = 15, .down = 0, .measuresUp = true, .median = 32, .late = 100, .kilobytes = 9);
ROW(crowdOfInputs, .lost = 0.2, .up = 200, .down = 200, .measuresUp = true, .median = 100, .late = 250,
    .kilobytes = 450);
ROW(crowdOfPushes, .lost = 0.2, .up = 200, .down = 200, .measuresUp = false, .median = 100, .late = 250,
    .kilobytes = 450);

}  // namespace
