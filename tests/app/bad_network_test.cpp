// The client without a network, or with a server that is silent, refuses, closes or can't be found. The player gets a
// message within seconds, the client doesn't flood the server, and the picture never stands still.
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <optional>
#include <thread>

#include "app/battle_room.h"
#include "app/hand.h"
#include "app/lobby/lobby_server.h"
#include "app/test_room.h"
#include "battle/entity/player.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/world/battle_context.h"
#include "battle/world/world_mgr.h"
#include "boot/cores/m_logic_core.h"
#include "boot/launchers.h"
#include "boot/scenes.h"
#include "config/common_text.h"
#include "core/config/frame_game_config.h"
#include "lobby/login/login_module.h"
#include "lobby/services/service_log.h"
#include "lobby/team/battle_module.h"
#include "net/qv_network.h"
#include "net/rudp_packets.h"
#include "platform/clock.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/net/network.h"
#include "shell/app/game_boot.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "support/boot.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/phone_network.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"
#include "ui/windows/questions.h"
#include "view/base_entity_view.h"
#include "view/controls/input_mono.h"
#include "view/marl_game_view_mgr.h"

namespace {

using std::chrono::steady_clock;

std::atomic<int> lookups = 0;  // of host names
// Never returns, like a lookup without a network. The client must not wait for its thread, even at the end.
std::vector<IpAddress> NeverResolve(const std::string&) {
  ++lookups;
  for (;;) std::this_thread::sleep_for(std::chrono::hours(1));
}
std::vector<IpAddress> ResolveAndCount(const std::string& host) {
  ++lookups;
  return ResolveHost(host);
}

// What the client asks the player. Each question has the buttons "OK" and "cancel".
enum Question {
  NoQuestion,
  LobbyIsLost,         // both buttons connect again
  BattleIsLost,        // both buttons leave the battle
  BattleIsOutOfReach,  // before the battle. "OK" connects again, and "cancel" leads back to the town
  OtherQuestion
};
constexpr const char *ok = "确定", *cancel = "取消";

Question OpenQuestion() {
  if (!App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel)) return NoQuestion;
  const std::string text = CommonPopPanel_Module::GetModule().GetModuleData().Current().content;
  if (text == CommonText(ECommonText::eText_networkFailed)) return LobbyIsLost;
  if (text == "网络不稳定，游戏已掉线") return BattleIsLost;               // "unstable network, you are disconnected"
  if (text == "连接战斗服务器异常，是否重试?") return BattleIsOutOfReach;  // "can't reach the battle server, retry?"
  return OtherQuestion;
}

struct Client;
struct Trouble {
  const char* name;
  void (*begin)(Client& client);
  Question question;
  double maxSecondsToQuestion;  // of the game's time, since the trouble has begun
  // Datagrams, connections and lookups, until 5 s after the answer. Measured, and rounded up: a client that repeats
  // something in each frame sends thousands.
  int maxSentCount;
};

struct Client {
  static constexpr int64_t uin = 500;
  ManualClock clock{0};
  std::optional<LobbyServer> lobby{std::in_place};
  std::optional<BattleRoom> room;
  std::atomic<int> battleFrame = 0;  // the last logic frame of the battle; 0: he is in the town
  bool closesConnections = false;    // the lobby closes each connection at once
  bool isLobbySilent = false;        // the lobby neither receives nor sends anything
  bool dropsDatagrams = false;       // no datagram passes between the client and the room
  bool dropsMessages = false;        // the room sends acknowledgements, but no messages
  int framesPerPoll = 1;             // the room is polled once in so many rendered frames
  int datagramsToRoom = 0;           // that the client has sent. Without a room, nobody can count them
  int frames = 0;
  steady_clock::duration longestFrame{};  // of a rendered frame, in real time
  Hand hand{[this] { RunFrame(); }};

