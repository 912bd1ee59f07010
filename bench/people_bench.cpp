// The town between two runs, with all its objects, and twelve people who walk about.
#include <benchmark/benchmark.h>

#include "battle/town/people.h"
#include "battle/town/town_context.h"
#include "battle/world/battle_context.h"
#include "battle/world/world_mgr.h"
#include "boot/cores/m_logic_core.h"
#include "boot/launchers.h"
#include "boot/scenes.h"
#include "platform/clock.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "shell/app/game_boot.h"
#include "support/config.h"
#include "ui/framework/app_panel.h"

namespace {

// Boots the sample game into the town on a clock that moves only when told to, and takes it all
// down again. The constructor does the slow part outside the timed loops: it enters the lobby,
// sets the walkers going and opens the lobby window. The benchmarks then call RunFrame, whose step
// decides how often a logic frame is due.
class Town {
 public:
  Town() {
    // Comes first, so that what starts afterwards reads the manual clock.
    Clock::Set(&clock);
    Console::sink = [](ConsoleLevel, const std::string&) {};
    SceneLauncher::SelectThreadMode = eDemoThreadMode::LMN;
    LoadSampleGame();
    RegisterScenes();
    Scenes::Load("Boot");
    RunSeconds(0.1);
    CGameBoot::Instance()->EnterToLobby();
    while (CGameBoot::Instance()->IsSwitching()) RunFrame(0.0165);
    RunSeconds(1);
    for (int i = 0; i < 12; ++i) {
      constexpr int trader = 2002;
      // The walkers stand 2 units apart, from x = -12 to x = 10, and each path leads 4 units along
      // z.
      const TSVector place = {i * 2 - 12, 0, -14};
      const auto walker = WorldMgr::Get()->CreateEntityByTypeID(trader, ETypeEntity::NPC, place, Rotation::identity);
      const auto path = Make<TownPath>();
      path->points = {place, place + TSVector{0, 0, -4}};
      dynamic_cast<NPCEntity&>(*walker).SetPaths(path.Get(), nullptr);
    }
    RunSeconds(5);  // until they walk
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Lobby);
    RunSeconds(1);
  }
  ~Town() {
    // The engine quits while the context and the clock are still in place. The clock is detached
    // last, before the member it points to is destroyed.
    Engine::Quit();
    BattleContext::Publish([](BattleContext& context) { context = {}; });
    Console::sink = nullptr;
    Clock::Set(nullptr);
  }
  void RunFrame(double seconds) {
    clock.AdvanceNs(int64_t(seconds * 1e9));
    Engine::RunFrame();
  }

 private:
  void RunSeconds(double seconds) {
    // Rounds up to whole frames: 0.1 s takes 7 frames of 16.5 ms. Unlike RunFrame alone, it also
    // lets the logic core finish its work after each frame.
    for (double passed = 0; passed < seconds; passed += 0.0165) RunFrame(0.0165), MLogicCore::RunUntilIdle();
  }
  ManualClock clock{0};
};

// Rendered frames of 1 ms: a logic frame comes only with each 66th. Target: 50 us.
void RenderedFrameOfTown(benchmark::State& state) {
  Town town;
  for (auto _ : state) town.RunFrame(0.001);
}
BENCHMARK(RenderedFrameOfTown)->Unit(benchmark::kMicrosecond);

// Rendered frames with a logic frame each. Target: 100 us.
void RenderedAndLogicFrameOfTown(benchmark::State& state) {
  Town town;
  for (auto _ : state) town.RunFrame(0.066);
}
BENCHMARK(RenderedAndLogicFrameOfTown)->Unit(benchmark::kMicrosecond);

}  // namespace
