// Behaviour trees: how long those of all monsters in a crowded room take in a logic frame, and how long it takes to
// build a tree.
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
    constexpr int columns = 7;  // the monsters stand in a square
    const TSVector corner = room.GetRoomCenterWorldPos() - TSVector{3, 0, 3};
    const auto monsterIds = OrdinaryMonsters();
    for (int i = 0; i < count; ++i) {
      const int monsterId = monsterIds[std::size_t(i) * 7 % monsterIds.size()];  // of all families
      monsters.push_back(World().CreateEntity<MonsterEntity>(
          monsterId, corner + TSVector{i % columns, 0, i / columns % columns}, Rotation::identity));
    }
  }
  static std::vector<int> OrdinaryMonsters() {  // the ids of all ordinary monsters in the sample game
    std::vector<int> monsterIds;
    for (const TCharacter_Char& row : CDTMgr::Instance().DT_Character_Char.GetAllItems()) {
      if (row.iTypeID == int(ETypeEntity::Monster)) monsterIds.push_back(row.iID);
    }
    return monsterIds;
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

// The counter "slowest" is the time for the monster whose tree takes longest, in microseconds.
void BuildTree(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  Crowd crowd(1);
  const auto monsterIds = Crowd::OrdinaryMonsters();
  std::vector<double> shortestTimes(monsterIds.size(), 1e9);
  for (auto _ : state) {
    for (std::size_t i = 0; i < monsterIds.size(); ++i) {
      const auto start = Clock::now();
      {
        const auto tree = AIBehaviorTree_entity::Create(monsterIds[i]);
        tree->Initialize(*crowd.monsters[0]);
        tree->Terminate();
      }
      shortestTimes[i] =
          std::min(shortestTimes[i], std::chrono::duration<double, std::micro>(Clock::now() - start).count());
      worldDeletionList.DeleteAll();
    }
  }
  const auto slowest = std::ranges::max_element(shortestTimes);
  state.counters["slowest"] = *slowest;
  state.SetLabel("slowest: " + std::to_string(monsterIds[std::size_t(slowest - shortestTimes.begin())]));
}
BENCHMARK(BuildTree)->Unit(benchmark::kMicrosecond)->Iterations(200);

}  // namespace