  // L_M_N: the logic, the main and the network core each have a thread.
  explicit Client(eDemoThreadMode threads = eDemoThreadMode::L_M_N) {
    lookups = 0;
    RegisterFeatures(*lobby);
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};
    SceneLauncher::SelectThreadMode = threads;
    FrameGameConfig::releaseSvr = {"127.0.0.1", lobby->port};
    FrameSyncMgr::pilot = [this](PlayerInput&) {
      battleFrame = BattleContext::Get().InBattle() ? WorldMgr::Get()->CurTick : 0;
    };
    Login_Module::Uin = uin;
    LoadSampleGame();
    RegisterScenes();
    BootWithoutLogin([this] { RunFrame(); });
    RecordFailures();
    CGameBoot::Instance()->EnterToLobby();
    RunFrame();
    NetWorkMgr::Instance()->ConnectedToServer();  // begins to connect
    EXPECT_TRUE(
        RunUntil(60, [&] { return lobby->connectionCount == 1 && NetWorkMgr::IsConnected() && !IsSwitching(); }));
  }
  ~Client() {
    Engine::Quit();
    ServiceLog::Take();
    SocketConnection::Resolve = ResolveHost;
    IsNetworkReachable = [] { return true; };
    Login_Module::Uin = 0;
    FrameSyncMgr::pilot = {};
    Console::sink = nullptr;
    Clock::Set(nullptr);
  }

  void RunFrame() {
    constexpr int64_t renderedFrameNs = 16'000'000;
    clock.AdvanceNs(renderedFrameNs);
    const auto start = steady_clock::now();
    Engine::RunFrame();
    longestFrame = std::max(longestFrame, steady_clock::now() - start);
    MLogicCore::RunUntilIdle();  // waits for all cores: on a busy machine, the clock would run ahead of them
    if (lobby && !isLobbySilent) {
      lobby->Poll();
      if (closesConnections) lobby->DisconnectAll();
    }
    if (room && ++frames % framesPerPoll == 0) room->Poll();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));  // gives the threads of the connections time
  }
  template <class Condition>
  bool RunUntil(double seconds, Condition condition) {
    constexpr double nsPerSecond = 1e9;
    for (const int64_t endNs = clock.MonotonicNs() + int64_t(seconds * nsPerSecond); !condition(); RunFrame()) {
      if (clock.MonotonicNs() > endNs) return false;
    }
    return true;
  }
  void RunSeconds(double seconds) {
    RunUntil(seconds, [] { return false; });
  }
  static bool IsSwitching() { return CGameBoot::Instance()->IsSwitching(); }
  bool WaitForQuestion(Question question, double maxSeconds) {
    return RunUntil(maxSeconds, [=] { return OpenQuestion() == question; });
  }
  int SentCount() const { return datagramsToRoom + lookups + (lobby ? lobby->connectionCount - 1 : 0); }

  // The lobby calls the player to the battle of a team. Here, he is its only member.
  void StartMatch(const std::string& host) {
    constexpr int seed = 17;
    room.emplace(BattleRoom::CreateRoomInfo(*MakeLobbyRoom({uin}), seed),
                 SimulatedLink([this](bool toServer, std::string_view datagram) {
                   datagramsToRoom += toServer;
                   const auto kind = datagram[1];  // both sides use the same number for messages
                   const bool isServerMessage = !toServer && kind == eRUDP_CS_DATA;
                   const bool isDropped = dropsDatagrams || (dropsMessages && isServerMessage);
                   return isDropped ? SimulatedLink::Drop : SimulatedLink::Pass;
                 }));
    const auto start = Make<TNotifyPvpMatchStart>();
    start->sPvpUrl = host + ":" + std::to_string(room->Port());
    lobby->Write(LobbyServer::EncodeMessage(E_MSG_ID::E_MSG_ID_PUSH_PVP_MATCH_START, *start));
  }
  void LoseNetwork() {
    IsNetworkReachable = [] { return false; };
    SocketConnection::Resolve = NeverResolve;
    isLobbySilent = dropsDatagrams = true;
  }
  void StopLobby() {
    SocketConnection::Resolve = ResolveAndCount;  // each attempt to connect begins with a lookup
    lobby.reset();
  }
  void EnterBattle() {
    StartMatch("127.0.0.1");
    ASSERT_TRUE(RunUntil(120, [&] { return Battle_Module::IsTeamMode() && battleFrame > 30; }));
    datagramsToRoom = 0;  // counts those of the trouble that follows
  }
};

