#include "battle/ai/engine/behavior.h"

#include <gmock/gmock.h>

#include <climits>

#include "battle/world/random_mgr.h"
#include "platform/failure.h"
#include "support/config.h"
#include "support/failures.h"

using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using enum EAIBehaviorState;

namespace {

constexpr FP frame = 0.066_fp;

struct BehaviorTest : testing::Test {
  ~BehaviorTest() override { worldDeletionList.DeleteAll(); }
  RandomMgr random;
  std::vector<std::string> calls;
  std::vector<std::string> TakeCalls() { return std::exchange(calls, {}); }

  // A leaf whose results come from its script, one letter for each tick: "r" runs, "s" succeeds, "f" fails. The last
  // letter is repeated.
  struct ScriptedLeaf : AIBehavior_base {
    ScriptedLeaf(BehaviorTest& test, std::string name, std::string script) : test(test), name(name), script(script) {}
    void Initialize() override { test.calls.push_back(name + " starts"); }
    void Terminate() override {
      test.calls.push_back(name + " ends");
      if (atEnd) atEnd();
    }
    EAIBehaviorState FrameTick(FP) override {
      if (inTick) inTick();
      const char answer = script[std::min(tick++, script.size() - 1)];
      return answer == 'r' ? RUNNING : answer == 's' ? SUCCESS : FAIL;
    }
    BehaviorTest& test;
    const std::string name, script;
    std::size_t tick = 0;
    std::function<void()> inTick, atEnd;
  };
  Ref<ScriptedLeaf> MakeLeaf(std::string name, std::string script) { return Make<ScriptedLeaf>(*this, name, script); }

