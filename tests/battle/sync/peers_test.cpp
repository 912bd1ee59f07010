// One battle on the devices of two players. Each has another hero of his own, one is slow to show what happens, and
// both must compute the same.
#include <gmock/gmock.h>

#include "support/device.h"

namespace {

TEST(Peers, ComputeTheSameBattle) {
  std::vector<std::pair<Inputs, uint64_t>> frames;
  {
    Device first(0);
    bool fell = false;
    while (first.run.Map().CurMapIndex == 1 && frames.size() < 3000) {
      const Inputs inputs = first.Play(int(frames.size()));
      const uint64_t hash = first.HelpedFrame(int(frames.size()), inputs);
      frames.push_back({inputs, hash});
      fell |= first.Hero(1).IsDead();
    }
    EXPECT_TRUE(fell && !first.Hero(1).IsDead());
    EXPECT_EQ(first.run.Map().CurMapIndex, 2);
  }
  Device second(1);
  second.run.answersEvery = 3;
  for (std::size_t tick = 0; tick < frames.size(); ++tick) {
    ASSERT_EQ(second.HelpedFrame(int(tick), frames[tick].first), frames[tick].second) << "frame " << tick;
  }
}

TEST(Peers, AgreeWhateverTheyDo) {
  std::vector<uint64_t> hashes;
  {
    Device first(0);
    for (int tick = 0; tick < 1000; ++tick) hashes.push_back(first.WildFrame(tick));
  }
  Device second(1);
  for (int tick = 0; tick < 1000; ++tick)
    ASSERT_EQ(second.WildFrame(tick), hashes[std::size_t(tick)]) << "frame " << tick;
}

}  // namespace
