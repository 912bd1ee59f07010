// The nodes of behaviour trees. Some of them are used by no monster of the game (unused_nodes.h).
#include "battle/ai/engine/behavior.h"

#include <gmock/gmock.h>

#include <climits>

#include "battle/ai/engine/unused_nodes.h"
#include "battle/world/random_mgr.h"
#include "battle/world/weight_random.h"
#include "platform/failure.h"
#include "support/config.h"
#include "support/failures.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;
using enum EAIBehaviorState;

namespace {

constexpr FP frame = 0.066_fp;  // s

struct BehaviorTest : testing::Test {
  ~BehaviorTest() override { worldDeletionList.DeleteAll(); }
  RandomMgr random;                // the nodes find it by RandomMgr::Get()
  std::vector<std::string> calls;  // starts and ends of the leaves, such as "a starts"
  std::vector<std::string> TakeCalls() { return std::exchange(calls, {}); }

  // A leaf whose results come from its script, one letter for each tick: "r" runs, "s" succeeds, "f" fails. After the
  // end of the script, its last letter is repeated.
  struct ScriptedLeaf : AIBehavior_base {
    ScriptedLeaf(BehaviorTest& test, std::string name, std::string script) : test(test), name(name), script(script) {}
    void Initialize() override { test.calls.push_back(name + " starts"); }
    void Terminate() override {
      test.calls.push_back(name + " ends");
      if (atEnd) atEnd();
    }
    EAIBehaviorState FrameTick(FP) override {
      if (inTick) inTick();
      const char result = script[std::min(tick++, script.size() - 1)];
      return result == 'r' ? RUNNING : result == 's' ? SUCCESS : FAIL;
    }
    BehaviorTest& test;
    const std::string name, script;
    std::size_t tick = 0;
    std::function<void()> inTick, atEnd;
  };
  Ref<ScriptedLeaf> MakeLeaf(std::string name, std::string script) { return Make<ScriptedLeaf>(*this, name, script); }

