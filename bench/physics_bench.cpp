// The physics of a room: as crowded as a room of the battle gets (600 bodies), and beyond. A third of the bodies are
// walls, and the others move in each frame.
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "platform/physics.h"

namespace {

// Times a physics step and ray casts in a square room that is filled at random. The room keeps its
// bodies in two lists, walls and moving ones, and adds them all to one world. Each timed step
// first shifts the moving bodies, while the rays are cast into a room that stands still.
constexpr int wallLayer = 1, heroLayer = 2;

struct Room {  // 2.4 square units for each body
  explicit Room(int bodies) : side(int(std::sqrt(double(bodies) * 2.4))) {
    for (int i = 0; i < bodies; ++i) {
      const bool wall = i % 3 == 0;
      auto body = Make<Body>(nullptr, wall ? wallLayer : heroLayer, wall);
      if (wall)
        body->SetBox({1, 2, 1});
      else
        body->SetCapsule(1, 0.5_fp);
      body->SetPosition(RandomPlace());
      world.Add(*body);
      (wall ? walls : moving).push_back(body);
    }
  }
  ~Room() {
    moving.clear(), walls.clear();
    worldDeletionList.DeleteAll();
  }

  // The raw value has 32 fractional bits, so the remainder is a coordinate from 0 up to, but not
  // including, `side`: 37 for 600 bodies.
  FP RandomCoordinate() { return FP::FromRaw(int64_t(random() % (uint64_t(side) << 32))); }
  TSVector RandomPlace() { return {RandomCoordinate(), 0, RandomCoordinate()}; }
  void Move() {
    ++frame;
    for (std::size_t i = 0; i < moving.size(); ++i) {
      // A body goes 20 frames one way and 20 back, so it stays within 4 units of its start and the
      // room stays equally crowded.
      const FP distance = (frame + i) % 40 < 20 ? 0.2_fp : -0.2_fp;
      moving[i]->SetPosition(moving[i]->Position() + (i % 2 ? TSVector{distance, 0, 0} : TSVector{0, 0, distance}));
    }
  }

  const int side;
  std::mt19937_64 random{1};
  Physics world;
  std::vector<Ref<Body>> walls, moving;
  std::size_t frame = 0;
};

void Step(benchmark::State& state) {
  Room room(int(state.range(0)));
  for (auto _ : state) {
    room.Move();
    room.world.Step();
  }
  state.counters["touching"] = double(room.world.TouchingPairCount());
}
// Runs with 600, 1024, 2048, 4096 and 4800 bodies: both limits, and the powers of two between
// them.
BENCHMARK(Step)->RangeMultiplier(2)->Range(600, 4800)->Unit(benchmark::kMicrosecond);

void Ray(benchmark::State& state) {
  Room room(600);
  struct Ray {
    TSVector from, direction;
  };
  std::vector<Ray> rays(1024);
  for (auto& [from, direction] : rays) {
    const FP heading = int(room.random() % 360);
    from = room.RandomPlace(), direction = {Sin(heading), 0, Cos(heading)};
  }
  std::size_t i = 0, hits = 0;
  for (auto _ : state) {
    const auto& [from, direction] = rays[i++ % rays.size()];
    hits += room.world.CastRay(from, direction, int(state.range(0)), 1 << wallLayer).size();
  }
  state.counters["hits"] = benchmark::Counter(double(hits), benchmark::Counter::kAvgIterations);
}
BENCHMARK(Ray)->Arg(10)->Arg(40);

}  // namespace
