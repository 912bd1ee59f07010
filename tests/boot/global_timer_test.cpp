/*
 * Tests the timer that calls events at a time stamp in seconds, on a manual clock that moves only
 * when a test advances it. The fixture creates the timer, the tests add events whose callbacks
 * note a name, and RunSeconds renders frames and hands back the names noted meanwhile.
 */
#include "lobby/global_timer.h"

#include <gmock/gmock.h>

#include "platform/clock.h"
#include "platform/date_time.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "support/config.h"
#include "support/failures.h"

using testing::ElementsAre;

namespace {

struct GlobalTimerTest : testing::Test {
  GlobalTimerTest() {
    Clock::Set(&clock);
    timer.CreateTimer();
  }
  ~GlobalTimerTest() override {
    Engine::Quit();
    // The clock is a member and ends right after this body, so the global pointer to it must be
    // cleared here.
    Clock::Set(nullptr);
  }
  std::function<void()> Note(const char* name) {
    return [this, name] { called.push_back(name); };
  }
  int64_t Now() const { return timer.Timer()->GlobalTimeStamp(); }
  std::vector<std::string> RunSeconds(int count) {  // with a frame in each. Returns the names of the called events
    for (int i = 0; i < count; ++i) {
      // The frame comes before the step, so the first one still sees the time at which the events
      // were added.
      Engine::RunFrame();
      clock.AdvanceNs(second);
    }
    return std::exchange(called, {});
  }
  static constexpr int64_t second = 1'000'000'000;
  ManualClock clock{DateTime::Of(2026, 5, 1).ticks};
  GlobalTimerSystem& timer = GlobalTimerSystem::Instance();
  std::vector<std::string> called;
};

constexpr int firstId = 1, secondId = 2;  // of events

// An event is due when its time has passed, which is a second later.
TEST_F(GlobalTimerTest, CallsEventsAfterTheirTimeAndAtMostOneInASecond) {
  EXPECT_TRUE(timer.AddTimerEventInTime(firstId, 3, Note("after 3 s")));
  EXPECT_TRUE(timer.AddTimerEvent(secondId, Now(), Note("now")));
  EXPECT_TRUE(timer.AddTimerEvent(secondId + 1, Now(), Note("also now")));
  std::vector<std::vector<std::string>> calls;
  for (int i = 0; i < 6; ++i) calls.push_back(RunSeconds(1));
  // The frames run at seconds 0 to 5. Both events for second 0 are due at 1, but the second one
  // waits until 2. The one for second 3 is called at 4.
  EXPECT_THAT(calls, ElementsAre(ElementsAre(), ElementsAre("now"), ElementsAre("also now"), ElementsAre(),
                                 ElementsAre("after 3 s"), ElementsAre()));
}

TEST_F(GlobalTimerTest, ReplacesAnEventWithTheSameIdUnlessItIsRepeatable) {
  constexpr bool isRepeatable = true;
  timer.AddTimerEventInTime(firstId, 1, Note("replaced"));
  timer.AddTimerEventInTime(firstId, 2, Note("first"));
  timer.AddTimerEventInTime(firstId, 3, Note("second"), isRepeatable);
  EXPECT_THAT(RunSeconds(9), ElementsAre("first", "second"));  // each is called once all the same
}

TEST_F(GlobalTimerTest, LetsAnEventAddTheNextOneAndFail) {
  timer.AddTimerEvent(firstId, Now(), [&] {
    // Reuses the id of the event that is being called, and the new event must outlast both the end
    // of this call and its exception.
    EXPECT_TRUE(timer.AddTimerEventInTime(firstId, 2, Note("2 s later")));
    throw Failure("nobody home");
  });
  EXPECT_THAT(RunSeconds(9), ElementsAre("2 s later"));
  EXPECT_THAT(TakeFailures(), ElementsAre("GlobalTimer: nobody home"));
}

TEST_F(GlobalTimerTest, CountsTheTimeInWhichTheDeviceSleeps) {
  RunSeconds(1);
  timer.AddTimerEventInTime(firstId, 3600, Note("after an hour"));
  EXPECT_THAT(RunSeconds(2), ElementsAre());
  // One jump without frames: the event is set for second 3601, and the next frame runs at 4003.
  clock.AdvanceNs(4000 * second);
  EXPECT_THAT(RunSeconds(2), ElementsAre("after an hour"));
}

TEST_F(GlobalTimerTest, RefusesEventsOfThePastAndWithoutATimer) {
  ErrorLog errors;
  // Read while the timer exists, since Now() asks it.
  const int64_t now = Now();
  EXPECT_FALSE(timer.AddTimerEvent(firstId, now - 1, Note("in the past")));
  timer.DestroyTimer();
  // This time lies in the future, so only the missing timer can be the reason for the refusal.
  EXPECT_FALSE(timer.AddTimerEvent(firstId, now + 1, Note("without a timer")));
  EXPECT_THAT(errors.Take(), ElementsAre(testing::HasSubstr("[GlobalTimer] target TimeStamp:"), "add return"));
}

}  // namespace
