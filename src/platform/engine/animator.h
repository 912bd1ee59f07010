// Animations. This version draws none, but it keeps track of their states and times. The game needs that: animations
// send messages, and an animator also controls the states of the connection to the lobby.
//
// There are two kinds. An Animator plays the states of an AnimationController, with one clip for each state. A
// ClipPlayer plays clips by their names, without states.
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
    double time;                     // s after the start of the clip
    std::string message, text = "";  // for Component::OnMessage
  };
  double length = 1;  // s
  bool loop = false;
  std::vector<Event> events;  // sent to the components on the same node as the player
};

struct AnimatorStateInfo {
  std::string name;           // empty: the animator has no state yet
  double length = 0;          // s
  double normalizedTime = 0;  // time / length: 2.5 is the middle of the third round
  double speed = 1;
  bool loop = false;
};

// Called when an animator changes its state. Each animator has an object of its own.
class StateMachineBehaviour : public Object {
 public:
  virtual void OnStateEnter(Animator&, const AnimatorStateInfo&, int /*layer*/) {}
  virtual void OnStateExit(Animator&, const AnimatorStateInfo&, int /*layer*/) {}
};

struct AnimationStates {
  struct State {
    std::string name;
    double length = 1;  // s
    bool loop = false;
    // A key of `clips`. If there is a clip of that name, its length and loop replace those above.
    std::string clip = "";
  };
  std::vector<State> states;                                // an animator begins with the first one
  std::map<std::string, std::string> triggers;              // the name of a trigger, and the state that it starts
  std::map<std::string, Ref<AnimationClip>> clips;          // by name
  Ref<StateMachineBehaviour> (*makeBehaviour)() = nullptr;  // null: nothing is called when the state changes
};
// A controller without states is a placeholder for art that this version doesn't have. Its animator plays any state.
struct AnimationController : Asset, AnimationStates {
  Ref<AnimationController> CreateCopy() const;  // for a caller that wants to change the clips
};

struct AnimatorSettings {
  double speed = 1;
  bool unscaledTime = false;  // true: ignores Time::scale, and never stands still
};
class Animator : public Component, public AnimatorSettings {
 public:
  void SetController(Ref<AnimationController> controller);
  const Ref<AnimationController>& Controller() const { return controller; }
  template <class T>
  T* Behaviour() const {  // null: there is none of this class
    return dynamic_cast<T*>(behaviour.Get());
  }

  // These change the state in the next Update(), and not at once.
  void SetTrigger(const std::string& name) { parameters[name] = Trigger(); }
  void ResetTrigger(const std::string& name) { parameters.erase(name); }
  void Play(std::string state, double normalizedTime = 0);       // does nothing for an unknown state
  void CrossFade(std::string state) { Play(std::move(state)); }  // will be smooth when animations are drawn

  void SetParameter(const std::string& name, std::variant<bool, int, float> value);  // has no effect in this version

  AnimatorStateInfo CurrentState() const;

  // --- nothing here calls these

  template <class T>
  T GetParameter(const std::string& name) const {  // false or 0: it isn't set. For tests
    const auto found = parameters.find(name);
    const T* const value = found == parameters.end() ? nullptr : std::get_if<T>(&found->second);
    return value ? *value : T();
  }

 private:
  struct Trigger {};
  void Update() override;
  void CopyFrom(const Component& original) override;
  void Enter(AnimationController::State newState);

  Ref<AnimationController> controller;
  Ref<StateMachineBehaviour> behaviour;  // may be null
  std::map<std::string, std::variant<Trigger, bool, int, float>> parameters;
  std::string nextState;             // the name that Play() got; empty: the state stays
  double nextNormalizedTime = 0;     // where the next state begins
  AnimationController::State state;  // without a name: none yet
  double elapsed = 0;                // s in this state
};

// --- without states

// What happens at the end of a clip.
enum class WrapMode {
  Default,      // depends on AnimationClip::loop
  Once,         // the player stops
  Loop,         // the clip begins again
  ClampForever  // the clip stays at its end
};

class ClipPlayer : public Component {
 public:
  struct ClipState {
    Ref<AnimationClip> clip;
    double time = 0;  // s
    double speed = 1;
    WrapMode wrapMode = WrapMode::Default;
    double Length() const { return clip->length; }
  };
  void Add(std::string name, Ref<AnimationClip> clip) { clips[std::move(name)] = {std::move(clip)}; }
  std::vector<std::string> ClipNames() const;
  ClipState* Find(const std::string& name);  // null: there is no such clip

  // Plays a clip from its beginning; without a name, defaultClip. False: there is no such clip.
  bool Play(const std::string& name = "");
  bool CrossFade(const std::string& name) { return Play(name); }  // will be smooth when animations are drawn
  void Stop();
  bool IsPlaying(const std::string& name = "") const {  // empty: any clip
    return !current.empty() && (name.empty() || name == current);
  }

  std::string defaultClip;  // begins when the component becomes active; may be empty

 private:
  void OnEnable() override { Play(); }
  void Update() override;
  void CopyFrom(const Component& original) override;
  std::map<std::string, ClipState> clips;
  std::string current;  // the name of the clip that is playing; empty: none
};