  // Ticks a node, and returns a letter for each tick: r, s and f as above, and a for an abort.
  static std::string Run(const BehaviorNode& node, int frames) {
    constexpr char letters[] = " rsfa";  // in the order of EAIBehaviorState
    std::string states;
    for (int i = 0; i < frames; ++i) states += letters[int(node->Tick(frame))];
    return states;
  }
};

TEST_F(BehaviorTest, InitializesAndTerminatesANodeOnceInEachRun) {
  const auto leaf = MakeLeaf("a", "rsf");
  EXPECT_EQ(leaf->State(), INVALID);
  EXPECT_EQ(Run(leaf, 3), "rsf");
  EXPECT_THAT(TakeCalls(), ElementsAre("a starts", "a ends", "a starts", "a ends"));
}

// Fights depend on this difference, so it has to stay.
TEST_F(BehaviorTest, ASequenceTakesAFrameForEachChildAndASelectorDoesNot) {
  EXPECT_EQ(Run(Sequence({MakeLeaf("a", "s"), MakeLeaf("b", "s"), MakeLeaf("c", "s")}), 3), "rrs");
  // The sequence fails with its second child. The next tick begins at the first child again.
  EXPECT_EQ(Run(Sequence({MakeLeaf("a", "s"), MakeLeaf("b", "f"), MakeLeaf("c", "s")}), 4), "rfrf");
  EXPECT_EQ(Run(Sequence({}), 1), "s");
  // In the first frame, two children fail and the third one already runs.
  EXPECT_EQ(Run(Selector({MakeLeaf("a", "f"), MakeLeaf("b", "f"), MakeLeaf("c", "rs")}), 2), "rs");
  EXPECT_EQ(Run(Selector({}), 1), "f");
}

TEST_F(BehaviorTest, ASequenceWithConditionsTestsOneInEachFrameBeforeItsChildren) {
  constexpr std::nullptr_t holdsAlways = nullptr;
  EXPECT_EQ(Run(ConditionalSequence{{holdsAlways, [] { return true; }}, {MakeLeaf("a", "s")}}, 3), "rrs");
  TakeCalls();
  EXPECT_EQ(Run(ConditionalSequence{{holdsAlways, [] { return false; }}, {MakeLeaf("a", "s")}}, 2), "rf");
  EXPECT_THAT(TakeCalls(), ElementsAre());  // the child hasn't started
}

TEST_F(BehaviorTest, ARepetitionCountsItsSuccessesFromTheStartAfterAFailure) {
  EXPECT_EQ(Run(Repeat(3, MakeLeaf("a", "ssfs")), 6), "rrfrrs");
}

TEST_F(BehaviorTest, AnActiveSelectorAbortsAChildWhenItChoosesAnother) {
  // The third child runs in the first frame. In the second frame, the first child runs, too.
  const auto first = MakeLeaf("first", "fr"), third = MakeLeaf("third", "r");
  const auto node = Make<AIBehavior_activeSelector>(BehaviorNodes{first, MakeLeaf("second", "f"), third});
  EXPECT_EQ(Run(node, 2), "rr");
  EXPECT_EQ(third->State(), ABORT);
  EXPECT_THAT(TakeCalls(), ElementsAre("first starts", "first ends", "second starts", "second ends", "third starts",
                                       "first starts", "third ends"));
}

TEST_F(BehaviorTest, AParallelRunsUntilOneOrAllChildrenHaveSucceededOrFailed) {
  using enum EAIBehaviorParallelType;
  const struct {
    EAIBehaviorParallelType toSucceed, toFail;  // how many children must do so
    std::vector<const char*> scripts;           // of the children
    std::string states;
  } cases[] = {{.toSucceed = ALL, .toFail = ONE, .scripts = {"s", "rrs"}, .states = "rrs"},
               {.toSucceed = ONE, .toFail = ONE, .scripts = {"r", "rs"}, .states = "rs"},
               {.toSucceed = ALL, .toFail = ONE, .scripts = {"r", "rf"}, .states = "rf"},
               {.toSucceed = ONE, .toFail = ALL, .scripts = {"f", "rf"}, .states = "rf"},
               // Without children, it is true that all of them have failed, but not that one has.
               {.toSucceed = ONE, .toFail = ALL, .scripts = {}, .states = "f"},
               {.toSucceed = ONE, .toFail = ONE, .scripts = {}, .states = "rr"}};
  for (const auto& [toSucceed, toFail, scripts, states] : cases) {
    BehaviorNodes children;
    for (const char* const script : scripts) children.push_back(MakeLeaf("child", script));
    EXPECT_EQ(Run(Make<AIBehavior_parallel>(toSucceed, toFail, children), int(states.size())), states);
  }
}

TEST_F(BehaviorTest, AParallelTicksAChildThatHasEndedOnlyInItsNextRun) {
  const auto quick = MakeLeaf("quick", "s"), slow = MakeLeaf("slow", "rrs");
  const auto node = Together({quick, slow});
  EXPECT_EQ(Run(node, 3), "rrs");
  EXPECT_EQ(quick->tick, 1u);
  Run(node, 1);
  EXPECT_EQ(quick->tick, 2u);
}

TEST_F(BehaviorTest, ARaceWithAPauseHasATimeLimit) {
  EXPECT_EQ(Run(Race({PauseMs(100), MakeLeaf("endless", "r")}), 2), "rs");
}

TEST_F(BehaviorTest, AMonitorPausesItsBehavioursWhileAConditionFails) {
  using enum EAIBehaviorParallelType;
  // All conditions must hold. It succeeds with all behaviours, and fails with one of them.
  const auto node = Make<AIBehavior_monitor>(ALL, ALL, ONE);
  node->AddCondi(MakeLeaf("condition", "sfs"));  // fails in the second frame
  node->AddChild(MakeLeaf("behaviour", "rs"));
  EXPECT_EQ(Run(node, 3), "rrs");
  EXPECT_EQ(std::ranges::count(TakeCalls(), "behaviour starts"), 1);  // the third frame went on with it
}

TEST_F(BehaviorTest, AWaitDrawsItsTimeOnlyWhenTheTreeIsBuilt) {
  random.SetSeed(17);
  const auto wait = Make<AIBehavior_wait>(1000, 3000);
  EXPECT_EQ(wait->TimeWait, FP(1) + FP(2) * (FP(251) / 1000));  // with this seed, the first draw is 251 of 1000
  const uint64_t seed = random.Seed();
  const std::string aRun = std::string(22, 'r') + 's';  // 1.502 s are 22.8 frames
  EXPECT_EQ(Run(wait, 46), aRun + aRun);
  EXPECT_EQ(Make<AIBehavior_wait>(1000, 0)->TimeWait, 1);  // without a maximum, there is nothing to draw
  EXPECT_EQ(random.Seed(), seed);                          // nothing was drawn since
}

// All devices of a team have to draw the same child. So this compares each draw, and not only how often a child comes.
TEST_F(BehaviorTest, DrawsAChildByWeightAtEachStart) {
  random.SetSeed(17);
  constexpr int weightOfA = 20, weightOfB = 40;
  const auto node = RandomOf({{weightOfA, MakeLeaf("a", "s")}, {weightOfB, MakeLeaf("b", "s")}});
  for (int i = 0; i < 50; ++i) {
    CustomTSRandom same(0);
    same.randSeed = random.Seed();
    Run(node, 1);
    EXPECT_EQ(TakeCalls()[0], same.Next() % (weightOfA + weightOfB) < weightOfA ? "a starts" : "b starts");
  }
  const uint64_t seed = random.Seed();
  EXPECT_EQ(Run(RandomOf({{5, MakeLeaf("only", "s")}}), 1), "s");
  EXPECT_EQ(random.Seed(), seed);  // a single child needs no draw
}

TEST_F(BehaviorTest, ARandomNodeWithoutWeightsRunsNoChildAndLogsOneError) {
  ErrorLog log;
  EXPECT_EQ(Run(RandomOf({{0, MakeLeaf("a", "f")}, {0, MakeLeaf("b", "f")}}), 3), "sss");
  EXPECT_THAT(TakeCalls(), ElementsAre());
  EXPECT_THAT(log.Take(), SizeIs(1));  // not one for each run
}

TEST_F(BehaviorTest, ClearingAConditionalSequenceKeepsItsConditions) {
  const auto sequence = Make<AIBehavior_condiSequence>(BehaviorNodes{MakeLeaf("child", "s")});
  sequence->AddCondi(MakeLeaf("condition", "s"));
  sequence->ClearChild();
  EXPECT_EQ(Run(sequence, 1), "s");
  EXPECT_THAT(TakeCalls(), ElementsAre("condition starts", "condition ends"));
}

TEST_F(BehaviorTest, ARandomNodeRefusesToLoseItsChildren) {
  ErrorLog log;
  const auto only = MakeLeaf("only", "s");
  const auto node = Make<AIBehavior_random>();
  node->AddChild(only, 1);
  node->RemoveChild(only);
  node->ClearChild();
  EXPECT_THAT(log.Take(), SizeIs(2));
  EXPECT_EQ(Run(node, 1), "s");
  EXPECT_THAT(TakeCalls(), ElementsAre("only starts", "only ends"));
}

// WeightRandomCount is no node. It draws one of several ids, each with a weight.
TEST_F(BehaviorTest, DrawsNoIdTwiceInARowUnlessItIsTheOnlyOne) {
  random.SetSeed(17);
  constexpr int maxInARow = 1;
  WeightRandomCount two(maxInARow);
  two.Add(1, 10), two.Add(2, 10), two.Add(3, 0);  // id and weight
  for (int i = 0, last = 0; i < 20; ++i) {
    const int id = two.GetRandom();
    EXPECT_NE(std::exchange(last, id), id);
    EXPECT_NE(id, 3);
  }
  WeightRandomCount one(maxInARow);
  one.Add(1, 10), one.Add(2, 0);
  EXPECT_EQ(one.GetRandom(), 1);
  EXPECT_EQ(one.GetRandom(), 1);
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
  Run(node, 1);  // begins at the first child again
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

// A node may stun its own entity. That aborts the whole tree in the middle of its tick.
TEST_F(BehaviorTest, StartsNothingMoreWhenANodeAbortsItsOwnTree) {
  const auto aborting = MakeLeaf("a", "r"), next = MakeLeaf("next", "s");
  const auto tree = Selector({Sequence({aborting}), next});
  // It also aborts the tree at its end, and so inside of the first abort.
  aborting->inTick = aborting->atEnd = [&] { tree->Abort(); };
  EXPECT_EQ(Run(tree, 1), "a");
  EXPECT_EQ(aborting->State(), ABORT);
  EXPECT_THAT(TakeCalls(), ElementsAre("a starts", "a ends"));
  aborting->inTick = {};
  EXPECT_EQ(Run(tree, 1), "r");  // the tree can run again
  EXPECT_THAT(TakeCalls(), ElementsAre("a starts"));
}

TEST_F(BehaviorTest, StartsNoOtherChildWhenAFailingNodeAbortsItsOwnTree) {
  const auto next = MakeLeaf("next", "s");
  for (const auto make : {&Selector, &Race}) {
    for (const bool atEnd : {false, true}) {  // in its tick, or at its end
      const auto failing = MakeLeaf("a", "f");
      const auto tree = make({failing, next});
      (atEnd ? failing->atEnd : failing->inTick) = [&] { tree->Abort(); };
      TakeCalls();
      EXPECT_EQ(Run(tree, 1), "a");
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
  EXPECT_THAT(TakeFailures(), ElementsAre(HasSubstr("broken end")));
  EXPECT_EQ(Run(node, 1), "r");  // the node can run again
  EXPECT_THAT(TakeCalls(), ElementsAre("failing starts", "other starts"));
}

TEST_F(BehaviorTest, ACallbackFailsWhenItsActionThrowsOrReturnsFalse) {
  ErrorLog log;
  EXPECT_EQ(Run(Callback([] { throw Failure("broken {0}"); }), 1), "f");
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("broken {0}")));  // the log doesn't take the text for a format
  EXPECT_EQ(Run(Callback([] { return false; }), 1), "f");
  EXPECT_EQ(Run(Callback([] { return true; }), 1), "s");
  EXPECT_EQ(Run(Callback({}), 1), "s");  // without an action, nothing can fail
}

TEST_F(BehaviorTest, RunsThePreferredBehaviourWhoseCooldownIsOver) {
  const auto queue = Make<AIBehavior_cdQueue>();
  constexpr FP cooldown = 0.2_fp;                  // s. Ready again in the fourth frame after a run
  constexpr int preferred = 1, lessPreferred = 2;  // priorities
  queue->AddChild(MakeLeaf("later", "s"), cooldown, lessPreferred, ECDType::BEGIN_CD, "later");
  queue->AddChild(MakeLeaf("first", "s"), cooldown, preferred, ECDType::BEGIN_CD, "first");
  EXPECT_EQ(Run(queue, 7), "ssrrssr");
  std::erase_if(calls, [](const std::string& call) { return call.ends_with("ends"); });
  EXPECT_THAT(TakeCalls(), ElementsAre("first starts", "later starts", "first starts", "later starts"));
  EXPECT_EQ(queue->GetCD("later")->Priority, lessPreferred);
  EXPECT_EQ(queue->GetCD("none"), nullptr);
}

TEST_F(BehaviorTest, ACooldownStartsWhenItsBehaviourBeginsOrEnds) {
  for (const ECDType start : {ECDType::BEGIN_CD, ECDType::END_CD}) {
    const auto queue = Make<AIBehavior_cdQueue>();
    constexpr FP cooldown = 0.2_fp;  // s, or four frames
    constexpr int priority = 1;
    queue->AddChild(MakeLeaf("a", "rrrs"), cooldown, priority, start, "a");
    // In the fifth frame, the cooldown is only over if it began in the first.
    EXPECT_EQ(Run(queue, 5), start == ECDType::BEGIN_CD ? "rrrss" : "rrrsr");
  }
}

}  // namespace
