#include "platform/engine/engine.h"

#include <gmock/gmock.h>

#include "platform/engine/input.h"
#include "platform/engine/tween.h"
#include "platform/failure.h"
#include "support/engine.h"
#include "support/failures.h"

using testing::ElementsAre;

namespace {

std::vector<std::string> calls;  // what the components below have done
std::vector<std::string> TakeCalls() { return std::exchange(calls, {}); }

struct Probe : Component {  // logs all its hooks
  void Awake() override { calls.push_back("awake " + GetNode().name); }
  void OnEnable() override { calls.push_back("enable"); }
  void Start() override { calls.push_back("start"); }
  void Update() override { calls.push_back("update"); }
  void LateUpdate() override { calls.push_back("late"); }
  void OnDisable() override { calls.push_back("disable"); }
  void OnDestroy() override { calls.push_back("destroy " + GetNode().name); }
  void OnApplicationQuit() override { calls.push_back("quit"); }
};

struct Worker : Component {
  Routine WaitForEverything() {
    calls.push_back("begin");
    co_await NextFrame();
    calls.push_back("next frame");
    co_await EndOfFrame();
    calls.push_back("end of frame");
    co_await Seconds(1);
    calls.push_back("1 s later");
    co_await Ended(Run(Fail()));
    calls.push_back("other routine ended");
  }
  Routine Fail() {
    co_await NextFrame();
    throw Failure("no result");
  }
  Routine DestroyOwnNode() {
    co_await NextFrame();
    GetNode().Destroy();
    calls.push_back("runs up to the next co_await");
    co_await NextFrame();
    calls.push_back("never");
  }
  void LateUpdate() override { calls.push_back("late"); }
};

}  // namespace

TEST_F(EngineTest, CallsTheHooksOfComponentsInTheirOrder) {
  TakeCalls();
  Node& parent = Node::Create("parent");
  Node& child = Node::Create("child", &parent);
  parent.SetActive(false);
  child.Add<Probe>();
  parent.Add<Probe>();
  EXPECT_THAT(TakeCalls(), ElementsAre());
  parent.SetActive(true);
  EXPECT_THAT(TakeCalls(), ElementsAre("awake parent", "enable", "awake child", "enable"));
  parent.Get<Probe>()->Destroy();
  EXPECT_THAT(TakeCalls(), ElementsAre("disable", "destroy parent"));
  RunFrame(0.1);
  RunFrame(0.1);
  EXPECT_THAT(TakeCalls(), ElementsAre("start", "update", "late", "update", "late"));  // of the child
  const Weak<Node> weakChild(&child);
  parent.Destroy();
  EXPECT_FALSE(weakChild);
  EXPECT_THAT(TakeCalls(), ElementsAre("disable", "destroy child"));
  EXPECT_EQ(Node::Find("parent"), nullptr);
}

TEST_F(EngineTest, ANodeStaysHiddenIfAHookHidesItWhileItIsShown) {
  struct HidesInAwake : Component {
    void Awake() override { GetNode().SetActive(false); }
    void OnEnable() override { calls.push_back("hider enable"); }
    void Update() override { calls.push_back("hider update"); }
  };
  struct HidesInOnEnable : Component {
    void OnEnable() override { GetNode().SetActive(false); }
  };
  TakeCalls();
  for (const bool hidesInAwake : {true, false}) {
    // The component that hides the node comes first. So the others don't even wake.
    Node& node = Node::Create("hidden");
    node.SetActive(false);
    if (hidesInAwake)
      node.Add<HidesInAwake>();
    else
      node.Add<HidesInOnEnable>();
    node.Add<Probe>();
    Node::Create("child", &node).Add<Probe>();
    node.SetActive(true);
    RunFrame(0);
    EXPECT_THAT(TakeCalls(), ElementsAre()) << hidesInAwake;

    // Awake is called only once, so the node can be shown now. OnEnable is called again, and hides it again.
    node.SetActive(true);
    EXPECT_EQ(TakeCalls().empty(), !hidesInAwake);
    node.Destroy();
    TakeCalls();
  }
}