  // Ticks a node, and returns a letter for each tick: r, s and f as above, and a for an abort.
  static std::string Run(const BehaviorNode& node, int frames) {
    std::string states;
    for (int i = 0; i < frames; ++i) states += " rsfa"[int(node->Tick(frame))];
    return states;
  }
};

TEST_F(BehaviorTest, InitializesAndTerminatesANodeOnceInEachRun) {
  const auto leaf = MakeLeaf("a", "rsf");
  EXPECT_EQ(leaf->State(), INVALID);
  EXPECT_EQ(Run(leaf, 3), "rsf");
  EXPECT_THAT(TakeCalls(), ElementsAre("a starts", "a ends", "a starts", "a ends"));
}

TEST_F(BehaviorTest, ASequenceTakesAFrameForEachChildAndASelectorDoesNot) {
  EXPECT_EQ(Run(Sequence({MakeLeaf("a", "s"), MakeLeaf("b", "s"), MakeLeaf("c", "s")}), 3), "rrs");
  EXPECT_EQ(Run(Sequence({MakeLeaf("a", "s"), MakeLeaf("b", "f"), MakeLeaf("c", "s")}), 4), "rfrf");
  EXPECT_EQ(Run(Sequence({}), 1), "s");
  EXPECT_EQ(Run(Selector({MakeLeaf("a", "f"), MakeLeaf("b", "f"), MakeLeaf("c", "rs")}), 2), "rs");
  EXPECT_EQ(Run(Selector({}), 1), "f");
  EXPECT_EQ(Run(CondiSequence{{{}, [] { return true; }}, {MakeLeaf("a", "s")}}, 3), "rrs");
  TakeCalls();
  EXPECT_EQ(Run(CondiSequence{{{}, [] { return false; }}, {MakeLeaf("a", "s")}}, 2), "rf");
  EXPECT_THAT(TakeCalls(), ElementsAre());
  EXPECT_EQ(Run(Repeat(3, MakeLeaf("a", "ssfs")), 6), "rrfrrs");
}

TEST_F(BehaviorTest, AnActiveSelectorAbortsAChildWhenItChoosesAnother) {
  const auto first = MakeLeaf("first", "fr"), third = MakeLeaf("third", "r");
  const auto node = Make<AIBehavior_activeSelector>(BehaviorNodes{first, MakeLeaf("second", "f"), third});
  EXPECT_EQ(Run(node, 2), "rr");
  EXPECT_EQ(third->State(), ABORT);
  EXPECT_THAT(TakeCalls(), ElementsAre("first starts", "first ends", "second starts", "second ends", "third starts",
                                       "first starts", "third ends"));
}

TEST_F(BehaviorTest, AParallelCountsTheResultsOfItsChildrenOverARun) {
  using enum EAIBehaviorParallelType;
  const auto a = MakeLeaf("a", "s"), b = MakeLeaf("b", "rrs");
  EXPECT_EQ(Run(Make<AIBehavior_parallel>(ALL, ONE, BehaviorNodes{a, b}), 3), "rrs");
  EXPECT_EQ(a->tick, 1u);
  EXPECT_EQ(a->State(), ABORT);  // ready for the next run
  EXPECT_EQ(Run(Make<AIBehavior_parallel>(ONE, ALL, BehaviorNodes{MakeLeaf("a", "f"), MakeLeaf("b", "f")}), 1), "f");
  EXPECT_EQ(Run(Make<AIBehavior_parallel>(ONE, ALL), 1), "f");
  EXPECT_EQ(Run(Make<AIBehavior_parallel>(ONE, ONE), 2), "rr");
  EXPECT_EQ(Run(Race({PauseMs(66), MakeLeaf("b", "r")}), 2), "rs");  // 66 ms are a little more than a frame
}

TEST_F(BehaviorTest, AMonitorPausesItsBehavioursWhileAConditionFails) {
  using enum EAIBehaviorParallelType;
  const auto node = Make<AIBehavior_monitor>(ALL, ALL, ONE);
  node->AddCondi(MakeLeaf("guard", "sfs"));
  node->AddChild(MakeLeaf("work", "rs"));
  EXPECT_EQ(Run(node, 3), "rrs");
  EXPECT_EQ(std::ranges::count(TakeCalls(), "work starts"), 1);
}

TEST_F(BehaviorTest, DrawsTimesWhenATreeIsBuiltAndChildrenWhenANodeStarts) {
  random.SetSeed(17);
  const auto wait = Make<AIBehavior_wait>(1000, 3000);
  EXPECT_EQ(wait->TimeWait, FP(1) + FP(2) * (FP(251) / 1000));
  const uint64_t seed = random.Seed();
  EXPECT_EQ(Make<AIBehavior_wait>(1000, 0)->TimeWait, 1);
  EXPECT_EQ(Run(RandomOf({{5, MakeLeaf("only", "s")}}), 1), "s");
  EXPECT_EQ(random.Seed(), seed);
  EXPECT_EQ(Run(PauseMs(1000), 32), std::string(15, 'r') + 's' + std::string(15, 'r') + 's');

  const auto node = RandomOf({{20, MakeLeaf("a", "s")}, {40, MakeLeaf("b", "s")}});
  TakeCalls();
  for (int i = 0; i < 50; ++i) {
    CustomTSRandom same(0);
    same.randSeed = random.Seed();
    Run(node, 1);
    EXPECT_EQ(TakeCalls()[0], same.Next() % 60 < 20 ? "a starts" : "b starts");
  }
  ErrorLog log;
  EXPECT_EQ(Run(RandomOf({{0, MakeLeaf("a", "f")}, {0, MakeLeaf("b", "f")}}), 3), "sss");
  EXPECT_EQ(log.Take().size(), 1u);
  WeightRandomCount once(1);
  once.Add(1, 10), once.Add(2, 10), once.Add(3, 0);
  for (int i = 0, last = 0; i < 20; ++i) {
    const int id = once.GetRandom();
    EXPECT_NE(std::exchange(last, id), id);
  }
  WeightRandomCount alone(1);  // no other can be drawn
  alone.Add(1, 10), alone.Add(2, 0);
  EXPECT_EQ(alone.GetRandom() + alone.GetRandom(), 2);
}

TEST_F(BehaviorTest, AnAbortEndsOnlyTheChildrenThatRun) {
  const auto done = MakeLeaf("done", "s"), running = MakeLeaf("running", "r"), waiting = MakeLeaf("waiting", "s");
  const auto node = Sequence({done, running, waiting});
  Run(node, 2);
  TakeCalls();
  node->Abort();
  EXPECT_THAT(TakeCalls(), ElementsAre("running ends"));
  EXPECT_EQ(done->State(), SUCCESS);
  EXPECT_EQ(waiting->State(), INVALID);
  Run(node, 1);
  EXPECT_THAT(TakeCalls(), ElementsAre("done starts", "done ends"));
}

TEST_F(BehaviorTest, ANodeAbortsItsRunningChildWhenItEnds) {
  struct Impatient : AIBehavior_decorator {
    using AIBehavior_decorator::AIBehavior_decorator;
    EAIBehaviorState FrameTick(FP deltaTime) override {
      Child->Tick(deltaTime);
      return SUCCESS;
    }
  };
  EXPECT_EQ(Run(Make<Impatient>(MakeLeaf("a", "r")), 1), "s");
  EXPECT_THAT(TakeCalls(), ElementsAre("a starts", "a ends"));
}

// A node may stun its own entity, and that aborts the whole tree in the middle of its tick.
TEST_F(BehaviorTest, StartsNothingMoreWhenANodeAbortsItsOwnTree) {
  const auto suicidal = MakeLeaf("a", "r"), next = MakeLeaf("next", "s");
  const auto node = Selector({Sequence({suicidal}), next});
  suicidal->inTick = suicidal->atEnd = [&] { node->Abort(); };
  EXPECT_EQ(Run(node, 1), "a");
  EXPECT_EQ(suicidal->State(), ABORT);
  EXPECT_THAT(TakeCalls(), ElementsAre("a starts", "a ends"));
  suicidal->inTick = {};
  EXPECT_EQ(Run(node, 1), "r");
  EXPECT_THAT(TakeCalls(), ElementsAre("a starts"));

  for (const auto make : {&Selector, &Race}) {  // although the node fails, the next one doesn't start
    for (const bool atEnd : {false, true}) {
      const auto failing = MakeLeaf("a", "f");
      const auto both = make({failing, next});
      (atEnd ? failing->atEnd : failing->inTick) = [&] { both->Abort(); };
      TakeCalls();
      EXPECT_EQ(Run(both, 1), "a");
      EXPECT_THAT(TakeCalls(), ElementsAre("a starts", "a ends"));
    }
  }
}

TEST_F(BehaviorTest, EndsTheOtherNodesWhenTheEndOfOneThrows) {
  const auto failing = MakeLeaf("failing", "r"), other = MakeLeaf("other", "r");
  failing->atEnd = [] { throw Failure("broken end"); };
  const auto node = Race({failing, other});
  Run(node, 1);
  TakeCalls();
  node->Abort();
  EXPECT_EQ(failing->State(), ABORT);
  EXPECT_EQ(node->State(), ABORT);
  EXPECT_THAT(TakeCalls(), Contains("other ends"));
  EXPECT_THAT(TakeFailures(), Each(HasSubstr("broken end")));
  EXPECT_EQ(Run(node, 1), "r");
  EXPECT_THAT(TakeCalls(), ElementsAre("failing starts", "other starts"));
}

TEST_F(BehaviorTest, ACallbackFailsWhenItsActionThrowsOrReturnsFalse) {
  EXPECT_EQ(Run(Selector({Callback([] { throw Failure("broken {0}"); }), Callback({})}), 1), "s");
  EXPECT_EQ(Run(Selector({Callback([] { return false; }), Callback([] { return true; })}), 1), "s");
}

TEST_F(BehaviorTest, RunsTheBehaviourWhoseCooldownIsOver) {
  const auto queue = Make<AIBehavior_cdQueue>();
  queue->AddChild(MakeLeaf("later", "s"), 0.2_fp, 2, ECDType::BEGIN_CD, "later");
  queue->AddChild(MakeLeaf("first", "s"), 0.2_fp, 1, ECDType::END_CD, "first");
  EXPECT_EQ(Run(queue, 7), "ssrrssr");
  std::erase_if(calls, [](const std::string& call) { return call.ends_with("ends"); });
  EXPECT_THAT(TakeCalls(), ElementsAre("first starts", "later starts", "first starts", "later starts"));
  EXPECT_EQ(queue->GetCD("later")->Priority, 2);
  EXPECT_EQ(queue->GetCD("none"), nullptr);
}

}  // namespace
