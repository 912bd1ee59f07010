// Two devices that computed the same battle have the same number.
#pragma once

#include <concepts>
#include <cstdint>

#include "platform/fixed.h"

class WorldMgr;

// Whatever the rules go by is told to one of these, by its class: see AddTo of entities and of their controllers.
class StateHasher {
 public:
  void operator()(auto... values) { (Add(uint64_t(values)), ...); }
  void operator()(FP number) { Add(uint64_t(number.raw)); }
  void operator()(TSVector v) { (*this)(v.x.raw, v.y.raw, v.z.raw); }
  uint64_t value = 14695981039346656037u;

 private:
  void Add(uint64_t v) {  // FNV over whole words, stirred so that high bits count too
    value = (value ^ v) * 1099511628211u;
    value ^= value >> 29;
  }
};

uint64_t StateHash(const WorldMgr& world);

// The older form: each value is weighed with the next prime.
struct PrimerLUT {
  static int GetPrimer(int idx);  // goes round, also below 0
  static int GetPrimer(FP idx) { return GetPrimer(idx.Floor()); }
};

struct WorldState {
  int CurFrame = 0, EntityCnt = 0;
  int GetHash(int& idx) const;
};

struct HashCodeExtension {
  template <class T>
  requires std::integral<T>
  static int GetHash(T val) { return int(uint32_t(val)); }
  static int GetHash(FP val) { return PrimerLUT::GetPrimer(val); }
  static int GetHash(TSVector2 val);
  static int GetHash(TSVector val);
};
