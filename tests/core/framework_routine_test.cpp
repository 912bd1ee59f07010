#include <gmock/gmock.h>

#include "core/framework/coroutine.h"
#include "platform/failure.h"
#include "support/config.h"
#include "support/engine.h"

using testing::ElementsAre;

namespace {

std::string done;  // a letter for each step that has run

Steps Say(char first, char last, uint32_t frames) {
  done += first;
  co_yield Coroutine::WaitForNumberOfFrames(frames);
  done += last;
}

Steps Nested() {
  co_yield Say('a', 'b', 0);
  co_yield Say('c', 'd', 3);
  co_yield Coroutine::StartCoroutine(Say('e', 'f', 1));
  co_yield Seconds(5);  // Coroutine::Run() doesn't wait for it
  done += 'g';
}

struct RoutineTest : EngineTest {
  struct Body : Component {};
  Component* const behaviour = &Node::Create("behaviour").Add<Body>();
  RoutineTest() {
    done.clear();
    Frame();
  }
  std::string Frame(double seconds = 1) {  // returns what ran in it
    EngineTest::Frame(seconds);
    return std::exchange(done, "");
  }
};

}  // namespace

TEST_F(RoutineTest, RunsYieldedStepsBeforeItGoesOn) {
  const auto routine = Coroutine::StartCoroutine(Nested());
  std::vector<std::string> passes;
  while (!routine->IsFinished) {
    routine->Run();
    passes.push_back(std::exchange(done, ""));
  }
  EXPECT_THAT(passes, ElementsAre("abc", "", "", "de", "fg"));
  EXPECT_FALSE(Coroutine::StartCoroutine(nullptr));
  Coroutine empty(nullptr);
  empty.Run();
  EXPECT_TRUE(empty.IsFinished);
}

TEST_F(RoutineTest, RunsToTheEndInOneCallUnlessTheGameIsPaused) {
  const auto frames = Coroutine::StartCoroutine(Say('a', 'b', 5));
  frames->RunUntilIsFinished();
  EXPECT_TRUE(frames->IsFinished);

  const auto inner = Coroutine::StartCoroutine(Coroutine::WaitForSeconds(3));
  const auto waits = Coroutine::StartCoroutine([](Ref<Coroutine> other) -> Steps { co_yield other; }(inner));
  Time::scale = 0;
  Frame();
  ErrorLog log;
  waits->RunUntilIsFinished();
  EXPECT_FALSE(waits->IsFinished);
  EXPECT_THAT(log.Take(), ElementsAre("Coroutine.RunUntilIsFinished: no time passes"));
  Time::scale = 1;
  waits->IsSuspended = true;
  waits->RunUntilIsFinished();
  waits->IsSuspended = false;
  Frame();
  waits->RunUntilIsFinished();
  EXPECT_TRUE(waits->IsFinished);
}

TEST_F(RoutineTest, ThrowsTheFailureOfAStep) {
  const auto fails = Coroutine::StartCoroutine([]() -> Steps {
    co_yield nullptr;
    throw Failure("broken");
  }());
  fails->Run();
  EXPECT_THROW(fails->Run(), Failure);
  EXPECT_TRUE(fails->LastException);
}

TEST_F(RoutineTest, GoesOnOnceAFrameUntilItsComponentEnds) {
  const auto routine = MarlCoroutine::StartCoroutine(*behaviour, Nested());
  EXPECT_EQ(done, "abc");
  done.clear();
  EXPECT_EQ(Frame() + Frame(), "");
  EXPECT_EQ(Frame(), "de");
  EXPECT_EQ(Frame(), "f");
  EXPECT_EQ(Frame(4.5), "");
  EXPECT_EQ(Frame(0.5), "g");
  EXPECT_TRUE(routine->IsFinished && !routine->Coroutine->IsRunning());

  const auto ended = MarlCoroutine::StartCoroutine(*behaviour, Say('a', 'b', 1));
  behaviour->Destroy();
  EXPECT_EQ(Frame(), "a");
}

TEST_F(RoutineTest, CallsBackAfterFramesOrSecondsOrOnACondition) {
  const auto say = [](char what) { return [what] { done += what; }; };
  MarlCoroutine::ProcessNextFrame(behaviour, say('0'), 0);
  MarlCoroutine::ProcessNextFrame(behaviour, say('2'), 2);
  MarlCoroutine::ProcessDelay(behaviour, 2.5, say('d'));
  MarlCoroutine::ProcessUntil(behaviour, [] {
    done += '?';
    return done.size() > 1;
  });
  EXPECT_EQ(done, "0?");
  done.clear();
  EXPECT_EQ(Frame(), "");
  EXPECT_EQ(Frame(), "2");
  EXPECT_EQ(Frame(), "d");
  const Weak<Component> gone(behaviour);
  behaviour->Destroy();
  MarlCoroutine::ProcessNextFrame(gone, say('x'), 0);
  EXPECT_EQ(done, "");
}
