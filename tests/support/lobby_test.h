// Tests of the whole client, from its start on, with a lobby server that has all features:
//   struct MailTest : LobbyTest {};
//   TEST_F(MailTest, KeepsAMailUntilTheServerHasDeletedIt) {
//     server.RefuseNext(E_MSG_ID_DEL_MAIL, E_SVR_RET_MAIL_NOT_READ);
//     hand.Press("删除", "欢迎");  // the button "delete", in the line "welcome"
//     ...
// Each frame waits until all messages have arrived. So the results don't depend on the speed of the machine.
#pragma once

#include <gmock/gmock.h>

#include "app/hand.h"
#include "app/lobby/lobby_server.h"
#include "app/lobby/sign_in.h"
#include "boot/cores/m_logic_core.h"
#include "boot/launchers.h"
#include "boot/scenes.h"
#include "core/config/frame_game_config.h"
#include "lobby/features.h"
#include "lobby/login/login_module.h"
#include "lobby/services/service_log.h"
#include "net/qv_network.h"
#include "platform/clock.h"
#include "platform/date_time.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "shell/app/game_boot.h"
#include "support/boot.h"
#include "support/config.h"
#include "support/failures.h"
#include "ui/framework/app_panel.h"

// A client, and the player who uses it. Only one can exist at a time in a process.
class LobbyPlayer {
 public:
  // uin: the account that the player plays on, without a login. 0: the client has just started, and will show the login
  // window. waitUntilIdle: has to wait until all messages have arrived; called in each frame. threads: LMN runs all
  // cores on this thread.
  LobbyPlayer(int port, int64_t uin, std::function<void()> waitUntilIdle,
              eDemoThreadMode threads = eDemoThreadMode::LMN)
      : waitUntilIdle(std::move(waitUntilIdle)) {
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};  // prints nothing
    SceneLauncher::SelectThreadMode = threads;
    FrameGameConfig::releaseSvr = FrameGameConfig::testSvr = {"127.0.0.1", port};
    LoadSampleGame();
    RegisterScenes();
    const bool showsLogin = uin == 0;
    if (showsLogin)
      Scenes::Load("Boot"), RunFrame();
    else
      BootWithoutLogin([this] { RunFrame(); });
    RecordFailures();  // again: the client's log has replaced the tests' handler
    if (showsLogin) return;

    RunFrame();  // creates the network manager
    Login_Module::Uin = uin;
    NetWorkMgr::Instance()->ConnectedToServer();
    RunUntil([] { return NetWorkMgr::IsConnected(); }, "the client doesn't connect");
  }
  ~LobbyPlayer() {
    Engine::Quit();
    ServiceLog::Take();
    Login_Module::Uin = 0;
    SceneLauncher::SelectThreadMode = eDemoThreadMode::L_M_N;
    Console::sink = nullptr;
    Clock::Set(nullptr);
  }
  LobbyPlayer(const LobbyPlayer&) = delete;

  void RunFrame(double seconds = 0.016) {
    clock.AdvanceNs(int64_t(seconds * 1e9));
    MLogicCore::RunUntilIdle();  // the client sends its requests
    waitUntilIdle();
    Engine::RunFrame();
    MLogicCore::RunUntilIdle();  // the other cores have to finish at the time of this frame
  }
  void RunSeconds(double seconds) {  // in frames of 0.1 s. For some times, a rounding error adds a frame
    for (double passed = 0; passed < seconds; passed += 0.1) RunFrame(0.1);
  }
  void EnterTown() {
    CGameBoot::Instance()->EnterToLobby();
    RunUntil([] { return !CGameBoot::Instance()->IsSwitching(); }, "the town isn't loaded");
  }

  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};  // begins on that day

 private:
  template <class Condition>
  void RunUntil(const Condition& condition, const char* failure) {
    constexpr int maxFrames = 10'000;  // more than two minutes of the game's time
    for (int frame = 0; !condition(); ++frame) {
      if (frame == maxFrames) throw Failure(failure);
      RunFrame();
    }
  }
  const std::function<void()> waitUntilIdle;
};

// Random properties of a server, see LobbyServer::Quirks: server.quirks = RandomQuirks(random);
template <class Random>
LobbyServer::Quirks RandomQuirks(Random& random) {
  const std::optional<bool> emptyLists[] = {{}, true, false};
  return {.notifiesAfterReply = random() % 2 == 1,
          .sendsEmptyLists = emptyLists[random() % 3],
          .maxReplySeconds = random() % 2 * 4.0};
}

// The player plays on account 77, or on another one. uin 0: the test begins with the login window.
class LobbyTest : public testing::Test {
 protected:
  explicit LobbyTest(int64_t uin = 77, eDemoThreadMode threads = eDemoThreadMode::LMN)
      : player(
            server.port, uin, [this] { server.PollUntilIdle(); }, threads) {
    // Otherwise the window with the daily reward opens in the town. Tests that log in do the same with their account.
    ClaimTodaysSignIn(server.Account(uin));
  }
  ~LobbyTest() override { EXPECT_THAT(server.clientErrors, testing::ElementsAre()); }
  void RunFrame(double seconds = 0.016) { player.RunFrame(seconds); }
  // Five frames are enough to get a reply, and to handle it: the client's cores pass each message on once in a frame.
  void RunFrames(int count = 5) {
    for (; count > 0; --count) RunFrame();
  }
  void RunSeconds(double seconds) { player.RunSeconds(seconds); }
  // Runs until this is the case. False: it isn't after a minute of the game's time.
  bool RunUntil(const std::function<bool()>& condition) {
    constexpr int maxFrames = 60 * 60;
    for (int frame = 0; frame < maxFrames && !condition(); ++frame) RunFrame();
    return condition();
  }
  void GoToTown() {  // returns when the loading window has closed
    player.EnterTown();
    RunUntil([] { return !App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading); });
  }
  // The client requests everything that it shows. It does so after each login, also after a lost connection.
  void RefreshLikeALogin() {
    RefreshAllFeatures();
    RunFrames(50);  // it handles one reply in each frame
  }
  // The server carries out the request that `sendRequest` sends, but the connection breaks before the reply. Then the
  // client connects again.
  void LoseReplyTo(const std::function<void()>& sendRequest) {
    server.dropsReplies = true;
    sendRequest();
    RunSeconds(0.5);
    server.dropsReplies = false;
    server.DisconnectAll();
    RunSeconds(3);  // the client waits a little before it connects
    EXPECT_TRUE(NetWorkMgr::IsConnected());
  }

  // s. Without a reply, a request ends after 75 s. Then the client gets new lists from the server.
  static constexpr double untilRefreshed = 77;

  struct AllFeatures : LobbyServer {
    AllFeatures() { RegisterFeatures(*this); }
  } server;
  LobbyPlayer player;
  Hand hand{[this] { RunFrame(); }};
};
