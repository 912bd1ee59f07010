// The random numbers and the clock of a battle.
#include <gmock/gmock.h>

#include "battle/world/frame_time.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/weight_random.h"
#include "platform/failure.h"
#include "support/failures.h"

using testing::ElementsAre;

// All devices of a team have to draw the same numbers, so their formula never changes.
TEST(RandomMgr, DrawsNumbersByTheFormulaOfAllDevices) {
  RandomMgr random;  // begins with the seed 17
  constexpr uint64_t nextSeed = 17 * 1103515245ull + 36153;
  EXPECT_EQ(random.Next(), nextSeed >> 16);
  EXPECT_EQ(random.Seed(), nextSeed);
}

TEST(RandomMgr, TurnsADrawIntoANumberOfTheRange) {
  RandomMgr random;
  constexpr uint32_t number = 286251;  // the first one that the seed 17 gives
  const auto drawFirst = [&](auto draw) {
    random.SetSeed(17);
    return draw();
  };
  // Whole numbers: the lower bound, and the remainder of 286251 / 100.
  EXPECT_EQ(drawFirst([&] { return random.Range(0, 100); }), 51);
  EXPECT_EQ(drawFirst([&] { return random.Range(-50, 50); }), 1);
  EXPECT_EQ(drawFirst([&] { return random.Range(10u, 110u); }), 61u);
  EXPECT_EQ(drawFirst([&] { return random.Range(INT32_MIN, INT32_MAX); }), INT32_MIN + int(number));
  // Fixed-point ranges have 1000 steps, and the remainder of 286251 / 1000 is 251.
  const FP share = FP(251) / 1000;
  EXPECT_EQ(drawFirst([&] { return random.Range(0_fp, 1_fp); }), share);
  EXPECT_EQ(drawFirst([&] { return random.Range(-2_fp, 2_fp); }), FP(4) * share - 2);
  EXPECT_EQ(drawFirst([&] { return random.NextFP(); }), FP(int(number)) / INT32_MAX);
}

TEST(RandomMgr, MakesNoDrawIfThereIsNothingToChoose) {
  RandomMgr random;
  random.SetSeed(5);
  EXPECT_EQ(random.Range(5, 6), 5);
  EXPECT_EQ(random.Range(6, 5), 6);  // only this kind of range allows exchanged bounds
  const auto isRefused = testing::ThrowsMessage<Failure>("'2' cannot be greater than 1.");
  EXPECT_THAT([&] { (void)random.Range(2u, 1u); }, isRefused);
  EXPECT_THAT([&] { (void)random.Range(2_fp, 1_fp); }, isRefused);
  EXPECT_EQ(random.Seed(), 5u);
}

TEST(RandomMgr, DrawsTheSameNumbersAgainAfterARollback) {
  RandomMgr random;
  random.TakeSnapShot(3);
  const uint32_t first = random.Next();
  random.TakeSnapShot(4);
  const uint32_t second = random.Next();
  random.RollbackTo(4);
  EXPECT_EQ(random.Next(), second);
  random.RollbackTo(3);
  EXPECT_EQ(random.Next(), first);
  EXPECT_THROW(random.RollbackTo(5), Failure);  // this frame wasn't saved
}

TEST(WeightRandom, DrawsByWeightFromTheNumbersOfTheBattle) {
  RandomMgr battle;            // each picker on this thread uses it
  CustomTSRandom sameNumbers;  // begins with the same seed
  WeightRandom<> picker;
  picker.Add(7, 3), picker.Add(8, 0), picker.Add(9, 5);
  EXPECT_EQ(picker.ToString(), "7:3 8:0 9:5 ");  // ids and their weights
  for (int i = 0; i < 50; ++i) {
    const uint32_t drawn = sameNumbers.Next() % 8;  // 8: the sum of the weights
    EXPECT_EQ(picker.GetRandom()->id, drawn < 3 ? 7 : 9);
  }
}

TEST(WeightRandom, MakesNoDrawForASingleEntry) {
  struct Prize : WeightRandomDataBase {  // entries can have a class of their own
    using WeightRandomDataBase::WeightRandomDataBase;
  };
  RandomMgr battle;
  const uint64_t seed = battle.Seed();
  WeightRandom<Prize> prizes;
  EXPECT_THROW(prizes.GetRandom(), Failure);  // there is no entry
  prizes.Add(Make<Prize>(4), 1);
  EXPECT_EQ(prizes.GetRandom()->id, 4);
  EXPECT_EQ(battle.Seed(), seed);
}

namespace {

struct TimerTest : testing::Test {
  Ref<TimerSystem> timer = Make<TimerSystem>();
  std::vector<std::string> calls;
  std::vector<std::string> Tick(int frames = 1) {  // returns the names of the actions that were called
    for (int i = 0; i < frames; ++i) timer->FrameTick();
    return std::exchange(calls, {});
  }
  uint64_t CallAfter(FP delay, std::string name) {  // s. Returns a token for RemoveDelay()
    return timer->AddDelayToTrrgger([=, this](FP given) { calls.push_back(given == delay ? name : "wrong delay"); },
                                    delay);
  }
};

TEST_F(TimerTest, CallsActionsInTheFirstFrameThatReachesTheirDelay) {
  CallAfter(0.2_fp, "0.2 s");
  CallAfter(0, "at once");
  CallAfter(LogicFrameDeltaFP, "one frame");
  CallAfter(FP(66) / 1000, "66 ms");  // the division is rounded up, so this is a tiny bit longer than the frame
  timer->RemoveDelay(CallAfter(0, "removed"));
  EXPECT_THAT(Tick(), ElementsAre("one frame", "at once"));  // of several, the last added is called first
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

  timer->RemoveFromUpdater({other.Get(), &Updater::Tick});  // has no effect: this object was not added
  timer->RemoveFromUpdater({updater.Get(), &Updater::Tick});
  Tick();
  EXPECT_EQ(updater->calls, 3);
  updater->End();
  Tick();
  EXPECT_EQ(updater->calls, 3);
}

TEST_F(TimerTest, RemovesOnlyTheFirstAddedDelayOfAHandler) {
  const auto updater = Make<Updater>();
  const Handler<FP> tick(updater.Get(), &Updater::Tick);
  timer->AddDelayToTrrgger(tick, 0.3_fp);
  timer->AddDelayToTrrgger(tick, 0.1_fp);
  timer->RemoveDelay(tick);
  Tick(10);  // 0.66 s
  EXPECT_EQ(updater->calls, 1);
  EXPECT_EQ(updater->time, 0.1_fp);  // the timer passes the delay to the handler
}

}  // namespace
