// The sample run, as fast as the machine can compute it.
#include <benchmark/benchmark.h>

#include "app/run.h"
#include "battle/world/frame_time.h"
#include "support/config.h"

namespace {

// Target: 200 times as fast as real time, on one core. That is the counter "secondsPlayed".
void SampleRun(benchmark::State& state) {
  const RunOptions options{.content = SampleGameFolder(), .threads = eDemoThreadMode(state.range(0)), .fast = true};
  int frames = 0;
  for (auto _ : state) {
    const RunResult run = PlayRun(options, [](const std::string&) {});
    if (run.result == "stopped") return state.SkipWithError("the run does not end");
    frames += run.frames;
  }
  state.counters["secondsPlayed"] = {frames * LogicFrameDelta / 1000., benchmark::Counter::kIsRate};
}
BENCHMARK(SampleRun)
    ->ArgName("threads")
    ->Arg(int(eDemoThreadMode::LMN))
    ->Arg(int(eDemoThreadMode::L_M_N))
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
