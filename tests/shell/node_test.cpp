#include "shell/events/battle.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "shell/nodes/bridges.h"
#include "shell/nodes/logic_node.h"

#include <gmock/gmock.h>

#include <functional>

#include "platform/failure.h"
#include "support/failures.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr eFakeEventIdDefs key = EventId::M2L_AddBuff;
std::vector<std::string> callLog;
std::vector<std::string> TakeCallLog() { return std::exchange(callLog, {}); }

// Logs each event that it gets: "a1" is event 1 at the listener "a".
class Listener : public Object, public IGEventListener {
 public:
  explicit Listener(std::string name, int priority = 0) : name(std::move(name)), priority(priority) {}
  bool HandleEvent(BaseEvent& event) override {
    callLog.push_back(name + std::to_string(event.As<MLEvent_AddBuff>().buffID));
    if (onEvent) onEvent();
    return consumesEvents;
  }
  int GetPriority(eFakeEventIdDefs) override { return priority; }
  void Finish() { End(); }

  std::function<void()> onEvent;
  bool consumesEvents = false;  // true: the listeners behind this one get no event

 private:
  std::string name;
  int priority;
};

// Logs "+a" when it is attached, "-a" when it is detached, and "a" for each update.
class LoggingNode : public ObjLogicNode {
 public:
  explicit LoggingNode(std::string name, int priority = 0) : name(std::move(name)) { LogicNodePriority = priority; }
  void OnAttached(IGLogicNode&) override { callLog.push_back("+" + name); }
  void OnPreDetach(IGLogicNode&) override { callLog.push_back("-" + name); }
  void OnLogicNodeUpdate(FP delta) override {
    callLog.push_back(name);
    ObjLogicNode::OnLogicNodeUpdate(delta);
  }

 private:
  std::string name;
};

struct Tree : testing::Test {
  Ref<ObjLogicNode> root = Make<ObjLogicNode>();
  Ref<ObjLogicNode> node = Make<ObjLogicNode>();
  Tree() {
    callLog.clear();
    root->AttachNode(node);
  }
  // The steps of a core, in its order (ThreadedLogicCore::RunPass). The first two apply the changes that were requested
  // while nodes and listeners could not be changed.
  void RunLoop() {
    root->UpdateLogicTree();
    root->UpdateListenerTree();
    root->UpdateEvents();
    root->OnLogicNodeUpdate(0);
    root->SwapEventQueues();
  }
  static Ref<BaseEvent> MakeEvent(int number = 0) {
    return FakeObjPoolMgr::FetchAutoRecycleObj(MLEvent_AddBuff{.buffID = number});  // has no pool, in spite of its name
  }
  void Post(int number) { EXPECT_TRUE(node->SendEventAsync(MakeEvent(number))); }
  void PostAndRunLoops(int number) {  // the second loop handles the event
    Post(number);
    RunLoop();
    RunLoop();
  }
};

}  // namespace

TEST_F(Tree, HandlesAnEventInTheLoopAfterItsPost) {
  const auto listener = Make<Listener>("a");
  node->AttachListener(key, listener.Get());
  listener->onEvent = [&] {
    const bool isFirstEvent = callLog.size() == 1;
    if (isFirstEvent) Post(2);
  };
  Post(1);
  RunLoop();
  EXPECT_THAT(TakeCallLog(), IsEmpty());
  RunLoop();
  EXPECT_THAT(callLog, ElementsAre("a1"));
  EXPECT_TRUE(node->HasEvents());
  RunLoop();
  EXPECT_THAT(callLog, ElementsAre("a1", "a2"));
  EXPECT_FALSE(node->HasEvents());
}

// HandleOrDropEvents(key) handles the queued events with this key at once, and drops all others. A listener calls it
// here while it handles event 1, which must not be handled twice.
TEST_F(Tree, FinishesQueuedEventsOfOneKeyAndDropsOthers) {
  struct SkillListener : Object, IGEventListener {
    bool HandleEvent(BaseEvent&) override {
      callLog.push_back("skill");
      return eventPassedOn;
    }
  };
  const auto skillListener = Make<SkillListener>();
  node->AttachListener(MLEvent_AddSkill::Key, skillListener.Get());
  const auto postSkill = [&] { node->SendEventAsync(FakeObjPoolMgr::FetchAutoRecycleObj(MLEvent_AddSkill{})); };
  postSkill();
  RunLoop(), RunLoop();
  EXPECT_THAT(TakeCallLog(), ElementsAre("skill"));  // as long as nothing drops it
  const auto listener = Make<Listener>("a");
  node->AttachListener(key, listener.Get());
  listener->onEvent = [&] { node->HandleOrDropEvents(key); };
  Post(1), postSkill(), Post(2);
  RunLoop();
  Post(3);  // otherwise, the listener would get this event one loop later
  RunLoop();
  EXPECT_THAT(TakeCallLog(), ElementsAre("a1", "a2", "a3"));
  RunLoop();
  EXPECT_THAT(TakeCallLog(), IsEmpty());
  EXPECT_FALSE(node->HasEvents());
}

