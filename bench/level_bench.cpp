// Reading a level's map, and finding ways across a large room.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <random>

#include "battle/level/way_finding.h"

namespace {

// The median time of a call, in microseconds.
template <class Function>
double Measure(int runs, Function function) {
  std::vector<double> times;
  for (int i = 0; i < runs; ++i) {
    const auto start = std::chrono::steady_clock::now();
    function();
    times.push_back(std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count());
  }
  std::ranges::nth_element(times, times.begin() + runs / 2);
  return times[std::size_t(runs / 2)];
}

// Twelve rooms of 20 x 14 cells in a map of 4 x 3, each with four layers, obstacles on every tenth cell.
std::string MakeMap() {
  constexpr int width = 100, height = 60;
  std::mt19937 random(1);
  const auto layer = [&](const std::string& name) {
    std::string text = "<layer name=\"" + name + "\"><data encoding=\"csv\">\n";
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) text += random() % 10 == 0 ? "13012," : "0,";
      text += '\n';
    }
    return text + "</data></layer>";
  };
  std::string map = "<map width=\"100\" height=\"60\">" + layer("base_floor") + layer("base_object");
  for (int i = 0; i < 12; ++i) {
    const int x = i % 4 * 24 + 1, y = i / 4 * 18 + 1;
    map += "<group name=\"room" + std::to_string(i) + "_1_20_14_" + std::to_string(x) + "_" + std::to_string(y) + "_4_4_4_4\">";
    for (const char* name : {"obstacle", "monster1", "monster2", "monster3"}) map += layer(name);
    map += "</group>";
  }
  return map + "</map>";
}

}  // namespace

int main() {
  const std::string text = MakeMap();
  std::optional<LevelMap> map;
  const double reading = Measure(51, [&] { map = ReadLevelMap(text, 1); });

  CWayFinding finding;
  finding.Init(map->RoomTmxInfos[0]);
  std::mt19937 random(1);
  std::size_t cells = 0;
  double longest = 0;
  for (int i = 0; i < 200; ++i) {
    const auto place = [&] { return TSVector{int(2 + random() % 18), 0, -int(2 + random() % 12)}; };
    const TSVector from = place(), to = place();
    longest = std::max(longest, Measure(11, [&] { cells += finding.FindingPath(from, to).size(); }));
  }
  std::printf("a map of 12 rooms, %zu KB: read in %.2f ms\n", text.size() / 1000, reading / 1000);
  std::printf("the slowest of 200 ways across a room of 20 x 14: %.1f us, target 50 (%zu cells)\n", longest, cells);
  return reading > 20'000 || longest > 50;
}
