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
#include "battle/world/world_mgr.h"
#include "boot/cores/m_logic_core.h"
#include "boot/launchers.h"
#include "boot/scenes.h"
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
#include "ui/framework/app_panel.h"
#include "view/base_entity_view.h"
#include "view/controls/input_mono.h"
#include "view/marl_game_view_mgr.h"

namespace {

using std::chrono::steady_clock;

std::atomic<int> lookups = 0;                              // of host names
std::vector<IpAddress> NeverResolve(const std::string&) {  // never returns, so its thread outlives the test
  ++lookups;
  for (;;) std::this_thread::sleep_for(std::chrono::hours(1));
}
std::vector<IpAddress> ResolveAndCount(const std::string& host) {
  ++lookups;
  return ResolveHost(host);
}

struct Client;
struct Trouble {
  const char* name;
  void (*begin)(Client& client);
  double maxSecondsToMessage;  // of the game: by then the player has to get a message
  int maxSentCount;            // datagrams, connections and lookups during the trouble
};

struct Client {
  static constexpr int64_t uin = 500;
  ManualClock clock{0};
  std::optional<LobbyServer> lobby{std::in_place};
  std::optional<BattleRoom> room;
  std::atomic<int> tick = 0;       // the last logic frame of the town or the battle
  bool closesConnections = false;  // the lobby closes each connection at once
  bool dropsDatagrams = false;     // no datagram passes between the client and the room
  bool dropsMessages = false;      // the room sends acknowledgements, but no messages
  int framesPerPoll = 1;           // the room is polled once in so many rendered frames
  int droppedDatagrams = 0;        // from the client to the room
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
    FrameSyncMgr::pilot = [this](PlayerInput&) { tick = WorldMgr::Get()->CurTick; };
    Login_Module::Uin = uin;
    LoadSampleGame();
    RegisterScenes();
    BootWithoutLogin([this] { RunFrame(); });
    RecordFailures();
    CGameBoot::Instance()->EnterToLobby();
    RunFrame();
    NetWorkMgr::Instance()->ConnectedToServer();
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
    if (lobby) {
      lobby->Poll();
      if (closesConnections) lobby->DisconnectAll();
    }
    if (room && ++frames % framesPerPoll == 0) room->Poll();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));  // gives the other cores time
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
  // The player sees a message with buttons, such as the question whether to try again.
  static bool IsQuestionOpen() { return App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel); }
  int SentCount() const { return droppedDatagrams + lookups + (lobby ? lobby->connectionCount - 1 : 0); }

  void StartMatch(const std::string& host) {
    constexpr int seed = 17;
    room.emplace(BattleRoom::CreateRoomInfo(*MakeLobbyRoom({uin}), seed),
                 SimulatedLink([this](bool toServer, std::string_view datagram) {
                   droppedDatagrams += toServer && dropsDatagrams;
                   const bool isServerMessage = !toServer && datagram[1] == eRUDP_CS_DATA;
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
    dropsDatagrams = true;
  }
  void StopLobby() {
    SocketConnection::Resolve = ResolveAndCount;  // each attempt to connect begins with a lookup
    lobby.reset();
  }
  void EnterBattle() {
    StartMatch("127.0.0.1");
    ASSERT_TRUE(RunUntil(120, [&] { return Battle_Module::IsTeamMode() && tick > 30; }));
  }
};

constexpr Trouble troubles[] = {
    {.name = "TheTownInATunnel",
     .begin = [](Client& client) { client.LoseNetwork(); },
     .maxSecondsToMessage = 30,
     .maxSentCount = 4},
    {.name = "ALobbyThatRefuses",
     .begin = [](Client& client) { client.StopLobby(); },
     .maxSecondsToMessage = 5,
     .maxSentCount = 10},
    {.name = "ALobbyThatCloses",
     .begin = [](Client& client) { client.closesConnections = true; },
     .maxSecondsToMessage = 5,
     .maxSentCount = 10},
    {.name = "ABattleInATunnel",
     .begin = [](Client& client) { client.EnterBattle(), client.LoseNetwork(); },
     .maxSecondsToMessage = 15,
     .maxSentCount = 800},
    {.name = "ARoomThatFallsSilent",
     .begin = [](Client& client) { client.EnterBattle(), client.dropsDatagrams = true; },
     .maxSecondsToMessage = 15,
     .maxSentCount = 800},
    {.name = "ARoomThatRefuses",
     .begin = [](Client& client) { client.EnterBattle(), client.room.reset(); },
     .maxSecondsToMessage = 15,
     .maxSentCount = 0},
    {.name = "ARoomThatCloses",
     .begin = [](Client& client) { client.EnterBattle(), client.room->Close(); },
     .maxSecondsToMessage = 2,
     .maxSentCount = 0},
    {.name = "ARoomThatIsNowhere",
     .begin = [](Client& client) { SocketConnection::Resolve = NeverResolve, client.StartMatch("battle.example"); },
     .maxSecondsToMessage = 15,
     .maxSentCount = 4},
};

class BadNetwork : public testing::TestWithParam<Trouble> {};

INSTANTIATE_TEST_SUITE_P(Of, BadNetwork, testing::ValuesIn(troubles),
                         [](const auto& trouble) { return trouble.param.name; });

TEST_P(BadNetwork, TellsThePlayerWithinSecondsAndNeverStopsThePicture) {
  constexpr steady_clock::duration maxFrameTime = std::chrono::milliseconds(300);  // waiting for a server takes seconds
  steady_clock::duration longestFrame = maxFrameTime;
  for (int tries = 0; tries < 3 && longestFrame >= maxFrameTime; ++tries) {  // a busy machine may need long, too
    Client client;
    GetParam().begin(client);
    client.longestFrame = {};
    EXPECT_TRUE(client.RunUntil(GetParam().maxSecondsToMessage, Client::IsQuestionOpen));
    client.hand.Press("取消");  // "cancel": leaves the battle; in the town, tries again
    client.RunSeconds(5);
    EXPECT_FALSE(Battle_Module::IsTeamMode() || Client::IsSwitching());
    EXPECT_LE(client.SentCount(), GetParam().maxSentCount);
    longestFrame = client.longestFrame;
  }
  EXPECT_LT(longestFrame, maxFrameTime);
}

// If the question stayed open after the run was won, its button would lead to the town without the rewards.
TEST(SilentRoom, AsksThePlayerWhetherHeLeavesUntilItAnswersOrTheRunIsWon) {
  constexpr int bread = 30101;
  Client client;
  client.EnterBattle();
  for (int silence = 1; silence <= 2; ++silence) {
    client.dropsDatagrams = true;
    client.RunSeconds(10);  // the question comes after 8 s of silence
    EXPECT_TRUE(Client::IsQuestionOpen());
    client.dropsDatagrams = false;
    client.RunSeconds(2);
    EXPECT_FALSE(Client::IsQuestionOpen());
  }
  client.dropsDatagrams = true;
  client.RunSeconds(10);
  EXPECT_TRUE(Client::IsQuestionOpen());
  X2MBridge::Post(LMEvent_OnGameOver{.bWin = true, .OutBPItems = {{.Numebr = 2, .IiD = bread}}});
  client.RunSeconds(1);
  EXPECT_FALSE(Client::IsQuestionOpen());
  client.hand.Press("领取");  // collect
  client.RunSeconds(5);
  EXPECT_TRUE(CGameBoot::IsLobbyState());
  EXPECT_FALSE(Client::IsQuestionOpen());
  EXPECT_EQ(client.lobby->Account(Client::uin).OwnedCount(bread), 2);
}

// A room that has removed a player still acknowledges his packets, so the link itself seems to be fine.
TEST(SilentRoom, LeadsThePlayerToTheTownIfItHasRemovedHimMeanwhile) {
  Client client;
  client.EnterBattle();
  client.dropsDatagrams = true;
  client.RunSeconds(25);  // the room removes silent members after 20 s
  client.dropsDatagrams = false;
  client.RunSeconds(10);
  EXPECT_TRUE(Client::IsQuestionOpen());
  client.hand.Press("确定");  // OK
  client.RunSeconds(5);
  EXPECT_TRUE(CGameBoot::IsLobbyState());
}

TEST(FrozenRoom, AsksThePlayerOnceWhetherHeLeavesUntilFramesComeAgain) {
  Client client;
  client.EnterBattle();
  const auto runSeconds = [&](double seconds) {  // also waits for the battle's thread, which may be late
    client.RunUntil(seconds, [] { return !MLogicCore::RunUntilIdle(); });
  };
  client.tick = 0;  // forgets the town's frames
  ASSERT_TRUE(client.RunUntil(60, [&] { return client.tick > 30; }));
  client.dropsMessages = true;
  runSeconds(18);
  EXPECT_FALSE(Client::IsQuestionOpen());
  runSeconds(4);  // the question comes after 20 s without frames
  EXPECT_TRUE(Client::IsQuestionOpen());
  client.dropsDatagrams = true;
  runSeconds(10);  // now the link is silent, too
  client.dropsDatagrams = client.dropsMessages = false;
  runSeconds(2);
  EXPECT_FALSE(Client::IsQuestionOpen());

  client.dropsMessages = true;
  runSeconds(22);
  client.room->Close();
  runSeconds(22);             // the room is closed, and there are still no frames
  client.hand.Press("确定");  // OK
  EXPECT_FALSE(Client::IsQuestionOpen());
  runSeconds(5);
  EXPECT_TRUE(CGameBoot::IsLobbyState());
}

// The battle waits for the frames of the server. The own hero's view doesn't.
TEST(SlowLink, ShowsTheOwnHeroRunningAtOnce) {
  for (const auto threads : {eDemoThreadMode::L_M_N, eDemoThreadMode::LMN}) {
    Client client(threads);
    client.EnterBattle();
    client.framesPerPoll = 8;
    const auto hero = []() -> const BaseEntityView& { return *MarlGameViewMgr::Get().OwnHeroView(); };
    const auto shownX = [&] { return hero().GetNode().WorldTransform().position.x; };
    const auto run = [&](TSVector2 direction, int frames) {
      Node::Find("GameManager")->Get<InputMono>()->SetJoyDir(direction);
      for (int frame = 0; frame < frames; ++frame) {
        client.RunFrame();
        MLogicCore::RunUntilIdle();
      }
    };
    Node::Find("GameManager")->Get<InputMono>()->Enable = false;
    run({}, 300);  // the battle's thread may have fallen behind on a busy machine, and catches up
    const float start = shownX();
    run({-1, 0}, 3);
    EXPECT_LT(shownX(), start);
    EXPECT_EQ(hero().EntityState()->position.x, FP::FromFloat(start));  // the battle hasn't moved him yet
    run({-1, 0}, 120);                                                  // up to the wall
    const float wall = shownX();
    EXPECT_LT(wall, start - 2);
    run({-1, 0}, 60);
    EXPECT_EQ(shownX(), wall);
    run({}, 60);
    EXPECT_NEAR(shownX(), hero().EntityState()->position.x.ToFloat(), 0.01f);
    EXPECT_NEAR(shownX(), wall, 0.3f);
  }
}

}  // namespace
