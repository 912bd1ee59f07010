#include <gmock/gmock.h>

#include "app/battle_server.h"
#include "app/udp_relay.h"
#include "net/game_udp_client.h"
#include "net/socket_connection.h"
#include "platform/clock.h"
#include "platform/date_time.h"
#include "proto/battle_room.h"
#include "proto/frame_sync.h"
#include "shell/events/network.h"
#include "shell/nodes/bridges.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/phone_network.h"
#include "support/wait_for.h"

using testing::ElementsAre;

namespace {

constexpr E_MSG_ID requestId = E_MSG_ID::E_MSG_UDP_ID_REQ_FRAME, notificationId = E_MSG_ID::E_MSG_UDP_ID_NOTIFY_SYNC;

constexpr int firstOfServer = 1000;           // the default of BattleServer::firstPacketNumber
const std::string damagedRecord("\x0D\x01");  // a list without its length

// The second byte of each datagram is its kind. Data packets of both sides have the same one.
bool IsData(std::string_view datagram) { return datagram[1] == eRUDP_CS_DATA; }
bool IsData(std::string_view datagram, uint64_t packetNumber) {
  constexpr std::size_t offset = 16, size = 8;
  return IsData(datagram) && BattleServer::ReadNumber(datagram, offset, size) == packetNumber;
}

// The client's connection to a battle server, with a real socket and a test server. RunMs() moves the clock.
//
// Both sides number their data packets, and acknowledge those that they get. A packet without an acknowledgement is
// sent again: by the client after 20 to 200 ms, or later if the server is silent, and then more and more rarely; by the
// test server after 300 ms. A side that misses a packet also reports it.
class BattleChannel : public testing::Test, public ErrorLog {
 protected:
  // Gets the events that the network core ("N") sends to the main core ("M").
  struct MainCore : ObjLogicNode, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      if (event.EventKey() == EventId::N2M_UDPOffline) {
        const bool isBack = event.As<NMEvent_UDPOffLine>().state == NMEvent_UDPOffLine::Restored;
        ++(isBack ? restoredCount : offlineCount);  // offline: the server is silent, or has ended the connection
      } else {
        const auto& packet = event.As<NMEvent_UDPPacket>();
        received.push_back({E_MSG_ID(packet.msgID), packet.msgBody->Encoded()});
      }
      return eventConsumed;
    }
    std::vector<BattleServer::Message> received;
    int offlineCount = 0, restoredCount = 0;
  };

  BattleChannel() {
    Clock::Set(&clock);
    mainCore->AttachNode(X2MBridge::InitStaticInstance());
    X2MBridge::Instance()->AttachListener(EventId::N2M_UDPPacket, mainCore.Get());
    X2MBridge::Instance()->AttachListener(EventId::N2M_UDPOffline, mainCore.Get());
  }
  ~BattleChannel() override {
    GameUdpClient::RudpDestroy();
    X2MBridge::ShutdownStaticInstance();
    Clock::Set(nullptr);
  }

  // server: null while none replies. The clock goes in steps of 10 ms. In each of them, a datagram can be answered, and
  // the answer as well.
  void RunMs(BattleServer* server, int milliseconds) {
    for (int passed = 0; passed < milliseconds; passed += 10) {
      for (int pass = 0; pass < 4; ++pass) {
        if (const auto client = GameUdpClient::Get(); client && client->IsRunning()) {
          client->RunSenderSync();
          while (client->RunReciveSync()) {}
        }
        if (server) server->Poll();
      }
      // Delivers the events to the main core.
      mainCore->UpdateLogicTree(), mainCore->UpdateListenerTree(), mainCore->UpdateEvents(),
          mainCore->SwapEventQueues();
      clock.AdvanceNs(10'000'000);
    }
  }
  // The server isn't silent, but sends no data.
  void RunWithKeepAlives(BattleServer& server, int milliseconds) {
    const std::string timestamp = BattleServer::Number(5, 8);
    for (int passed = 0; passed < milliseconds; passed += 60) {
      server.SendControl(server.Client(), eRUDP_SC_KEEPALIVE, timestamp);
      RunMs(&server, 60);
    }
  }
  template <class Condition>
  bool RunUntil(BattleServer& server, const Condition& condition, int maxMs = 30'000) {
    for (int passed = 0; passed < maxMs && !condition(); passed += 10) RunMs(&server, 10);
    return condition();
  }
  // The client sends its first datagram only once. If it gets lost, the battle begins a new connection after 2 s, and
  // so does this function.
  void Connect(BattleServer& server) {
    // RUdp() makes the client if there is none.
    const auto isConnected = []() -> bool { return GameUdpClient::RUdp()->IsConnectToSvr; };
    for (int attempt = 0; attempt < 20 && !isConnected(); ++attempt) {
      GameUdpClient::RUdp()->Stop();
      GameUdpClient::RudpConnect("127.0.0.1", server.Port());
      RunUntil(server, isConnected, 2000);
    }
    ASSERT_TRUE(RunUntil(server, [&] { return isConnected() && server.HasClient(); }));
  }
  std::vector<std::string> TakeErrors() { return Take(); }  // that were logged since the last call

  // Messages that only differ in their numbers: requests of the client, and notifications of the server.
  static Ref<TMsgReqFrame> MakeRequest(int number) {
    auto record = Make<TMsgReqFrame>();
    record->iBeginFrameID = number;
    return record;
  }
  static void SendRequest(int number) { RUdpTarsHandler::sendMsg(requestId, MakeRequest(number)); }
  static BattleServer::Message Request(int number) { return {requestId, MakeRequest(number)->Encoded()}; }
  static BattleServer::Message Notification(int number) {
    const auto record = Make<TNotifySync>();
    record->MaxFrameID = number;
    return {notificationId, record->Encoded()};
  }
  static void Notify(BattleServer& server, int number) {
    server.Send(server.Client(), notificationId, Notification(number).record);
  }

  // The server reports packets as missing. Their numbers are counted from `base`, and all up to there have come.
  static void ReportMissing(BattleServer& server, uint64_t base, const std::vector<int>& offsets) {
    std::string body = BattleServer::Number(base, 8) + BattleServer::Number(offsets.size(), 2);
    for (const int offset : offsets) body += BattleServer::Number(uint64_t(offset), 2);
    server.SendControl(server.Client(), eRUDP_DataNAck, body);
  }

  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};
  const Ref<MainCore> mainCore = Make<MainCore>();
};

