/*
 * Three independent machines. FiniteStateMachine holds a posted change until Update(), which ends
 * the old state, looks up the new one by its class, begins it and runs it in the same call.
 * VisualFSM leaves the transitions to an animation controller: it sets triggers, and
 * VisualFSMHandler sends the enter and exit events back to the listeners. CommonFsm switches
 * inside SetState(), without a queue.
 */
#include "core/framework/state_machines.h"

#include <algorithm>
#include <utility>

#include "core/log/diagnostic.h"
#include "platform/failure.h"

// --- FiniteStateMachine

Ref<FiniteState> FiniteStateMachine::FindState(std::type_index type) const {
  const auto found = std::ranges::find(states, type, &Record::first);
  return found == states.end() ? nullptr : found->second;
}

void FiniteStateMachine::RegisterState(std::type_index type, Ref<FiniteState> state) {
  // Only the record goes. If that state is the current one, it stays so and keeps running until
  // the next change.
  if (!state)
    std::erase_if(states, [&](const Record& record) { return record.first == type; });
  else if (FindState(type))
    Diagnostic::Error("The finite state machine already has a record for state of type '{0}'.", ClassName(type));
  else
    states.emplace_back(type, std::move(state));
}

void FiniteStateMachine::RegisterInitialState(std::type_index type, Ref<FiniteState> state) {
  // A class that is already registered is skipped without the error of RegisterState(), and
  // InitialStateType stays as it is.
  if (state && FindState(type)) return;
  if (state) InitialStateType = type;
  RegisterState(type, std::move(state));
}

void FiniteStateMachine::PostStateChange(std::type_index type, FiniteState::Parameters parameters) {
  pending = Change{type, std::move(parameters)};
}

void FiniteStateMachine::OnStateChange(FiniteStateChangeAction action, const Ref<FiniteState>& state) {
  const FiniteStateChangeEventArgs args{action, *state};
  state->StateChange(*state, args);
  StateChange(*this, args);
}

// A loop, since states may post the next change while they begin or end.
void FiniteStateMachine::Update() {
  while (pending) {
    // This Ref keeps the state alive even if a handler resets CurrentState.
    if (const Ref<FiniteState> old = CurrentState) {
      OnStateChange(FiniteStateChangeAction::Ending, old);
      old->End(false);  // false: not aborted
      // Raised while CurrentState is still the old state.
      OnStateChange(FiniteStateChangeAction::Ended, old);
      CurrentState = nullptr;
    }
    // Taken only after the old state has ended, so a change posted by its End() wins: with B
    // pending, if A posts C while it ends, B never begins. Emptied before Begin(), so a change
    // posted there stays for the next pass, which ends the new state before it has run.
    const Change change = *std::exchange(pending, {});
    if (const Ref<FiniteState> next = FindState(change.type)) {
      CurrentState = next;
      next->Begin(change.parameters);
      OnStateChange(FiniteStateChangeAction::Begun, next);
    } else {
      // The old state has already ended, so the machine now has no current state.
      Diagnostic::Error("Trying to change to unregistered state of type '{0}'", ClassName(change.type));
    }
  }
  if (const Ref<FiniteState> current = CurrentState) current->Run();
}

void FiniteStateMachine::Abort() {
  if (const Ref<FiniteState> old = CurrentState) {
    old->End(true);  // true: aborted
    CurrentState = nullptr;
  }
}

void FiniteStateMachine::Clear() {
  Abort();
  states.clear();
}

// --- VisualFSM

VisualFSM& VisualFSM::StartFSM(const std::string& path, const std::string& name, StateNames states) {
  Node& target = Node::Create("VisualFSM " + name);
  VisualFSM& machine = target.Add<VisualFSM>();
  machine.FSMStateType = std::move(states);
  machine.FSMAnimator = &target.Add<Animator>();
  machine.OnAnimatorControllerLoaded(Assets::Load<AnimationController>(path));
  return machine;
}

void VisualFSM::OnAnimatorControllerLoaded(Ref<AnimationController> controller) {
  if (!controller || !FSMAnimator) return;
  FSMAnimator->SetController(std::move(controller));
  // Without this link Raise() drops the events. A controller without the handler still animates,
  // but raises nothing.
  if (auto* const handler = FSMAnimator->Behaviour<VisualFSMHandler>()) handler->machine = this;
}

bool VisualFSM::Loaded() const { return FSMAnimator && FSMAnimator->Controller(); }

void VisualFSM::CrossFadeTriggerState(int state) {
  const auto name = FSMStateType.find(state);
  if (name != FSMStateType.end() && FSMAnimator) FSMAnimator->SetTrigger(name->second);
}

void VisualFSM::ResetTriggerState(int state) {
  const auto name = FSMStateType.find(state);
  if (name != FSMStateType.end() && FSMAnimator) FSMAnimator->ResetTrigger(name->second);
}

void VisualFSM::CrossFadeValueState(const std::string& name, std::variant<bool, int, float> value) {
  if (FSMAnimator) FSMAnimator->SetParameter(name, value);
}

void VisualFSM::NotifyListener(const std::string& name, const AnimatorStateInfo& state) {
  EventRaise(*this, EventRaiseEventArgs({name, {state}}));
}

void VisualFSMHandler::Raise(const char* name, const AnimatorStateInfo& state, const Animator& animator) {
  // The sender is the handler, whereas NotifyListener() sends the VisualFSM and a single state.
  if (machine) machine->EventRaise(*this, EventRaiseEventArgs({name, {state, animator.CurrentState()}}));
}

// --- CommonFsm

FsmStateBase* CommonFsm::Current() const {
  // mCurState begins at 0, so before Start() this finds the state registered as 0, or null.
  const auto current = mStates.find(mCurState);
  return current == mStates.end() ? nullptr : current->second.Get();
}

void CommonFsm::Start() {
  mCurState = mDefaultState;
  if (!Current()) throw Failure("CommonFsm: there is no default state " + std::to_string(mDefaultState));
  Current()->Enter();
}

void CommonFsm::SetState(int key) {
  if (key == mCurState || !HasState(key)) return;
  FsmStateBase* const previous = Current();
  // Changed before Leave(), so GetCurState() already gives the new key there.
  mPrevState = std::exchange(mCurState, key);
  if (previous) previous->Leave();
  if (FsmStateBase* const current = Current()) current->Enter();  // another state if Leave() has called SetState()
}

void CommonFsm::UpdateState(float seconds) {
  if (FsmStateBase* const current = Current()) current->Update(FP::FromFloat(seconds));
}
