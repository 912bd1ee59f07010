// The minds of a crowded room, and the birth of one.
#include <benchmark/benchmark.h>

#include <chrono>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/combat/entity_data.h"
#include "battle/level/room_instance.h"
#include "battle/sync/frame_time.h"
#include "support/level_run.h"

namespace {

struct Crowd : LevelRun {
  explicit Crowd(int count) {
    Step(60);
    CRoomInstance& room = *Map().GetCurRoomInstance();
    room.SetRoomState(ERoomState::eFight);
    const TSVector corner = room.GetRoomCenterWorldPos() - TSVector{3, 0, 3};
    constexpr int kinds[] = {100101, 101104, 101106};
    for (int i = 0; i < count; ++i) {
      monsters.push_back(World().CreateEntity<MonsterEntity>(kinds[i % 3], corner + TSVector{i % 7, 0, i / 7 % 7},
                                                             Rotation::identity));
    }
  }
  ~Crowd() { monsters.clear(); }
  std::vector<Ref<MonsterEntity>> monsters;
};

// Only the trees are timed; the world goes on in between.
void TickTrees(benchmark::State& state) {
  Crowd crowd(60);
  crowd.Step(40);
  for (auto _ : state) {
    crowd.Hero().DataEntity->CurrentHP = crowd.Hero().DataEntity->MaxHP;
    crowd.Step();
    const auto start = std::chrono::steady_clock::now();
    for (const auto& monster : crowd.monsters) {
      monster->BehaviorTree->SetIsUpdate(true);
      monster->BehaviorTree->FrameTick(LogicFrameDeltaFP);
    }
    state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
}
BENCHMARK(TickTrees)->UseManualTime()->Iterations(500)->Unit(benchmark::kMicrosecond);

void BuildTree(benchmark::State& state) {
  Crowd crowd(1);
  for (auto _ : state) {
    {
      const auto tree = AIBehaviorTree_entity::Create(100101);
      tree->Initialize(*crowd.monsters[0]);
      tree->Terminate();
    }
    worldLeftovers.Free();
  }
}
BENCHMARK(BuildTree)->Unit(benchmark::kMicrosecond)->Iterations(2000);

}  // namespace
