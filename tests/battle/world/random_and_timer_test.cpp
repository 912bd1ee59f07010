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
  constexpr uint64_t seed = 17;  // also that of a fresh RandomMgr
  constexpr uint32_t first = 286251;
  RandomMgr random;
  EXPECT_EQ(random.Next(), first);
  EXPECT_EQ(random.Seed(), 18759795318u);
  const auto drawFirst = [&](auto draw) {
    random.SetSeed(seed);
    return draw();
  };
  // Each range adds the remainder to its lower bound: 286251 % 100 is 51.
  EXPECT_EQ(drawFirst([&] { return random.Range(0, 100); }), 51);
  EXPECT_EQ(drawFirst([&] { return random.Range(-50, 50); }), 1);
  EXPECT_EQ(drawFirst([&] { return random.Range(10u, 110u); }), 61u);
  EXPECT_EQ(drawFirst([&] { return random.Range(INT32_MIN, INT32_MAX); }), INT32_MIN + int(first));
  // Fixed-point ranges have 1000 steps: 286251 % 1000 is 251.
  const FP share = FP(251) / 1000;
  EXPECT_EQ(drawFirst([&] { return random.Range(0_fp, 1_fp); }), share);
  EXPECT_EQ(drawFirst([&] { return random.Range(-2_fp, 2_fp); }), FP(4) * share - 2);
  EXPECT_EQ(drawFirst([&] { return random.NextFP(); }), FP(int(first)) / 2147483647);
}

TEST(RandomMgr, MakesNoDrawIfThereIsNothingToChoose) {
  RandomMgr random;
  random.SetSeed(5);
  EXPECT_EQ(random.Range(5, 6), 5);
  EXPECT_EQ(random.Range(6, 5), 6);
  EXPECT_THROW((void)random.Range(2_fp, 1_fp), Failure);
  try {
    (void)random.Range(2u, 1u);
    FAIL();
  } catch (const Failure& failure) { EXPECT_STREQ(failure.what(), "'2' cannot be greater than 1."); }
  EXPECT_EQ(random.Seed(), 5u);
}

TEST(RandomMgr, DrawsTheSameNumberAgainAfterARollback) {
  RandomMgr random;
  random.TakeSnapShot(3);
  const uint32_t next = random.Next();
  random.RollbackTo(3);
  EXPECT_EQ(random.Next(), next);
  EXPECT_THROW(random.RollbackTo(4), Failure);  // this frame wasn't saved
}

TEST(WeightRandom, DrawsByWeightFromTheNumbersOfTheBattle) {
  RandomMgr random;
  WeightRandom<> picker;
  EXPECT_THROW(picker.GetRandom(), Failure);  // there is nothing to draw
  picker.Add(7, 3), picker.Add(8, 0), picker.Add(9, 5);
  EXPECT_EQ(picker.ToString(), "7:3 8:0 9:5 ");
  for (int i = 0; i < 50; ++i) {
    CustomTSRandom sameNumbers;
    sameNumbers.randSeed = random.Seed();
    const uint32_t drawn = sameNumbers.Next() % 8;  // 8: the sum of the weights
    EXPECT_EQ(picker.GetRandom()->id, drawn < 3 ? 7 : 9);
  }
}

TEST(WeightRandom, MakesNoDrawForASingleEntry) {
  struct Prize : WeightRandomDataBase {
    using WeightRandomDataBase::WeightRandomDataBase;
  };
  RandomMgr random;
  WeightRandom<Prize> prizes;
  const uint64_t seed = random.Seed();
  EXPECT_THROW(prizes.GetRandom(), Failure);
  prizes.Add(Make<Prize>(4), 1);
  EXPECT_EQ(prizes.GetRandom()->id, 4);
  EXPECT_EQ(random.Seed(), seed);
}

namespace {

struct TimerTest : testing::Test {
  Ref<TimerSystem> timer = Make<TimerSystem>();
  std::vector<std::string> calls;
  std::vector<std::string> Tick(int frames = 1) {  // returns the names of the actions that were called
    calls.clear();
    for (int i = 0; i < frames; ++i) timer->FrameTick();
    return std::exchange(calls, {});
  }
  uint64_t CallAfter(FP delay, std::string name) {
    return timer->AddDelayToTrrgger([=, this](FP given) { calls.push_back(given == delay ? name : "wrong delay"); },
                                    delay);
  }
};

TEST_F(TimerTest, CallsActionsInTheFirstFrameThatReachesTheirDelay) {
  CallAfter(0.2_fp, "0.2 s");
  CallAfter(0, "at once");
  CallAfter(LogicFrameDeltaFP, "one frame");
  CallAfter(FP(66) / 1000, "66 ms");  // a little longer than the frame
  const uint64_t removed = CallAfter(0, "removed");
  timer->RemoveDelay(removed);
  EXPECT_THAT(Tick(), ElementsAre("one frame", "at once"));  // the last added is called first
  EXPECT_THAT(Tick(), ElementsAre("66 ms"));
  EXPECT_THAT(Tick(), ElementsAre());
  EXPECT_THAT(Tick(), ElementsAre("0.2 s"));  // after four frames, which are 0.264 s
  EXPECT_THAT(Tick(96), ElementsAre());
  EXPECT_EQ(timer->AliveTime().raw, 28346784100);  // 100 frames of 283467841, which is 0.066 s
}

TEST_F(TimerTest, LetsAnActionAddAndRemoveOthers) {
  const uint64_t a = CallAfter(0, "a"), b = CallAfter(0, "b");
  timer->AddDelayToTrrgger(
      [&](FP) {  // is called first, since it was added last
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

struct Updater : Object {
  using Object::End;
  void Tick(FP length) { time += length, ++calls; }
  FP time;
  int calls = 0;
};

TEST_F(TimerTest, CallsAnUpdaterAsOftenInAFrameAsItWasAdded) {
  const auto updater = Make<Updater>(), other = Make<Updater>();
  const Handler<FP> tick(updater.Get(), &Updater::Tick);
  timer->AddToUpdater(tick);
  timer->AddToUpdater(tick);
  Tick();
  EXPECT_EQ(updater->calls, 2);
  EXPECT_EQ(updater->time, LogicFrameDeltaFP * 2);

  timer->RemoveFromUpdater({other.Get(), &Updater::Tick});  // has no effect: it is another object's
  timer->RemoveFromUpdater({updater.Get(), &Updater::Tick});
  Tick();
  EXPECT_EQ(updater->calls, 3);
  updater->End();
  Tick();
  EXPECT_EQ(updater->calls, 3);
}

TEST_F(TimerTest, RemovesTheEarlierOfTwoEqualDelays) {
  const auto updater = Make<Updater>();
  const Handler<FP> tick(updater.Get(), &Updater::Tick);
  timer->AddDelayToTrrgger(tick, 0.1_fp);
  timer->AddDelayToTrrgger(tick, 0.3_fp);
  timer->RemoveDelay(tick);
  Tick(2);  // 0.132 s
  EXPECT_EQ(updater->calls, 0);
  Tick(3);  // 0.33 s
  EXPECT_EQ(updater->calls, 1);
  EXPECT_EQ(updater->time, 0.3_fp);  // the timer has called it with its delay
}

}  // namespace