TEST_F(Tree, CallsListenersByPriorityUntilOneConsumesTheEvent) {
  const auto low = Make<Listener>("low", -1), first = Make<Listener>("first"), second = Make<Listener>("second"),
             high = Make<Listener>("high", 5), below = Make<Listener>("below");
  const auto subNode = Make<ObjLogicNode>();
  node->AttachNode(subNode);
  subNode->AttachListener(key, below.Get());
  for (const auto& listener : {low, first, second, high}) EXPECT_TRUE(node->AttachListener(key, listener.Get()));
  PostAndRunLoops(1);
  EXPECT_THAT(TakeCallLog(), ElementsAre("high1", "first1", "second1", "low1", "below1"));

  const auto consumer = Make<Listener>("consumer");
  consumer->consumesEvents = true;
  node->AttachListener(key, consumer.Get());
  PostAndRunLoops(2);
  EXPECT_THAT(TakeCallLog(), ElementsAre("high2", "first2", "second2", "consumer2"));
}

TEST_F(Tree, RefusesToAttachAListenerTwiceOrToDetachAnUnknownOne) {
  const auto first = Make<Listener>("first");
  EXPECT_TRUE(node->AttachListener(key, first.Get()));
  EXPECT_FALSE(node->AttachListener(key, first.Get()));
  EXPECT_THAT(TakeFailures(), ElementsAre(testing::HasSubstr("ObjLogicNode._AttachListenerSync: duplicated -> ")));
  EXPECT_TRUE(node->DetachListener(key, first.Get()));
  EXPECT_FALSE(node->DetachListener(key, first.Get()));
  EXPECT_FALSE(node->DetachListener(EventId::M2L_AddSkill, first.Get()));
  // 18 is M2L_AddSkill, to which nothing ever listened.
  EXPECT_THAT(TakeFailures(), ElementsAre(testing::HasSubstr("_DetachListenerSync: no event listener for -> 18 on ")));
}

TEST_F(Tree, CallsTheNextListenerIfOneHasEndedOrFails) {
  const auto ended = Make<Listener>("ended", 1), fails = Make<Listener>("fails"), next = Make<Listener>("next");
  for (const auto& listener : {ended, fails, next}) node->AttachListener(key, listener.Get());
  ended->Finish();  // as when its owner is destroyed
  fails->onEvent = [] { throw Failure("no world"); };
  PostAndRunLoops(1);
  EXPECT_THAT(TakeCallLog(), ElementsAre("fails1", "next1"));
  const auto failures = TakeFailures();
  ASSERT_EQ(failures.size(), 1u);
  EXPECT_THAT(failures[0], testing::MatchesRegex("ObjLogicNode.TriggerEvent: listener -> .*, excepton -> no world"));
}

TEST_F(Tree, ListenersMayLeaveAndComeWhileAnEventIsHandled) {
  const auto leaves = Make<Listener>("leaves"), missed = Make<Listener>("missed"), last = Make<Listener>("last"),
             late = Make<Listener>("late");
  for (const auto& listener : {leaves, missed, last}) node->AttachListener(key, listener.Get());
  leaves->onEvent = [&] { node->DetachListener(key, leaves.Get()); };
  last->onEvent = [&] { node->AttachListener(key, late.Get()); };
  PostAndRunLoops(1);
  // When a listener leaves, the next one moves to its place, which the dispatch has passed already, and misses this
  // event.
  EXPECT_THAT(TakeCallLog(), ElementsAre("leaves1", "last1", "late1"));
}

TEST_F(Tree, SortsSubNodesAndDetachesThemFromTheBottom) {
  const auto a = Make<LoggingNode>("a"), b = Make<LoggingNode>("b", 500), c = Make<LoggingNode>("c"),
             d = Make<LoggingNode>("d", 999), e = Make<LoggingNode>("e");
  for (const auto& child : {a, b, c, d}) EXPECT_TRUE(node->AttachNode(child));
  b->AttachNode(e);
  EXPECT_FALSE(node->AttachNode(a));
  EXPECT_THAT(TakeFailures(), ElementsAre(testing::HasSubstr("found duplicated LogicNode")));
  TakeCallLog();
  node->OnLogicNodeUpdate(0);
  EXPECT_THAT(TakeCallLog(), ElementsAre("d", "b", "e", "a", "c"));  // by priority; e is below b
  EXPECT_TRUE(node->DetachNode(c.Get()));
  EXPECT_FALSE(node->DetachNode(c.Get()));
  EXPECT_TRUE(node->DetachAllSubNodes());
  EXPECT_THAT(TakeCallLog(), ElementsAre("-c", "-d", "-e", "-b", "-a"));  // e leaves before b, which is above it
  EXPECT_EQ(a->ParentNode(), nullptr);
  EXPECT_FALSE(a->SendEventAsync(MakeEvent()));
}