constexpr Trouble troubles[] = {
    {.name = "TheTownInATunnel",
     .begin = [](Client& client) { client.LoseNetwork(); },
     .question = LobbyIsLost,
     .maxSecondsToQuestion = 30,  // a silent link isn't noticed at once, and each attempt to connect takes seconds
     .maxSentCount = 4},
    {.name = "ALobbyThatRefuses",
     .begin = [](Client& client) { client.StopLobby(); },
     .question = LobbyIsLost,
     .maxSecondsToQuestion = 5,
     .maxSentCount = 10},
    {.name = "ALobbyThatCloses",
     .begin = [](Client& client) { client.closesConnections = true; },
     .question = LobbyIsLost,
     .maxSecondsToQuestion = 5,
     .maxSentCount = 10},
    {.name = "ABattleInATunnel",
     .begin = [](Client& client) { client.EnterBattle(), client.LoseNetwork(); },
     .question = BattleIsLost,
     .maxSecondsToQuestion = 15,
     .maxSentCount = 800},  // an input in each logic frame, and repeated packets
    {.name = "ARoomThatFallsSilent",
     .begin = [](Client& client) { client.EnterBattle(), client.dropsDatagrams = true; },
     .question = BattleIsLost,
     .maxSecondsToQuestion = 15,
     .maxSentCount = 800},
    {.name = "ARoomThatRefuses",
     .begin = [](Client& client) { client.EnterBattle(), client.room.reset(); },
     .question = BattleIsLost,
     .maxSecondsToQuestion = 15,
     .maxSentCount = 0},
    {.name = "ARoomThatCloses",
     .begin = [](Client& client) { client.EnterBattle(), client.room->Close(); },
     .question = BattleIsLost,
     .maxSecondsToQuestion = 2,
     .maxSentCount = 100},
    {.name = "ARoomThatIsNowhere",
     .begin = [](Client& client) { SocketConnection::Resolve = NeverResolve, client.StartMatch("battle.example"); },
     .question = BattleIsOutOfReach,
     .maxSecondsToQuestion = 15,
     .maxSentCount = 4},
};

class BadNetwork : public testing::TestWithParam<Trouble> {};

INSTANTIATE_TEST_SUITE_P(Of, BadNetwork, testing::ValuesIn(troubles),
                         [](const auto& trouble) { return trouble.param.name; });

TEST_P(BadNetwork, TellsThePlayerWithinSecondsAndNeverStopsThePicture) {
  const Trouble& trouble = GetParam();
  constexpr steady_clock::duration maxFrameTime = std::chrono::milliseconds(300);  // waiting for a server takes seconds
  steady_clock::duration longestFrame = maxFrameTime;
  for (int tries = 0; tries < 3 && longestFrame >= maxFrameTime;
       ++tries) {  // on a busy machine, a good client may be slow, too
    Client client;
    trouble.begin(client);
    client.longestFrame = {};
    EXPECT_TRUE(client.WaitForQuestion(trouble.question, trouble.maxSecondsToQuestion));
    client.hand.Press(cancel);
    client.RunSeconds(5);
    EXPECT_FALSE(Battle_Module::IsTeamMode() || Client::IsSwitching());  // he is in the town
    EXPECT_LE(client.SentCount(), trouble.maxSentCount);
    if (trouble.question == LobbyIsLost)  // the client has tried again in vain
      EXPECT_TRUE(client.WaitForQuestion(LobbyIsLost, trouble.maxSecondsToQuestion));
    longestFrame = client.longestFrame;
  }
  EXPECT_LT(longestFrame, maxFrameTime);
}

TEST(SilentRoom, AsksThePlayerWhetherHeLeavesUntilTheRoomAnswers) {
  Client client;
  client.EnterBattle();
  for (int silence = 1; silence <= 2; ++silence) {  // the end of the first one must not hide the second one
    client.dropsDatagrams = true;
    client.RunSeconds(5);
    EXPECT_EQ(OpenQuestion(), NoQuestion);
    client.RunSeconds(5);  // the question comes after 8 s of silence
    EXPECT_EQ(OpenQuestion(), BattleIsLost);
    client.dropsDatagrams = false;
    client.RunSeconds(2);
    EXPECT_EQ(OpenQuestion(), NoQuestion);
    const int secondLater = client.battleFrame + 15;
    EXPECT_TRUE(client.RunUntil(5, [&] { return client.battleFrame > secondLater; }));  // the battle goes on
  }
}

// The last frames may have come just before the silence. If the question stayed open over the result of the run, its
// button would lead to the town without the rewards.
TEST(SilentRoom, NoLongerAsksThePlayerWhenTheRunIsWon) {
  Client client;
  client.EnterBattle();
  client.dropsDatagrams = true;
  ASSERT_TRUE(client.WaitForQuestion(BattleIsLost, 10));
  X2MBridge::Post(LMEvent_OnGameOver{.bWin = true, .OutBPItems = {{.Numebr = 2, .IiD = items::bread}}});
  client.RunSeconds(1);
  EXPECT_EQ(OpenQuestion(), NoQuestion);
  client.hand.Press("领取");  // collect
  client.RunSeconds(5);
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  EXPECT_EQ(OpenQuestion(), NoQuestion);
  EXPECT_EQ(client.lobby->Account(Client::uin).OwnedCount(items::bread), 2);
}

// A room that has removed a player still acknowledges his packets, so the link itself seems to be fine. But the
// question has to stay open, since he gets no frames any more.
TEST(SilentRoom, LeadsThePlayerToTheTownIfItHasRemovedHimMeanwhile) {
  Client client;
  client.EnterBattle();
  client.dropsDatagrams = true;
  client.RunSeconds(25);  // the room removes silent members after 20 s
  client.dropsDatagrams = false;
  client.RunSeconds(10);
  EXPECT_EQ(OpenQuestion(), BattleIsLost);
  client.hand.Press(ok);
  client.RunSeconds(5);
  EXPECT_TRUE(CGameBoot::IsLobbyState());
}

