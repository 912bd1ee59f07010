// Plays the states of an animation controller. Nothing is drawn: what counts is which state it is in, for how long, and
// who is told.
#pragma once

#include <map>
#include <string>
#include <variant>
#include <vector>

#include "platform/engine/assets.h"
#include "platform/engine/node.h"

class Animator;

struct AnimationClip : Asset {
  struct Event {
    double time;  // s
    std::string message, text = "";
  };
  double length = 1;  // s
  bool loop = false;
  std::vector<Event> events;  // for the components beside whoever plays it (Component::OnMessage)
};

struct AnimatorStateInfo {
  std::string name;
  double length = 0, normalizedTime = 0, speed = 1;  // the time in lengths, rounds included
  bool loop = false;
};

// Hears when an animator enters and leaves the controller's states. Each animator has one of its own.
class StateMachineBehaviour : public Object {
 public:
  virtual void OnStateEnter(Animator&, const AnimatorStateInfo&, int /*layer*/) {}
  virtual void OnStateExit(Animator&, const AnimatorStateInfo&, int /*layer*/) {}
};

struct AnimationStates {
  struct State {
    std::string name;
    double length = 1;
    bool loop = false;
    std::string clip = "";  // whose length, loop and events hold, when there is one of that name
  };
  std::vector<State> states;                    // starts in the first
  std::map<std::string, std::string> triggers;  // the state that each leads to, from any other
  std::map<std::string, Ref<AnimationClip>> clips;
  Ref<StateMachineBehaviour> (*makeBehaviour)() = nullptr;
};
// One without states stands for art that does not exist: it has every state that it is asked for.
struct AnimationController : Asset, AnimationStates {
  Ref<AnimationController> Override() const;  // a copy whose clips can be replaced
};

struct AnimatorState {
  double speed = 1;
  bool unscaledTime = false;  // plays on while the game stands still
};
class Animator : public Component, public AnimatorState {
 public:
  void SetController(Ref<AnimationController> controller);
  const Ref<AnimationController>& Controller() const { return controller; }
  template <class T>
  T* Behaviour() const {
    return dynamic_cast<T*>(behaviour.Get());
  }

  // They take effect when the animators are next updated.
  void SetTrigger(const std::string& name) { parameters[name] = Trigger(); }
  void ResetTrigger(const std::string& name) { parameters.erase(name); }
  void SetParameter(const std::string& name, std::variant<bool, int, float> value);
  template <class T>
  T GetParameter(const std::string& name) const {  // false or 0 when nobody has set it
    const auto found = parameters.find(name);
    const T* const value = found == parameters.end() ? nullptr : std::get_if<T>(&found->second);
    return value ? *value : T();
  }
  void Play(std::string state, double normalizedTime = 0);  // an unknown one changes nothing
  void CrossFade(std::string state) { Play(std::move(state)); }

  AnimatorStateInfo CurrentState() const;  // without a controller it has no name

 private:
  struct Trigger {};
  void Update() override;
  void CopyFrom(const Component& original) override;
  void Enter(AnimationController::State entered);
  const AnimationClip* Clip() const;

  Ref<AnimationController> controller;
  Ref<StateMachineBehaviour> behaviour;
  std::map<std::string, std::variant<Trigger, bool, int, float>> parameters;
  std::string next;
  double nextStart = 0;
  AnimationController::State state;  // nameless: none yet
  double elapsed = 0;
};

// --- without states

enum class WrapMode { Default, Once, Loop, ClampForever };

// Plays clips by their names. A missing one does nothing.
class ClipPlayer : public Component {
 public:
  struct Playing {
    Ref<AnimationClip> clip;
    double time = 0, speed = 1;  // s
    WrapMode wrapMode = WrapMode::Default;
    double Length() const { return clip->length; }
  };
  void Add(std::string name, Ref<AnimationClip> clip) { clips[std::move(name)] = {std::move(clip)}; }
  std::vector<std::string> Names() const;
  Playing* Find(const std::string& name);

  bool Play(const std::string& name = "");  // from its beginning; the default one without a name
  bool CrossFade(const std::string& name) { return Play(name); }
  void Stop();
  bool IsPlaying(const std::string& name = "") const { return !current.empty() && (name.empty() || name == current); }

  std::string defaultClip;  // plays when this becomes active

 private:
  void OnEnable() override { Play(); }
  void Update() override;
  void CopyFrom(const Component& original) override;
  std::map<std::string, Playing> clips;
  std::string current;
};
