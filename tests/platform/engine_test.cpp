// The loop of frames: the hooks of components, routines, delayed calls, the change of scenes, and the end.
#include "platform/engine/engine.h"

#include <gmock/gmock.h>

#include "platform/engine/input.h"
#include "platform/engine/tween.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"
#include "support/engine.h"
#include "support/failures.h"

using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;

namespace {

std::vector<std::string> calls;  // what the components below have done. Each test begins with an empty list
std::vector<std::string> TakeCalls() { return std::exchange(calls, {}); }

class FrameTest : public EngineTest {
 protected:
  FrameTest() {
    RunFrame(0);  // the time begins with the first frame
    calls.clear();
  }
  std::vector<std::string> RunAndTakeCalls(double seconds = 0) {
    RunFrame(seconds);
    return TakeCalls();
  }
};

struct Probe : Component {  // logs all its hooks
  void Log(const char* hook) { calls.push_back(GetNode().name + " " + hook); }
  void Awake() override { Log("awake"); }
  void OnEnable() override { Log("enable"); }
  void Start() override { Log("start"); }
  void Update() override { Log("update"); }
  void LateUpdate() override { Log("late"); }
  void OnDisable() override { Log("disable"); }
  void OnDestroy() override { Log("destroy"); }
  void OnApplicationQuit() override { Log("quit"); }
};

}  // namespace

// --- the hooks of components

TEST_F(FrameTest, CallsTheHooksOfComponentsInTheirOrder) {
  Node &parent = Node::Create("parent"), &child = Node::Create("child", &parent);
  parent.SetActive(false);
  child.Add<Probe>();
  parent.Add<Probe>();
  EXPECT_THAT(TakeCalls(), IsEmpty());
  parent.SetActive(true);
  EXPECT_THAT(TakeCalls(), ElementsAre("parent awake", "parent enable", "child awake", "child enable"));
  EXPECT_THAT(RunAndTakeCalls(),
              ElementsAre("parent start", "child start", "parent update", "child update", "parent late", "child late"));
  EXPECT_THAT(RunAndTakeCalls(), ElementsAre("parent update", "child update", "parent late", "child late"));
  parent.Get<Probe>()->Destroy();
  EXPECT_THAT(TakeCalls(), ElementsAre("parent disable", "parent destroy"));
  const Weak<Node> weakChild(&child);
  parent.Destroy();
  EXPECT_THAT(TakeCalls(), ElementsAre("child disable", "child destroy"));
  EXPECT_FALSE(weakChild);
  EXPECT_EQ(Node::Find("parent"), nullptr);
}

// The component that hides the node comes first. So the others don't even wake.
TEST_F(FrameTest, ANodeStaysHiddenIfItIsHiddenInAwakeAndCanBeShownLater) {
  struct HidesInAwake : Component {
    void Awake() override { GetNode().SetActive(false); }
  };
  Node& node = Node::Create("node");
  node.SetActive(false);
  node.Add<HidesInAwake>();
  node.Add<Probe>();
  Node::Create("child", &node).Add<Probe>();
  node.SetActive(true);
  EXPECT_THAT(RunAndTakeCalls(), IsEmpty());
  node.SetActive(true);  // Awake() isn't called again
  EXPECT_THAT(TakeCalls(), ElementsAre("node awake", "node enable", "child awake", "child enable"));
}

TEST_F(FrameTest, ANodeCannotBeShownIfItIsHiddenInOnEnable) {
  struct HidesInOnEnable : Component {
    void OnEnable() override { GetNode().SetActive(false); }
  };
  Node& node = Node::Create("node");
  node.SetActive(false);
  node.Add<HidesInOnEnable>();
  node.Add<Probe>();
  Node::Create("child", &node).Add<Probe>();
  for (int attempt = 0; attempt < 2; ++attempt) {  // OnEnable() is called each time
    node.SetActive(true);
    EXPECT_THAT(RunAndTakeCalls(), IsEmpty());
  }
}

