// The client as on a device: its cores run freely, and no test waits for them between two frames. With the build preset
// `thread`, the program ends if two cores use the same data without protection.
#include <gtest/gtest.h>

#include <optional>
#include <thread>

#include "app/lobby/lobby_server.h"
#include "app/pilot.h"
#include "battle/level/map_mgr.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/world/battle_context.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "boot/cores/m_logic_core.h"
#include "boot/launchers.h"
#include "boot/scenes.h"
#include "core/config/frame_game_config.h"
#include "lobby/services/service_log.h"
#include "net/qv_network.h"
#include "platform/clock.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "shell/events/battle.h"
#include "shell/events/screen.h"
#include "shell/nodes/bridge_listener.h"
#include "support/boot.h"
#include "support/config.h"
#include "support/failures.h"
#include "ui/framework/app_panel.h"
#include "ui/windows/questions.h"

namespace {

// Answers the windows of a battle: chooses a skill, and revives the hero.
struct WindowAnswerer : BridgeListener<X2MBridge> {
  WindowAnswerer() : BridgeListener{Handlers<ChooseSkill, Revive>()} {}
  // Gets events before the node that shows the battle's windows, since that node consumes some.
  int GetPriority(eFakeEventIdDefs) override { return 1; }
  static void ChooseSkill(const LMEvent_ShowChoose&) {  // the battle also accepts skills that it hasn't offered
    constexpr int skills[] = {2001, 2002, 2003, 2004, 2005};
    X2LBridge::Post(MLEvent_AddSkill{.skillID = skills[chosenCount++ % std::size(skills)]});
  }
  static void Revive(const LMEvent_L2M_SetPanelShow& window) {
    if (window.PanelType == PanelType::WindowID_AloneRevive && window.Show)
      X2LBridge::Post(MLEvent_AloneRevive{.OptType = MLEvent_AloneRevive::revive});
  }
  static inline std::size_t chosenCount = 0;
};

// Plays in battles and walks about in the town, on the thread of the logic.
struct Player {
  std::optional<Pilot> pilot;
  std::atomic<int> frames = 0, kills = 0;  // in the present town or battle
  void Play(PlayerInput& input) {
    const int tick = WorldMgr::Get()->CurTick;
    if (tick == 0) pilot.emplace([](const std::string&) {});  // a new town or battle
    pilot->UpdateStats();
    if (BattleContext::Get().InBattle())
      pilot->Play(input);
    else  // walks 20 frames to one side, and 20 frames to another
      input.inputDir = tick / 20 % 2 ? TSVector2{1, 0} : TSVector2{0, 1};
    frames = tick;
    kills = pilot->kills;
  }
};

struct FreeRun : testing::TestWithParam<std::tuple<eDemoThreadMode, const char*>> {
  ManualClock clock{0};
  LobbyServer lobby;  // answers no requests. The client connects, so that the threads of the connection run, too
  Player player;

  FreeRun() {
    const auto [threads, map] = GetParam();
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};
    SceneLauncher::SelectThreadMode = threads;
    FrameSyncMgr::battleSeed = 17;
    FrameSyncMgr::pilot = [this](PlayerInput& input) { player.Play(input); };
    CMapMgr::onlyMap = map;
    FrameGameConfig::releaseSvr = {"127.0.0.1", lobby.port};
    LoadSampleGame();
    RegisterScenes();
    MLogicCore::MakeBattleNodes.push_back([]() -> Ref<ObjLogicNode> { return Make<WindowAnswerer>(); });
    BootWithoutLogin([this] { RunFrame(); });
    RecordFailures();
  }
  ~FreeRun() override {
    Engine::Quit();
    ServiceLog::Take();
    FrameSyncMgr::pilot = {};
    FrameSyncMgr::battleSeed = {};
    CMapMgr::onlyMap = {};
    SceneLauncher::SelectThreadMode = eDemoThreadMode::L_M_N;
    Console::sink = nullptr;
    Clock::Set(nullptr);
  }

  void RunFrame() {
    constexpr int64_t renderedFrameNs = 16'000'000;
    clock.AdvanceNs(renderedFrameNs);
    Engine::RunFrame();
    // Since the server never replies, the player is asked to connect again. Until he answers, the battle stands still.
    if (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel))
      CommonPopPanel_Module::GetModule().GetModuleData().Answer(QuestionQueue::Ok);
    lobby.Poll();
    std::this_thread::sleep_for(std::chrono::microseconds(500));  // gives the other cores time
  }
  struct Goal {
    int frames;  // logic frames
    int kills = 0;
  };
  // Plays the next scene until both numbers are reached. How long that takes depends on the machine. Now and then, the
  // game is paused, as by a window.
  void Play(Goal goal) {
    while (CGameBoot::Instance()->IsSwitching()) RunFrame();
    player.frames = 0;
    player.kills = 0;
    const auto timeout = std::chrono::steady_clock::now() + std::chrono::seconds(300);
    for (int frame = 1; player.frames < goal.frames || player.kills < goal.kills; ++frame) {
      if (std::chrono::steady_clock::now() > timeout)
        throw Failure(Format("only {0} frames and {1} kills", player.frames.load(), player.kills.load()));
      constexpr int framesPerPause = 200, pausedFrames = 20;
      if (frame % framesPerPause == 0) GameMgr::SetPauseGame(true);
      if (frame % framesPerPause == pausedFrames) GameMgr::SetPauseGame(false);
      RunFrame();
    }
    GameMgr::SetPauseGame(false);
  }
};

// L_M_N: the logic, the main and the network core each have a thread. LM_N: only the network core has one of its own.
// "Ruins" is a usual map, and "Fair" has nearly all kinds of objects.
INSTANTIATE_TEST_SUITE_P(Cores, FreeRun,
                         testing::Values(std::tuple(eDemoThreadMode::L_M_N, "Ruins"),
                                         std::tuple(eDemoThreadMode::L_M_N, "Fair"),
                                         std::tuple(eDemoThreadMode::LM_N, "Ruins")));

TEST_P(FreeRun, PlaysChangesScenesAndQuitsWithoutDataRaces) {
  CGameBoot& boot = *CGameBoot::Instance();
  NetWorkMgr::Instance()->ConnectedToServer();  // begins to connect
  boot.EnterToLobby();
  Play({.frames = 50});
  boot.EnterToBattle();
  Play({.frames = 1000, .kills = 1});
  boot.EnterToBattle();  // the same again, in the middle of a fight
  Play({.frames = 300});
  boot.EnterToLobby();
  Play({.frames = 50});
  boot.EnterToBattle();
  Play({.frames = 400});  // the test ends in the middle of the battle
}

}  // namespace
