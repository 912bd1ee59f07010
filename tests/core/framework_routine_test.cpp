#include <gmock/gmock.h>

#include "core/framework/coroutine.h"
#include "platform/failure.h"
#include "support/config.h"
#include "support/engine.h"

using testing::ElementsAre;

namespace {

std::string doneSteps;  // a letter for each step that has run

Steps LogSteps(char first, char last, uint32_t frames) {  // between both letters
  doneSteps += first;
  co_yield Coroutine::WaitForNumberOfFrames(frames);
  doneSteps += last;
}

Steps Nested() {
  co_yield LogSteps('a', 'b', 0);
  co_yield LogSteps('c', 'd', 3);
  co_yield Coroutine::StartCoroutine(LogSteps('e', 'f', 1));
  co_yield Seconds(5);  // Coroutine::Run() doesn't wait for it
  doneSteps += 'g';
}

struct RoutineTest : EngineTest {
  struct Body : Component {};
  Component* const behaviour = &Node::Create("behaviour").Add<Body>();
  RoutineTest() {
    doneSteps.clear();
    RunFrame();
  }
  std::string RunFrame(double seconds = 1) {  // returns what ran in it
    EngineTest::RunFrame(seconds);
    return std::exchange(doneSteps, "");
  }
};

}  // namespace

TEST_F(RoutineTest, RunsYieldedStepsBeforeItGoesOn) {
  const auto routine = Coroutine::StartCoroutine(Nested());
  std::vector<std::string> passes;
  while (!routine->IsFinished) {
    routine->Run();
    passes.push_back(std::exchange(doneSteps, ""));
  }
  EXPECT_THAT(passes, ElementsAre("abc", "", "", "de", "fg")) << "3 passes from c to d, and 1 from e to f";
  EXPECT_FALSE(Coroutine::StartCoroutine(nullptr));
  Coroutine empty(nullptr);
  empty.Run();
  EXPECT_TRUE(empty.IsFinished);
}

TEST_F(RoutineTest, RunsToTheEndInOneCallUnlessTheGameIsPaused) {
  const auto frames = Coroutine::StartCoroutine(LogSteps('a', 'b', 5));
  frames->RunUntilIsFinished();
  EXPECT_TRUE(frames->IsFinished);

  const auto inner = Coroutine::StartCoroutine(Coroutine::WaitForSeconds(3));
  const auto outer = Coroutine::StartCoroutine([](Ref<Coroutine> other) -> Steps { co_yield other; }(inner));
  Time::scale = 0;
  RunFrame();
  ErrorLog log;
  outer->RunUntilIsFinished();
  EXPECT_FALSE(outer->IsFinished);
  EXPECT_THAT(log.Take(), ElementsAre("Coroutine.RunUntilIsFinished: no time passes"));
  Time::scale = 1;
  outer->IsSuspended = true;
  outer->RunUntilIsFinished();  // returns at once
  outer->IsSuspended = false;
  RunFrame();
  outer->RunUntilIsFinished();
  EXPECT_TRUE(outer->IsFinished);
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

TEST_F(RoutineTest, GoesOnOnceAFrameUntilItsComponentEnds) {
  const auto routine = MarlCoroutine::StartCoroutine(*behaviour, Nested());
  EXPECT_EQ(doneSteps, "abc");
  doneSteps.clear();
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

TEST_F(RoutineTest, CallsBackAfterFramesOrSecondsOrOnACondition) {
  const auto log = [](char letter) { return [letter] { doneSteps += letter; }; };
  MarlCoroutine::ProcessNextFrame(behaviour, log('0'), 0);
  MarlCoroutine::ProcessNextFrame(behaviour, log('2'), 2);
  MarlCoroutine::ProcessDelay(behaviour, 2.5, log('d'));
  MarlCoroutine::ProcessUntil(behaviour, [] {
    doneSteps += '?';
    return doneSteps.size() > 1;
  });
  EXPECT_EQ(doneSteps, "0?");
  doneSteps.clear();
  EXPECT_EQ(RunFrame(), "");
  EXPECT_EQ(RunFrame(), "2");
  EXPECT_EQ(RunFrame(), "d");
  const Weak<Component> destroyed(behaviour);
  behaviour->Destroy();
  MarlCoroutine::ProcessNextFrame(destroyed, log('x'), 0);
  EXPECT_EQ(doneSteps, "");
}
