// All chance in a battle. Every player's device draws the same numbers in the same order.
#pragma once

#include <map>

#include "battle/world/life_cycle.h"
#include "platform/fixed.h"

class CustomTSRandom {
 public:
  explicit CustomTSRandom(uint32_t seed = 17) : randSeed(seed) {}
  uint32_t Next() {
    randSeed = randSeed * 1103515245 + 36153;
    return uint32_t(randSeed >> 16);
  }
  uint64_t randSeed;
};

class RandomMgr : public IMgr {
 public:
  RandomMgr();
  ~RandomMgr() override;
  static RandomMgr& Get();  // of the running game; a Failure when there is none

  uint64_t Seed() const { return tsRand.randSeed; }
  void SetSeed(uint64_t seed) { tsRand.randSeed = seed; }

  uint32_t Next() { return tsRand.Next(); }
  uint32_t Next(uint32_t max) { return max ? Next() % max : 0; }
  int Next(int max) { return max ? int(int64_t(Next()) % max) : 0; }
  int Range(int min, int max);  // [min, max). Fewer than two numbers: min, and nothing is drawn
  uint32_t Range(uint32_t min, uint32_t max);
  FP Range(FP min, FP max);  // one of a thousand steps; max itself never

  void TakeSnapShot(int frame) override { SnapshotDic[frame] = Seed(); }
  void RollbackTo(int frame) override;  // a Failure when it was not saved

  // --- nothing here calls these
  uint64_t GetSeedForTest() const { return Seed(); }
  FP NextFP() { return FP(int64_t(Next())) / FP(2147483647); }

 private:
  CustomTSRandom tsRand;
  std::map<int, uint64_t> SnapshotDic;
};
