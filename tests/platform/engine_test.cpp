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
std::vector<std::string> Calls() { return std::exchange(calls, {}); }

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

TEST_F(EngineTest, HooksComeInTheirOrder) {
  Calls();
  Node& parent = Node::Create("parent");
  Node& child = Node::Create("child", &parent);
  parent.SetActive(false);
  child.Add<Probe>();
  parent.Add<Probe>();
  EXPECT_THAT(Calls(), ElementsAre());
  parent.SetActive(true);
  EXPECT_THAT(Calls(), ElementsAre("awake parent", "enable", "awake child", "enable"));
  parent.Get<Probe>()->Destroy();
  EXPECT_THAT(Calls(), ElementsAre("disable", "destroy parent"));
  Frame(0.1);
  Frame(0.1);
  EXPECT_THAT(Calls(), ElementsAre("start", "update", "late", "update", "late"));
  const Weak<Node> gone(&child);
  parent.Destroy();
  EXPECT_FALSE(gone);
  EXPECT_THAT(Calls(), ElementsAre("disable", "destroy child"));
  EXPECT_EQ(Node::Find("parent"), nullptr);
}

TEST_F(EngineTest, WhoHidesItselfWhileItWakesStaysHidden) {
  struct Shy : Component {
    void Awake() override { GetNode().SetActive(false); }
    void OnEnable() override { calls.push_back("shy enable"); }
    void Update() override { calls.push_back("shy update"); }
  };
  struct Modest : Component {
    void OnEnable() override { GetNode().SetActive(false); }
  };
  Calls();
  for (const bool shy : {true, false}) {
    Node& node = Node::Create("hidden");
    node.SetActive(false);
    shy ? void(node.Add<Shy>()) : void(node.Add<Modest>());
    node.Add<Probe>();
    Node::Create("child", &node).Add<Probe>();
    node.SetActive(true);
    Frame(0);
    EXPECT_THAT(Calls(), ElementsAre()) << shy;
    node.SetActive(true);
    EXPECT_EQ(Calls().empty(), !shy) << "it has woken before";
    node.Destroy();
    Calls();
  }
}

TEST_F(EngineTest, WhoIsMovedBeforeItCouldWakeWakesWhereItComesTo) {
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
  Calls();
  house.SetActive(true);
  EXPECT_THAT(Calls(), ElementsAre("awake moved", "enable"));
}

TEST_F(EngineTest, WhoIsToldOfAFailureMayFailToo) {
  struct Broken : Component {
    void Update() override { throw Failure("broken"); }
  };
  Engine::onUncaught = [](const std::exception& failure) {
    calls.push_back(failure.what());
    throw Failure("nobody there");
  };
  Node::Create("machine").Add<Broken>();
  Calls();
  Frame(0);
  Engine::onUncaught = nullptr;
  EXPECT_THAT(Calls(), ElementsAre("broken"));
  EXPECT_EQ(TakeFailures().size(), 2);
}

TEST_F(EngineTest, RoutinesGoOnFrameByFrameAndEndWithTheirComponent) {
  Calls();
  Worker& worker = Node::Create("worker").Add<Worker>();
  const auto routine = worker.Run(worker.Count());
  EXPECT_THAT(Calls(), ElementsAre("begin"));
  Frame(0.5);
  EXPECT_THAT(Calls(), ElementsAre("frame", "late", "end of frame"));
  Frame(0.5);
  EXPECT_THAT(Calls(), ElementsAre("late"));
  Frame(0.5);
  EXPECT_THAT(Calls(), ElementsAre("second", "late"));
  Frame(0);
  Frame(0);
  EXPECT_THAT(Calls(), ElementsAre("late", "done", "late"));
  EXPECT_FALSE(routine->Running());
  EXPECT_THAT(TakeFailures(), ElementsAre("routine: no result"));

  worker.Run(worker.DestroyMe());
  Frame(0);
  Frame(0);
  EXPECT_THAT(Calls(), ElementsAre("still here"));
}

