#include <gmock/gmock.h>

#include "core/framework/pools.h"
#include "core/framework/state_machines.h"
#include "support/config.h"
#include "support/engine.h"

using testing::ElementsAre;

namespace {

std::string callLog;  // what the states and listeners below were called with
std::string TakeCallLog() { return std::exchange(callLog, ""); }

struct State : FiniteState {  // logs "A2" when state A begins with two parameters
  explicit State(char name) : name(name) {}
  void Begin(const Parameters& parameters) override { callLog += name + std::to_string(parameters.size()); }
  void End(bool abort) override { callLog += abort ? "abort " : "end "; }
  void Run() override { callLog += "run "; }
  const char name;
};
struct StateA : State {
  StateA() : State('A') {}
};
struct StateB : State {
  StateB() : State('B') {}
};

struct ChangeListener : Object {
  void OnStateChange(FiniteState& state, const FiniteStateChangeEventArgs& args) { Add(state, args, "s"); }
  void OnMachineChange(FiniteStateMachine&, const FiniteStateChangeEventArgs& args) { Add(args.State, args, "m"); }
  // Logs "m0A" if the machine raises the event, and "s0A" if the state does. The number is FiniteStateChangeAction: 0
  // state A has begun, 1 it is ending, 2 it has ended.
  void Add(FiniteState& state, const FiniteStateChangeEventArgs& args, const char* source) {
    callLog += source + std::to_string(int(args.Action)) + dynamic_cast<State&>(state).name + " ";
  }
  void OnAnimationEvent(Object&, const EventRaiseEventArgs& args) {
    callLog += args.RaisedEvent.EventName + " " +
               std::any_cast<AnimatorStateInfo>(args.RaisedEvent.Parameters.at(0)).name + ";";
  }
};

// Logs "+2" when state 2 begins, and "-2(1)" when it ends because of a change to state 1. When state 2 ends, it asks
// for a change to state 3 itself.
struct NumberedState : FsmStateBase {
  explicit NumberedState(CommonFsm& fsm, int key) : fsm(fsm), key(key) {}
  void Enter() override { callLog += "+" + std::to_string(key); }
  void Leave() override {
    callLog += "-" + std::to_string(key) + "(" + std::to_string(fsm.GetCurState()) + ")";
    if (key == 2) fsm.SetState(3);
  }
  void Update(FP step) override { callLog += step == 0.5_fp ? "half" : "?"; }
  CommonFsm& fsm;
  const int key;
};

}  // namespace

TEST(FiniteStateMachine, KeepsTheFirstStateOfEachClass) {
  const auto machine = Make<FiniteStateMachine>();
  const auto a = Make<StateA>(), anotherA = Make<StateA>();
  machine->RegisterInitialState(a);
  ErrorLog log;
  machine->RegisterInitialState(anotherA);
  EXPECT_THAT(log.Take(), testing::IsEmpty());
  machine->RegisterState(anotherA);
  EXPECT_THAT(log.Take(), ElementsAre(testing::HasSubstr("already has a record for state of type")));
  EXPECT_EQ(machine->FindState(typeid(StateA)), Ref<FiniteState>(a));
  EXPECT_TRUE(machine->InitialStateType == typeid(StateA));
}

TEST(FiniteStateMachine, ChangesTheStateInTheNextUpdateAndRaisesEachStep) {
  const auto machine = Make<FiniteStateMachine>();
  const auto a = Make<StateA>();
  const auto b = Make<StateB>();
  const auto changes = Make<ChangeListener>();
  machine->RegisterInitialState(a);  // the machine doesn't enter it by itself
  machine->RegisterState(b);
  b->StateChange.Add({changes.Get(), &ChangeListener::OnStateChange});
  machine->StateChange.Add({changes.Get(), &ChangeListener::OnMachineChange});
  machine->Update();
  EXPECT_EQ(TakeCallLog(), "");

  machine->PostStateChange(typeid(StateB));
  machine->PostStateChange(typeid(StateA), {1, 2});  // replaces the first change
  EXPECT_EQ(TakeCallLog(), "");
  machine->Update();
  EXPECT_EQ(TakeCallLog(), "A2m0A run ");
  machine->PostStateChange(typeid(StateB));
  machine->Update();
  EXPECT_EQ(TakeCallLog(), "m1A end m2A B0s0B m0B run ");
  machine->Abort();
  machine->Update();
  EXPECT_EQ(TakeCallLog(), "abort ") << "an abort raises no events";
  ErrorLog log;
  machine->PostStateChange(typeid(int));
  machine->Update();
  EXPECT_THAT(log.Take(), ElementsAre("Trying to change to unregistered state of type 'int'"));
}