TEST_F(EngineTest, ANodeWakesInItsNewParentIfItIsMovedThereBeforeItCouldWake) {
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
  TakeCalls();
  house.SetActive(true);  // the mover wakes first, moves the other node out of the house, and hides the house
  EXPECT_THAT(TakeCalls(), ElementsAre("awake moved", "enable"));
}

TEST_F(EngineTest, ReportsAlsoAFailureOfOnUncaught) {
  struct Broken : Component {
    void Update() override { throw Failure("broken"); }
  };
  Engine::onUncaught = [](const std::exception& failure) {
    calls.push_back(failure.what());
    throw Failure("onUncaught is broken, too");
  };
  Node::Create("machine").Add<Broken>();
  TakeCalls();
  RunFrame(0);
  Engine::onUncaught = nullptr;
  EXPECT_THAT(TakeCalls(), ElementsAre("broken"));
  EXPECT_EQ(TakeFailures().size(), 2);  // of Update and of onUncaught
}

TEST_F(EngineTest, ARoutineGoesOnFrameByFrameAndEndsWithItsComponent) {
  TakeCalls();
  Worker& worker = Node::Create("worker").Add<Worker>();
  const auto routine = worker.Run(worker.WaitForEverything());
  EXPECT_THAT(TakeCalls(), ElementsAre("begin"));
  RunFrame(0.5);
  EXPECT_THAT(TakeCalls(), ElementsAre("next frame", "late", "end of frame"));
  RunFrame(0.5);
  EXPECT_THAT(TakeCalls(), ElementsAre("late"));
  RunFrame(0.5);
  EXPECT_THAT(TakeCalls(), ElementsAre("1 s later", "late"));
  RunFrame(0);
  RunFrame(0);
  EXPECT_THAT(TakeCalls(), ElementsAre("late", "other routine ended", "late"));
  EXPECT_FALSE(routine->IsRunning());
  EXPECT_THAT(TakeFailures(), ElementsAre("routine: no result"));

  worker.Run(worker.DestroyOwnNode());
  RunFrame(0);
  RunFrame(0);
  EXPECT_THAT(TakeCalls(), ElementsAre("runs up to the next co_await"));
}

TEST_F(EngineTest, AConditionMayDestroyTheRoutineThatWaitsForIt) {
  struct Sleeper : Component {
    Routine Sleep() {
      const auto node = Ref(&GetNode());  // owned by the condition, which uses it after the end of the routine
      const auto condition = [node] {
        node->Destroy();
        return node->name == "sleeper";
      };
      co_await Until(condition);
      calls.push_back("never");
    }
  };
  TakeCalls();
  Sleeper& sleeper = Node::Create("sleeper").Add<Sleeper>();
  sleeper.Run(sleeper.Sleep());
  RunFrame(0);
  EXPECT_THAT(TakeCalls(), ElementsAre());
}

TEST_F(EngineTest, ACallbackMayDestroyTheTweenThatCallsIt) {
  TakeCalls();
  RunFrame(0);  // the time begins with the first frame
  float value = 0;
  Node& node = Node::Create("node");
  const auto get = [&] { return value; };
  const std::string owned(100, 'x');  // by the callback, which uses it after the end of the tween
  const auto set = [&, owned](float newValue) {
    value = newValue;
    node.Destroy();
    calls.push_back(owned.substr(99));
  };
  Tween::Start(&node).To<float>(get, 1, 10, set, Ease::Linear);
  RunFrame(1);
  RunFrame(1);
  EXPECT_THAT(TakeCalls(), ElementsAre("x"));  // one call
  EXPECT_FLOAT_EQ(value, 0.1f);                // after 1 of 10 s
}