TEST_F(FrameTest, ANodeWakesInItsNewParentIfItIsMovedThereBeforeItCouldWake) {
  static Weak<Node> moved;
  struct Mover : Component {
    void OnEnable() override {
      moved->SetParent(nullptr);  // null: to the top of the scene
      GetNode().Parent()->SetActive(false);
    }
  };
  Node& house = Node::Create("house");
  house.SetActive(false);
  Node::Create("mover", &house).Add<Mover>();
  moved = &Node::Create("moved", &house);
  moved->Add<Probe>();
  house.SetActive(true);  // the mover wakes first, moves the other node out of the house, and hides the house
  EXPECT_THAT(TakeCalls(), ElementsAre("moved awake", "moved enable"));
}

TEST_F(FrameTest, AFailureInAHookIsReportedAndPassedToOnUncaughtWhichMayFailToo) {
  struct Broken : Component {
    void Update() override { throw Failure("broken"); }
  };
  Engine::onUncaught = [](const std::exception& failure) {
    calls.push_back(failure.what());
    throw Failure("also broken");
  };
  Node::Create("machine").Add<Broken>();
  RunFrame(0);
  Engine::onUncaught = nullptr;
  EXPECT_THAT(TakeCalls(), ElementsAre("broken"));
  EXPECT_THAT(TakeFailures(), ElementsAre(EndsWith("Broken.Update: broken"), "onUncaught: also broken"));
}

// --- routines

TEST_F(FrameTest, ARoutineGoesOnWhenItsWaitIsOver) {
  struct Worker : Component {
    Routine Work() {
      calls.push_back("begin");
      co_await NextFrame();
      calls.push_back("next frame");
      co_await EndOfFrame();
      calls.push_back("end of frame");
      co_await Seconds(1);
      calls.push_back("1 s later");
    }
    void LateUpdate() override { calls.push_back("late"); }  // comes between the two steps of a frame
  };
  Worker& worker = Node::Create("worker").Add<Worker>();
  const auto routine = worker.Run(worker.Work());
  EXPECT_THAT(TakeCalls(), ElementsAre("begin"));
  EXPECT_THAT(RunAndTakeCalls(), ElementsAre("next frame", "late", "end of frame"));
  EXPECT_THAT(RunAndTakeCalls(0.9), ElementsAre("late"));
  EXPECT_TRUE(routine->IsRunning());
  EXPECT_THAT(RunAndTakeCalls(0.1), ElementsAre("1 s later", "late"));
  EXPECT_FALSE(routine->IsRunning());
}

TEST_F(FrameTest, ARoutineGoesOnAfterTheOneThatItWaitsForHasFailed) {
  struct Worker : Component {
    Routine Wait() {
      co_await Ended(Run(Fail()));
      calls.push_back("goes on");
    }
    Routine Fail() {
      co_await NextFrame();
      throw Failure("no result");
    }
  };
  Worker& worker = Node::Create("worker").Add<Worker>();
  worker.Run(worker.Wait());
  EXPECT_THAT(RunAndTakeCalls(), IsEmpty());
  EXPECT_THAT(TakeFailures(), ElementsAre("routine: no result"));
  EXPECT_THAT(RunAndTakeCalls(), ElementsAre("goes on"));
}

TEST_F(FrameTest, ARoutineThatDestroysItsNodeEndsAtTheNextWait) {
  struct Worker : Component {
    Routine DestroyOwnNode() {
      co_await NextFrame();
      GetNode().Destroy();
      calls.push_back("runs up to the next co_await");
      co_await NextFrame();
      calls.push_back("never");
    }
  };
  Worker& worker = Node::Create("worker").Add<Worker>();
  worker.Run(worker.DestroyOwnNode());
  EXPECT_THAT(RunAndTakeCalls(), ElementsAre("runs up to the next co_await"));
  EXPECT_THAT(RunAndTakeCalls(), IsEmpty());
}

// --- callbacks that end what calls them. They own an object, and use it after that: it must still be in memory

