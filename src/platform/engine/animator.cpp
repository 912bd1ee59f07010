#include "platform/engine/animator.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/engine/engine.h"

// Sends the events of a clip between two times. If it loops, these may be in several rounds. A message may end the
// player of the clip, or give it another clip: so this function uses neither.
static void SendEvents(Node& node, Ref<AnimationClip> clip, double from, double to, bool loop) {
  if (clip->events.empty() || to <= from) return;
  const Ref<Node> hold(&node);
  const double length = clip->length;
  const int first = loop && length > 0 ? int(from / length) : 0, last = loop && length > 0 ? int(to / length) : 0;
  for (int round = first; round <= last; ++round) {
    for (const auto& event : clip->events) {
      const double time = event.time + round * length;
      if ((time > from || time == 0) && time <= to && time >= from) node.SendMessage(event.message, event.text);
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
  std::visit([&](auto plain) { parameters[name] = plain; }, value);
}

void Animator::Play(std::string newState, double normalizedTime) {
  next = std::move(newState);
  nextStart = normalizedTime;
}

AnimatorStateInfo Animator::CurrentState() const {
  if (state.name.empty()) return {};
  return {state.name, state.length, state.length > 0 ? elapsed / state.length : 1, speed, state.loop};
}

void Animator::Update() {
  if (!controller) return;
  const double before = elapsed;
  elapsed += speed * (unscaledTime ? Time::UnscaledDelta() : Time::Delta());

  for (const auto& [trigger, target] : controller->triggers) {
    const auto set = parameters.find(trigger);
    if (set == parameters.end() || !std::holds_alternative<Trigger>(set->second)) continue;
    parameters.erase(set);
    if (state.name != target) Play(target);
  }

  // The events of the old state are sent after the new state has begun. So this remembers what they need.
  const Ref<AnimationController> playing = controller;
  const auto clip = playing->clips.find(state.clip);
  const double now = elapsed;
  const bool loop = state.loop;

  if (const std::string entered = std::exchange(next, ""); !entered.empty()) {
    const auto found = std::ranges::find(playing->states, entered, &AnimationController::State::name);
    if (found != playing->states.end())
      Enter(*found);
    else if (playing->states.empty())
      Enter({entered});
  }
  if (clip != playing->clips.end()) SendEvents(GetNode(), clip->second, before, now, loop);
}

void Animator::Enter(AnimationController::State entered) {
  if (const auto clip = controller->clips.find(entered.clip); clip != controller->clips.end()) {
    entered.length = clip->second->length;
    entered.loop = clip->second->loop;
  }
  const Ref<StateMachineBehaviour> listener = behaviour;  // it may call SetController(), which replaces it
  const AnimatorStateInfo left = CurrentState();
  state = std::move(entered);
  elapsed = std::exchange(nextStart, 0) * state.length;
  if (!listener) return;
  if (!left.name.empty()) listener->OnStateExit(*this, left, 0);
  listener->OnStateEnter(*this, CurrentState(), 0);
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
  const std::string& wanted = name.empty() ? defaultClip : name;
  ClipState* const clip = Find(wanted);
  if (!clip) return false;
  clip->time = 0;
  current = wanted;
  return true;
}

void ClipPlayer::Stop() { current.clear(); }

void ClipPlayer::Update() {
  ClipState* const clip = Find(current);
  if (!clip) return;
  const double before = clip->time, length = clip->Length();
  clip->time += clip->speed * Time::Delta();
  const bool loop = clip->wrapMode == WrapMode::Loop || (clip->wrapMode == WrapMode::Default && clip->clip->loop);
  const double now = clip->time;
  if (!loop && now >= length) {
    clip->time = clip->wrapMode == WrapMode::ClampForever ? length : 0;
    if (clip->wrapMode != WrapMode::ClampForever) Stop();
  }
  SendEvents(GetNode(), clip->clip, before, now, loop);
}

void ClipPlayer::CopyFrom(const Component& original) {
  const auto& player = dynamic_cast<const ClipPlayer&>(original);
  clips = player.clips;
  defaultClip = player.defaultClip;
}
