// The state hash: two devices that computed the same battle get the same number.
#pragma once

#include <concepts>
#include <cstdint>

#include "platform/fixed.h"

class WorldMgr;

// Adds up the numbers of the battle's state. Entities, bullets and buffs add theirs in AddTo(StateHasher&).
//
// Each number is multiplied by its own weight. All weights are odd, so a change of a single number always changes the
// sum. A sum is fast, because a processor can do several multiplications at once.
class StateHasher {
 public:
  void operator()(auto... values) { (Add(uint64_t(values)), ...); }
  void operator()(FP number) { Add(uint64_t(number.raw)); }
  void operator()(TSVector v) { (*this)(v.x.raw, v.y.raw, v.z.raw); }
  uint64_t value = 0;

 private:
  void Add(uint64_t v) {
    value += v * weight;
    // With weights in equal steps, the changes could cancel out when two entities swap places.
    weight *= 0xD134'2543'DE82'EF95u;
  }
  uint64_t weight = 0x9E37'79B9'7F4A'7C15u;
};

uint64_t StateHash(const WorldMgr& world);

// --- nothing here calls these. They belong to an older hash, in which each value was multiplied by the next prime

struct PrimerLUT {
  static int GetPrimer(int idx);  // 2, 3, 5 … 9973 for 0, 1, 2 … 1228, and then from the start again
  static int GetPrimer(FP idx) { return GetPrimer(idx.Floor()); }
};

struct HashCodeExtension {
  template <std::integral T>
  static int GetHash(T val) {
    return int(uint32_t(val));
  }
  static int GetHash(FP val) { return PrimerLUT::GetPrimer(val); }
  static int GetHash(TSVector2 val);
  static int GetHash(TSVector val);
};
