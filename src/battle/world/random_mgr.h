// The random numbers of a battle. The devices of a team start with the same seed, and have to make the same random
// draws in the same order. After a draw too many or too few on one device, its battle differs from those of the others.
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
  static RandomMgr& Get();  // of the game that runs on this thread. Throws a Failure if there is none

  uint64_t Seed() const { return tsRand.randSeed; }  // changes with each draw
  void SetSeed(uint64_t seed) { tsRand.randSeed = seed; }

  uint32_t Next() { return tsRand.Next(); }

  // --- a number from min on, and below max
  int Range(int min, int max);  // if max is at most min + 1, there is nothing to choose: returns min without a draw
  uint32_t Range(uint32_t min, uint32_t max);  // throws a Failure if max is below min
  FP Range(FP min, FP max);                    // one of 1000 evenly spaced numbers. Throws the same Failure

  // --- nothing here calls these
  uint64_t GetSeedForTest() const { return Seed(); }
  uint32_t Next(uint32_t max) { return max ? Next() % max : 0; }
  int Next(int max) { return max ? int(int64_t(Next()) % max) : 0; }
  FP NextFP() { return FP(int64_t(Next())) / FP(2147483647); }
  void TakeSnapShot(int frame) override { SnapshotDic[frame] = Seed(); }
  void RollbackTo(int frame) override;  // throws a Failure if the frame wasn't saved

 private:
  CustomTSRandom tsRand;
  std::map<int, uint64_t> SnapshotDic;  // the seed after each saved frame
};
