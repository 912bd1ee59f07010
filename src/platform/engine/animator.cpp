#include "platform/engine/animator.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/engine/engine.h"

// Sends the events of a clip between two times. With a loop, these times may be in several rounds.
//
// A message may destroy the component that plays the clip, or make it play another clip. So this function uses neither.
static void SendEvents(Node& node, Ref<AnimationClip> clip, double from, double to, bool loop) {
  if (clip->events.empty() || to <= from) return;
  const Ref<Node> hold(&node);
  const double length = clip->length;
  const bool hasRounds = loop && length > 0;
  const int firstRound = hasRounds ? int(from / length) : 0, lastRound = hasRounds ? int(to / length) : 0;
  for (int round = firstRound; round <= lastRound; ++round) {
    for (const auto& event : clip->events) {
      const double time = event.time + round * length;
      const bool isAtStart = time == 0 && from == 0;  // no earlier call could send an event at time 0
      if ((time > from || isAtStart) && time <= to) node.SendMessage(event.message, event.text);
    }
  }
}

// --- states

Ref<AnimationController> AnimationController::CreateCopy() const {
  const auto copy = Make<AnimationController>();
  static_cast<AnimationStates&>(*copy) = *this;
  return copy;
}

void Animator::SetController(Ref<AnimationController> newController) {
  controller = std::move(newController);
  behaviour = controller && controller->makeBehaviour ? controller->makeBehaviour() : nullptr;
  state = {};
  Play(controller && !controller->states.empty() ? controller->states.front().name : "");
}

void Animator::CopyFrom(const Component& original) {
  const auto& animator = dynamic_cast<const Animator&>(original);
  static_cast<AnimatorSettings&>(*this) = animator;
  SetController(animator.controller);
}

void Animator::SetParameter(const std::string& name, std::variant<bool, int, float> value) {
  std::visit([&](auto plainValue) { parameters[name] = plainValue; }, value);
}

void Animator::Play(std::string newState, double normalizedTime) {
  nextState = std::move(newState);
  nextNormalizedTime = normalizedTime;
}

AnimatorStateInfo Animator::CurrentState() const {
  if (state.name.empty()) return {};
  return {.name = state.name,
          .length = state.length,
          .normalizedTime = state.length > 0 ? elapsed / state.length : 1,
          .speed = speed,
          .loop = state.loop};
}

void Animator::Update() {
  if (!controller) return;
  const double oldTime = elapsed;
  elapsed += speed * (unscaledTime ? Time::UnscaledDelta() : Time::Delta());

  // Does a trigger change the state?
  for (const auto& [trigger, targetState] : controller->triggers) {
    const auto parameter = parameters.find(trigger);
    if (parameter == parameters.end() || !std::holds_alternative<Trigger>(parameter->second)) continue;
    parameters.erase(parameter);
    if (state.name != targetState) Play(targetState);
  }

  // The events of the old state are sent after the new state has begun. So this keeps what they need.
  const Ref<AnimationController> oldController = controller;
  const auto oldClip = oldController->clips.find(state.clip);
  const double newTime = elapsed;
  const bool oldLoop = state.loop;

  if (const std::string name = std::exchange(nextState, ""); !name.empty()) {
    const auto newState = std::ranges::find(oldController->states, name, &AnimationController::State::name);
    const bool isPlaceholder = oldController->states.empty();
    if (newState != oldController->states.end())
      Enter(*newState);
    else if (isPlaceholder)  // plays any state
      Enter({name});
  }
  if (oldClip != oldController->clips.end()) SendEvents(GetNode(), oldClip->second, oldTime, newTime, oldLoop);
}

void Animator::Enter(AnimationController::State newState) {
  if (const auto clip = controller->clips.find(newState.clip); clip != controller->clips.end()) {
    newState.length = clip->second->length;
    newState.loop = clip->second->loop;
  }
  const Ref<StateMachineBehaviour> listener = behaviour;  // the listener may call SetController(), which replaces it
  const AnimatorStateInfo oldInfo = CurrentState();
  state = std::move(newState);
  elapsed = std::exchange(nextNormalizedTime, 0) * state.length;
  if (!listener) return;
  constexpr int onlyLayer = 0;
  if (!oldInfo.name.empty()) listener->OnStateExit(*this, oldInfo, onlyLayer);
  listener->OnStateEnter(*this, CurrentState(), onlyLayer);
}

// --- clips

std::vector<std::string> ClipPlayer::ClipNames() const {
  std::vector<std::string> names;
  for (const auto& [name, clip] : clips) names.push_back(name);
  return names;
}

ClipPlayer::ClipState* ClipPlayer::Find(const std::string& name) {
  const auto found = clips.find(name);
  return found == clips.end() ? nullptr : &found->second;
}

bool ClipPlayer::Play(const std::string& name) {
  const std::string& newClip = name.empty() ? defaultClip : name;
  ClipState* const clip = Find(newClip);
  if (!clip) return false;
  clip->time = 0;
  current = newClip;
  return true;
}

void ClipPlayer::Stop() { current.clear(); }

void ClipPlayer::Update() {
  ClipState* const playing = Find(current);
  if (!playing) return;
  const WrapMode wrapMode = playing->wrapMode;
  const bool loop = wrapMode == WrapMode::Loop || (wrapMode == WrapMode::Default && playing->clip->loop);
  const double oldTime = playing->time, newTime = oldTime + playing->speed * Time::Delta();
  playing->time = newTime;
  if (!loop && newTime >= playing->Length()) {
    if (wrapMode == WrapMode::ClampForever) {
      playing->time = playing->Length();
    } else {
      playing->time = 0;
      Stop();
    }
  }
  SendEvents(GetNode(), playing->clip, oldTime, newTime, loop);
}

void ClipPlayer::CopyFrom(const Component& original) {
  const auto& player = dynamic_cast<const ClipPlayer&>(original);
  clips = player.clips;
  defaultClip = player.defaultClip;
}
