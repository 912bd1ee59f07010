// Starts the client without a lobby server, for tests of its scenes and cores. Tests of features use LobbyTest, which
// has a server.
//
// The client has three cores: M, the main core, shows the game. L computes the battles, and N is the connection to the
// battle server. eDemoThreadMode tells which of them share a thread.
#pragma once

#include <gmock/gmock.h>

#include <optional>

#include "app/hand.h"
#include "battle/world/game_mgr.h"
#include "boot/cores/m_logic_core.h"
#include "boot/launchers.h"
#include "boot/scenes.h"
#include "lobby/team/battle_module.h"
#include "net/proto_controller.h"
#include "platform/clock.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "shell/app/game_boot.h"
#include "support/boot.h"
#include "support/config.h"
#include "support/failures.h"
#include "support/recorder.h"
#include "ui/framework/app_panel.h"

struct Client : testing::Test {
  static constexpr int64_t renderedFrameNs = 16'666'667;
  ManualClock clock{0};
  std::optional<Recorder> recorder;
  Hand hand{[this] { RunFrame(); }};

  explicit Client(eDemoThreadMode threads) {
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};  // prints nothing
    SceneLauncher::SelectThreadMode = threads;
    LoadSampleGame();
    RegisterScenes();
    BootWithoutLogin([this] { RunFrame(); });
    Node::Find("NetWorkMgr")->Destroy();  // it would look for a lobby server
    RecordFailures();                     // again: the client's log has replaced the tests' handler
    recorder.emplace();
  }
  ~Client() override {
    Engine::Quit();
    Recorder::Take();
    Console::sink = nullptr;
    Clock::Set(nullptr);
  }
  void RunFrame() {
    clock.AdvanceNs(renderedFrameNs);
    EXPECT_TRUE(MLogicCore::RunUntilIdle());  // the other cores handle what was posted since the last frame
    Engine::RunFrame();
    EXPECT_TRUE(MLogicCore::RunUntilIdle());
  }
  void RunFrames(int count) {
    for (int frame = 0; frame < count; ++frame) RunFrame();
  }
  // These return when the scene has loaded. A battle still shows the loading window then.
  void EnterTown() { CGameBoot::Instance()->EnterToLobby(), FinishSwitch(); }
  void EnterBattle() { CGameBoot::Instance()->EnterToBattle(), FinishSwitch(); }
  void EnterRoleChoice() { CGameBoot::Instance()->EnterToInitRole(), FinishSwitch(); }
  void EnterStart() { CGameBoot::Instance()->EnterMainStartScene(), FinishSwitch(); }  // of the client, with its login
  void FinishSwitch() {
    for (int frames = 0; CGameBoot::Instance()->IsSwitching() && frames < 20; ++frames) RunFrame();
    EXPECT_FALSE(CGameBoot::Instance()->IsSwitching());
  }
  static bool IsOpen(PanelType window) { return App_Panel::Instance().IsWindowOpened(window); }
  void WaitUntilLoadingCloses() {
    for (int frames = 0; IsOpen(PanelType::WindowID_Loading) && frames < 600; ++frames) RunFrame();
    EXPECT_FALSE(IsOpen(PanelType::WindowID_Loading));
  }
  template <class Launcher>
  static bool IsRunning() {
    return dynamic_cast<Launcher*>(CGameBoot::Instance()->Launcher());
  }
  static bool IsBattlePaused() { return GameMgr::PauseGame(); }
  static void CallTeamToBattle() {  // the battle of the player's team is loading
    const auto match = Make<TeamMatch>(Make<TNotifyPvpMatchStart>());
    match->stage = TeamMatch::Stage::WaitingForPlayers;
    Battle_Module::GetModule().match = match;
  }
};

// The fields that each event for the analytics has.
inline const std::string commonFields = " channel=eDefault device_id=headless platform=Android";

// For tests that run once with each way to share threads.
struct ClientOfAnyMode : testing::WithParamInterface<eDemoThreadMode>, Client {
  ClientOfAnyMode() : Client(GetParam()) {}
};
inline const auto allModes = testing::Values(eDemoThreadMode::LMN, eDemoThreadMode::LM_N, eDemoThreadMode::L_M_N);

// Collects the requests of one type that the client sends, with their content. Recorder only has their names.
template <class Request>
class SentRequests {
 public:
  SentRequests() {
    all.clear();
    next = std::exchange(ProtoController::onSend, &Note);
  }
  ~SentRequests() { ProtoController::onSend = next; }
  SentRequests(const SentRequests&) = delete;
  static inline std::vector<Ref<Request>> all;

 private:
  static void Note(const TarsStruct& record) {
    next(record);
    if (!dynamic_cast<const Request*>(&record)) return;
    all.push_back(Make<Request>());
    all.back()->ReadFrom(record.Encoded());
  }
  static inline void (*next)(const TarsStruct& record) = nullptr;
};

// Collects the events of one type that the cores post. Only for events that all come from one thread.
template <class Event>
class PostedEvents {
 public:
  PostedEvents() {
    all.clear();
    onPosted = [](const BaseEvent& event) {
      if (event.EventKey() == Event::Key) all.push_back(event.As<Event>());
    };
  }
  ~PostedEvents() { onPosted = nullptr; }
  PostedEvents(const PostedEvents&) = delete;
  static inline std::vector<Event> all;
};
