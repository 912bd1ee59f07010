/*
 * Tests state machines, a singleton, object pools and a pair's hash, mostly by comparing a shared
 * log of calls with the order that is expected. The states, listeners and some pooled objects
 * append to callLog from their callbacks, and TakeCallLog() returns the entries and empties it. No
 * fixture clears this global, so a test has to take all that it logs, or a later test in the same
 * process finds the rest. FiniteStateMachine finds its states by class and changes them in
 * Update(), while CommonFsm finds them by number and changes them within SetState().
 */
#include <gmock/gmock.h>

#include "core/framework/pools.h"
#include "core/framework/state_machines.h"
#include "support/config.h"
#include "support/engine.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::vector<std::string> callLog;  // the calls of the states and listeners below, in their order
std::vector<std::string> TakeCallLog() { return std::exchange(callLog, {}); }

struct State : FiniteState {
  explicit State(std::string name) : name(std::move(name)) {}
  void Begin(const Parameters& parameters) override {
    callLog.push_back(name + " begins with " + std::to_string(parameters.size()) + " parameters");
  }
  void End(bool abort) override { callLog.push_back(name + (abort ? " is aborted" : " ends")); }
  void Run() override { callLog.push_back(name + " runs"); }
  const std::string name;
};
// The machine registers states by class, so a test of two states needs two classes and not just
// two names.
struct StateA : State {
  StateA() : State("A") {}
};
struct StateB : State {
  StateB() : State("B") {}
};

struct ChangeListener : Object {
  void OnStateChange(FiniteState& state, const FiniteStateChangeEventArgs& args) { Add("state", state, args); }
  // The sender is the machine here, so the state that the change is about comes from the
  // arguments.
  void OnMachineChange(FiniteStateMachine&, const FiniteStateChangeEventArgs& args) {
    Add("machine", args.State, args);
  }
  // Logs "machine: A has begun" if the machine raises this event, and "state: A has begun" if the state does.
  void Add(const std::string& source, FiniteState& state, const FiniteStateChangeEventArgs& args) {
    // An action without an entry makes at() throw, which fails the test instead of logging a wrong
    // text.
    const std::map<FiniteStateChangeAction, std::string> actions{{FiniteStateChangeAction::Begun, "has begun"},
                                                                 {FiniteStateChangeAction::Ending, "is ending"},
                                                                 {FiniteStateChangeAction::Ended, "has ended"}};
    callLog.push_back(source + ": " + dynamic_cast<State&>(state).name + " " + actions.at(args.Action));
  }
  void OnAnimationEvent(Object&, const EventRaiseEventArgs& args) {
    callLog.push_back(args.RaisedEvent.EventName + " " +
                      std::any_cast<AnimatorStateInfo>(args.RaisedEvent.Parameters.at(0)).name);
  }
};

// When state 2 ends, it changes to state 3 itself.
struct NumberedState : FsmStateBase {
  explicit NumberedState(CommonFsm& fsm, int key) : fsm(fsm), key(key) {}
  void Enter() override { callLog.push_back(std::to_string(key) + " begins"); }
  void Leave() override {
    // The machine has already switched its key when it calls Leave(), so this logs the state that
    // comes next, as in "1 ends for 2".
    callLog.push_back(std::to_string(key) + " ends for " + std::to_string(fsm.GetCurState()));
    if (key == 2) fsm.SetState(3);
  }
  void Update(FP step) override {
    callLog.push_back(std::to_string(key) + " runs for " + std::to_string((step * 1000).Floor()) + " ms");
  }
  CommonFsm& fsm;
  const int key;
};

}  // namespace