// A room that sends acknowledgements, but no frames.
struct FrozenRoom : testing::Test {
  Client client;
  FrozenRoom() {
    client.EnterBattle();
    client.dropsMessages = true;
  }
  bool Shows(Question question, double seconds) {  // true if the question is the same in all frames
    return !client.RunUntil(seconds, [=] { return OpenQuestion() != question; });
  }
  void WaitForQuestion() {
    EXPECT_TRUE(Shows(NoQuestion, 18));  // the question comes after 20 s without frames
    EXPECT_TRUE(client.WaitForQuestion(BattleIsLost, 4));
  }
};

TEST_F(FrozenRoom, AsksThePlayerWhetherHeLeavesUntilFramesComeAgain) {
  WaitForQuestion();
  client.dropsDatagrams = true;  // the silence of the link is another reason to ask, but he is asked only once
  EXPECT_TRUE(Shows(BattleIsLost, 10));
  client.dropsDatagrams = client.dropsMessages = false;
  client.RunSeconds(2);
  EXPECT_EQ(OpenQuestion(), NoQuestion);
}

TEST_F(FrozenRoom, AsksThePlayerOnlyOnceIfItAlsoCloses) {
  WaitForQuestion();
  client.room->Close();
  EXPECT_TRUE(Shows(BattleIsLost, 22));  // 20 s without frames would be a reason to ask again
  client.hand.Press(ok);
  EXPECT_TRUE(Shows(NoQuestion, 5));
  EXPECT_TRUE(CGameBoot::IsLobbyState());
}

// The connections to the lobby and to the room both have the address of the old network.
TEST(ChangedNetwork, LetsTheTeamsBattleGoOn) {
  const bool isAllowed = PhoneNetwork::Run([](const PhoneNetwork& network) {
    IsNetworkReachable = [] { return true; };  // this test has a network only on the loopback interface
    Client client;
    client.EnterBattle();
    network.ChangeTo(PhoneNetwork::mobileData);
    client.RunSeconds(30);
    EXPECT_EQ(OpenQuestion(), NoQuestion);
    EXPECT_TRUE(NetWorkMgr::IsConnected());
    const int secondLater = client.battleFrame + 15;
    EXPECT_TRUE(client.RunUntil(5, [&] { return client.battleFrame > secondLater; }));
  });
  if (!isAllowed) GTEST_SKIP() << "this machine lets no thread have a network of its own";
}

// The battle waits for the frames of the server. The own hero's view doesn't. own_hero_test.cpp has more about this
// view, but with all cores on one thread.
TEST(SlowLink, ShowsTheOwnHeroRunningAtOnce) {
  for (const auto threads : {eDemoThreadMode::L_M_N, eDemoThreadMode::LMN}) {
    Client client(threads);
    client.EnterBattle();
    client.framesPerPoll = 8;  // so each reply of the room takes up to 0.13 s
    const auto hero = []() -> const BaseEntityView& { return *MarlGameViewMgr::Get().OwnHeroView(); };
    const auto shownX = [&] { return hero().GetNode().WorldTransform().position.x; };
    const auto run = [&](TSVector2 direction, int frames) {
      Node::Find("GameManager")->Get<InputMono>()->SetJoyDir(direction);
      for (int frame = 0; frame < frames; ++frame) {
        client.RunFrame();
        MLogicCore::RunUntilIdle();
      }
    };
    Node::Find("GameManager")->Get<InputMono>()->Enable = false;  // otherwise the keys would set the direction
    constexpr TSVector2 nowhere{}, left{-1, 0};
    run(nowhere, 300);  // the battle's thread may have fallen behind on a busy machine, and catches up
    const float start = shownX();
    run(left, 3);
    EXPECT_LT(shownX(), start);
    EXPECT_EQ(hero().EntityState()->position.x, FP::FromFloat(start));  // the battle hasn't moved him yet
    run(left, 120);                                                     // up to the wall
    const float wall = shownX();
    EXPECT_LT(wall, start - 2);
    run(left, 60);
    EXPECT_EQ(shownX(), wall);
    run(nowhere, 60);
    EXPECT_NEAR(shownX(), hero().EntityState()->position.x.ToFloat(), 0.01f);
    EXPECT_NEAR(shownX(), wall, 0.3f);  // the view may have guessed the place at the wall a little wrong
  }
}

}  // namespace
