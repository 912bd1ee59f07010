#include <gmock/gmock.h>

#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "core/lockstep/memory.h"
#include "core/lockstep/routines.h"
#include "core/lockstep/time.h"
#include "core/lockstep/utilities.h"
#include "platform/clock.h"
#include "platform/failure.h"
#include "support/failures.h"

using testing::ElementsAre;

namespace {

std::string done;
std::string Done() { return std::exchange(done, ""); }

struct LockstepTest : testing::Test {
  ManualClock clock{0};
  LockstepTest() {
    Clock::Set(&clock);
    LTime::DoStart();
    LTime::DoUpdate();
    done.clear();
  }
  ~LockstepTest() override { Clock::Set(nullptr); }
  void Pass(double seconds) {
    clock.Advance(int64_t(seconds * 1e9));
    LTime::DoUpdate();
    CoroutineHelper::DoUpdate();
  }
};

Routine Walk() {
  done += "start ";
  co_await WaitForSeconds(1);
  done += "second ";
  co_await NextFrame();
  done += "pass ";
}

struct Ear : Object {
  void Hear(int64_t tick) {
    done += std::to_string(tick) + " ";
    if (tick == 1) throw Failure("deaf");
  }
};

}  // namespace

TEST_F(LockstepTest, RoutinesWaitOnItsOwnTime) {
  CoroutineHelper::StartCoroutine(Walk());
  EXPECT_EQ(Done(), "start ");
  Pass(1);
  EXPECT_EQ(Done(), "") << "a wait is over when more than its time has passed";
  Pass(0.01);
  EXPECT_EQ(Done(), "second ");
  Pass(0);
  EXPECT_EQ(Done(), "pass ");

  CoroutineRunner runner;
  runner.StartCoroutine([](CoroutineRunner& runner) -> Routine {
    co_await NextFrame();
    runner.StartCoroutine(Walk());
    throw Failure("fell");
  }(runner));
  runner.Update();
  runner.Update();
  EXPECT_EQ(Done(), "start ");
  EXPECT_THAT(TakeFailures(), ElementsAre("lock-step routine: fell"));
}

TEST_F(LockstepTest, TimersTickAndWaitForConditions) {
  Ear ear;
  const Handler<int64_t> hears{&ear, &Ear::Hear};
  LTimer::OnTickPerSeconds.Add(hears);
  LTimer::DoStart();
  Pass(1.1);
  Pass(1.1);
  EXPECT_EQ(Done(), "1 2 ");
  EXPECT_EQ(TakeFailures().size(), 1);
  LTimer::OnTickPerSeconds.Remove(hears);

  const auto tell = [](bool inTime) { done += inTime ? "in time " : "too late "; };
  int asked = 0;
  LTimer::WaitUntil([&] { return ++asked > 0; }, tell, 0);
  EXPECT_EQ(asked, 0);
  LTimer::WaitUntil([] { return true; }, tell, 1);
  EXPECT_EQ(Done(), "too late in time ");
  LTimer::WaitWhile([&] { return ++asked < 4; }, tell, 1);
  LTimer::WaitUntil([] { return false; }, tell, 1);
  for (int i = 0; i < 3; ++i) Pass(0.3);
  EXPECT_EQ(Done(), "in time ");
  Pass(0.3);
  EXPECT_EQ(Done(), "too late ");

  LTimer::ExecuteOnMainThread([] { throw Failure("lost"); });
  LTimer::ExecuteOnMainThread([] { LTimer::ExecuteOnMainThread([] { done += "next "; }), done += "this "; });
  LTimer::DoUpdate();
  EXPECT_EQ(Done(), "this ");
  LTimer::DoUpdate();
  EXPECT_EQ(Done(), "next ");
  EXPECT_EQ(TakeFailures().size(), 1);

  WaitForSecondsRealtime wait(2);
  EXPECT_TRUE(wait.keepWaiting());
  clock.Advance(2'000'000'000);
  EXPECT_FALSE(wait.keepWaiting());
  EXPECT_TRUE(wait.keepWaiting());
}

TEST(LockstepMemory, BlocksAreFreedOnceAndComeBackZeroed) {
  void* const block = NativeHelper::AllocAndZero(7);
  static_cast<char*>(block)[6] = 5;
  auto* const larger = static_cast<char*>(NativeHelper::Resize(block, 7, 16));
  EXPECT_EQ(larger[6] * 10 + larger[15], 50);
  EXPECT_EQ(NativeHelper::MemSize(), 16);
  NativeHelper::Free(larger);
  EXPECT_THROW(NativeHelper::Free(larger), Failure);

  NativePool& pool = NativeFactory::GetPool(16, true);
  EXPECT_EQ(&pool, &NativeFactory::GetPool(16, false));
  EXPECT_FALSE(pool.Get());
  auto* const first = static_cast<char*>(pool.ForceGet());
  pool.ForceGet();
  first[3] = 1;
  pool.Return(first);
  EXPECT_EQ(NativeFactory::MemSize(), 16);
  EXPECT_EQ(pool.Get(), first);
  EXPECT_EQ(first[3], 0);
  NativeFactory::Clear();
  EXPECT_EQ(NativeHelper::MemSize(), 0);
}

TEST(PathUtil, WalksFilesByTheirEndings) {
  const auto folder = std::filesystem::temp_directory_path() / ("path_util_test" + std::to_string(getpid()));
  std::filesystem::create_directories(folder / "deep");
  for (const char* name : {"a.PNG", "b.txt", "deep/c.png"}) std::ofstream(folder / name) << "x";
  std::vector<std::string> found;
  const auto add = [&](const std::string& path) { found.push_back(std::filesystem::path(path).filename()); };
  PathUtil::Walk(folder, "*.png", add);
  EXPECT_THAT(found, ElementsAre("a.PNG"));
  PathUtil::Walk(folder, "*.png|*.txt", add, true);
  EXPECT_THAT(found, ElementsAre("a.PNG", "a.PNG", "b.txt", "c.png"));
  found.clear();
  PathUtil::Walk("a/b.PNG", "*.png|*.PNG", add);
  EXPECT_EQ(found.size(), 2);
  std::filesystem::remove_all(folder);
}
