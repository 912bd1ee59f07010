// What the ranch adds to a rendered frame of the town.
#include <benchmark/benchmark.h>

#include "battle/entity/player.h"
#include "lobby/ranch/animal_manager.h"
#include "lobby/ranch/ranch_land.h"
#include "proto/farm.h"
#include "shell/app/scene_state.h"
#include "shell/app/sound_mgr.h"
#include "support/view_stage.h"

namespace {

// 20 animals, 30 droppings, and the hero in the middle of them. Target: 50 us.
class Ranch : ViewStage {
 public:
  Ranch() {
    RegisterRanchTemplates();
    RegisterDroppingLabel();
    CGameBootState::SceneState = ESceneState::Lobby;
    Node::Create("SoundMgr").Add<CSoundMgr>();
    AddOwnHero({-17, 0, 9});
    auto& data = Rangeland_Module::GetModule().GetModuleData();
    data.usShitNum = 30;
    for (int slot = 1; slot <= 20; ++slot) {
      data.vAnimal.push_back(Make<TAnimalSlot>());
      data.vAnimal.back()->iSlotID = slot;
      data.vAnimal.back()->iAnimalID = 1;
    }
    Node& land = Node::Create("Rangeland");
    land.local.position = {-10.5f, 0, 6};
    land.Add<RL_Lobby_Randland>();
    for (int i = 0; i < 60; ++i) RenderFrame();
  }
  ~Ranch() {
    CGameBootState::SceneState = ESceneState::None;
    ModuleBase::ClearAllData();
  }
  void RenderFrame() { RunFrame(0.0165); }  // s: a quarter of a logic frame
};

void RenderedFrameOfRanch(benchmark::State& state) {
  Ranch ranch;
  for (auto _ : state) ranch.RenderFrame();
  state.counters["animals"] = double(Node::Find("Rangeland")->GetAllBelow<RL_Lobby_Animal>().size());
}
BENCHMARK(RenderedFrameOfRanch)->Unit(benchmark::kMicrosecond);

}  // namespace
