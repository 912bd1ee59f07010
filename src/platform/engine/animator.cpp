#include "platform/engine/animator.h"

#include <algorithm>
#include <utility>

#include "platform/engine/engine.h"

void Animator::SetController(Ref<AnimationController> newController) {
  controller = std::move(newController);
  behaviour = controller && controller->makeBehaviour ? controller->makeBehaviour() : nullptr;
  state = nullptr;
  next = controller && !controller->states.empty() ? controller->states.front().name : "";
}

void Animator::SetParameter(const std::string& name, std::variant<bool, int, float> value) {
  std::visit([&](auto plain) { parameters[name] = plain; }, value);
}

AnimatorStateInfo Animator::CurrentState() const {
  if (!state) return {};
  return {state->name, state->length, state->length > 0 ? elapsed / state->length : 1, 1, state->loop};
}

void Animator::Update() {
  if (!controller) return;
  elapsed += Time::Delta();
  for (const auto& [trigger, target] : controller->triggers) {
    const auto set = parameters.find(trigger);
    if (set == parameters.end() || !std::holds_alternative<Trigger>(set->second)) continue;
    parameters.erase(set);
    if (!state || state->name != target) next = target;
  }
  const auto found = std::ranges::find(controller->states, std::exchange(next, ""), &AnimationController::State::name);
  if (found != controller->states.end()) Enter(*found);
}

void Animator::Enter(const AnimationController::State& entered) {
  const Ref<StateMachineBehaviour> listener = behaviour;
  const AnimatorStateInfo left = CurrentState();
  const bool first = !state;
  state = &entered;
  elapsed = 0;
  if (!listener) return;
  if (!first) listener->OnStateExit(*this, left, 0);
  listener->OnStateEnter(*this, CurrentState(), 0);
}