TEST_F(EngineTest, ConditionsAndSettersMayEndWhatTheyBelongTo) {
  struct Sleeper : Component {
    Routine Sleep() {
      const auto node = Ref(&GetNode());  // which the condition owns, too
      const auto end = [node] {
        node->Destroy();
        return node->name == "sleeper";
      };
      co_await Until(end);
      calls.push_back("never");
    }
  };
  Calls();
  Sleeper& sleeper = Node::Create("sleeper").Add<Sleeper>();
  sleeper.Run(sleeper.Sleep());
  Frame(0);
  EXPECT_THAT(Calls(), ElementsAre());

  float value = 0;
  Tween* running = nullptr;
  const auto get = [&] { return value; };
  const std::string owned(100, 'x');  // it owns memory that must outlive its end
  const auto set = [&, owned](float now) {
    value = now;
    if (now < 1) running->Kill(true);
    calls.push_back(owned.substr(99));
  };
  running = &Tween::Start(&Node::Create("node")).To<float>(get, 1, 10, set);
  Frame(1);
  EXPECT_THAT(Calls(), ElementsAre("x", "x"));
  EXPECT_EQ(value, 1);
}

TEST_F(EngineTest, WhatEndsMayAskForMoreOfItsKind) {
  using Held = std::shared_ptr<void>;
  struct Holder : Component {
    Routine Hold(Held) { co_await Seconds(100); }
  };
  constexpr int many = 50;  // the lists have to grow
  Holder &one = Node::Create("one").Add<Holder>(), &other = Node::Create("other").Add<Holder>();
  int called = 0;
  const auto atTheEnd = [](auto ask) {
    return Held(nullptr, [=](void*) {
      for (int i = 0; i < many; ++i) ask();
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
  for (int i = 0; i < 8; ++i) Frame(1);
  EXPECT_EQ(called, 3 * (3 * many + 1));
}

TEST_F(EngineTest, ADeviceThatHasSleptMakesUpForNoCall) {
  int called = 0;
  Node::Create("caller").Add<Probe>().CallLater(
      "hello", 1, [&] { ++called; }, 20);
  Frame(8 * 3600);
  for (int i = 0; i < 9; ++i) Frame(2);
  EXPECT_EQ(called, 1);
  Frame(3);
  EXPECT_EQ(called, 2);
}

TEST_F(EngineTest, WhoIsDestroyedDoesNotHearOfTheQuit) {
  Node& gone = Node::Create("gone");
  gone.Add<Probe>();
  gone.Destroy();
  Calls();
  Engine::Quit();
  EXPECT_THAT(Calls(), ElementsAre());
}

TEST_F(EngineTest, WhatIsHeldAtTheQuitIsNotHeldInTheNextClient) {
  Input::axes["Horizontal"] = 1;
  Input::keys = {"F"};
  Engine::Quit();
  EXPECT_EQ(Input::RawAxis("Horizontal"), 0);
  EXPECT_THAT(Input::keys, ElementsAre());
}

// Those who wait for it would wait for ever, and all later loads behind them.
TEST_F(EngineTest, WhatWaitsMayAskForMoreWhenItEndsWithTheClient) {
  struct Asks {
    explicit Asks(int times) : more(times) {}
    int more;
    ~Asks() {
      if (more > 0) Engine::NextFrame([next = std::make_shared<Asks>(more - 1)] {});
    }
  };
  for (int i = 0; i < 10; ++i) Engine::NextFrame([asks = std::make_shared<Asks>(3)] {});
  std::weak_ptr<int> last;
  {
    const auto held = std::make_shared<int>();
    last = held;
    Engine::NextFrame([held] {});
  }
  Engine::Quit();
  EXPECT_TRUE(last.expired());
}

TEST_F(EngineTest, ASceneThatCannotBeBuiltFailsItsLoad) {
  Scenes::Add("broken", [] { throw Failure("no ground"); });
  const auto loaded = Scenes::Load("broken");
  Frame(0);
  EXPECT_THROW(loaded(), Failure);
  EXPECT_THAT(TakeFailures(), ElementsAre("result: no ground"));
}

TEST_F(EngineTest, ASceneReplacesTheFormerOneInALaterFrame) {
  Scenes::Add("first", [] { Node::Create("one"); });
  Scenes::Add("second", [] { Node::Create("two"); });
  Node::Create("always").KeepAcrossScenes();
  Scenes::Load("first");
  Frame(0);
  const auto loaded = Scenes::Load("second");
  EXPECT_FALSE(loaded());
  EXPECT_TRUE(Node::Find("one"));
  Frame(0);
  EXPECT_TRUE(loaded() && Node::Find("two") && Node::Find("always"));
  EXPECT_FALSE(Node::Find("one"));
  EXPECT_THROW(Scenes::Load("third"), Failure);
}
