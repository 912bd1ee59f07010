#include <gmock/gmock.h>

#include "core/framework/coroutine.h"
#include "platform/failure.h"
#include "support/config.h"
#include "support/engine.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::string doneSteps;  // a letter for each step that has run
std::string TakeDoneSteps() { return std::exchange(doneSteps, ""); }

Steps LogSteps(char first, char last, uint32_t frames) {  // waits for these frames between both letters
  doneSteps += first;
  co_yield Coroutine::WaitForNumberOfFrames(frames);
  doneSteps += last;
}

Steps Nested() {
  co_yield LogSteps('a', 'b', 0);
  co_yield LogSteps('c', 'd', 3);
  co_yield Coroutine::StartCoroutine(LogSteps('e', 'f', 1));
  co_yield Seconds(5);  // a wait of the engine: only components wait for it, and not Coroutine::Run()
  doneSteps += 'g';
}

struct RoutineTest : EngineTest {
  struct Body : Component {};
  Component* const behaviour = &Node::Create("behaviour").Add<Body>();
  RoutineTest() {
    doneSteps.clear();
    RunFrame();  // in its first frame, the engine only learns the time of this test's clock
  }
  std::string RunFrame(double seconds = 1) {  // returns the steps that ran in it
    EngineTest::RunFrame(seconds);
    return TakeDoneSteps();
  }
};

}  // namespace

TEST_F(RoutineTest, RunsYieldedStepsBeforeItGoesOn) {
  const auto routine = Coroutine::StartCoroutine(Nested());
  std::vector<std::string> passes;
  while (!routine->IsFinished) {
    routine->Run();
    passes.push_back(TakeDoneSteps());
  }
  EXPECT_THAT(passes, ElementsAre("abc", "", "", "de", "fg")) << "3 passes from c to d, and 1 from e to f";
}

TEST_F(RoutineTest, EndsAtOnceWithoutSteps) {
  EXPECT_FALSE(Coroutine::StartCoroutine(nullptr));
  Coroutine empty(nullptr);
  empty.Run();
  EXPECT_TRUE(empty.IsFinished);
}

// A coroutine goes on to its next pause with each Run(). RunUntilIsFinished() calls that again and again, and each call
// counts as a frame as long as the last one. So a wait of 3 s takes three calls here, and never ends in a pause.
TEST_F(RoutineTest, RunsToTheEndInOneCallUnlessTheGameIsPausedOrItIsSuspended) {
  Coroutine::StartCoroutine(LogSteps('a', 'b', 5))->RunUntilIsFinished();
  EXPECT_EQ(TakeDoneSteps(), "ab");

  const auto inner = Coroutine::StartCoroutine(Coroutine::WaitForSeconds(3));
  const auto outer = Coroutine::StartCoroutine([](Ref<Coroutine> other) -> Steps {
    co_yield other;
    doneSteps += 'c';
  }(inner));
  Time::scale = 0;  // a pause of the game
  RunFrame();
  ErrorLog log;
  outer->RunUntilIsFinished();
  EXPECT_THAT(log.Take(), ElementsAre("Coroutine.RunUntilIsFinished: no time passes"));
  outer->IsSuspended = true;
  outer->RunUntilIsFinished();
  EXPECT_THAT(log.Take(), IsEmpty()) << "it didn't even try";
  outer->IsSuspended = false;
  Time::scale = 1;
  RunFrame();
  EXPECT_EQ(TakeDoneSteps(), "");
  outer->RunUntilIsFinished();
  EXPECT_EQ(TakeDoneSteps(), "c");
}

TEST_F(RoutineTest, ThrowsTheFailureOfAStep) {
  const auto routine = Coroutine::StartCoroutine([]() -> Steps {
    co_yield nullptr;
    throw Failure("broken");
  }());
  routine->Run();
  EXPECT_THROW(routine->Run(), Failure);
  EXPECT_TRUE(routine->LastException);
}

// A MarlCoroutine belongs to a component, which advances it in each frame.
TEST_F(RoutineTest, GoesOnOnceAFrameUntilItsComponentEnds) {
  const auto routine = MarlCoroutine::StartCoroutine(*behaviour, Nested());
  EXPECT_EQ(TakeDoneSteps(), "abc");
  EXPECT_EQ(RunFrame() + RunFrame(), "");
  EXPECT_EQ(RunFrame(), "de");
  EXPECT_EQ(RunFrame(), "f");
  EXPECT_EQ(RunFrame(4.5), "");
  EXPECT_EQ(RunFrame(0.5), "g") << "after Seconds(5)";
  EXPECT_TRUE(routine->IsFinished && !routine->Coroutine->IsRunning());

  const auto ended = MarlCoroutine::StartCoroutine(*behaviour, LogSteps('a', 'b', 1));
  behaviour->Destroy();
  EXPECT_EQ(RunFrame(), "a") << "the component has ended, so b doesn't come";
}

TEST_F(RoutineTest, CallsBackAfterFramesOrSeconds) {
  const auto log = [](char letter) { return [letter] { doneSteps += letter; }; };
  MarlCoroutine::ProcessNextFrame(behaviour, log('0'), /*frames=*/0);  // despite its name, this one calls at once
  MarlCoroutine::ProcessNextFrame(behaviour, log('2'), /*frames=*/2);
  MarlCoroutine::ProcessDelay(behaviour, 2.5, log('d'));
  EXPECT_EQ(TakeDoneSteps(), "0");
  EXPECT_EQ(RunFrame(), "");
  EXPECT_EQ(RunFrame(), "2");
  EXPECT_EQ(RunFrame(), "d") << "after 3 s, the first frame behind 2.5 s";
  const Weak<Component> destroyed(behaviour);
  behaviour->Destroy();
  MarlCoroutine::ProcessNextFrame(destroyed, log('x'), 0);
  EXPECT_EQ(TakeDoneSteps(), "");
}

TEST_F(RoutineTest, CallsAFunctionInEachFrameUntilItReturnsTrue) {
  int calls = 0;
  MarlCoroutine::ProcessUntil(behaviour, [&] { return ++calls == 3; });
  EXPECT_EQ(calls, 1);
  for (const int expectedCalls : {2, 3, 3}) {
    RunFrame();
    EXPECT_EQ(calls, expectedCalls);
  }
}
