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

struct AnimationController : Asset {
  struct State {
    std::string name;
    double length = 1;
    bool loop = false;
  };
  std::vector<State> states;                    // starts in the first
  std::map<std::string, std::string> triggers;  // the state that each leads to, from any other
  Ref<StateMachineBehaviour> (*makeBehaviour)() = nullptr;
};

class Animator : public Component {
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
  void CrossFade(std::string state) { next = std::move(state); }  // an unknown one changes nothing

  AnimatorStateInfo CurrentState() const;  // without a controller it has no name

 private:
  struct Trigger {};
  void Update() override;
  void Enter(const AnimationController::State& state);

  Ref<AnimationController> controller;
  Ref<StateMachineBehaviour> behaviour;
  std::map<std::string, std::variant<Trigger, bool, int, float>> parameters;
  std::string next;
  const AnimationController::State* state = nullptr;
  double elapsed = 0;
};