TEST_F(FrameTest, AConditionMayDestroyTheRoutineThatWaitsForIt) {
  struct Sleeper : Component {
    Routine Sleep() {
      const auto node = Ref(&GetNode());
      const auto condition = [node] {
        node->Destroy();
        calls.push_back(node->name + " destroyed");
        return true;
      };
      co_await Until(condition);
      calls.push_back("never");
    }
  };
  Sleeper& sleeper = Node::Create("sleeper").Add<Sleeper>();
  sleeper.Run(sleeper.Sleep());
  EXPECT_THAT(RunAndTakeCalls(), ElementsAre("sleeper destroyed"));
  EXPECT_THAT(RunAndTakeCalls(), IsEmpty());
}

TEST_F(FrameTest, ACallbackMayDestroyTheTweenThatCallsIt) {
  float value = 0;
  Node& node = Node::Create("node");
  const auto get = [&] { return value; };
  const std::string owned = "a text that is too long to be stored in the string itself";
  const auto set = [&, owned](float newValue) {
    value = newValue;
    node.Destroy();
    calls.push_back(owned);
  };
  Tween::Start(&node).To<float>(get, 1, 10, set, Ease::Linear);
  EXPECT_THAT(RunAndTakeCalls(1), ElementsAre(owned));
  EXPECT_THAT(RunAndTakeCalls(1), IsEmpty());
  EXPECT_FLOAT_EQ(value, 0.1f);  // after 1 of 10 s
}

// Each routine, delayed call and tween of `first` owns an object whose destructor starts 50 new ones of `second`. So
// the lists in the engine change while it removes something from them.
TEST_F(FrameTest, ADestructorMayStartRoutinesCallsAndTweensWhileOthersEnd) {
  using OwnedObject = std::shared_ptr<void>;
  struct Owner : Component {
    Routine Keep(OwnedObject) { co_await Seconds(100); }
  };
  constexpr int newOnes = 50;  // so many that the lists have to grow
  Owner &first = Node::Create("first").Add<Owner>(), &second = Node::Create("second").Add<Owner>();
  const auto inDestructor = [](auto start) {
    return OwnedObject(nullptr, [=](void*) {
      for (int i = 0; i < newOnes; ++i) start();
    });
  };
  int callCount = 0;
  const auto count = [&] { ++callCount; };
  const auto startRoutine = [&] { second.Run(After(1, count)); };
  const auto startDelayedCall = [&] { second.CallLater("more", 1, count); };
  const auto startTween = [&] { Tween::Start(&second).Wait(1).Call(count); };
  for (int i = 0; i < 3; ++i) {
    first.Run(first.Keep(inDestructor(startRoutine)));
    first.CallLater("removed", 1 + i, [owned = inDestructor(startDelayedCall)] {});
    Tween::Start(&first).Call([owned = inDestructor(startTween)] {});
    second.CallLater("stays between those that are removed", 1.5 + i, count);
  }
  first.GetNode().Destroy();
  for (int i = 0; i < 8; ++i) RunFrame(1);  // more time than all of them need
  EXPECT_EQ(callCount, 3 * (3 * newOnes + 1));
}

// --- delayed calls

TEST_F(FrameTest, DelayedCallsComeInTheOrderOfTheirTimesUntilTheirComponentIsDestroyed) {
  Component& owner = Node::Create("owner").Add<Rectangle>();
  const auto log = [](const char* text) { return [text] { calls.push_back(text); }; };
  owner.CallLater("late", 2, log("after 2 s"));
  owner.CallLater("early", 1, log("after 1 s"));
  owner.CallLater("also early", 1, log("also after 1 s"));
  owner.CallLater("too late", 3, log("never"));
  owner.GetNode().SetActive(false);  // has no effect: the countdown of a hidden window goes on, for example
  EXPECT_THAT(RunAndTakeCalls(0.9), IsEmpty());
  EXPECT_THAT(RunAndTakeCalls(1.1), ElementsAre("after 1 s", "also after 1 s", "after 2 s"));
  owner.Destroy();
  EXPECT_THAT(RunAndTakeCalls(1), IsEmpty());
}

TEST_F(FrameTest, ADelayedCallMayCancelAnotherOneThatIsDueInTheSameFrame) {
  Component& owner = Node::Create("owner").Add<Rectangle>();
  owner.CallLater("first", 1, [&] { owner.CancelCalls("second"), calls.push_back("first"); });
  owner.CallLater("second", 2, [] { calls.push_back("second"); });
  EXPECT_THAT(RunAndTakeCalls(3), ElementsAre("first"));
  EXPECT_THAT(RunAndTakeCalls(3), IsEmpty());
}

