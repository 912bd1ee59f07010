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

// The real client and its socket, and a test server. RunMs() moves the clock. Byte 1 of a datagram is its kind, and the
// bytes from 16 on are the number of a data packet. The server begins with 1000.
class BattleChannel : public testing::Test, public ErrorLog {
 protected:
  struct MainCore : ObjLogicNode, IGEventListener {  // gets the events for the main core
    bool HandleEvent(BaseEvent& event) override {
      if (event.EventKey() == EventId::N2M_UDPOffline) {
        ++(event.As<NMEvent_UDPOffLine>().state == NMEvent_UDPOffLine::Restored ? backCount : offlineCount);
      } else {
        const auto& packet = event.As<NMEvent_UDPPacket>();
        received.push_back({E_MSG_ID(packet.msgID), packet.msgBody->Encoded()});
      }
      return true;
    }
    std::vector<BattleServer::Message> received;
    int offlineCount = 0, backCount = 0;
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
  static Ref<TMsgReqFrame> MakeRequest(int number) {
    auto record = Make<TMsgReqFrame>();
    record->iBeginFrameID = number;
    return record;
  }
  static std::string EncodeNotification(int number) {
    const auto record = Make<TNotifySync>();
    record->MaxFrameID = number;
    return record->Encoded();
  }

  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};
  const Ref<MainCore> mainCore = Make<MainCore>();
};

TEST_F(BattleChannel, DeliversEachMessageOnceAndInOrderOverABadLink) {
  std::vector<BattleServer::Message> sent, pushed;
  for (int i = 0; i < 60; ++i) {
    sent.push_back({requestId, MakeRequest(i)->Encoded()});
    pushed.push_back({notificationId, EncodeNotification(i)});
  }
  for (uint32_t seed = 1; seed <= 8; ++seed) {
    mainCore->received.clear();
    BattleServer server(SimulatedLink(seed, 20));
    Connect(server);
    for (int i = 0; i < 60; ++i) {
      RUdpTarsHandler::sendMsg(requestId, MakeRequest(i));
      server.Send(server.Client(), notificationId, EncodeNotification(i));
      RunMs(&server, 60);
    }
    for (int i = 0; i < 3000 && (server.Client().received.size() < 60 || mainCore->received.size() < 60); ++i)
      RunMs(&server, 10);
    EXPECT_EQ(server.Client().received, sent) << seed;
    EXPECT_EQ(mainCore->received, pushed) << seed;
    EXPECT_EQ(mainCore->offlineCount, 0) << seed;
    GameUdpClient::RudpDestroy();
  }
}

TEST_F(BattleChannel, RecoversFromTheLossOfAnySingleDatagram) {
  const struct {
    const char* name;
    bool toServer;
    int kind;
  } cases[] = {{"the greeting", false, eRUDP_SC_SYN2},  {"its confirmation", true, eRUDP_CS_SYN_ACK},
               {"a lone request", true, eRUDP_CS_DATA}, {"its acknowledgement", false, eRUDP_SC_DataAck},
               {"a lone push", false, eRUDP_CS_DATA},   {"our acknowledgement", true, eRUDP_SC_DataAck}};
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
    RUdpTarsHandler::sendMsg(requestId, MakeRequest(7));
    server.Send(server.Client(), notificationId, EncodeNotification(9));
    RunMs(&server, 1500);
    EXPECT_TRUE(dropped);
    EXPECT_THAT(server.Client().received, ElementsAre(BattleServer::Message{requestId, MakeRequest(7)->Encoded()}));
    EXPECT_THAT(mainCore->received, ElementsAre(BattleServer::Message{notificationId, EncodeNotification(9)}));
    GameUdpClient::RudpDestroy();
  }
}