TEST_F(Tree, ChangesItsNodesOnlyInTheLoopAfterADispatch) {
  const auto old = Make<LoggingNode>("old"), fresh = Make<LoggingNode>("fresh");
  const auto listener = Make<Listener>("event ");
  root->AttachNode(old);
  node->AttachListener(key, listener.Get());
  listener->onEvent = [&] {
    EXPECT_TRUE(root->DetachNode(old.Get()));
    EXPECT_TRUE(root->AttachNode(fresh));
    EXPECT_EQ(old->NodeStatus(), AttachableStatus::Detaching);
  };
  Post(1);
  RunLoop();
  TakeCallLog();
  RunLoop();
  EXPECT_THAT(TakeCallLog(), ElementsAre("event 1"));  // neither node is updated
  RunLoop();
  EXPECT_THAT(TakeCallLog(), ElementsAre("-old", "+fresh", "fresh"));
}

TEST_F(Tree, KeepsTheChangesOfAnInactiveNodeUntilItIsActiveAgain) {
  const auto listener = Make<Listener>("event ");
  node->AttachListener(key, listener.Get());
  listener->onEvent = [&] {
    node->AttachNode(Make<LoggingNode>("fresh"));
    node->IsNodeActive = false;
  };
  PostAndRunLoops(1);
  RunLoop(), RunLoop();
  EXPECT_THAT(TakeCallLog(), ElementsAre("event 1"));
  node->IsNodeActive = true;
  RunLoop();
  EXPECT_THAT(TakeCallLog(), ElementsAre("+fresh", "fresh"));
}

// OnAttached() may attach another node while the tree applies queued changes. The next loop attaches that node.
TEST_F(Tree, KeepsAChangeThatIsRequestedWhileOthersAreApplied) {
  struct Opener : ObjLogicNode {
    void OnAttached(IGLogicNode& parent) override { parent.AttachNode(next); }
    Ref<ObjLogicNode> next = Make<LoggingNode>("next");
  };
  const auto listener = Make<Listener>("");
  node->AttachListener(key, listener.Get());
  listener->onEvent = [&] { root->AttachNode(Make<Opener>()); };
  PostAndRunLoops(1);
  TakeCallLog();
  RunLoop();
  EXPECT_THAT(TakeCallLog(), IsEmpty());
  RunLoop();
  EXPECT_THAT(TakeCallLog(), ElementsAre("+next", "next"));
}

// A node may detach itself in OnDetached(), since it doesn't know there that its parent is detaching it already.
TEST_F(Tree, DetachesANodeOnceIfItAlsoDetachesItself) {
  struct Leaver : ObjLogicNode {
    void OnDetached(IGLogicNode& parent) override {
      ++left;
      parent.DetachNode(this);
    }
    int left = 0;
  };
  const auto leaver = Make<Leaver>();
  root->AttachNode(leaver);
  root->AttachNode(Make<LoggingNode>("other"));
  root->DetachAllSubNodes();
  EXPECT_EQ(leaver->left, 1);
  EXPECT_THAT(TakeCallLog(), ElementsAre("+other", "-other"));
}

// A scene may be destroyed while UpdateLogicTree() applies queued changes. This detaches all its nodes at once.
TEST_F(Tree, CanBeTakenApartWhileChangesAreApplied) {
  struct Scene : ObjLogicNode {
    void TakeApart() { DetachWithSubNodes(); }
  };
  struct SceneDestroyer : ObjLogicNode {
    void OnAttached(IGLogicNode& parent) override { dynamic_cast<Scene&>(*parent.RootNode()).TakeApart(); }
  };
  root->DetachNode(node.Get());
  root = Make<Scene>();
  root->AttachNode(node);
  root->AttachNode(Make<LoggingNode>("other"));

  // A node that is attached while an event is handled is a queued change. The next loop applies it.
  const auto listener = Make<Listener>("");
  node->AttachListener(key, listener.Get());
  listener->onEvent = [&] { node->AttachNode(Make<SceneDestroyer>()); };
  PostAndRunLoops(1);
  TakeCallLog();
  RunLoop();
  EXPECT_THAT(TakeCallLog(), ElementsAre("-other"));  // the only one of these nodes that logs anything
  EXPECT_THAT(root->SubNodes(), IsEmpty());
}