TEST_F(FrameTest, RepeatedCallsThatADeviceHasSleptThroughAreNotMadeUpFor) {
  constexpr double delay = 1, interval = 20;
  Node::Create("caller").Add<Rectangle>().CallLater(
      "hello", delay, [] { calls.push_back("hello"); }, interval);
  EXPECT_THAT(RunAndTakeCalls(1), ElementsAre("hello"));
  EXPECT_THAT(RunAndTakeCalls(20), ElementsAre("hello"));
  EXPECT_THAT(RunAndTakeCalls(8 * 3600), ElementsAre("hello"));  // the device sleeps for 8 hours
  EXPECT_THAT(RunAndTakeCalls(19), IsEmpty());
  EXPECT_THAT(RunAndTakeCalls(1), ElementsAre("hello"));
}

// --- scenes

TEST_F(FrameTest, ANewSceneReplacesTheOldOneInTheNextFrame) {
  Scenes::Add("first", [] { Node::Create("node of the first"); });
  Scenes::Add("second", [] { Node::Create("node of the second"); });
  Node::Create("kept").KeepAcrossScenes();
  Scenes::Load("first");
  RunFrame(0);
  const auto isLoaded = Scenes::Load("second");
  EXPECT_FALSE(isLoaded());
  EXPECT_TRUE(Node::Find("node of the first"));
  RunFrame(0);
  EXPECT_TRUE(isLoaded());
  EXPECT_TRUE(Node::Find("node of the second"));
  EXPECT_TRUE(Node::Find("kept"));
  EXPECT_FALSE(Node::Find("node of the first"));
  EXPECT_THROW(Scenes::Load("unknown"), Failure);
}

// If isLoaded() only returned false, the code that waits for the scene would wait for ever.
TEST_F(FrameTest, ALoadThrowsIfItsSceneCannotBeBuilt) {
  Scenes::Add("broken", [] { throw Failure("no ground"); });
  const auto isLoaded = Scenes::Load("broken");
  RunFrame(0);
  EXPECT_THROW(isLoaded(), Failure);
  EXPECT_THAT(TakeFailures(), ElementsAre("result: no ground"));  // "result": of CallInNextFrame()
}

// --- the end of the client

TEST_F(FrameTest, OnlyComponentsThatStillExistAreToldOfTheQuit) {
  Node& destroyed = Node::Create("destroyed");
  destroyed.Add<Probe>();
  Node::Create("living").Add<Probe>();
  destroyed.Destroy();
  TakeCalls();
  Engine::Quit();
  EXPECT_THAT(TakeCalls(), ElementsAre("living quit", "living disable", "living destroy"));
}

TEST_F(FrameTest, KeysThatAreHeldAtTheQuitAreNotHeldInTheNextClient) {
  Input::axes["Horizontal"] = 1;
  Input::heldKeys = {"F"};
  Engine::Quit();
  EXPECT_EQ(Input::RawAxis("Horizontal"), 0);
  EXPECT_THAT(Input::heldKeys, IsEmpty());
}

// An action for the next frame may own an object whose destructor adds another action. The next client must not get it.
TEST_F(FrameTest, QuitAlsoDropsActionsThatAreAddedWhileItDropsOthers) {
  struct AddsActionWhenDestroyed {
    explicit AddsActionWhenDestroyed(int times) : timesLeft(times) {}
    int timesLeft;
    ~AddsActionWhenDestroyed() {
      calls.push_back("dropped");
      if (timesLeft == 0) return;
      Engine::CallInNextFrame([owned = std::make_shared<AddsActionWhenDestroyed>(timesLeft - 1)] {});
    }
  };
  for (int i = 0; i < 10; ++i) {
    Engine::CallInNextFrame([owned = std::make_shared<AddsActionWhenDestroyed>(3)] {});
  }
  Engine::Quit();
  EXPECT_EQ(TakeCalls().size(), 10 * (1 + 3));
}
