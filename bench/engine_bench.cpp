// What a frame costs in a scene full of components that have nothing to do.
#include <benchmark/benchmark.h>

#include "platform/engine/engine.h"

namespace {

struct Idle : Component {};

void FrameOfIdleComponents(benchmark::State& state) {
  Node& parent = Node::Create("parent");
  for (int i = 0; i < int(state.range(0)); ++i) Node::Create("idle", &parent).Add<Idle>();
  for (auto _ : state) Engine::RunFrame();
  Engine::Quit();
}
BENCHMARK(FrameOfIdleComponents)->Arg(0)->Arg(100'000)->Unit(benchmark::kMicrosecond);

}  // namespace
