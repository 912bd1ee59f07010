// Random numbers for everything but battles. In a battle, all devices of a team need the same ones, so it has its own.
#pragma once

#include <cstdint>

// Any thread. Each thread draws from its own sequence.
struct LocalRandom {
  static void Seed(uint64_t seed);                // the same seed gives the same numbers
  static int32_t Next();                          // 0 to 2^31 - 1
  static int32_t Next(int32_t min, int32_t max);  // min to max - 1; min if max isn't larger
  static float NextFloat(float min, float max);   // both included
};