TEST_F(Tree, GoesOnWithTheOtherNodesIfOneFails) {
  struct Failing : ObjLogicNode {
    void OnAttached(IGLogicNode&) override { throw Failure("attached"); }
    void OnLogicNodeUpdate(FP) override { throw Failure("updated"); }
    void OnDetached(IGLogicNode&) override { throw Failure("detached"); }
  };
  const auto failing = Make<Failing>();
  const auto other = Make<LoggingNode>("other");
  root->AttachNode(failing);
  root->AttachNode(other);
  TakeCallLog();
  RunLoop();
  root->DetachAllSubNodes();
  EXPECT_THAT(TakeCallLog(), ElementsAre("other", "-other"));
  EXPECT_FALSE(failing->ParentNode());
  EXPECT_THAT(TakeFailures(), ElementsAre(testing::EndsWith(": attached"), testing::EndsWith(": updated"),
                                          testing::EndsWith(": detached")));
}

TEST_F(Tree, KeepsEventsWhileInactiveAndRefusesNewOnes) {
  const auto listener = Make<Listener>("a");
  node->AttachListener(key, listener.Get());
  Post(1);
  node->IsNodeActive = false;
  EXPECT_FALSE(node->SendEventAsync(MakeEvent()));
  constexpr bool evenIfInactive = true;
  EXPECT_TRUE(node->SendEventAsync(MakeEvent(2), evenIfInactive));
  RunLoop(), RunLoop();
  EXPECT_THAT(TakeCallLog(), IsEmpty());
  node->IsNodeActive = true;
  RunLoop(), RunLoop();
  EXPECT_THAT(TakeCallLog(), ElementsAre("a1", "a2"));
  // The root is attached to no node, so it takes no events.
  EXPECT_FALSE(root->SendEventAsync(MakeEvent()));
}

// The defaults are a part of these events, although no sender in the game relies on them.
TEST(Events, HaveDefaults) {
  EXPECT_EQ(LMEvent_GotoNextMap{}.MapTitle, "地图名字");  // "name of the map"
  EXPECT_TRUE(LMEvent_OnGameOver{}.ShowOverPanel);
  EXPECT_EQ(MLEvent_AloneRevive{}.OptType, MLEvent_AloneRevive::revive);
}

TEST(Events, CanOnlyBeReadAsWhatTheyAre) {
  const auto event = FakeObjPoolMgr::FetchAutoRecycleObj(LMEvent_L2M_CreateNPCView{.NPCID = 7});
  EXPECT_EQ(event->As<LMEvent_L2M_CreateNPCView>().NPCID, 7);
  // Events to different cores may have the same key. These two have 170.
  EXPECT_EQ(int(event->EventKey()), 170);
  EXPECT_EQ(event->EventKey(), MLEvent_M2L_FirstTaskGuide::Key);
  EXPECT_THROW(event->As<MLEvent_M2L_FirstTaskGuide>(), Failure);
}

TEST(Bridges, RefuseImmediateDeliveryAndDropEventsWithoutACore) {
  callLog.clear();
  X2LBridge::Post(MLEvent_AddBuff{});  // is dropped: the core isn't running
  const auto core = Make<ObjLogicNode>();
  const auto bridge = X2LBridge::InitStaticInstance();
  core->AttachNode(bridge);
  const auto listener = Make<Listener>("a");
  bridge->AttachListener(key, listener.Get());
  const auto event = FakeObjPoolMgr::FetchAutoRecycleObj(MLEvent_AddBuff{.buffID = 3});
  EXPECT_FALSE(bridge->SendEventSync(event));
  EXPECT_THAT(TakeFailures(), ElementsAre("X2LBridge.SendEventSync: don't Call this func, it's not safe"));
  EXPECT_TRUE(bridge->SendEventSyncOnlyWhenYouKnownWhatYouAreDoing(event));  // safe on the core's own thread
  EXPECT_THAT(TakeCallLog(), ElementsAre("a3"));
  X2LBridge::ShutdownStaticInstance();
  EXPECT_FALSE(X2LBridge::IsValid());
}

TEST(Bridges, TellOnlyTheNamesThatTheOwnHeroSees) {
  const auto core = Make<ObjLogicNode>();
  const auto bridge = X2MBridge::InitStaticInstance();
  core->AttachNode(bridge);
  constexpr int entity = 1;
  constexpr bool show = true;
  for (const bool isOwnHero : {false, true}) {
    X2MBridge::Send_LMEvent_MapItemShowName(entity, show, isOwnHero);
    EXPECT_EQ(bridge->HasEvents(), isOwnHero);
  }
  X2MBridge::ShutdownStaticInstance();
}
