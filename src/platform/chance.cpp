#include "platform/chance.h"

#include <atomic>
#include <cmath>
#include <random>

namespace {

std::atomic<uint64_t> seed = std::random_device{}();
std::atomic<uint32_t> generation = 0, threads = 0;

std::mt19937& Stream() {
  thread_local const uint32_t thread = threads++;
  thread_local uint32_t seeded = ~0u;
  thread_local std::mt19937 stream;
  if (seeded != generation) {
    seeded = generation;
    std::seed_seq start{uint32_t(seed), uint32_t(seed >> 32), thread};
    stream.seed(start);
  }
  return stream;
}

}  // namespace

void Chance::Seed(uint64_t value) {
  seed = value;
  threads = 0;
  ++generation;
}

int32_t Chance::Next() { return int32_t(Stream()() >> 1); }
int32_t Chance::Next(int32_t min, int32_t max) {
  return max <= min ? min : int32_t(min + int64_t(Stream()()) % (int64_t(max) - min));
}
float Chance::Between(float min, float max) {
  return float(std::lerp(double(min), double(max), double(Stream()()) / double(std::mt19937::max())));
}