TEST_F(BattleChannel, RequestsMissingPacketsUntilAllHaveCome) {
  int lost = 0;
  BattleServer server(SimulatedLink([&](bool toServer, std::string_view datagram) {
    const bool isThird = !toServer && datagram[1] == eRUDP_CS_DATA && BattleServer::ReadNumber(datagram, 16, 8) == 1002;
    return isThird && lost++ < 3 ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  server.resendsOnTimeout = false;
  Connect(server);
  for (int i = 0; i < 5; ++i) server.Send(server.Client(), notificationId, EncodeNotification(i));
  RunMs(&server, 1000);
  EXPECT_EQ(mainCore->received.size(), 5u);
  EXPECT_LE(lost, 5) << "a request is repeated only after the time for a reply";
}

// This server drops each packet that comes before its turn. If many packets are sent again at once, most of them
// overtake another one.
TEST_F(BattleChannel, CatchesUpWhereDatagramsOvertakeEachOther) {
  for (const int longest : {250, 600}) {
    BattleServer server;
    UdpRelay relay(server.Port(),
                   {.lossRate = 0.1, .minDelayMs = 200, .maxDelayMs = longest, .allowsReordering = true});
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
      RUdpTarsHandler::sendMsg(requestId, MakeRequest(i));
      run(i % 3 == 0 ? 60 : 70);
    }
    run(4 * longest);
    EXPECT_EQ(server.Client().received.size(), 900u) << longest;
    GameUdpClient::RudpDestroy();
  }
}

TEST_F(BattleChannel, StopsResendingWhileTheServerIsSilent) {
  int sent = 0;
  bool silent = false;
  BattleServer server(SimulatedLink([&](bool toServer, std::string_view) {
    sent += toServer && silent;
    return silent ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  Connect(server);
  silent = true;
  for (int i = 0; i < 150; ++i) {  // ten seconds of a battle
    RUdpTarsHandler::sendMsg(requestId, MakeRequest(i));
    RunMs(&server, 60);
  }
  EXPECT_EQ(mainCore->offlineCount, 1);
  EXPECT_LT(sent, 800);
  sent = 0;
  RunMs(&server, 60'000);
  EXPECT_EQ(sent, 0) << "the player has been told already";
  silent = false;
  server.SendSyn2(server.Client());
  RunMs(&server, 2000);
  EXPECT_EQ(server.Client().received.size(), 150u) << "everything is sent when the server is back";
}

TEST_F(BattleChannel, LogsARequestForUnknownPacketsOnce) {
  BattleServer server(SimulatedLink([](bool toServer, std::string_view datagram) {
    return toServer && datagram[1] == eRUDP_CS_DATA ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  Connect(server);
  for (int i = 0; i < 5; ++i) RUdpTarsHandler::sendMsg(requestId, MakeRequest(i));
  Take();
  server.SendControl(server.Client(), eRUDP_DataNAck, std::string(8, '\0') + std::string("\0\2\0\0\0\0", 6));
  RunMs(&server, 50);
  EXPECT_EQ(Take().size(), 1u);
}

TEST_F(BattleChannel, KeepsDataIfTheServerAcknowledgesWrongNumbers) {
  bool lost = true;
  BattleServer server(SimulatedLink([&](bool toServer, std::string_view datagram) {
    return toServer && lost && datagram[1] == eRUDP_CS_DATA ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  Connect(server);
  for (int i = 0; i < 3; ++i) RUdpTarsHandler::sendMsg(requestId, MakeRequest(i));
  RunMs(&server, 50);
  auto& peer = server.Client();
  const auto number = BattleServer::Number;
  server.SendControl(
      peer, eRUDP_DataNAck,
      number(peer.expectedNumber + 2, 8) + number(1, 2) + number(uint64_t(-2), 2));  // counted from above
  server.SendControl(peer, eRUDP_DataNAck, number(peer.expectedNumber + 1000, 8) + number(1, 2) + number(1, 2));
  peer.expectedNumber += 1000;
  server.Send(peer, notificationId, EncodeNotification(1));
  peer.expectedNumber -= 1000;
  RunMs(&server, 50);
  lost = false;
  RunMs(&server, 1000);
  EXPECT_EQ(peer.received.size(), 3u);
}

// Further attempts wait for the same lookup.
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
  for (int i = 0; i < 3; ++i) {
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
  EXPECT_EQ(search->lookups, 1);
  SocketConnection::Resolve = ResolveHost;
}

// A decoded record takes many times the memory of its bytes.
TEST_F(BattleChannel, DecodesAnEarlyMessageOnlyWhenItIsDelivered) {
  bool lost = true;
  BattleServer server(SimulatedLink([&](bool toServer, std::string_view datagram) {
    const bool isFirst = !toServer && datagram[1] == eRUDP_CS_DATA && BattleServer::ReadNumber(datagram, 16, 8) == 1000;
    return isFirst && lost ? SimulatedLink::Drop : SimulatedLink::Pass;
  }));
  Connect(server);
  server.Send(server.Client(), notificationId, EncodeNotification(1));
  server.Send(server.Client(), notificationId, "\x0D\x01");  // not a TNotifySync
  Take();
  RunMs(&server, 100);
  const auto isDamaged = testing::Contains(testing::StartsWith("SCRudpCorePacket"));
  EXPECT_THAT(Take(), testing::Not(isDamaged));
  lost = false;
  RunMs(&server, 1000);
  EXPECT_THAT(Take(), isDamaged);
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
  server.Send(server.Client(), notificationId, EncodeNotification(1));
  RunMs(&server, 50);
  server.SendSyn2(server.Client());
  server.Client().lastSyn2Ns = 0;
  server.Send(server.Client(), E_MSG_ID::E_MSG_UDP_ID_PVP_HELLO, EncodeNotification(2));  // which has no record
  server.Send(server.Client(), notificationId, "\x0D\x01");                               // not a TNotifySync
  server.Send(server.Client(), notificationId, EncodeNotification(3));
  RunMs(&server, 50);
  EXPECT_THAT(mainCore->received, ElementsAre(BattleServer::Message{notificationId, EncodeNotification(1)},
                                              BattleServer::Message{notificationId, EncodeNotification(3)}));
  EXPECT_TRUE(server.Client().unacknowledged.empty());
  EXPECT_THAT(Take(), testing::Contains("HandleRUDP_SC_Data ReadPacket error:1001"));
}

TEST_F(BattleChannel, AcceptsAnySequenceNumbersOfTheServer) {
  for (const uint64_t first : {uint64_t(INT64_MAX), uint64_t(0), ~uint64_t() - 1}) {
    mainCore->received.clear();
    BattleServer server(SimulatedLink([&](bool toServer, std::string_view datagram) {
      const bool isFirst =
          !toServer && datagram[1] == eRUDP_CS_DATA && BattleServer::ReadNumber(datagram, 16, 8) == first;
      return isFirst ? SimulatedLink::Delay : SimulatedLink::Pass;
    }));
    server.resendsOnTimeout = false;
    server.firstPacketNumber = first;
    Connect(server);
    for (int i = 0; i < 3; ++i) server.Send(server.Client(), notificationId, EncodeNotification(i));
    const std::string lengths(8, '\0');
    for (const uint64_t odd : {uint64_t(INT64_MAX), uint64_t(INT64_MAX) + 1, ~uint64_t(), uint64_t(0)}) {
      server.SendControl(server.Client(), eRUDP_CS_DATA,
                         BattleServer::Number(odd, 8) + BattleServer::Number(first + odd, 8) + lengths +
                             BattleServer::Number(uint64_t(notificationId), 4) + std::string(9, '\0'));
    }
    server.Send(server.Client(), notificationId, EncodeNotification(3));
    RunMs(&server, 500);
    EXPECT_EQ(mainCore->received.size(), 4u) << first;
    GameUdpClient::RudpDestroy();
  }
}

TEST_F(BattleChannel, OnlyLogsDamagedDatagrams) {
  BattleServer server;
  Connect(server);
  Take();
  BattleServer::Peer& peer = server.Client();
  const std::string damaged[] = {"",
                                 std::string(1, '\0'),
                                 std::string("\0\x63", 2),
                                 std::string("\0\x11\0\0", 4),
                                 std::string("\0\x20", 2) + std::string(20, '\xFF'),
                                 std::string("\0\x24", 2) + std::string(14, '\0') + "\xFF\xFF"};
  for (const auto& datagram : damaged) server.SendRaw(peer, datagram);
  RunMs(&server, 50);
  EXPECT_EQ(Take().size(), 5u);  // an empty one is none
  server.Send(peer, notificationId, EncodeNotification(1));
  RunMs(&server, 50);
  EXPECT_EQ(mainCore->received.size(), 1u);
}

TEST_F(BattleChannel, ReportsTheServersSilenceOnceAndNotItsOwnPause) {
  BattleServer server;
  Connect(server);
  clock.AdvanceNs(30'000'000'000);  // a scene was loading
  RunMs(&server, 7000);
  EXPECT_EQ(mainCore->offlineCount, 0);
  RunMs(nullptr, 20000);
  EXPECT_EQ(mainCore->offlineCount, 1);
  RunMs(&server, 500);
  RUdpTarsHandler::sendMsg(requestId, MakeRequest(1));
  server.SendControl(server.Client(), eRUDP_SC_KEEPALIVE, BattleServer::Number(5, 8));
  RunMs(&server, 500);
  EXPECT_EQ(mainCore->backCount, 0) << "a server that has removed the player still sends acknowledgements";
  RunMs(nullptr, 9000);
  EXPECT_EQ(mainCore->offlineCount, 1) << "the player has been told already";
  server.Send(server.Client(), notificationId, EncodeNotification(1));
  RunMs(&server, 500);
  EXPECT_EQ(mainCore->backCount, 1);
  RunMs(nullptr, 9000);
  EXPECT_EQ(mainCore->offlineCount, 2);

  // After RudpDisConnect(), silence is expected, whether the server confirms or not.
  RunMs(&server, 100);
  server.SendControl(server.Client(), eRUDP_SC_KEEPALIVE, BattleServer::Number(5, 8));
  RunMs(&server, 100);
  GameUdpClient::RudpDisConnect();
  RunMs(nullptr, 20000);
  EXPECT_EQ(mainCore->offlineCount, 2);
  RunMs(&server, 100);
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
  BattleServer::Peer stranger = server.Client();  // has a wrong check value, or a wrong id
  for (const auto& [check, id] : {std::pair(1, 0), {0, 1}}) {
    stranger.sessionToken = uint16_t(server.Client().sessionToken + check);
    stranger.id = server.Client().id + id;
    server.SendControl(stranger, eRUDP_SC_FIN2);
    server.Send(stranger, notificationId, EncodeNotification(1));
    RunMs(&server, 50);
  }
  EXPECT_THAT(Take(), testing::SizeIs(4));
  server.Send(server.Client(), notificationId, EncodeNotification(2));
  RunMs(&server, 50);
  EXPECT_THAT(mainCore->received, ElementsAre(BattleServer::Message{notificationId, EncodeNotification(2)}));
}

TEST_F(BattleChannel, GoesOnWhenTheServersPortOpensAgain) {
  auto server = std::make_unique<BattleServer>();
  Connect(*server);
  const int port = server->Port();
  BattleServer::Peer peer = server->Client();
  server.reset();
  RUdpTarsHandler::sendMsg(requestId, MakeRequest(1));
  RunMs(nullptr, 3000);
  server = std::make_unique<BattleServer>(SimulatedLink(), port);
  const int client = peer.address.sin_port;
  server->peers[client] = std::move(peer);
  RunMs(server.get(), 1500);
  EXPECT_EQ(server->peers[client].received.size(), 1u);
}

TEST_F(BattleChannel, SendsNothingOfTheLastConnectionToTheNextServer) {
  BattleServer first, second;
  Connect(first);
  RUdpTarsHandler::sendMsg(requestId, MakeRequest(1));
  RunMs(nullptr, 20);  // it is never acknowledged
  GameUdpClient::RUdp()->Stop();
  GameUdpClient::RudpConnect("127.0.0.1", second.Port());
  EXPECT_FALSE(GameUdpClient::RUdp()->IsConnectToSvr);
  RUdpTarsHandler::sendMsg(requestId, MakeRequest(2));  // before the handshake, so it is dropped
  RunMs(&second, 100);
  ASSERT_TRUE(GameUdpClient::RUdp()->IsConnectToSvr);
  RUdpTarsHandler::sendMsg(requestId, MakeRequest(3));
  RunMs(&second, 2000);
  EXPECT_THAT(second.Client().received, ElementsAre(BattleServer::Message{requestId, MakeRequest(3)->Encoded()}));
  EXPECT_NE(second.Client().sessionToken, first.Client().sessionToken);
}

TEST_F(BattleChannel, MeasuresThePingWithEveryFifthMessage) {
  BattleServer server;
  Connect(server);
  for (int i = 0; i < 15; ++i) {
    RUdpTarsHandler::sendMsg(requestId, MakeRequest(i));
    GameUdpClient::RUdp()->RunSenderSync();
    clock.AdvanceNs(40'000'000);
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
  for (int i = 0; i < 148; ++i) record->vecUinList.push_back(1);
  data.RudpCorePacket = {.tars_msg_id = 10608, .uin = 7, .tarsStruct = record};
  const std::string bytes = write(data);
  EXPECT_EQ(bytes.size(), 358u);
  EXPECT_EQ(BattleServer::ReadNumber(bytes, 24, 4), 330u);
  EXPECT_EQ(BattleServer::ReadNumber(bytes, 28, 4), 326u);
  EXPECT_EQ(bytes.substr(46, 12), std::string("\0\0\0\x05\0\0\0\x01\0\0\x01\x2C", 12));
}

}  // namespace