// Each routine, delayed call and tween of `first` owns an object whose destructor starts 50 new ones of `second`.
TEST_F(EngineTest, ADestructorMayStartRoutinesCallsAndTweensWhileOthersEnd) {
  using OwnedObject = std::shared_ptr<void>;
  struct Owner : Component {
    Routine Keep(OwnedObject) { co_await Seconds(100); }
  };
  constexpr int newOnes = 50;  // so many that the lists in the engine have to grow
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
    first.CallLater("first", 1 + i, [owned = inDestructor(startDelayedCall)] {});
    Tween::Start(&first).Call([owned = inDestructor(startTween)] {});
    second.CallLater("between", 1.5 + i, count);
  }
  first.GetNode().Destroy();
  for (int i = 0; i < 8; ++i) RunFrame(1);  // more time than all of them need
  EXPECT_EQ(callCount, 3 * (3 * newOnes + 1));
}

TEST_F(EngineTest, RepeatedCallsThatADeviceHasSleptThroughAreNotMadeUpFor) {
  RunFrame(0);  // the time begins with the first frame
  int callCount = 0;
  constexpr double delay = 1, interval = 20;
  const auto count = [&] { ++callCount; };
  Node::Create("caller").Add<Probe>().CallLater("hello", delay, count, interval);
  RunFrame(8 * 3600);                       // the device sleeps for 8 hours
  for (int i = 0; i < 9; ++i) RunFrame(2);  // 18 s
  EXPECT_EQ(callCount, 1);
  RunFrame(3);  // 21 s
  EXPECT_EQ(callCount, 2);
}

TEST_F(EngineTest, ADestroyedComponentGetsNoOnApplicationQuit) {
  Node& destroyed = Node::Create("destroyed");
  destroyed.Add<Probe>();
  destroyed.Destroy();
  TakeCalls();
  Engine::Quit();
  EXPECT_THAT(TakeCalls(), ElementsAre());
}

TEST_F(EngineTest, KeysThatAreHeldAtTheQuitAreNotHeldInTheNextClient) {
  Input::axes["Horizontal"] = 1;
  Input::heldKeys = {"F"};
  Engine::Quit();
  EXPECT_EQ(Input::RawAxis("Horizontal"), 0);
  EXPECT_THAT(Input::heldKeys, ElementsAre());
}

// An action for the next frame may own an object whose destructor adds another action.
TEST_F(EngineTest, QuitAlsoDropsActionsThatAreAddedWhileItDropsOthers) {
  struct AddsActionWhenDestroyed {
    explicit AddsActionWhenDestroyed(int times) : timesLeft(times) {}
    int timesLeft;
    ~AddsActionWhenDestroyed() {
      if (timesLeft == 0) return;
      Engine::CallInNextFrame([owned = std::make_shared<AddsActionWhenDestroyed>(timesLeft - 1)] {});
    }
  };
  for (int i = 0; i < 10; ++i) {
    Engine::CallInNextFrame([owned = std::make_shared<AddsActionWhenDestroyed>(3)] {});
  }
  std::weak_ptr<int> lastOwned;
  {
    const auto owned = std::make_shared<int>();
    lastOwned = owned;
    Engine::CallInNextFrame([owned] {});
  }
  Engine::Quit();
  EXPECT_TRUE(lastOwned.expired());  // its action was dropped, too
}

// Without the exception, the code that waits for the scene would wait for ever.
TEST_F(EngineTest, ALoadThrowsIfItsSceneCannotBeBuilt) {
  Scenes::Add("broken", [] { throw Failure("no ground"); });
  const auto isLoaded = Scenes::Load("broken");
  RunFrame(0);
  EXPECT_THROW(isLoaded(), Failure);
  EXPECT_THAT(TakeFailures(), ElementsAre("result: no ground"));
}

TEST_F(EngineTest, ANewSceneReplacesTheOldOneInTheNextFrame) {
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
