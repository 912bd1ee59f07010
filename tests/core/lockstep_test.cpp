/*
 * Checks the base of the lock-step battle: its time, routines and timers, and its tools for
 * records, JSON, memory and files. LockstepTest puts a clock that stands still in place of the
 * device's. Time reaches a routine in two stages: LTime::DoUpdate() takes it over from the clock,
 * and then the update of the runner resumes the routines whose wait is over. Routines and
 * callbacks leave words in doneSteps, and TakeDoneSteps() empties it, so each expectation covers
 * what happened since the last one.
 */
#include <gmock/gmock.h>

#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "battle/sync/battle_messages.h"
#include "core/lockstep/json_util.h"
#include "core/lockstep/memory.h"
#include "core/lockstep/routines.h"
#include "core/lockstep/time.h"
#include "core/lockstep/utilities.h"
#include "platform/clock.h"
#include "platform/failure.h"
#include "support/failures.h"

using testing::ElementsAre;

// Inlined, this function would have no frame of its own on the stack, and its name would be
// missing from the list.
[[gnu::noinline]] void InnerCaller(std::string& names) { names = GetStackTraceModelName(); }
[[gnu::noinline]] void OuterCaller(std::string& names) {
  InnerCaller(names);
  names += ".";  // so that the call above is no tail call, which would leave this function out of the stack
}
TEST(StackTrace, ListsTheCallersOutermostFirst) {
  std::string names;
  OuterCaller(names);
  EXPECT_THAT(names, testing::HasSubstr("->OuterCaller()->InnerCaller()"));
}

namespace {

std::string doneSteps;
std::string TakeDoneSteps() { return std::exchange(doneSteps, ""); }

struct LockstepTest : testing::Test {
  ManualClock clock{0};
  // The clock has to be replaced first, so that DoStart() already takes its time from it. The
  // destructor takes it out again, because it is a member and ends with the fixture.
  LockstepTest() {
    Clock::Set(&clock);
    LTime::DoStart();
    LTime::DoUpdate();
    doneSteps.clear();
  }
  ~LockstepTest() override { Clock::Set(nullptr); }
  void RunFrame(double seconds) {  // moves the device's clock, and with it the time of the battle
    clock.AdvanceNs(int64_t(seconds * 1e9));
    // This comes before the routines, which would otherwise see the time of the last frame.
    LTime::DoUpdate();
    CoroutineHelper::DoUpdate();
  }
};

// Runs up to its first co_await as soon as it is started, so "start " is there without an update.
Routine Walk() {
  doneSteps += "start ";
  co_await CoroutineRunner::WaitForSeconds(1);
  doneSteps += "second ";
  co_await NextFrame();
  doneSteps += "pass ";
}

struct TickListener : Object {
  void OnTick(int64_t tick) {
    doneSteps += std::to_string(tick) + " ";
    if (tick == 1) throw Failure("broken");  // the timer goes on
  }
};

}  // namespace

