// Chance that need not repeat: for everything but battles. Each thread draws a stream of its own.
#pragma once

#include <cstdint>

struct Chance {
  static void Seed(uint64_t seed);                // for runs that are to repeat
  static int32_t Next();                          // 0 to 2^31 - 1
  static int32_t Next(int32_t min, int32_t max);  // without max
  static float Between(float min, float max);     // both may come
};
