#include <gmock/gmock.h>

#include <thread>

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

using testing::ElementsAre;

namespace {

constexpr E_MSG_ID requestId = E_MSG_ID::E_MSG_UDP_ID_REQ_FRAME, notificationId = E_MSG_ID::E_MSG_UDP_ID_NOTIFY_SYNC;

constexpr int firstOfServer = 1000;  // the number of the server's first data packet
const std::string damagedRecord("\x0D\x01");

// The second byte of each datagram is its kind.
bool IsData(std::string_view datagram) { return datagram[1] == eRUDP_CS_DATA; }
bool IsData(std::string_view datagram, uint64_t seq) {  // with this number
  return IsData(datagram) && BattleServer::ReadNumber(datagram, 16, 8) == seq;
}

// The real client and its socket, and a test server. RunMs() moves the clock.
class BattleChannel : public testing::Test, public ErrorLog {
 protected:
  struct MainCore : ObjLogicNode, IGEventListener {  // gets the events for the main core
    bool HandleEvent(BaseEvent& event) override {
      if (event.EventKey() == EventId::N2M_UDPOffline) {
        ++(event.As<NMEvent_UDPOffLine>().state == NMEvent_UDPOffLine::Restored ? restoredCount : offlineCount);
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

  // server: null while none replies. The clock goes in steps of 10 ms, and in each of them replies can come and go.
  void RunMs(BattleServer* server, int milliseconds) {
    for (int passed = 0; passed < milliseconds; passed += 10) {
      for (int pass = 0; pass < 4; ++pass) {
        if (const auto client = GameUdpClient::Get(); client && client->IsRunning()) {
          client->RunSenderSync();
          client->RunReciveSync();
        }
        if (server) server->Poll();
      }
      mainCore->UpdateLogicTree(), mainCore->UpdateListenerTree(), mainCore->UpdateEvents(),
          mainCore->SwapEventQueues();
      clock.AdvanceNs(10'000'000);
    }
  }
  void Connect(BattleServer& server) {
    while (!GameUdpClient::RUdp()->IsConnectToSvr) {  // like the client, it tries again after 2 s
      GameUdpClient::RUdp()->Stop();
      GameUdpClient::RudpConnect("127.0.0.1", server.Port());
      for (int i = 0; i < 200 && !GameUdpClient::RUdp()->IsConnectToSvr; ++i) RunMs(&server, 10);
    }
    for (int i = 0; i < 500 && !server.HasClient(); ++i) RunMs(&server, 10);
  }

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

  // The server reports packets as missing. Their numbers are counted from `base`.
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
    const auto haveAllCome = [&] { return server.Client().received.size() == 60 && mainCore->received.size() == 60; };
    for (int i = 0; i < 3000 && !haveAllCome(); ++i) RunMs(&server, 10);
    EXPECT_EQ(server.Client().received, requests) << seed;
    EXPECT_EQ(mainCore->received, notifications) << seed;
    EXPECT_EQ(mainCore->offlineCount, 0) << seed;
    GameUdpClient::RudpDestroy();
  }
}

TEST_F(BattleChannel, RecoversFromTheLossOfAnySingleDatagram) {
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
    RunMs(&server, 1500);
    EXPECT_TRUE(dropped);
    EXPECT_THAT(server.Client().received, ElementsAre(Request(7)));
    EXPECT_THAT(mainCore->received, ElementsAre(Notification(9)));
    GameUdpClient::RudpDestroy();
  }
}

TEST_F(BattleChannel, RequestsMissingPacketsUntilAllHaveCome) {
  int copies = 0;  // of the third packet. The first three get lost
  BattleServer server(SimulatedLink([&](bool toServer, std::string_view datagram) {
    const bool isThird = !toServer && IsData(datagram, firstOfServer + 2);
    return isThird && copies++ < 3 ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  server.resendsOnTimeout = false;
  Connect(server);
  for (int i = 0; i < 5; ++i) Notify(server, i);
  RunMs(&server, 1000);
  EXPECT_EQ(mainCore->received.size(), 5u);
  EXPECT_LE(copies, 5) << "a request is repeated only after the time for a reply";
}

// This server drops each packet that arrives before an earlier one. If many packets are sent again at once, that
// happens to most of them.
TEST_F(BattleChannel, CatchesUpWhereDatagramsOvertakeEachOther) {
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
    while (!server.HasClient()) {
      GameUdpClient::RudpConnect("127.0.0.1", relay.port);
      run(2000);
      if (!server.HasClient()) GameUdpClient::RUdp()->Stop();
    }
    for (int i = 0; i < 900; ++i) {
      SendRequest(i);
      run(i % 3 == 0 ? 60 : 70);  // a logic frame has 66 ms, and run() goes in steps of 10
    }
    run(4 * maxDelayMs);  // two round trips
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
  for (int i = 0; i < 150; ++i) {  // 9 s of a battle. After 8 s, the main core is notified
    SendRequest(i);
    RunMs(&server, 60);
  }
  EXPECT_EQ(mainCore->offlineCount, 1);
  EXPECT_LT(sentCount, 800) << "each of the 150 packets is repeated only a few times";
  sentCount = 0;
  RunMs(&server, 60'000);
  EXPECT_EQ(sentCount, 0) << "the player has been told already";
  isSilent = false;
  server.SendSyn2(server.Client());  // any packet ends the silence
  RunMs(&server, 2000);
  EXPECT_EQ(server.Client().received.size(), 150u) << "everything is sent when the server is back";
}

TEST_F(BattleChannel, LogsARequestForUnknownPacketsOnce) {
  BattleServer server(SimulatedLink([](bool toServer, std::string_view datagram) {
    return toServer && IsData(datagram) ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  Connect(server);
  for (int i = 0; i < 5; ++i) SendRequest(i);
  Take();                            // forgets what was logged before
  ReportMissing(server, 0, {0, 0});  // number 0, twice. The client begins with 1
  RunMs(&server, 50);
  EXPECT_EQ(Take().size(), 1u);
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
  // These two acknowledge packets that have never been sent.
  ReportMissing(server, peer.expectedNumber + 1000, {1});
  peer.expectedNumber += 1000;
  Notify(server, 1);
  peer.expectedNumber -= 1000;
  RunMs(&server, 50);
  isDataLost = false;
  RunMs(&server, 1000);
  EXPECT_EQ(peer.received.size(), 3u);
}

TEST_F(BattleChannel, WaitsForASlowNameServerOnAnotherThread) {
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
    EXPECT_FALSE(GameUdpClient::RUdp()->IsRunning());
  }
  search->found = true;
  search->found.notify_all();
  while (!GameUdpClient::RUdp()->IsRunning()) std::this_thread::yield();
  RunMs(&server, 200);
  EXPECT_TRUE(server.HasClient());
  EXPECT_EQ(search->lookups, 1) << "all attempts wait for the same lookup";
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
  Take();  // forgets what was logged before
  RunMs(&server, 100);
  const auto hasDecodingError = testing::Contains(testing::StartsWith("SCRudpCorePacket"));
  EXPECT_THAT(Take(), testing::Not(hasDecodingError));
  isFirstLost = false;
  RunMs(&server, 1000);
  EXPECT_THAT(Take(), hasDecodingError);
  EXPECT_EQ(mainCore->received.size(), 1u);
}

TEST_F(BattleChannel, FailsAtEachAttemptIfTheAddressCannotBeUsed) {
  for (int attempt = 0; attempt < 2; ++attempt) {
    EXPECT_THROW(GameUdpClient::RudpConnect("255.255.255.255", 9), Failure);
  }
  BattleServer server;
  Connect(server);
  EXPECT_TRUE(server.HasClient());
}

TEST_F(BattleChannel, GoesOnAfterARepeatedHandshakeAndAnUnknownMessage) {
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
  EXPECT_THAT(Take(), testing::Contains("HandleRUDP_SC_Data ReadPacket error:1001"));
}

TEST_F(BattleChannel, AcceptsAnySequenceNumbersOfTheServer) {
  for (const uint64_t first : {uint64_t(INT64_MAX), uint64_t(0), ~uint64_t() - 1}) {
    mainCore->received.clear();
    BattleServer server(SimulatedLink([&](bool toServer, std::string_view datagram) {
      return !toServer && IsData(datagram, first) ? SimulatedLink::Delay : SimulatedLink::Pass;
    }));
    server.resendsOnTimeout = false;
    server.firstPacketNumber = first;
    Connect(server);
    for (int i = 0; i < 3; ++i) Notify(server, i);
    // Packets that don't belong to the stream: a RUDP_SC_Data with a wrong ack_seq_id and cur_seq_id, and no record.
    for (const uint64_t wrong : {uint64_t(INT64_MAX), uint64_t(INT64_MAX) + 1, ~uint64_t(), uint64_t(0)}) {
      const std::string twoLengths(8, '\0'), typeUinAndSize(9, '\0');
      server.SendControl(server.Client(), eRUDP_CS_DATA,
                         BattleServer::Number(wrong, 8) + BattleServer::Number(first + wrong, 8) + twoLengths +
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
  Take();  // forgets what was logged before
  BattleServer::Peer& peer = server.Client();
  const auto begin = [](int kind) { return std::string{'\0', char(kind)}; };  // title and msg_id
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
  EXPECT_EQ(Take().size(), std::size(damaged));
  Notify(server, 1);
  RunMs(&server, 50);
  EXPECT_EQ(mainCore->received.size(), 1u);
}

TEST_F(BattleChannel, ReportsTheServersSilenceOnceAndNotItsOwnPause) {
  const std::string timestamp = BattleServer::Number(5, 8);  // any number, in 8 bytes
  BattleServer server;
  Connect(server);
  clock.AdvanceNs(30'000'000'000);  // while a scene was loading, the client did nothing for 30 s
  RunMs(&server, 7000);
  EXPECT_EQ(mainCore->offlineCount, 0);
  RunMs(nullptr, 20'000);
  EXPECT_EQ(mainCore->offlineCount, 1) << "once, after 8 s";
  RunMs(&server, 500);
  SendRequest(1);
  server.SendControl(server.Client(), eRUDP_SC_KEEPALIVE, timestamp);
  RunMs(&server, 500);
  EXPECT_EQ(mainCore->restoredCount, 0) << "a server that has removed the player still sends acknowledgements";
  RunMs(nullptr, 9000);
  EXPECT_EQ(mainCore->offlineCount, 1) << "the player has been told already";
  Notify(server, 1);
  RunMs(&server, 500);
  EXPECT_EQ(mainCore->restoredCount, 1);
  RunMs(nullptr, 9000);
  EXPECT_EQ(mainCore->offlineCount, 2);

  // After RudpDisConnect(), silence is expected.
  RunMs(&server, 100);
  server.SendControl(server.Client(), eRUDP_SC_KEEPALIVE, timestamp);
  RunMs(&server, 100);
  GameUdpClient::RudpDisConnect();
  RunMs(nullptr, 20'000);
  EXPECT_EQ(mainCore->offlineCount, 2);
  RunMs(&server, 100);  // confirms the end
  EXPECT_TRUE(server.Client().isClosed);
  EXPECT_FALSE(GameUdpClient::Get());
}

TEST_F(BattleChannel, ReportsWhenTheServerEndsTheConnection) {
  BattleServer server;
  Connect(server);
  server.SendControl(server.Client(), eRUDP_SC_FIN2);
  RunMs(&server, 50);
  EXPECT_EQ(mainCore->offlineCount, 1);
  EXPECT_FALSE(GameUdpClient::Get());
}

TEST_F(BattleChannel, IgnoresPacketsOfOtherServers) {
  BattleServer server;
  Connect(server);
  RunMs(&server, 100);
  BattleServer::Peer wrongToken = server.Client(), wrongId = server.Client();
  ++wrongToken.sessionToken;
  ++wrongId.id;
  for (BattleServer::Peer* const stranger : {&wrongToken, &wrongId}) {
    server.SendControl(*stranger, eRUDP_SC_FIN2);
    server.Send(*stranger, notificationId, Notification(1).record);
    RunMs(&server, 50);
  }
  EXPECT_THAT(Take(), testing::SizeIs(4)) << "each of these packets is logged";
  Notify(server, 2);
  RunMs(&server, 50);
  EXPECT_THAT(mainCore->received, ElementsAre(Notification(2)));
}

TEST_F(BattleChannel, GoesOnWhenTheServersPortOpensAgain) {
  auto server = std::make_unique<BattleServer>();
  Connect(*server);
  const int port = server->Port();
  BattleServer::Peer peer = server->Client();
  server.reset();
  SendRequest(1);
  RunMs(nullptr, 3000);  // the system reports to the client that the port is closed
  server = std::make_unique<BattleServer>(SimulatedLink(), port);
  const int client = peer.address.sin_port;
  server->peers[client] = std::move(peer);
  RunMs(server.get(), 1500);
  EXPECT_EQ(server->peers[client].received.size(), 1u);
}

TEST_F(BattleChannel, SendsNothingOfTheLastConnectionToTheNextServer) {
  BattleServer first, second;
  Connect(first);
  SendRequest(1);
  RunMs(nullptr, 20);  // it is never acknowledged
  GameUdpClient::RUdp()->Stop();
  GameUdpClient::RudpConnect("127.0.0.1", second.Port());
  EXPECT_FALSE(GameUdpClient::RUdp()->IsConnectToSvr);
  SendRequest(2);  // before the handshake, so it is dropped
  RunMs(&second, 100);
  ASSERT_TRUE(GameUdpClient::RUdp()->IsConnectToSvr);
  SendRequest(3);
  RunMs(&second, 2000);
  EXPECT_THAT(second.Client().received, ElementsAre(Request(3)));
  EXPECT_NE(second.Client().sessionToken, first.Client().sessionToken);
}

TEST_F(BattleChannel, MeasuresThePingWithEveryFifthMessage) {
  BattleServer server;
  Connect(server);
  for (int i = 0; i < 15; ++i) {
    SendRequest(i);
    GameUdpClient::RUdp()->RunSenderSync();
    clock.AdvanceNs(40'000'000);  // 40 ms, until the server gets the message
    RunMs(&server, 20);
  }
  EXPECT_NEAR(GameUdpClient::GetPing(), 40, 1);
}

TEST(RudpPackets, HaveTheBytesThatTheServerReads) {
  const auto write = [](PacketBase& packet) {
    RawPacket bytes;
    packet.WritePacket(bytes);
    return bytes.Bytes();
  };
  RUDP_CS_SynPacket syn;
  syn.check_sum = 0x1234, syn.local_rudp_id = 5, syn.start_seq = 1, syn.local_ts = 2;
  EXPECT_EQ(write(syn),
            std::string("\0\x10\x12\x34\xFF\xFF\xFF\xFF\x01\x04\0\0\0\0\x05\0\0\0\0\0\0\0\x01\0\0\0\0\0\0\0\x02", 31));
  RUDP_CS_Data data;
  const auto record = Make<TMsgReqGetMemberInfoBatch>();
  for (int i = 0; i < 148; ++i) record->vecUinList.push_back(1);  // 2 bytes each, and 4 for the list
  data.RudpCorePacket = {.tars_msg_id = 10608, .uin = 7, .tarsStruct = record};
  const std::string bytes = write(data);
  EXPECT_EQ(bytes.size(), 358u);
  EXPECT_EQ(BattleServer::ReadNumber(bytes, 24, 4), 330u) << "the number of bytes behind it";
  EXPECT_EQ(BattleServer::ReadNumber(bytes, 28, 4), 326u) << "the number of bytes behind it";
  EXPECT_EQ(BattleServer::ReadNumber(bytes, 46, 4), 5u) << "open_plat_type";
  EXPECT_EQ(BattleServer::ReadNumber(bytes, 50, 4), 1u) << "zone_id";
  EXPECT_EQ(BattleServer::ReadNumber(bytes, 54, 4), 300u) << "the record's size";
}

}  // namespace
