#include "platform/engine/engine.h"

#include <gmock/gmock.h>

#include "platform/engine/input.h"
#include "platform/engine/tween.h"
#include "platform/failure.h"
#include "support/engine.h"
#include "support/failures.h"

using testing::ElementsAre;

namespace {

std::vector<std::string> calls;
std::vector<std::string> TakeCalls() { return std::exchange(calls, {}); }

struct Probe : Component {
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
  Routine Count() {
    calls.push_back("begin");
    co_await NextFrame();
    calls.push_back("frame");
    co_await EndOfFrame();
    calls.push_back("end of frame");
    co_await Seconds(1);
    calls.push_back("second");
    co_await Ended(Run(Fail()));
    calls.push_back("done");
  }
  Routine Fail() {
    co_await NextFrame();
    throw Failure("no result");
  }
  Routine DestroyMe() {
    co_await NextFrame();
    GetNode().Destroy();
    calls.push_back("still here");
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
  EXPECT_THAT(TakeCalls(), ElementsAre("start", "update", "late", "update", "late"));
  const Weak<Node> gone(&child);
  parent.Destroy();
  EXPECT_FALSE(gone);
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
  for (const bool inAwake : {true, false}) {
    Node& node = Node::Create("hidden");
    node.SetActive(false);
    inAwake ? void(node.Add<HidesInAwake>()) : void(node.Add<HidesInOnEnable>());
    node.Add<Probe>();
    Node::Create("child", &node).Add<Probe>();
    node.SetActive(true);
    RunFrame(0);
    EXPECT_THAT(TakeCalls(), ElementsAre()) << inAwake;
    node.SetActive(true);
    EXPECT_EQ(TakeCalls().empty(), !inAwake) << "Awake is called only once, and OnEnable each time";
    node.Destroy();
    TakeCalls();
  }
}

TEST_F(EngineTest, ANodeWakesInItsNewParentIfItIsMovedThereBeforeItCouldWake) {
  static Weak<Node> moved;
  struct Mover : Component {
    void OnEnable() override {
      moved->SetParent(nullptr);
      GetNode().Parent()->SetActive(false);
    }
  };
  Node& house = Node::Create("house");
  house.SetActive(false);
  Node::Create("mover", &house).Add<Mover>();
  moved = &Node::Create("moved", &house);
  moved->Add<Probe>();
  TakeCalls();
  house.SetActive(true);
  EXPECT_THAT(TakeCalls(), ElementsAre("awake moved", "enable"));
}

TEST_F(EngineTest, ReportsAFailureOfOnUncaughtToo) {
  struct Broken : Component {
    void Update() override { throw Failure("broken"); }
  };
  Engine::onUncaught = [](const std::exception& failure) {
    calls.push_back(failure.what());
    throw Failure("nobody there");
  };
  Node::Create("machine").Add<Broken>();
  TakeCalls();
  RunFrame(0);
  Engine::onUncaught = nullptr;
  EXPECT_THAT(TakeCalls(), ElementsAre("broken"));
  EXPECT_EQ(TakeFailures().size(), 2);
}

TEST_F(EngineTest, ARoutineGoesOnFrameByFrameAndEndsWithItsComponent) {
  TakeCalls();
  Worker& worker = Node::Create("worker").Add<Worker>();
  const auto routine = worker.Run(worker.Count());
  EXPECT_THAT(TakeCalls(), ElementsAre("begin"));
  RunFrame(0.5);
  EXPECT_THAT(TakeCalls(), ElementsAre("frame", "late", "end of frame"));
  RunFrame(0.5);
  EXPECT_THAT(TakeCalls(), ElementsAre("late"));
  RunFrame(0.5);
  EXPECT_THAT(TakeCalls(), ElementsAre("second", "late"));
  RunFrame(0);
  RunFrame(0);
  EXPECT_THAT(TakeCalls(), ElementsAre("late", "done", "late"));
  EXPECT_FALSE(routine->IsRunning());
  EXPECT_THAT(TakeFailures(), ElementsAre("routine: no result"));

  worker.Run(worker.DestroyMe());
  RunFrame(0);
  RunFrame(0);
  EXPECT_THAT(TakeCalls(), ElementsAre("still here"));
}

TEST_F(EngineTest, ACallbackMayEndTheRoutineOrTweenThatCallsIt) {
  struct Sleeper : Component {
    Routine Sleep() {
      const auto node = Ref(&GetNode());  // the condition below owns the node, too
      const auto end = [node] {
        node->Destroy();
        return node->name == "sleeper";
      };
      co_await Until(end);
      calls.push_back("never");
    }
  };
  TakeCalls();
  Sleeper& sleeper = Node::Create("sleeper").Add<Sleeper>();
  sleeper.Run(sleeper.Sleep());
  RunFrame(0);
  EXPECT_THAT(TakeCalls(), ElementsAre());

  float value = 0;
  Node& node = Node::Create("node");
  const auto get = [&] { return value; };
  const std::string owned(100, 'x');  // the callback still uses it after the end of the tween
  const auto set = [&, owned](float now) {
    value = now;
    node.Destroy();
    calls.push_back(owned.substr(99));
  };
  Tween::Start(&node).To<float>(get, 1, 10, set, Ease::Linear);
  RunFrame(1);
  RunFrame(1);
  EXPECT_THAT(TakeCalls(), ElementsAre("x"));
  EXPECT_FLOAT_EQ(value, 0.1f);
}

// Each callback below owns an object whose destructor starts many new routines, calls or tweens.
TEST_F(EngineTest, ADestructorMayStartRoutinesCallsAndTweensWhileOthersEnd) {
  using Held = std::shared_ptr<void>;
  struct Holder : Component {
    Routine Hold(Held) { co_await Seconds(100); }
  };
  constexpr int many = 50;  // so that the lists in the engine have to grow
  Holder &one = Node::Create("one").Add<Holder>(), &other = Node::Create("other").Add<Holder>();
  int called = 0;
  const auto atTheEnd = [](auto start) {
    return Held(nullptr, [=](void*) {
      for (int i = 0; i < many; ++i) start();
    });
  };
  const auto count = [&] { ++called; };
  const auto run = [&] { other.Run(After(1, count)); };
  const auto call = [&] { other.CallLater("more", 1, count); };
  const auto tween = [&] { Tween::Start(&other).Wait(1).Call(count); };
  for (int i = 0; i < 3; ++i) {
    one.Run(one.Hold(atTheEnd(run)));
    one.CallLater("first", 1 + i, [end = atTheEnd(call)] {});
    Tween::Start(&one).Call([end = atTheEnd(tween)] {});
    other.CallLater("between", 1.5 + i, count);
  }
  one.GetNode().Destroy();
  for (int i = 0; i < 8; ++i) RunFrame(1);
  EXPECT_EQ(called, 3 * (3 * many + 1));
}

TEST_F(EngineTest, RepeatedCallsThatADeviceHasSleptThroughAreNotMadeUpFor) {
  int called = 0;
  Node::Create("caller").Add<Probe>().CallLater(
      "hello", 1, [&] { ++called; }, 20);
  RunFrame(8 * 3600);
  for (int i = 0; i < 9; ++i) RunFrame(2);
  EXPECT_EQ(called, 1);
  RunFrame(3);
  EXPECT_EQ(called, 2);
}

TEST_F(EngineTest, ADestroyedComponentGetsNoOnApplicationQuit) {
  Node& gone = Node::Create("gone");
  gone.Add<Probe>();
  gone.Destroy();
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

// An action for the next frame may own an object whose destructor adds another one.
TEST_F(EngineTest, QuitAlsoDropsActionsThatAreAddedWhileItDropsOthers) {
  struct AddsAnother {
    explicit AddsAnother(int times) : left(times) {}
    int left;
    ~AddsAnother() {
      if (left > 0) Engine::CallInNextFrame([next = std::make_shared<AddsAnother>(left - 1)] {});
    }
  };
  for (int i = 0; i < 10; ++i) Engine::CallInNextFrame([adds = std::make_shared<AddsAnother>(3)] {});
  std::weak_ptr<int> last;
  {
    const auto held = std::make_shared<int>();
    last = held;
    Engine::CallInNextFrame([held] {});
  }
  Engine::Quit();
  EXPECT_TRUE(last.expired());
}

// Otherwise the code that waits for the scene would wait for ever.
TEST_F(EngineTest, ALoadThrowsIfItsSceneCannotBeBuilt) {
  Scenes::Add("broken", [] { throw Failure("no ground"); });
  const auto loaded = Scenes::Load("broken");
  RunFrame(0);
  EXPECT_THROW(loaded(), Failure);
  EXPECT_THAT(TakeFailures(), ElementsAre("result: no ground"));
}

TEST_F(EngineTest, ANewSceneReplacesTheOldOneInTheNextFrame) {
  Scenes::Add("first", [] { Node::Create("one"); });
  Scenes::Add("second", [] { Node::Create("two"); });
  Node::Create("always").KeepAcrossScenes();
  Scenes::Load("first");
  RunFrame(0);
  const auto loaded = Scenes::Load("second");
  EXPECT_FALSE(loaded());
  EXPECT_TRUE(Node::Find("one"));
  RunFrame(0);
  EXPECT_TRUE(loaded() && Node::Find("two") && Node::Find("always"));
  EXPECT_FALSE(Node::Find("one"));
  EXPECT_THROW(Scenes::Load("third"), Failure);
}
