// Reading a level's map, and finding ways across a large room.
#include <benchmark/benchmark.h>

#include <random>

#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "platform/engine/assets.h"
#include "support/level_run.h"

namespace {

constexpr int themeID = 1;

// Twelve rooms of 20 x 14 cells in a map of 4 x 3, each with four layers, obstacles on every tenth cell.
// object, monster: the ids of what stands there.
std::string MakeMap(const std::string& object = "13012", const std::string& monster = "13012") {
  constexpr int width = 100, height = 60;
  std::mt19937 random(1);
  const auto layer = [&](const std::string& name) {
    const bool isWave = name.starts_with("monster");
    std::string text = "<layer name=\"" + name + "\"><data encoding=\"csv\">\n";
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x)
        text += random() % (isWave ? 50 : 10) == 0 ? (isWave ? monster : object) + "," : "0,";
      text += '\n';
    }
    return text + "</data></layer>";
  };
  std::string map = "<map width=\"100\" height=\"60\">" + layer("base_floor") + layer("base_object");
  for (int i = 0; i < 12; ++i) {
    const int x = i % 4 * 24 + 1, y = i / 4 * 18 + 1;
    map += "<group name=\"room" + std::to_string(i) + "_1_20_14_" + std::to_string(x) + "_" + std::to_string(y) +
           "_4_4_4_4\">";
    for (const char* name : {"obstacle", "monster1", "monster2", "monster3"}) map += layer(name);
    map += "</group>";
  }
  return map + "</map>";
}

void ReadMap(benchmark::State& state) {
  const std::string text = MakeMap();
  for (auto _ : state) benchmark::DoNotOptimize(ReadLevelMap(text, themeID));
}
BENCHMARK(ReadMap)->Unit(benchmark::kMillisecond);

// With a hundred obstacles and the first wave of every room.
void BuildLevel(benchmark::State& state) {
  LevelRun run([] { Assets::AddFile(LevelRun::mapA, MakeMap("10201", "219999")); });
  for (auto _ : state) {
    run.Map().ClearMap();
    run.Map().CreateMap();
    state.PauseTiming();
    run.Step();
    state.ResumeTiming();
  }
  state.counters["monsters"] = double(run.World().GetMonsters().size());
}
BENCHMARK(BuildLevel)->Unit(benchmark::kMillisecond);

// The longest of many ways across a room of 20 x 14 cells.
void FindWay(benchmark::State& state) {
  const auto map = ReadLevelMap(MakeMap(), themeID);
  CWayFinding finding;
  const auto room = Make<CRoomInstance>();
  room->SetRoomTmxInfo(map->RoomTmxInfos[0]);
  finding.Init(room);
  std::mt19937 random(1);
  TSVector from, to;
  std::size_t longest = 0;
  for (int i = 0; i < 200; ++i) {
    const auto place = [&] { return TSVector{int(2 + random() % 18), 0, -int(2 + random() % 12)}; };
    const TSVector a = place(), b = place();
    const std::size_t cells = finding.FindingPath(a, b).size();
    if (cells > longest) longest = cells, from = a, to = b;
  }
  for (auto _ : state) benchmark::DoNotOptimize(finding.FindingPath(from, to));
  state.counters["cells"] = double(longest);
}
BENCHMARK(FindWay)->Unit(benchmark::kMicrosecond);

}  // namespace
