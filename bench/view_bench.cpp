// What the views of a crowded battle take.
#include <benchmark/benchmark.h>

#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/world/hit.h"
#include "shell/app/scene_state.h"
#include "support/view_stage.h"
#include "view/hud/event_name.h"

namespace {

// Four heroes with their bars, 96 monsters, 400 bullets in flight, and 50 names over things.
class Crowd : ViewStage {
 public:
  Crowd() {
    CGameBootState::SceneState = ESceneState::Battle;
    AddOwnHero();
    for (int i = 1; i < 4; ++i) AddEntity<Player>(ETypeEntity::Hero, 1001, {i, 0, 0});
    for (int i = 0; i < 96; ++i) AddEntity<MonsterEntity>(ETypeEntity::Monster, 100101, {i % 10, 0, i / 10});
    for (int i = 0; i < 400; ++i) AddEntity(ETypeEntity::Bullet, 80001001, {i % 20, 0, i / 20});
    for (int i = 0; i < 50; ++i) {
      const auto label = views.ObjCache().Get("Prefab/Map/Goods/Event_Name");
      label->GetNode().Require<ObjectNameLabel>().Init("name", *views.FindView(viewStates.rbegin()->first - i));
    }
  }
  ~Crowd() { CGameBootState::SceneState = ESceneState::None; }
  void MoveAll() {  // as a logic frame does
    for (auto& [id, entity] : viewStates) entity.position.x += 0.3_fp;
    PublishViewStates();
  }
  void RenderFrame() { RunFrame(0.0165); }  // s: a quarter of a logic frame
};

// Each fourth rendered frame follows a logic frame, in which everybody has moved. Target: 60 us.
void RenderedFrame(benchmark::State& state) {
  Crowd crowd;
  crowd.RenderFrame();
  for (int i = 0; auto _ : state) {
    if (++i % 4 == 0) {
      state.PauseTiming();
      crowd.MoveAll();
      state.ResumeTiming();
    }
    crowd.RenderFrame();
  }
}
BENCHMARK(RenderedFrame)->Unit(benchmark::kMicrosecond);

// Target: 10 us.
void PublishedEntities(benchmark::State& state) {
  ViewPublisher publisher;
  std::vector<Ref<BaseEntity>> entities;
  for (int i = 0; i < 500; ++i) {
    entities.push_back(Make<BaseEntity>());
    entities.back()->ID = i;
    publisher.Add(*entities.back());
  }
  for (int tick = 0; auto _ : state) publisher.Publish(++tick);
}
BENCHMARK(PublishedEntities)->Unit(benchmark::kMicrosecond);

}  // namespace
