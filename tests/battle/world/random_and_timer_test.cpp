// The random numbers and the clock of a battle.
#include <gmock/gmock.h>

#include "battle/world/frame_time.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/weight_random.h"
#include "platform/failure.h"
#include "support/failures.h"

using testing::ElementsAre;

TEST(RandomMgr, DrawsTheSameNumbersFromTheSameSeed) {
  RandomMgr random;
  EXPECT_EQ(random.Next(), 286251u);
  EXPECT_EQ(random.Seed(), 18759795318u);
  const auto first = [&](auto draw) {
    random.SetSeed(17);
    return draw();
  };
  EXPECT_EQ(first([&] { return random.Range(0, 100); }), 51);
  EXPECT_EQ(first([&] { return random.Range(-50, 50); }), 1);
  EXPECT_EQ(first([&] { return random.Range(10u, 110u); }), 61u);
  EXPECT_EQ(first([&] { return random.Range(0_fp, 1_fp); }), FP(251) / 1000);
  EXPECT_EQ(first([&] { return random.Range(-2_fp, 2_fp); }), FP(4) * (FP(251) / 1000) - 2);
  EXPECT_EQ(first([&] { return random.NextFP(); }), FP(286251) / 2147483647);
  EXPECT_EQ(first([&] { return random.Range(INT32_MIN, INT32_MAX); }), INT32_MIN + 286251);

  random.SetSeed(5);  // with nothing to choose from, the seed stays the same
  EXPECT_EQ(random.Range(5, 6), 5);
  EXPECT_EQ(random.Range(6, 5), 6);
  EXPECT_THROW((void)random.Range(2_fp, 1_fp), Failure);
  try {
    (void)random.Range(2u, 1u);
    FAIL();
  } catch (const Failure& failure) { EXPECT_STREQ(failure.what(), "'2' cannot be greater than 1."); }
  EXPECT_EQ(random.Seed(), 5u);

  random.TakeSnapShot(3);
  const uint32_t next = random.Next();
  random.RollbackTo(3);
  EXPECT_EQ(random.Next(), next);
  EXPECT_THROW(random.RollbackTo(4), Failure);
}

TEST(WeightRandom, DrawsByWeightFromTheNumbersOfTheBattle) {
  RandomMgr random;
  WeightRandom<> picker;
  EXPECT_THROW(picker.GetRandom(), Failure);
  picker.Add(7, 3), picker.Add(8, 0), picker.Add(9, 5);
  EXPECT_EQ(picker.ToString(), "7:3 8:0 9:5 ");
  for (int i = 0; i < 50; ++i) {
    CustomTSRandom same;
    same.randSeed = random.Seed();
    EXPECT_EQ(picker.GetRandom()->id, same.Next() % 8 < 3 ? 7 : 9);
  }
  struct Prize : WeightRandomDataBase {
    using WeightRandomDataBase::WeightRandomDataBase;
  };
  WeightRandom<Prize> prizes;
  const uint64_t seed = random.Seed();
  EXPECT_THROW(prizes.GetRandom(), Failure);
  prizes.Add(Make<Prize>(4), 1);
  EXPECT_EQ(prizes.GetRandom()->id, 4);
  EXPECT_EQ(random.Seed(), seed) << "there was nothing to choose";
}

namespace {

struct TimerTest : testing::Test {
  Ref<TimerSystem> timer = Make<TimerSystem>();
  std::vector<std::string> calls;
  std::vector<std::string> Tick(int frames = 1) {
    calls.clear();
    for (int i = 0; i < frames; ++i) timer->FrameTick();
    return std::exchange(calls, {});
  }
  uint64_t CallAfter(FP delay, std::string name) {
    return timer->AddDelayToTrrgger([=, this](FP given) { calls.push_back(given == delay ? name : "wrong delay"); },
                                    delay);
  }
};

struct Updater : Object {
  using Object::End;
  void Tick(FP length) { time += length, ++calls; }
  FP time;
  int calls = 0;
};

TEST_F(TimerTest, CallsActionsInTheFirstFrameThatReachesTheirDelay) {
  CallAfter(0.2_fp, "0.2 s");
  CallAfter(0, "at once");
  CallAfter(LogicFrameDeltaFP, "one frame");
  CallAfter(FP(66) / 1000, "66 ms");  // a little longer than the frame
  const uint64_t undone = CallAfter(0, "undone");
  timer->RemoveDelay(undone);
  EXPECT_THAT(Tick(), ElementsAre("one frame", "at once"));  // the last added is called first
  EXPECT_THAT(Tick(), ElementsAre("66 ms"));
  EXPECT_THAT(Tick(), ElementsAre());
  EXPECT_THAT(Tick(), ElementsAre("0.2 s"));
  EXPECT_THAT(Tick(96), ElementsAre());
  EXPECT_EQ(timer->AliveTime().raw, 28346784100);  // of 100 frames
}

TEST_F(TimerTest, LetsAnActionAddAndRemoveOthers) {
  const uint64_t a = CallAfter(0, "a"), b = CallAfter(0, "b");
  timer->AddDelayToTrrgger(
      [&](FP) {
        timer->RemoveDelay(a);
        timer->RemoveDelay(b);
        CallAfter(0, "next frame");
        throw Failure("broken action");
      },
      0);
  EXPECT_THAT(Tick(), ElementsAre());
  EXPECT_EQ(TakeFailures().size(), 1u);
  EXPECT_THAT(Tick(), ElementsAre("next frame"));
  EXPECT_THAT(Tick(), ElementsAre());
}

TEST_F(TimerTest, RemovesHandlersWithTheSameObjectAndFunction) {
  const auto updater = Make<Updater>(), other = Make<Updater>();
  const Handler<FP> tick(updater.Get(), &Updater::Tick);
  timer->AddToUpdater(tick);
  timer->AddToUpdater(tick);
  Tick();
  EXPECT_EQ(updater->calls, 2);
  EXPECT_EQ(updater->time, LogicFrameDeltaFP * 2);
  timer->RemoveFromUpdater({other.Get(), &Updater::Tick});
  timer->RemoveFromUpdater({updater.Get(), &Updater::Tick});
  Tick();
  EXPECT_EQ(updater->calls, 3);

  timer->AddDelayToTrrgger(tick, 0.1_fp);
  timer->AddDelayToTrrgger(tick, 0.3_fp);
  timer->RemoveDelay(tick);  // the earlier one
  updater->time = 0;
  Tick(2);
  EXPECT_EQ(updater->time, LogicFrameDeltaFP * 2);
  Tick(3);
  EXPECT_EQ(updater->time, LogicFrameDeltaFP * 5 + 0.3_fp);  // the timer has called it with its delay
  updater->End();
  Tick();
  EXPECT_EQ(updater->calls, 9);
}

}  // namespace
