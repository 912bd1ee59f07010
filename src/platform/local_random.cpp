#include "platform/local_random.h"

#include <atomic>
#include <cmath>
#include <random>

namespace {

std::atomic<uint64_t> seed = std::random_device{}();
std::atomic<uint32_t> seedCount = 0;    // how often Seed() was called
std::atomic<uint32_t> threadCount = 0;  // threads that began to draw since the last Seed()

std::mt19937& Generator() {
  thread_local const uint32_t thread = threadCount++;  // a part of the seed: each thread has its own sequence
  thread_local uint32_t seededFor = ~0u;               // the seedCount that the source was made for
  thread_local std::mt19937 source;
  if (seededFor != seedCount) {
    seededFor = seedCount;
    std::seed_seq start{uint32_t(seed), uint32_t(seed >> 32), thread};
    source.seed(start);
  }
  return source;
}

}  // namespace

void LocalRandom::Seed(uint64_t value) {
  seed = value;
  threadCount = 0;  // new threads count from 0, and so draw the same numbers again
  ++seedCount;
}

int32_t LocalRandom::Next() { return int32_t(Generator()() >> 1); }
int32_t LocalRandom::Next(int32_t min, int32_t max) {
  return max <= min ? min : int32_t(min + int64_t(Generator()()) % (int64_t(max) - min));
}
float LocalRandom::NextFloat(float min, float max) {
  return float(std::lerp(double(min), double(max), double(Generator()()) / double(std::mt19937::max())));
}