TEST(CommonFsm, ChangesAtOnceAndKeepsTheStateThatLeaveHasSet) {
  CommonFsm fsm(/*defaultState=*/1);
  EXPECT_THROW(fsm.Start(), Failure) << "it isn't registered yet";
  for (int key = 1; key <= 3; ++key) fsm.RegistState(key, Make<NumberedState>(fsm, key));
  fsm.Start();
  fsm.SetState(1);  // the current state
  fsm.SetState(4);  // doesn't exist
  EXPECT_EQ(TakeCallLog(), "+1");
  fsm.SetState(2);
  fsm.UpdateState(0.5f);
  EXPECT_EQ(TakeCallLog(), "-1(2)+2half");
  // The change to state 3, which state 2 makes while it ends, comes in the middle of the change to state 1. An old
  // rule, kept on purpose: so state 1 ends without having begun, and state 3 begins twice.
  fsm.SetState(1);
  EXPECT_EQ(TakeCallLog(), "-2(1)-1(3)+3+3");
  EXPECT_EQ(fsm.GetCurState(), 3);
}

// A VisualFSM is a state machine that a designer draws as an animation controller.
TEST_F(EngineTest, AVisualFsmPassesOnTheEventsOfItsController) {
  const auto lamp = Make<AnimationController>();
  lamp->states = {{"dark"}, {"lit"}};
  lamp->triggers = {{"Off", "dark"}, {"On", "lit"}};
  lamp->makeBehaviour = [] { return Ref<StateMachineBehaviour>(Make<VisualFSMHandler>()); };
  Assets::AddAsset("prefab/statemachine/lamp", lamp);
  const auto changes = Make<ChangeListener>();
  VisualFSM& machine = VisualFSM::StartFSM("prefab/statemachine/lamp", "lamp", {{0, "Off"}, {1, "On"}});
  machine.EventRaise.Add({changes.Get(), &ChangeListener::OnAnimationEvent});
  RunFrame(0);
  machine.CrossFadeTriggerState(7);  // doesn't exist
  machine.CrossFadeTriggerState(1);
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "OnStateEnter dark;OnStateExit dark;OnStateEnter lit;");
  EXPECT_FALSE(VisualFSM::StartFSM("prefab/statemachine/none", "none", {}).Loaded());
}

// --- pools

namespace {

struct Single : Singleton<Single> {
  void Init() override {  // may ask for the instance already
    EXPECT_EQ(GetInstance().Get(), this);
    callLog += "init ";
  }
  void DeInit() override { callLog += "deinit "; }
};

struct Row {
  explicit Row(std::string name) : name(std::move(name)) { callLog += "row "; }
  const std::string name;
};

struct NumberPool : CommonPool<int> {
  int AllocObject() override { return ++last; }
  int last = 0;
};

struct Counted : Object, IRefCounter {
  explicit Counted(char name) : name(name) { Retain(); }
  using IRefCounter::Release;
  void Dispose() override { callLog += name; }
  const char name;
};

}  // namespace

TEST(Singleton, IsCreatedOnFirstUseAndAgainAfterDestroyInstance) {
  EXPECT_FALSE(Single::HasInstance());
  const Ref<Single> first = Single::GetInstance();
  EXPECT_EQ(first, Single::GetInstance());
  Single::DestroyInstance();
  Single::DestroyInstance();  // the second time has no effect
  EXPECT_FALSE(Single::HasInstance());
  EXPECT_NE(first, Single::GetInstance());
  Single::DestroyInstance();
  EXPECT_EQ(TakeCallLog(), "init deinit init deinit ");
}

TEST(Pools, ObjectPoolMgrReusesTheOldestFreeObject) {
  const std::string rowTemplate = "a line of the shop";
  const auto onDespawn = [](Row&) { callLog += "back "; };
  ObjectPoolMgr<Row, std::string> rows(rowTemplate, /*add=*/{}, onDespawn);
  Row &first = rows.Add(), &second = rows.Add();
  EXPECT_EQ(first.name, rowTemplate);
  rows.Despawn(second);
  rows.Clear();
  rows.Clear();
  EXPECT_EQ(TakeCallLog(), "row row back back ") << "a free row isn't despawned again";
  EXPECT_EQ(&rows.Add(), &second);
  EXPECT_EQ(&rows.Add(), &first);
  EXPECT_EQ(TakeCallLog(), "") << "no new rows";
}

TEST(Pools, CommonPoolReusesTheObjectThatWasReleasedLast) {
  NumberPool numbers;
  const int number = numbers.Get();
  numbers.Alloc(2);
  EXPECT_EQ(numbers.countActive(), 1);
  numbers.Release(number);
  ErrorLog log;
  numbers.Release(number);
  EXPECT_EQ(log.Take().size(), 1) << "it was released already";
  EXPECT_EQ(numbers.countInactive(), 3);
  EXPECT_EQ(numbers.Get(), number);
  numbers.Dispose();
  EXPECT_THROW(numbers.Get(), Failure);
}

TEST(Pools, ReleaseListReleasesTheLastObjectFirst) {
  ReleaseList list;
  const auto a = Make<Counted>('a'), b = Make<Counted>('b'), c = Make<Counted>('c');
  for (const auto& counted : {a, b, c}) list.Add(counted);
  b->Retain();  // so b has another user
  list.Dispose();
  EXPECT_EQ(TakeCallLog(), "ca");
  b->Release();
  EXPECT_EQ(TakeCallLog(), "b");
}

TEST(Pair, HasAHashCodeOfBothValues) {
  EXPECT_EQ((Pair<int, int>{1, 2}.GetHashCode()), 2 * 64536 + 1);  // an odd factor, kept on purpose: it isn't 65536
}
