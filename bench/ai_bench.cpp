// The behaviour trees of the monsters in a crowded room: how long a frame of them takes, and how long building one
// does.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <string>
#include <vector>

#include "battle/ai/engine/behavior_tree.h"
#include "battle/combat/entity_data.h"
#include "battle/level/room_instance.h"
#include "battle/world/frame_time.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "support/level_run.h"

namespace {

struct Crowd : LevelRun {
  explicit Crowd(int count) {
    Step(60);
    CRoomInstance& room = *Map().GetCurRoomInstance();
    room.SetRoomState(ERoomState::eFight);
    const TSVector corner = room.GetRoomCenterWorldPos() - TSVector{3, 0, 3};
    const auto kinds = Kinds();
    for (int i = 0; i < count; ++i) {
      const int kind = kinds[std::size_t(i) * 7 % kinds.size()];  // of all families
      monsters.push_back(
          World().CreateEntity<MonsterEntity>(kind, corner + TSVector{i % 7, 0, i / 7 % 7}, Rotation::identity));
    }
  }
  ~Crowd() { monsters.clear(); }
  static std::vector<int> Kinds() {  // all ordinary monsters of the sample game
    std::vector<int> kinds;
    for (const TCharacter_Char& row : CDTMgr::Instance().DT_Character_Char.GetAllItems()) {
      if (row.iTypeID == 2) kinds.push_back(row.iID);
    }
    return kinds;
  }
  std::vector<Ref<MonsterEntity>> monsters;
};

// Only the trees are timed. The world moves on in between.
void TickTrees(benchmark::State& state) {
  Crowd crowd(60);
  crowd.Step(40);
  for (auto _ : state) {
    crowd.Hero().DataEntity->CurrentHP = crowd.Hero().DataEntity->MaxHP;
    crowd.Step();
    const auto start = std::chrono::steady_clock::now();
    for (const auto& monster : crowd.monsters) {
      if (!monster->BehaviorTree) continue;  // a monster that has blown itself up
      monster->BehaviorTree->SetIsUpdate(true);
      monster->BehaviorTree->FrameTick(LogicFrameDeltaFP);
    }
    state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
}
BENCHMARK(TickTrees)->UseManualTime()->Iterations(500)->Unit(benchmark::kMicrosecond);

// The counter "slowest" is the time for the slowest kind of monster, in microseconds.
void BuildTree(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  Crowd crowd(1);
  const auto kinds = Crowd::Kinds();
  std::vector<double> least(kinds.size(), 1e9);
  for (auto _ : state) {
    for (std::size_t i = 0; i < kinds.size(); ++i) {
      const auto start = Clock::now();
      {
        const auto tree = AIBehaviorTree_entity::Create(kinds[i]);
        tree->Initialize(*crowd.monsters[0]);
        tree->Terminate();
      }
      least[i] = std::min(least[i], std::chrono::duration<double, std::micro>(Clock::now() - start).count());
      worldDeletionList.DeleteAll();
    }
  }
  const auto slowest = std::ranges::max_element(least);
  state.counters["slowest"] = *slowest;
  state.SetLabel("slowest: " + std::to_string(kinds[std::size_t(slowest - least.begin())]));
}
BENCHMARK(BuildTree)->Unit(benchmark::kMicrosecond)->Iterations(200);

}  // namespace