TEST_F(LockstepTest, RoutinesWaitForSecondsOfTheLockstepTime) {
  CoroutineHelper::StartCoroutine(Walk());
  EXPECT_EQ(TakeDoneSteps(), "start ");
  RunFrame(1);
  EXPECT_EQ(TakeDoneSteps(), "") << "a wait is over when more than its time has passed";
  clock.AdvanceNs(5'000'000'000);
  CoroutineHelper::DoUpdate();
  EXPECT_EQ(TakeDoneSteps(), "") << "the time of the battle stands still until LTime::DoUpdate()";
  RunFrame(0);
  EXPECT_EQ(TakeDoneSteps(), "second ");
  RunFrame(0);
  EXPECT_EQ(TakeDoneSteps(), "pass ");
}

TEST_F(LockstepTest, ARoutineGoesOnWhenTheOneThatStartedItFails) {
  CoroutineRunner runner;
  // The runner is a parameter and not a capture: captures live in the lambda object, which is gone
  // when the routine resumes, while parameters are kept with the routine.
  runner.StartCoroutine([](CoroutineRunner& runner) -> Routine {
    co_await NextFrame();
    runner.StartCoroutine(Walk());
    throw Failure("fell");
  }(runner));
  runner.Update();
  runner.Update();
  EXPECT_THAT(TakeFailures(), ElementsAre("lock-step routine: fell"));
  // 1.1 s is more than the second for which Walk() waits. "pass " is missing below, since it takes
  // one more update.
  clock.AdvanceNs(1'100'000'000);
  LTime::DoUpdate();
  runner.Update();
  EXPECT_EQ(TakeDoneSteps(), "start second ");
}

TEST_F(LockstepTest, TheTickerCallsBackEachSecond) {
  TickListener listener;
  const Handler<int64_t> handler{&listener, &TickListener::OnTick};
  LTimer::OnTickPerSeconds.Add(handler);
  LTimer::DoStart();  // on the runner that RunFrame() updates
  RunFrame(1.1);
  RunFrame(1.1);
  EXPECT_EQ(TakeDoneSteps(), "1 2 ");
  EXPECT_EQ(TakeFailures().size(), 1);
  // The event is static and the listener is local, so a handler left behind would be called on a
  // dead object.
  LTimer::OnTickPerSeconds.Remove(handler);
}

TEST_F(LockstepTest, WaitsForAConditionUntilItsTimeIsUp) {
  const auto log = [](bool inTime) { doneSteps += inTime ? "in time " : "too late "; };
  int checks = 0;
  LTimer::WaitUntil([&] { return ++checks > 0; }, log, /*timeOut=*/0);
  EXPECT_EQ(checks, 0) << "there was no time for it";
  // A condition that holds already is reported within the call, without an update.
  LTimer::WaitUntil([] { return true; }, log, /*timeOut=*/1);
  EXPECT_EQ(TakeDoneSteps(), "too late in time ");
  LTimer::WaitWhile([&] { return ++checks < 4; }, log, 1);  // ends at the fourth check
  LTimer::WaitUntil([] { return false; }, log, 1);
  // WaitWhile() checks once when called and once per frame, so the third frame brings the fourth
  // check, at 0.9 s. The other wait is still running then, and 1.2 s exceeds its limit of 1 s.
  for (int i = 0; i < 3; ++i) RunFrame(0.3);
  EXPECT_EQ(TakeDoneSteps(), "in time ");
  RunFrame(0.3);
  EXPECT_EQ(TakeDoneSteps(), "too late ") << "after 1.2 s";
}

TEST_F(LockstepTest, RunsTheActionsOfOtherThreadsInTheNextUpdate) {
  LTimer::ExecuteOnMainThread([] { throw Failure("lost"); });
  // The failure before it must not stop this action. What it queues while it runs waits for the
  // next update, so an action that queues itself again can't keep one update busy forever.
  LTimer::ExecuteOnMainThread([] {
    doneSteps += "this ";
    LTimer::ExecuteOnMainThread([] { doneSteps += "next "; });
  });
  LTimer::DoUpdate();
  EXPECT_EQ(TakeDoneSteps(), "this ");
  LTimer::DoUpdate();
  EXPECT_EQ(TakeDoneSteps(), "next ");
  EXPECT_EQ(TakeFailures().size(), 1);
}

// The first call of keepWaiting() begins the wait. The first call after its end begins it again.
TEST_F(LockstepTest, ARealtimeWaitCanBeUsedAgain) {
  WaitForSecondsRealtime wait(2);
  EXPECT_TRUE(wait.keepWaiting());
  // Exactly 2 s are enough here, unlike in WaitForSeconds(), and LTime::DoUpdate() isn't needed.
  clock.AdvanceNs(2'000'000'000);
  EXPECT_FALSE(wait.keepWaiting());
  EXPECT_TRUE(wait.keepWaiting());
}

TEST_F(LockstepTest, TimeGoesOnEvenlyWhenTheDevicesClockIsSet) {
  LTime::DoStart();
  clock.AdvanceNs(1'500'000'000);
  clock.SetWallClock(DateTime::Of(2030, 1, 1).ticks);
  LTime::DoUpdate();
  EXPECT_EQ(LTime::realtimeSinceStartupMS(), 1500);
  EXPECT_EQ(LTime::deltaTimeMS, 1500);
  const int64_t start1601 = DateTime::FromFileTime(0).ticks;  // DoStart() takes a time since then
  // The wall clock still stands at 0:00 on 1 January 2030, one hour after this start. Until now
  // its jump had no effect, as the elapsed time followed the steady clock.
  LTime::DoStart(DateTime::Of(2029, 12, 31, 23).ticks - start1601);
  EXPECT_EQ(LTime::realtimeSinceStartupMS(), 3'600'000) << "the battle began an hour ago";
}

TEST(LockstepUtilities, SavesAndReadsListsOfRecords) {
  const auto hash = Make<Msg_HashCode>();
  hash->StartTick = 7;
  hash->HashCodes = {-1, 2};
  Serializer writer;
  // A null record is allowed in a list. A byte before each record tells whether it is null, so it
  // comes back as null and not as an empty record.
  BackUpUtil::Write<Msg_HashCode>(writer, {hash, nullptr});
  const std::string bytes = writer.CopyData();
  EXPECT_EQ(bytes.substr(0, 4), std::string("\2\0\0\0", 4)) << "two records";
  EXPECT_EQ(bytes.substr(4, 5), std::string("\0\7\0\0\0", 5)) << "the first one isn't null, and has StartTick 7";
  Deserializer reader(bytes);
  const auto list = BackUpUtil::ReadList<Msg_HashCode>(reader);
  ASSERT_EQ(list.size(), 2);
  EXPECT_EQ(list[0]->HashCodes, hash->HashCodes);
  EXPECT_FALSE(list[1]);
  EXPECT_TRUE(reader.IsEnd());

  std::string text;
  BackUpUtil::DumpList("L", std::vector{7, 8}, text, "p");
  EXPECT_EQ(text, "pL Count:2\n[0:71:8]") << "0:7 and 1:8, the elements with their places, without a separator";
}

TEST(LockstepUtilities, TurnsRecordsIntoJsonAndBack) {
  const auto list = Make<Msg_L2C_RoomInfoUpdate>();
  const auto room = Make<RoomInfo>();
  room->Name = "中";
  room->MaxPlayerCount = 4;
  // ChangedInfo stays unset and becomes null in the text, whereas unset numbers and strings of the
  // room become 0 and "".
  list->AddInfo.emplace().push_back(room);
  list->DeleteInfo = {5};
  const std::string text = JsonUtil::ToJson(list);
  EXPECT_EQ(text, R"({"AddInfo":[{"CurPlayerCount":0,"GameType":0,"MapId":0,"MaxPlayerCount":4,"Name":"中",)"
                  R"("OwnerName":"","RoomId":0,"State":0}],"ChangedInfo":null,"DeleteInfo":[5]})");
  EXPECT_EQ(JsonUtil::ToJson(JsonUtil::ToObject<Msg_L2C_RoomInfoUpdate>(text)), text);
  EXPECT_EQ(JsonUtil::ToJson(Ref<RoomInfo>()), "null");
  EXPECT_THROW(JsonUtil::ToObject<RoomInfo>("[]"), Failure);
  EXPECT_EQ(JsonUtil::ToJson(Make<Msg_ServerFrames>()), R"({"startTick":0,"frames":[]})") << "empty, but not null";
}

// The JSON is meant for logs.
TEST(LockstepUtilities, LeavesPasswordsOutOfJson) {
  const auto account = Make<Msg_CreateAccount>();
  account->account = "abc123";
  account->password = "secret";
  EXPECT_EQ(JsonUtil::ToJson(account), R"({"account":"abc123"})");
}

TEST(LockstepMemory, KnowsItsBlocksAndRefusesToFreeOneTwice) {
  const int64_t sizeBefore = NativeHelper::MemSize();
  void* const block = NativeHelper::AllocAndZero(7);
  static_cast<char*>(block)[6] = 5;
  auto* const larger = static_cast<char*>(NativeHelper::Resize(block, 7, 16));
  EXPECT_EQ(larger[6], 5) << "the old bytes are copied";
  EXPECT_EQ(larger[15], 0) << "the new ones are 0";
  // The total grows by 16 and not by 7 + 16, so Resize() has released the old block, and its
  // pointer must not be used any more.
  EXPECT_EQ(NativeHelper::MemSize(), sizeBefore + 16);
  NativeHelper::Free(larger);
  EXPECT_THROW(NativeHelper::Free(larger), Failure);
}

TEST(LockstepMemory, APoolReusesItsBlocksZeroed) {
  const int64_t sizeBefore = NativeHelper::MemSize();
  constexpr bool freesUsedBlocks = true;  // in Clear(). Only the first call for a size decides about it
  NativePool& pool = NativeFactory::GetPool(16, freesUsedBlocks);
  EXPECT_EQ(&pool, &NativeFactory::GetPool(16, !freesUsedBlocks)) << "there is one pool for each size";
  EXPECT_FALSE(pool.Get()) << "no block is free";
  auto* const first = static_cast<char*>(pool.ForceGet());
  // This second block is never returned, so that Clear() has a block in use to free.
  pool.ForceGet();
  first[3] = 1;
  pool.Return(first);
  pool.Return(first);  // the second time has no effect
  // Counting the double return would give 32, and the pool could then hand out the same block
  // twice.
  EXPECT_EQ(NativeFactory::MemSize(), 16) << "one free block";
  EXPECT_EQ(pool.Get(), first);
  EXPECT_EQ(first[3], 0);
  NativeFactory::Clear();
  EXPECT_EQ(NativeHelper::MemSize(), sizeBefore) << "the blocks in use are freed, too";
}

TEST(PathUtil, CallsBackWithTheFilesThatHaveTheExtension) {
  // The process ID keeps runs of this program at the same time out of each other's folder.
  const auto folder = std::filesystem::temp_directory_path() / ("path_util_test" + std::to_string(getpid()));
  std::filesystem::create_directories(folder / "deep");
  for (const char* name : {"a.PNG", "b.txt", "deep/c.png"}) std::ofstream(folder / name) << "x";
  const auto walk = [](const std::string& path, std::string_view extensions, bool allDirectories = false) {
    std::vector<std::string> found;
    const auto add = [&](const std::string& file) { found.push_back(std::filesystem::path(file).filename()); };
    PathUtil::Walk(path, extensions, add, allDirectories);
    return found;
  };
  EXPECT_THAT(walk(folder, "*.png"), ElementsAre("a.PNG"));
  // The files of a folder aren't grouped by extension: b.txt comes before c.png, though *.png is
  // named first. Upper and lower case don't matter.
  EXPECT_THAT(walk(folder, "*.png|*.txt", /*allDirectories=*/true), ElementsAre("a.PNG", "b.txt", "c.png"));
  // A single file doesn't have to exist, and comes once for each extension that matches.
  EXPECT_THAT(walk("a/b.PNG", "*.png|*.PNG"), ElementsAre("b.PNG", "b.PNG"));
  std::filesystem::remove_all(folder);
}
