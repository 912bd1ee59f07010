// Fixed-point numbers of the battle. The counter "each" is the time for one value.
#include <benchmark/benchmark.h>

#include <array>
#include <random>

#include "platform/fixed.h"

namespace {

// Each benchmark passes one operation to Measure, which applies it to 1024 pairs of operands in
// every iteration. The fixed seed gives all operations the same operands, so their times can be
// compared.
constexpr int count = 1024;

template <class Function>
void Measure(benchmark::State& state, Function function) {
  std::mt19937_64 random(1);
  std::array<FP, count> a, b, result;
  for (int i = 0; i < count; ++i) {
    // Shifting by 10 to 33 places keeps the sign and mixes large and small magnitudes.
    a[i] = FP::FromRaw(int64_t(random()) >> (10 + random() % 24));
    b[i] = FP::FromRaw(int64_t(random() | 1) >> (10 + random() % 24));
  }
  for (auto _ : state) {
    for (int i = 0; i < count; ++i) result[i] = function(a[i], b[i]);
    benchmark::DoNotOptimize(result);
  }
  // An inverted rate is seconds per value: 1,000 iterations in 1 ms are 1,024,000 values, so about
  // 1 ns each.
  state.counters["each"] =
      benchmark::Counter(double(state.iterations()) * count, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

BENCHMARK_CAPTURE(Measure, product, [](FP a, FP b) { return a * b; });
BENCHMARK_CAPTURE(Measure, quotient, [](FP a, FP b) { return a / b; });
BENCHMARK_CAPTURE(Measure, square_root, [](FP a, FP) { return Sqrt(a); });
BENCHMARK_CAPTURE(Measure, sine, [](FP a, FP) { return Sin(a); });
BENCHMARK_CAPTURE(Measure, arc_tangent, [](FP a, FP b) { return Atan2(a, b); });
BENCHMARK_CAPTURE(Measure, length, [](FP a, FP b) { return TSVector{a, b, a}.Length(); });

}  // namespace