TEST(FiniteStateMachine, KeepsTheFirstStateOfEachClass) {
  const auto machine = Make<FiniteStateMachine>();
  const auto a = Make<StateA>(), anotherA = Make<StateA>();
  machine->RegisterInitialState(a);
  ErrorLog log;
  // A second initial state of the same class is ignored silently, while RegisterState() below logs
  // an error for it. Both leave the first object registered.
  machine->RegisterInitialState(anotherA);
  EXPECT_THAT(log.Take(), IsEmpty());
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
  // Only B has a listener of its own, so A's changes are logged with "machine:" alone. For B, the
  // state's event comes before the machine's.
  b->StateChange.Add({changes.Get(), &ChangeListener::OnStateChange});
  machine->StateChange.Add({changes.Get(), &ChangeListener::OnMachineChange});
  // No change is posted yet, so this update neither begins nor runs A, although A is the initial
  // state.
  machine->Update();
  machine->PostStateChange(typeid(StateB));
  machine->PostStateChange(typeid(StateA), {1, 2});  // replaces the first change
  EXPECT_THAT(TakeCallLog(), IsEmpty());
  machine->Update();
  EXPECT_THAT(TakeCallLog(), ElementsAre("A begins with 2 parameters", "machine: A has begun", "A runs"));
  // Without a list of parameters, the state begins with none, and those of the previous change
  // aren't kept.
  machine->PostStateChange(typeid(StateB));
  machine->Update();
  EXPECT_THAT(TakeCallLog(),
              ElementsAre("machine: A is ending", "A ends", "machine: A has ended", "B begins with 0 parameters",
                          "state: B has begun", "machine: B has begun", "B runs"));
  machine->Abort();
  // No state is current after Abort(), so this update adds no "B runs".
  machine->Update();
  EXPECT_THAT(TakeCallLog(), ElementsAre("B is aborted")) << "without events";
  ErrorLog log;
  machine->PostStateChange(typeid(int));
  machine->Update();
  EXPECT_THAT(log.Take(), ElementsAre("Trying to change to unregistered state of type 'int'"));
}

TEST(CommonFsm, ChangesAtOnceAndKeepsTheStateThatLeaveHasSet) {
  CommonFsm fsm(/*defaultState=*/1);
  // The failed Start() leaves the machine usable: the same object starts normally once its default
  // state 1 is registered.
  EXPECT_THROW(fsm.Start(), Failure) << "it isn't registered yet";
  for (int key = 1; key <= 3; ++key) fsm.RegistState(key, Make<NumberedState>(fsm, key));
  fsm.Start();
  fsm.SetState(1);  // the current state
  fsm.SetState(4);  // doesn't exist
  EXPECT_THAT(TakeCallLog(), ElementsAre("1 begins"));
  fsm.SetState(2);
  // The step is in seconds: 0.5 * 1000 gives the 500 ms in the log.
  fsm.UpdateState(0.5f);
  EXPECT_THAT(TakeCallLog(), ElementsAre("1 ends for 2", "2 begins", "2 runs for 500 ms"));
  // The change to state 3, which state 2 makes while it ends, comes in the middle of the change to state 1. So state 1
  // ends without having begun, and state 3 begins twice.
  fsm.SetState(1);
  // SetState(1) makes 1 current and then calls Leave() of state 2, hence "2 ends for 1". The
  // nested SetState(3) finds 1 as the current state, ends it and begins 3. Back in the outer call,
  // the state to begin is the current one, which is now 3 and no longer 1, so it begins again.
  EXPECT_THAT(TakeCallLog(), ElementsAre("2 ends for 1", "1 ends for 3", "3 begins", "3 begins"));
  EXPECT_EQ(fsm.GetCurState(), 3);
}

// A VisualFSM is a state machine that a designer draws as an animation controller.
TEST_F(EngineTest, AVisualFsmPassesOnTheEventsOfItsController) {
  const auto lamp = Make<AnimationController>();
  lamp->states = {{"dark"}, {"lit"}};
  // Each trigger leads to a state: the machine's number 1 stands for the trigger "On", which leads
  // to "lit".
  lamp->triggers = {{"Off", "dark"}, {"On", "lit"}};
  lamp->makeBehaviour = [] { return Ref<StateMachineBehaviour>(Make<VisualFSMHandler>()); };
  Assets::AddAsset("prefab/statemachine/lamp", lamp);
  const auto changes = Make<ChangeListener>();
  VisualFSM& machine = VisualFSM::StartFSM("prefab/statemachine/lamp", "lamp", {{0, "Off"}, {1, "On"}});
  machine.EventRaise.Add({changes.Get(), &ChangeListener::OnAnimationEvent});
  // The controller enters its first state, "dark", without a trigger.
  RunFrame(0);
  machine.CrossFadeTriggerState(7);  // doesn't exist
  machine.CrossFadeTriggerState(1);
  RunFrame(0);
  EXPECT_THAT(TakeCallLog(), ElementsAre("OnStateEnter dark", "OnStateExit dark", "OnStateEnter lit"));
  // A missing controller doesn't throw: the caller gets a machine that isn't loaded.
  EXPECT_FALSE(VisualFSM::StartFSM("prefab/statemachine/none", "none", {}).Loaded());
}