TEST_F(BattleChannel, DeliversEachMessageOnceAndInOrderOverABadLink) {
  std::vector<BattleServer::Message> requests, notifications;
  for (int i = 0; i < 60; ++i) {
    requests.push_back(Request(i));
    notifications.push_back(Notification(i));
  }
  for (uint32_t seed = 1; seed <= 8; ++seed) {
    mainCore->received.clear();
    BattleServer server(SimulatedLink(seed, 20));  // loses 20 % of the datagrams, doubles 20 % and delays 20 %
    Connect(server);
    for (int i = 0; i < 60; ++i) {
      SendRequest(i);
      Notify(server, i);
      RunMs(&server, 60);
    }
    RunUntil(server, [&] { return server.Client().received.size() == 60 && mainCore->received.size() == 60; });
    EXPECT_EQ(server.Client().received, requests) << seed;
    EXPECT_EQ(mainCore->received, notifications) << seed;
    EXPECT_EQ(mainCore->offlineCount, 0) << seed;
    GameUdpClient::RudpDestroy();
  }
}

// The client's first datagram, which starts the handshake, is missing here: the client never repeats it. See Connect().
TEST_F(BattleChannel, RecoversFromTheLossOfAnyLaterDatagram) {
  const struct {
    const char* name;
    bool toServer;
    int kind;
  } cases[] = {{"the server's handshake", false, eRUDP_SC_SYN2},
               {"its confirmation", true, eRUDP_CS_SYN_ACK},
               {"the request", true, eRUDP_CS_DATA},
               {"the request's acknowledgement", false, eRUDP_SC_DataAck},
               {"the notification", false, eRUDP_CS_DATA},
               {"the notification's acknowledgement", true, eRUDP_SC_DataAck}};
  for (const auto& lost : cases) {
    SCOPED_TRACE(lost.name);
    mainCore->received.clear();
    bool dropped = false;
    BattleServer server(SimulatedLink([&](bool toServer, std::string_view datagram) {
      const bool drop = !dropped && toServer == lost.toServer && datagram[1] == lost.kind;
      dropped |= drop;
      return drop ? SimulatedLink::Drop : SimulatedLink::Pass;
    }));
    Connect(server);
    SendRequest(7);
    Notify(server, 9);
    RunMs(&server, 1500);  // plenty for one repetition
    EXPECT_TRUE(dropped);
    EXPECT_EQ(server.synCount, 1) << "in the same connection";
    EXPECT_THAT(server.Client().received, ElementsAre(Request(7)));
    EXPECT_THAT(mainCore->received, ElementsAre(Notification(9)));
    GameUdpClient::RudpDestroy();
  }
}

