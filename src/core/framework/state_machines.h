// Three state machines. QVNetwork uses VisualFSM; nothing here uses FiniteStateMachine and CommonFsm. Main thread.
#pragma once

#include <any>
#include <map>
#include <optional>
#include <typeindex>
#include <vector>

#include "core/framework/event_args.h"
#include "core/framework/qv_behaviour.h"
#include "platform/engine/animator.h"
#include "platform/fixed.h"
#include "platform/handler.h"

// --- FiniteStateMachine: a state is found by its class. PostStateChange() asks for a change, and Update() makes it.

class FiniteState;
class FiniteStateMachine;

enum class FiniteStateChangeAction { Begun, Ending, Ended };

struct FiniteStateChangeEventArgs {
  FiniteStateChangeAction Action;
  FiniteState& State;
};

class FiniteState : public Object {
 public:
  using Parameters = std::vector<std::any>;
  virtual void Begin(const Parameters&) {}
  virtual void End(bool /*abort*/) {}  // abort: Abort() ends the state, and no other follows
  virtual void Run() {}
  HandlerList<FiniteState&, const FiniteStateChangeEventArgs&> StateChange;
};

class FiniteStateMachine : public Object {
 public:
  void RegisterState(const Ref<FiniteState>& state) { RegisterState(typeid(*state), state); }
  void RegisterState(std::type_index type, Ref<FiniteState> state);  // null: removes the state of that class
  void RegisterInitialState(const Ref<FiniteState>& state) { RegisterInitialState(typeid(*state), state); }
  void RegisterInitialState(std::type_index type, Ref<FiniteState> state);
  Ref<FiniteState> FindState(std::type_index type) const;
  template <class T>
  T* GetState() const {  // the first state that is a T; null: none
    for (const auto& [type, state] : states) {
      if (T* const found = dynamic_cast<T*>(state.Get())) return found;
    }
    return nullptr;
  }

  void PostStateChange(std::type_index type, FiniteState::Parameters parameters = {});  // replaces an earlier one
  void Update();  // makes the posted change, and runs the current state
  void Abort();   // ends the current state without raising StateChange
  void Clear();

  Ref<FiniteState> CurrentState;
  std::type_index InitialStateType = typeid(void);                                  // nothing reads it
  HandlerList<FiniteStateMachine&, const FiniteStateChangeEventArgs&> StateChange;  // raised after that of the state

 private:
  struct Change {
    std::type_index type;
    FiniteState::Parameters parameters;
  };
  using Record = std::pair<std::type_index, Ref<FiniteState>>;
  void OnStateChange(FiniteStateChangeAction action, const Ref<FiniteState>& state);
  std::vector<Record> states;  // in the order of registration
  std::optional<Change> pending;
};

// --- VisualFSM: an animation controller is the state machine. The values of an enumeration name its triggers.

class VisualFSM;

// Passes the events of the animation controller on to its VisualFSM.
class VisualFSMHandler : public StateMachineBehaviour {
 private:
  friend VisualFSM;
  void OnStateEnter(Animator& from, const AnimatorStateInfo& state, int) override {
    Raise("OnStateEnter", state, from);
  }
  void OnStateExit(Animator& from, const AnimatorStateInfo& state, int) override { Raise("OnStateExit", state, from); }
  void Raise(const char* name, const AnimatorStateInfo& state, const Animator& animator);
  Weak<VisualFSM> machine;
};

class VisualFSM : public QVBehaviour {
 public:
  using StateNames = std::map<int, std::string>;  // the trigger of each value of the enumeration
  // Creates a machine on a new node. `path` is that of the animation controller. If that is missing, the machine does
  // nothing until OnAnimatorControllerLoaded() is called.
  static VisualFSM& StartFSM(const std::string& path, const std::string& name, StateNames states);

  void CrossFadeTriggerState(int state);  // sets its trigger; does nothing for an unknown state
  void ResetTriggerState(int state);
  void CrossFade(const std::string& animation) { FSMAnimator->CrossFade(animation); }
  void OnAnimatorControllerLoaded(Ref<AnimationController> controller);
  bool Loaded() const;

  // Raises "OnStateEnter" and "OnStateExit". The parameters are two AnimatorStateInfo: of that state, and of the
  // current one.
  HandlerList<Object&, const EventRaiseEventArgs&> EventRaise;

  // --- nothing here calls these
  void CrossFadeValueState(const std::string& name, std::variant<bool, int, float> value);
  void NotifyListener(const std::string& name, const AnimatorStateInfo& state);

 private:
  Weak<Animator> FSMAnimator;
  StateNames FSMStateType;
};

// --- CommonFsm: a state is found by its number. SetState() changes it at once.

class FsmStateBase : public Object {
 public:
  virtual void Enter() {}
  virtual void Update(FP) {}  // s
  virtual void Leave() {}
};

class CommonFsm {
 public:
  explicit CommonFsm(int defaultState) : mDefaultState(defaultState) {}
  // Does nothing if there is a state for this key.
  void RegistState(int key, Ref<FsmStateBase> state) { mStates.emplace(key, std::move(state)); }
  bool HasState(int key) const { return mStates.contains(key); }
  void Start();            // enters the default state; throws if it isn't registered
  void SetState(int key);  // does nothing for the current state and for an unknown one
  void UpdateState(float seconds);
  int GetCurState() const { return mCurState; }

 private:
  FsmStateBase* Current() const;
  const int mDefaultState;
  int mPrevState = 0;  // for debuggers
  int mCurState = 0;
  std::map<int, Ref<FsmStateBase>> mStates;
};
