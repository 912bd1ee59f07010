// Starts the client without a lobby server, for tests of its scenes and cores. Tests of features use LobbyTest, which
// has a server.
//
// The client has three cores: M, the main core, shows the game. L computes the battles, and N is the connection to the
// battle server. Each test runs with the three ways in which the cores can share threads.
#pragma once

#include <gmock/gmock.h>

#include <optional>

#include "app/hand.h"
#include "battle/world/game_mgr.h"
#include "boot/cores/m_logic_core.h"
#include "boot/launchers.h"
#include "boot/scenes.h"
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

struct Client : testing::TestWithParam<eDemoThreadMode> {
  static constexpr int64_t renderedFrameNs = 16'666'667;
  ManualClock clock{0};
  std::optional<Recorder> recorder;
  Hand hand{[this] { RunFrame(); }};

  Client() {
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};  // prints nothing
    SceneLauncher::SelectThreadMode = GetParam();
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
  void FinishSwitch() {  // waits until the requested scenes have loaded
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
};

// The fields that each event for the analytics has.
inline const std::string commonFields = " channel=eDefault device_id=headless platform=Android";

inline const auto allThreadModes = testing::Values(eDemoThreadMode::LMN, eDemoThreadMode::LM_N, eDemoThreadMode::L_M_N);
inline std::string NameOfThreadMode(const testing::TestParamInfo<eDemoThreadMode>& test) {
  switch (test.param) {
    case eDemoThreadMode::LMN: return "OneThread";
    case eDemoThreadMode::LM_N: return "NetworkThread";
    case eDemoThreadMode::L_M_N: return "LogicAndNetworkThreads";
  }
  return "";
}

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