TEST_F(BattleChannel, ReportsMissingPacketsUntilAllHaveCome) {
  int copies = 0;  // of the third packet, sent so far. The first three get lost
  BattleServer server(SimulatedLink([&](bool toServer, std::string_view datagram) {
    const bool isThird = !toServer && IsData(datagram, firstOfServer + 2);
    return isThird && copies++ < 3 ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  server.resendsOnTimeout = false;  // only if the client reports a missing packet
  Connect(server);
  for (int i = 0; i < 5; ++i) Notify(server, i);
  RunMs(&server, 1000);
  EXPECT_EQ(mainCore->received.size(), 5u);
  // Each report is sent twice, in case one gets lost, and brings two copies. The client waits for them before it
  // reports again.
  EXPECT_EQ(copies, 1 + 2 + 2);
}

// Battle servers drop each packet that arrives before an earlier one. If the client sends many packets again at once,
// they overtake each other, and most are dropped. So it must send them again and again to catch up.
TEST_F(BattleChannel, CatchesUpWhereDatagramsOvertakeEachOther) {
  // With up to 250 ms, only packets that are sent within 50 ms overtake each other; with 600 ms, also those of
  // different logic frames.
  for (const int maxDelayMs : {250, 600}) {
    BattleServer server;
    UdpRelay relay(server.Port(),
                   {.lossRate = 0.1, .minDelayMs = 200, .maxDelayMs = maxDelayMs, .allowsReordering = true});
    const auto run = [&](int milliseconds) {
      for (int passed = 0; passed < milliseconds; passed += 10) {
        relay.Poll(clock.MonotonicNs());
        RunMs(&server, 10);
      }
    };
    for (int attempt = 0; attempt < 20 && !server.HasClient(); ++attempt) {
      GameUdpClient::RUdp()->Stop();
      GameUdpClient::RudpConnect("127.0.0.1", relay.port);
      run(2000);
    }
    ASSERT_TRUE(server.HasClient());
    for (int i = 0; i < 900; ++i) {
      SendRequest(i);
      run(i % 3 == 0 ? 60 : 70);  // a logic frame has 66 ms, and run() goes in steps of 10
    }
    run(4 * maxDelayMs);  // two round trips; lost packets are sent again after less than one
    EXPECT_EQ(server.Client().received.size(), 900u) << maxDelayMs;
    GameUdpClient::RudpDestroy();
  }
}

TEST_F(BattleChannel, StopsResendingWhileTheServerIsSilent) {
  int sentCount = 0;  // during the silence
  bool isSilent = false;
  BattleServer server(SimulatedLink([&](bool toServer, std::string_view) {
    sentCount += toServer && isSilent;
    return isSilent ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  Connect(server);
  isSilent = true;
  constexpr int requests = 150;  // 9 s of a battle. After 8 s of silence, the client gives up for now
  for (int i = 0; i < requests; ++i) {
    SendRequest(i);
    RunMs(&server, 60);
  }
  EXPECT_EQ(mainCore->offlineCount, 1);
  EXPECT_LT(sentCount, 5 * requests) << "only the oldest are repeated, and less and less often";
  sentCount = 0;
  RunMs(&server, 60'000);
  EXPECT_EQ(sentCount, 0);
  isSilent = false;
  server.SendSyn2(server.Client());  // any packet ends the silence. In a battle, the next frame does
  RunMs(&server, 2000);
  EXPECT_EQ(server.Client().received.size(), std::size_t(requests)) << "everything is sent when the server is back";
}

// A report may name many packets. If the client logged each unknown one, a faulty server would fill the log.
TEST_F(BattleChannel, LogsAReportOfUnknownPacketsOnce) {
  BattleServer server(SimulatedLink([](bool toServer, std::string_view datagram) {
    return toServer && IsData(datagram) ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  Connect(server);
  for (int i = 0; i < 5; ++i) SendRequest(i);  // all get lost
  TakeErrors();
  ReportMissing(server, 0, {0, 0});  // number 0, which no packet has, twice
  RunMs(&server, 50);
  EXPECT_EQ(TakeErrors().size(), 1u);
}

TEST_F(BattleChannel, KeepsDataIfTheServerAcknowledgesWrongNumbers) {
  bool isDataLost = true;
  BattleServer server(SimulatedLink([&](bool toServer, std::string_view datagram) {
    return toServer && isDataLost && IsData(datagram) ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  Connect(server);
  for (int i = 0; i < 3; ++i) SendRequest(i);
  RunMs(&server, 50);
  auto& peer = server.Client();
  // The base of a report tells that all packets up to there have come, but the first of the three is also missing.
  ReportMissing(server, peer.expectedNumber + 2, {-2});
  ReportMissing(server, peer.expectedNumber + 1000, {1});  // has never been sent
  // Other clients never read the acknowledgement in a data packet, so a server may write anything there. This one
  // writes the number of the last request, and one that has never been sent.
  for (const uint64_t wrong : {3, 1000}) {
    peer.expectedNumber += wrong;
    Notify(server, 1);  // writes expectedNumber - 1
    peer.expectedNumber -= wrong;
  }
  RunMs(&server, 50);
  isDataLost = false;
  RunMs(&server, 1000);
  EXPECT_EQ(peer.received.size(), 3u);
}

// A server may acknowledge each packet only once. If that gets lost, the client can't know whether the packet has come,
// and repeats it until the battle ends. This must neither hold up a later packet nor fill the line.
TEST_F(BattleChannel, RepeatsALostPacketBehindManyWithoutAcknowledgement) {
  constexpr int unacknowledged = 40, requests = unacknowledged + 2;  // one is acknowledged, and the last one gets lost
  uint64_t firstAcknowledged = 0;                                    // the number of the last packet but one
  int copiesOfLast = 0, sentCount = 0;
  BattleServer server(SimulatedLink([&](bool toServer, std::string_view datagram) {
    constexpr std::size_t offset = 8, size = 8;  // of the number in an acknowledgement
    sentCount += toServer && IsData(datagram);
    const bool isLost = toServer ? IsData(datagram, firstAcknowledged + 1) && copiesOfLast++ < 2
                                 : datagram[1] == eRUDP_SC_DataAck &&
                                       BattleServer::ReadNumber(datagram, offset, size) < firstAcknowledged;
    return isLost ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  Connect(server);
  firstAcknowledged = GameUdpClient::GetSeq() + 1 + unacknowledged;
  for (int i = 0; i < requests; ++i) {
    SendRequest(i);
    RunWithKeepAlives(server, 60);
  }
  RunWithKeepAlives(server, 600);
  EXPECT_EQ(server.Client().received.size(), std::size_t(requests));
  sentCount = 0;
  RunWithKeepAlives(server, 30'000);
  EXPECT_LT(sentCount, 10 * unacknowledged);
}

// Such a server only reports missing packets. So the client must not repeat the others all the time.
TEST_F(BattleChannel, CalmsDownIfTheServerAcknowledgesNothing) {
  int sentCount = 0;
  BattleServer server(SimulatedLink([&](bool toServer, std::string_view datagram) {
    sentCount += toServer && IsData(datagram);
    return !toServer && datagram[1] == eRUDP_SC_DataAck ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  Connect(server);
  for (int i = 0; i < 30; ++i) SendRequest(i);
  RunWithKeepAlives(server, 60'000);
  EXPECT_EQ(server.Client().received.size(), 30u);
  sentCount = 0;
  RunWithKeepAlives(server, 60'000);
  EXPECT_LT(sentCount, 1000);  // 16 a second
}

// While the client isn't connected, the battle starts a new attempt every 2 s. Each lookup blocks a thread, so all
// attempts wait for the same one.
TEST_F(BattleChannel, LooksUpASlowHostOnlyOnceForAllAttempts) {
  struct Search {
    std::atomic<int> lookups = 0;
    std::atomic<bool> found = false;
  };
  const auto search = std::make_shared<Search>();
  SocketConnection::Resolve = [search](const std::string&) {
    ++search->lookups;
    search->found.wait(false);
    return std::vector<IpAddress>{{"127.0.0.1"}};
  };
  BattleServer server;
  for (int attempt = 0; attempt < 3; ++attempt) {
    GameUdpClient::RUdp()->Stop();
    GameUdpClient::RudpConnect("battle.example", server.Port());
    RunMs(&server, 2000);
    EXPECT_FALSE(GameUdpClient::RUdp()->IsRunning()) << "it has no socket yet";
  }
  search->found = true;
  search->found.notify_all();
  ASSERT_TRUE(WaitFor([] { return GameUdpClient::RUdp()->IsRunning(); }));
  RunMs(&server, 200);
  EXPECT_TRUE(server.HasClient());
  EXPECT_EQ(search->lookups, 1);
  SocketConnection::Resolve = ResolveHost;
}

// A decoded record takes many times the memory of its bytes.
TEST_F(BattleChannel, DecodesAnEarlyMessageOnlyWhenItIsDelivered) {
  bool isFirstLost = true;
  BattleServer server(SimulatedLink([&](bool toServer, std::string_view datagram) {
    const bool isFirst = !toServer && IsData(datagram, firstOfServer);
    return isFirst && isFirstLost ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  Connect(server);
  Notify(server, 1);
  server.Send(server.Client(), notificationId, damagedRecord);
  TakeErrors();
  RunMs(&server, 100);
  const auto hasDecodingError = testing::Contains(testing::StartsWith("SCRudpCorePacket"));
  EXPECT_THAT(TakeErrors(), testing::Not(hasDecodingError));
  isFirstLost = false;
  RunMs(&server, 1000);
  EXPECT_THAT(TakeErrors(), hasDecodingError);
  EXPECT_EQ(mainCore->received.size(), 1u);
}

TEST_F(BattleChannel, CanConnectAfterAttemptsWithAnAddressThatCannotBeUsed) {
  for (int attempt = 0; attempt < 2; ++attempt) {  // the second one isn't mistaken for a lookup that still runs
    EXPECT_THROW(GameUdpClient::RudpConnect("255.255.255.255", 9), Failure);
  }
  BattleServer server;
  Connect(server);
  EXPECT_TRUE(server.HasClient());
}

// The client also acknowledges messages that it can't read. Otherwise, the server would send them for ever.
TEST_F(BattleChannel, GoesOnAfterARepeatedHandshakeAndUnreadableMessages) {
  BattleServer server;
  Connect(server);
  Notify(server, 1);
  RunMs(&server, 50);
  server.SendSyn2(server.Client());
  server.Send(server.Client(), E_MSG_ID::E_MSG_UDP_ID_PVP_HELLO, Notification(2).record);  // this id has no record
  server.Send(server.Client(), notificationId, damagedRecord);
  Notify(server, 3);
  RunMs(&server, 50);
  EXPECT_THAT(mainCore->received, ElementsAre(Notification(1), Notification(3)));
  EXPECT_TRUE(server.Client().unacknowledged.empty());
  const std::string errorOfSecond = "HandleRUDP_SC_Data ReadPacket error:" + std::to_string(firstOfServer + 1);
  EXPECT_THAT(TakeErrors(), testing::Contains(errorOfSecond));
}

// Packet numbers may pass the largest one and go on with 0. The client ignores packets whose number is far away from
// the next one.
TEST_F(BattleChannel, AcceptsAnyFirstPacketNumberOfTheServer) {
  for (const uint64_t first : {uint64_t(INT64_MAX), uint64_t(0), ~uint64_t() - 1}) {
    mainCore->received.clear();
    // The first packet arrives behind the next three, so those have to wait for it.
    BattleServer server(SimulatedLink([&](bool toServer, std::string_view datagram) {
      return !toServer && IsData(datagram, first) ? SimulatedLink::Delay : SimulatedLink::Pass;
    }));
    server.resendsOnTimeout = false;
    server.firstPacketNumber = first;
    Connect(server);
    for (int i = 0; i < 3; ++i) Notify(server, i);
    // Data packets without a record. The last one has the number of the first packet, but arrives after that.
    for (const uint64_t distance : {uint64_t(INT64_MAX), uint64_t(INT64_MAX) + 1, ~uint64_t(), uint64_t(0)}) {
      const std::string acknowledged = BattleServer::Number(distance, 8);  // has never been sent
      const std::string twoLengths(8, '\0'), typeUinAndSize(9, '\0');
      server.SendControl(server.Client(), eRUDP_CS_DATA,
                         acknowledged + BattleServer::Number(first + distance, 8) + twoLengths +
                             BattleServer::Number(uint64_t(notificationId), 4) + typeUinAndSize);
    }
    Notify(server, 3);
    RunMs(&server, 500);
    EXPECT_EQ(mainCore->received.size(), 4u) << first;
    GameUdpClient::RudpDestroy();
  }
}

TEST_F(BattleChannel, OnlyLogsDamagedDatagrams) {
  BattleServer server;
  Connect(server);
  TakeErrors();
  BattleServer::Peer& peer = server.Client();
  const auto begin = [](int kind) { return std::string{'\0', char(kind)}; };  // the first byte is always 0
  const std::string damaged[] = {
      std::string(1, '\0'),                                       // without a kind
      begin(0x63),                                                // of an unknown kind
      begin(eRUDP_SC_SYN2) + std::string(2, '\0'),                // ends early
      begin(eRUDP_CS_DATA) + std::string(20, '\xFF'),             // ends within the second number
      begin(eRUDP_DataNAck) + std::string(14, '\0') + "\xFF\xFF"  // 65535 missing packets, but without their numbers
  };
  for (const auto& datagram : damaged) server.SendRaw(peer, datagram);
  server.SendRaw(peer, "");  // is ignored
  RunMs(&server, 50);
  EXPECT_EQ(TakeErrors().size(), std::size(damaged));
  Notify(server, 1);
  RunMs(&server, 50);
  EXPECT_EQ(mainCore->received.size(), 1u);
}

TEST_F(BattleChannel, ReportsTheServersSilenceOnceAfterEightSeconds) {
  BattleServer server;
  Connect(server);
  RunMs(nullptr, 7900);
  EXPECT_EQ(mainCore->offlineCount, 0);
  RunMs(nullptr, 12'000);
  EXPECT_EQ(mainCore->offlineCount, 1);
}

// While a scene is loading, the client reads nothing, and must not take this for a silence of the server.
TEST_F(BattleChannel, DoesNotTakeItsOwnPauseForSilence) {
  BattleServer server;
  Connect(server);
  clock.AdvanceNs(30'000'000'000);
  RunMs(&server, 7000);  // less than the 8 s after which a silence is reported
  EXPECT_EQ(mainCore->offlineCount, 0);
}

// A server that has removed the player from the battle still sends acknowledgements and keep-alives.
TEST_F(BattleChannel, OnlyDataEndsTheServersSilence) {
  BattleServer server;
  Connect(server);
  RunMs(nullptr, 9000);  // more than the 8 s after which a silence is reported
  ASSERT_EQ(mainCore->offlineCount, 1);
  SendRequest(1);
  const std::string timestamp = BattleServer::Number(5, 8);
  server.SendControl(server.Client(), eRUDP_SC_KEEPALIVE, timestamp);
  RunMs(&server, 500);
  EXPECT_THAT(server.Client().received, ElementsAre(Request(1)));
  EXPECT_EQ(mainCore->restoredCount, 0);
  RunMs(nullptr, 9000);
  EXPECT_EQ(mainCore->offlineCount, 1) << "it is still the same silence";
  Notify(server, 1);
  RunMs(&server, 500);
  EXPECT_EQ(mainCore->restoredCount, 1);
  RunMs(nullptr, 9000);
  EXPECT_EQ(mainCore->offlineCount, 2);
}

TEST_F(BattleChannel, ReportsNoSilenceAfterItsOwnGoodbye) {
  BattleServer server;
  Connect(server);
  GameUdpClient::RudpDisConnect();
  RunMs(nullptr, 20'000);
  EXPECT_EQ(mainCore->offlineCount, 0);
  RunMs(&server, 100);  // the server confirms the end
  EXPECT_TRUE(server.Client().isClosed);
  EXPECT_FALSE(GameUdpClient::Get());
  EXPECT_EQ(mainCore->offlineCount, 0);
}

TEST_F(BattleChannel, ReportsWhenTheServerEndsTheConnection) {
  BattleServer server;
  Connect(server);
  server.SendControl(server.Client(), eRUDP_SC_FIN2);
  RunMs(&server, 50);
  EXPECT_EQ(mainCore->offlineCount, 1);
  EXPECT_FALSE(GameUdpClient::Get());
}

// If the client accepted packets of others, anybody could end a battle, or take part in it.
TEST_F(BattleChannel, IgnoresPacketsOfOtherSenders) {
  BattleServer server, stranger;
  Connect(server);
  Notify(server, 1);  // shows that this server writes the client's ids into its packets
  RunMs(&server, 100);
  BattleServer::Peer rightIds = server.Client(), wrongToken = rightIds, wrongId = rightIds;
  ++wrongToken.sessionToken;
  ++wrongId.id;
  const auto sendTwoPackets = [this](BattleServer& sender, BattleServer::Peer& peer) {
    sender.Send(peer, notificationId, Notification(2).record);
    sender.SendControl(peer, eRUDP_SC_FIN2);  // ends the connection
    RunMs(&sender, 50);
  };
  TakeErrors();
  sendTwoPackets(server, wrongToken);
  sendTwoPackets(server, wrongId);
  EXPECT_THAT(TakeErrors(), testing::SizeIs(4)) << "each of these packets is logged";
  sendTwoPackets(stranger, rightIds);  // from another port. The system already drops these
  Notify(server, 3);
  RunMs(&server, 50);
  EXPECT_THAT(mainCore->received, ElementsAre(Notification(1), Notification(3)));
}

// Other clients never read their ids, so a server may leave them out after its handshake.
TEST_F(BattleChannel, AcceptsPacketsWithoutItsIdsIfTheServerLeavesThemOut) {
  for (const bool hasDataIds : {false, true}) {  // true: only data packets have the ids
    SCOPED_TRACE(hasDataIds);
    mainCore->received.clear();
    int repliesToKeepAlive = 0;
    BattleServer server(SimulatedLink([&](bool, std::string_view datagram) {
      repliesToKeepAlive += datagram[1] == eRUDP_CS_KEEPALIVE_ACK;
      return SimulatedLink::Pass;
    }));
    Connect(server);
    BattleServer::Peer withoutIds = server.Client();
    withoutIds.sessionToken = 0, withoutIds.id = 0;
    BattleServer::Peer& receiver = hasDataIds ? server.Client() : withoutIds;
    for (const int number : {1, 2}) {
      server.Send(receiver, notificationId, Notification(number).record);
      const std::string timestamp = BattleServer::Number(5, 8);
      server.SendControl(withoutIds, eRUDP_SC_KEEPALIVE, timestamp);
      RunMs(&server, 50);
    }
    EXPECT_THAT(mainCore->received, ElementsAre(Notification(1), Notification(2)));
    EXPECT_EQ(repliesToKeepAlive, 2);
    server.SendControl(receiver, eRUDP_SC_FIN2);  // ends the connection
    RunMs(&server, 50);
    EXPECT_FALSE(GameUdpClient::Get());
  }
}

// A server may be out of reach for a moment. For the client, this looks as if its port was closed.
TEST_F(BattleChannel, GoesOnWhenTheServersPortOpensAgain) {
  auto server = std::make_unique<BattleServer>();
  Connect(*server);
  const int port = server->Port();
  BattleServer::Peer peer = server->Client();
  server.reset();
  SendRequest(1);
  RunMs(nullptr, 3000);  // the system reports to the client that the port is closed
  server = std::make_unique<BattleServer>(SimulatedLink(), port);  // the same server: it still knows the client
  const int client = peer.address.sin_port;
  server->peers[client] = std::move(peer);
  RunMs(server.get(), 1500);
  EXPECT_EQ(server->peers[client].received.size(), 1u);
}

// In a battle, both sides send something in each logic frame. The battle has to go on in the same connection: with a
// new one, the player would have lost his place.
TEST_F(BattleChannel, GoesOnWhenThePhoneChangesItsNetwork) {
  constexpr struct {
    const char* name;
    int gapMs;  // without any network
    PhoneNetwork::Address next;
  } changes[] = {{"from Wi-Fi to mobile data", 0, PhoneNetwork::mobileData},
                 {"the same with a lift ride between them", 3000, PhoneNetwork::mobileData},
                 {"the same after the player has read that he is offline", 12'000, PhoneNetwork::mobileData},
                 {"the Wi-Fi comes back with the same address", 3000, PhoneNetwork::wifi}};
  for (const auto& change : changes) {
    const bool isAllowed = PhoneNetwork::Run([&](const PhoneNetwork& network) {
      SCOPED_TRACE(change.name);
      mainCore->received.clear();
      BattleServer server;
      Connect(server);
      std::size_t sent = 0;
      const auto play = [&](int milliseconds) {
        for (int passed = 0; passed < milliseconds; passed += 60, ++sent) {
          SendRequest(int(sent));
          Notify(server, int(sent));
          RunMs(&server, 60);
        }
      };
      play(1000);
      network.Disconnect();
      play(change.gapMs);
      for (const auto& next : {change.next, PhoneNetwork::otherWifi}) {
        network.ChangeTo(next);
        play(2000);  // 1 s until the client looks for another network, and some time for what got lost
        EXPECT_EQ(server.Client().received.size(), sent) << next.address;
        EXPECT_EQ(mainCore->received.size(), sent) << next.address;
      }
      EXPECT_EQ(server.synCount, 1);
      GameUdpClient::RudpDestroy();
    });
    if (!isAllowed) GTEST_SKIP() << "this machine lets no thread have a network of its own";
  }
}

TEST_F(BattleChannel, SendsNothingOfTheLastConnectionToTheNextServer) {
  BattleServer first, second;
  Connect(first);
  SendRequest(1);
  RunMs(nullptr, 20);  // it is never acknowledged
  GameUdpClient::RUdp()->Stop();
  GameUdpClient::RudpConnect("127.0.0.1", second.Port());
  EXPECT_FALSE(GameUdpClient::RUdp()->IsConnectToSvr);
  SendRequest(2);  // before the handshake, so it is dropped: it was meant for the last battle
  RunMs(&second, 100);
  ASSERT_TRUE(GameUdpClient::RUdp()->IsConnectToSvr);
  SendRequest(3);
  RunMs(&second, 2000);
  EXPECT_THAT(second.Client().received, ElementsAre(Request(3)));
  EXPECT_NE(second.Client().sessionToken, first.Client().sessionToken) << "the client chooses a new one";
}

TEST_F(BattleChannel, MeasuresThePingWithEveryFifthMessage) {
  BattleServer server;
  Connect(server);
  for (int i = 0; i < 15; ++i) {
    SendRequest(i);
    GameUdpClient::RUdp()->RunSenderSync();
    const bool isMeasured = GameUdpClient::GetSeq() % 5 == 0;
    const int delayMs = isMeasured ? 40 : 90;  // until the server gets the message
    clock.AdvanceNs(delayMs * 1'000'000);
    RunMs(&server, 20);
  }
  EXPECT_NEAR(GameUdpClient::GetPing(), 40, 1);
}

// The expected bytes follow the server's format, and weren't made by the client.
TEST(RudpPackets, HaveTheBytesThatTheServerReads) {
  const auto write = [](PacketBase& packet) {
    RawPacket bytes;
    packet.WritePacket(bytes);
    return bytes.Bytes();
  };
  RUDP_CS_SynPacket syn;
  syn.check_sum = 0x1234, syn.local_rudp_id = 5, syn.start_seq = 1, syn.local_ts = 2;
  // After the checksum come the unknown id of the server (-1), the version 1, and the largest size 0400.
  EXPECT_EQ(write(syn),
            std::string("\0\x10\x12\x34\xFF\xFF\xFF\xFF\x01\x04\0\0\0\0\x05\0\0\0\0\0\0\0\x01\0\0\0\0\0\0\0\x02", 31));
  RUDP_CS_Data data;
  const auto record = Make<TMsgReqGetMemberInfoBatch>();
  // A record of 300 bytes, so that each length needs two: 148 numbers of 2 bytes, and 4 for the list.
  for (int i = 0; i < 148; ++i) record->vecUinList.push_back(1);
  data.RudpCorePacket = {.tars_msg_id = 10608, .uin = 7, .tarsStruct = record};
  const std::string bytes = write(data);
  EXPECT_EQ(bytes.size(), 358u);
  EXPECT_EQ(BattleServer::ReadNumber(bytes, 24, 4), 330u) << "the number of bytes behind it";
  EXPECT_EQ(BattleServer::ReadNumber(bytes, 28, 4), 326u) << "the number of bytes behind it";
  EXPECT_EQ(BattleServer::ReadNumber(bytes, 46, 4), 5u) << "open_plat_type, which is always 5";
  EXPECT_EQ(BattleServer::ReadNumber(bytes, 50, 4), 1u) << "zone_id, which is always 1";
  EXPECT_EQ(BattleServer::ReadNumber(bytes, 54, 4), 300u) << "the record's size";
}

}  // namespace
