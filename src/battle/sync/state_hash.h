// Two devices that computed the same battle have the same number.
#pragma once

#include <concepts>
#include <cstdint>

#include "platform/fixed.h"

class WorldMgr;

// Whatever the rules go by is told to one of these, by its class: see AddTo of entities and of their controllers.
//
// Each number has a weight of its own, an odd one, so that no change of one is lost. A processor adds up several at
// once, which it can't when each waits for the one before.
class StateHasher {
 public:
  void operator()(auto... values) { (Add(uint64_t(values)), ...); }
  void operator()(FP number) { Add(uint64_t(number.raw)); }
  void operator()(TSVector v) { (*this)(v.x.raw, v.y.raw, v.z.raw); }
  uint64_t value = 0;

 private:
  void Add(uint64_t v) {
    value += v * weight;
    weight *= 0xD134'2543'DE82'EF95u;  // not by steps: two that swap places would cancel out
  }
  uint64_t weight = 0x9E37'79B9'7F4A'7C15u;
};

uint64_t StateHash(const WorldMgr& world);

// The older form: each value is weighed with the next prime.
struct PrimerLUT {
  static int GetPrimer(int idx);  // goes round, also below 0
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
