// Three ways to be in one state at a time. The connection uses the second one, nothing here the others. Main thread.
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

// --- states by their class. A change is posted, and made when the machine is next updated.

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
  virtual void End(bool /*abort*/) {}
  virtual void Run() {}
  HandlerList<FiniteState&, const FiniteStateChangeEventArgs&> StateChange;
};

class FiniteStateMachine : public Object {
 public:
  void RegisterState(const Ref<FiniteState>& state) { RegisterState(typeid(*state), state); }
  void RegisterState(std::type_index type, Ref<FiniteState> state);  // none takes the record away
  void RegisterInitialState(const Ref<FiniteState>& state) { RegisterInitialState(typeid(*state), state); }
  void RegisterInitialState(std::type_index type, Ref<FiniteState> state);
  Ref<FiniteState> FindState(std::type_index type) const;
  template <class T>
  T* GetState() const {  // the first one of that class or derived from it
    for (const auto& [type, state] : states) {
      if (T* const found = dynamic_cast<T*>(state.Get())) return found;
    }
    return nullptr;
  }

  void PostStateChange(std::type_index type, FiniteState::Parameters parameters = {});  // the last one counts
  void Update();  // ends one state, begins the next and runs it
  void Abort();   // nobody is told
  void Clear();

  Ref<FiniteState> CurrentState;
  std::type_index InitialStateType = typeid(void);                                  // only a note
  HandlerList<FiniteStateMachine&, const FiniteStateChangeEventArgs&> StateChange;  // after the state's own

 private:
  struct Change {
    std::type_index type;
    FiniteState::Parameters parameters;
  };
  using Record = std::pair<std::type_index, Ref<FiniteState>>;
  void OnStateChange(FiniteStateChangeAction action, const Ref<FiniteState>& state);
  std::vector<Record> states;  // as they were registered
  std::optional<Change> pending;
};

// --- states of an animation controller, whose triggers are named after the values of an enumeration

class VisualFSM;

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
  using StateNames = std::map<int, std::string>;
  // On a node of its own. It hears nothing while its controller is missing.
  static VisualFSM& StartFSM(const std::string& path, const std::string& name, StateNames states);

  void CrossFadeTriggerState(int state);  // unknown states change nothing
  void ResetTriggerState(int state);
  void CrossFade(const std::string& animation) { FSMAnimator->CrossFade(animation); }
  void OnAnimatorControllerLoaded(Ref<AnimationController> controller);
  bool Loaded() const;

  // "OnStateEnter" and "OnStateExit", with the state's info and that of the layer's current one.
  HandlerList<Object&, const EventRaiseEventArgs&> EventRaise;

  // --- nothing here calls these
  void CrossFadeValueState(const std::string& name, std::variant<bool, int, float> value);
  void NotifyListener(const std::string& name, const AnimatorStateInfo& state);

 private:
  Weak<Animator> FSMAnimator;
  StateNames FSMStateType;
};

// --- states by number, changed at once

class FsmStateBase : public Object {
 public:
  virtual void Enter() {}
  virtual void Update(FP) {}
  virtual void Leave() {}
};

class CommonFsm {
 public:
  explicit CommonFsm(int defaultState) : mDefaultState(defaultState) {}
  void RegistState(int key, Ref<FsmStateBase> state) { mStates.emplace(key, std::move(state)); }  // the first one stays
  bool HasState(int key) const { return mStates.contains(key); }
  void Start();
  void SetState(int key);  // nothing happens for the current and for an unknown one
  void UpdateState(float seconds);
  int GetCurState() const { return mCurState; }

 private:
  FsmStateBase* Current() const;
  const int mDefaultState;
  int mPrevState = 0, mCurState = 0;
  std::map<int, Ref<FsmStateBase>> mStates;
};