// --- pools

namespace {

struct Single : Singleton<Single> {
  void Init() override {  // may ask for the instance already
    // The instance has to be stored before Init() runs, or this call would find none and create
    // another one.
    EXPECT_EQ(GetInstance().Get(), this);
    callLog.push_back("init");
  }
  void DeInit() override { callLog.push_back("deinit"); }
};

// Logs its construction, so that a test can tell a new row from a reused one.
struct Row {
  explicit Row(std::string name) : name(std::move(name)) { callLog.push_back("new row"); }
  const std::string name;
};

struct NumberPool : CommonPool<int> {
  // Each new object is the next number, so equal numbers from the pool mean that it reused one.
  int AllocObject() override { return ++last; }
  int last = 0;
};

struct Counted : Object, IRefCounter {
  // The count starts at 1 for the user that will call Release(), here the ReleaseList. Dispose()
  // comes when the count falls to 0.
  explicit Counted(std::string name) : name(std::move(name)) { Retain(); }
  using IRefCounter::Release;
  void Dispose() override { callLog.push_back(name + " is disposed"); }
  const std::string name;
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
  // Ends the second instance too, which logs the last "deinit" and leaves none for a repeated run.
  Single::DestroyInstance();
  EXPECT_THAT(TakeCallLog(), ElementsAre("init", "deinit", "init", "deinit"));
}

TEST(Pools, ObjectPoolMgrReusesTheOldestFreeObject) {
  const std::string rowTemplate = "a line of the shop";
  const auto onDespawn = [](Row&) { callLog.push_back("back"); };
  ObjectPoolMgr<Row, std::string> rows(rowTemplate, /*add=*/{}, onDespawn);
  Row &first = rows.Add(), &second = rows.Add();
  EXPECT_EQ(first.name, rowTemplate);
  // The second row is returned before Clear() returns the first, so it is the oldest free one and
  // Add() hands it out first.
  rows.Despawn(second);
  rows.Clear();
  rows.Clear();
  EXPECT_THAT(TakeCallLog(), ElementsAre("new row", "new row", "back", "back")) << "each row is despawned only once";
  EXPECT_EQ(&rows.Add(), &second);
  EXPECT_EQ(&rows.Add(), &first);
  EXPECT_THAT(TakeCallLog(), IsEmpty()) << "no new rows";
}

TEST(Pools, CommonPoolReusesTheObjectThatWasReleasedLast) {
  NumberPool numbers;
  const int number = numbers.Get();
  // Adds two free objects without handing them out, so only the one from Get() is active. Its
  // release then makes 3 inactive ones, and the repeated release mustn't count it again.
  numbers.Alloc(2);
  EXPECT_EQ(numbers.countActive(), 1);
  numbers.Release(number);
  ErrorLog log;
  numbers.Release(number);
  EXPECT_EQ(log.Take().size(), 1) << "it was released already";
  EXPECT_EQ(numbers.countInactive(), 3);
  EXPECT_EQ(numbers.Get(), number);
  // After this, Get() throws instead of allocating a new object.
  numbers.Dispose();
  EXPECT_THROW(numbers.Get(), Failure);
}

TEST(Pools, ReleaseListReleasesTheLastObjectFirst) {
  ReleaseList list;
  const auto a = Make<Counted>("a"), b = Make<Counted>("b"), c = Make<Counted>("c");
  for (const auto& counted : {a, b, c}) list.Add(counted);
  // The counts are now 1, 2 and 1 for a, b and c. The list takes one from each, from c back to a,
  // so b is left with 1 and is disposed only by its other user's Release().
  b->Retain();  // by another user than the list
  list.Dispose();
  EXPECT_THAT(TakeCallLog(), ElementsAre("c is disposed", "a is disposed"));
  b->Release();
  EXPECT_THAT(TakeCallLog(), ElementsAre("b is disposed"));
}

TEST(Pair, HasAHashCodeOfBothValues) {
  // The second value is multiplied and the first one added, which gives 129073. The other way
  // round, it would be 64538.
  EXPECT_EQ((Pair<int, int>{1, 2}.GetHashCode()), 2 * 64536 + 1);  // the factor isn't 65536
}
